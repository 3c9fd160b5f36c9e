#include "Tests/OptionalClasses.h"

#include "Runtime/Camera/Halo.h"
#include "Runtime/Camera/LensFlare.h"
#include "Runtime/Camera/Projector.h"
#include "Runtime/Dynamics/RaycastCollider.h"
#include "Runtime/Graphics/Texture3D.h"
#include "Runtime/Shaders/ProceduralMaterial.h"
#include "Runtime/Terrain/TerrainCollider.h"
#include "Runtime/Terrain/TerrainData.h"
#include "Runtime/Terrain/Tree.h"
#include "Runtime/Terrain/WindZone.h"
#include "Runtime/Text/TextMesh.h"

// Not Pipeline and CGProgram, which store nothing of their own: the tests of the data tool borrow their names.
void RegisterOptionalClasses() {
    RegisterClass<Texture3D>();
    RegisterClasses<SubstanceArchive, ProceduralMaterial, ProceduralTexture>();
    RegisterClass<TextMesh>();
    RegisterClasses<Projector, Halo, HaloLayer, Flare, LensFlare>();
    RegisterClass<RaycastCollider>();
    RegisterClasses<TerrainData, TerrainCollider, Tree, WindZone>();
}
