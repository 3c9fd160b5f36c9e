#include "Game/Objects/SharedTextureAssigner.h"

#include "Game/Levels/LevelBuilder.h"
#include "Runtime/Scripting/ImplementScript.h"

void SharedTextureAssigner::Start() {
    m_Material = GetComponent<Renderer>()->GetMaterial();
    m_Material->SetMainTex(Textures[LevelBuilder::Get()->GetCurrentIndex()]);
}

IMPLEMENT_SCRIPT(SharedTextureAssigner)
