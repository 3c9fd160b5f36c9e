#include "Runtime/Loading/BuiltinResources.h"

#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/PerPlayer.h"

#include <algorithm>

namespace Nuvak {

static constexpr BuiltinResource kResources[] = {
    {1, "Normal-DiffuseFast.shader", "Shader"},
    {2, "Normal-Bumped.shader", "Shader"},
    {3, "Normal-Glossy.shader", "Shader"},
    {4, "Normal-BumpSpec.shader", "Shader"},
    {5, "Normal-DiffuseDetail.shader", "Shader"},
    {6, "Normal-VertexLit.shader", "Shader"},
    {7, "Normal-Diffuse.shader", "Shader"},
    {8, "Normal-Parallax.shader", "Shader"},
    {9, "Normal-ParallaxSpec.shader", "Shader"},
    {10, "Illumin-Diffuse.shader", "Shader"},
    {11, "Illumin-Bumped.shader", "Shader"},
    {12, "Illumin-Glossy.shader", "Shader"},
    {13, "Illumin-BumpSpec.shader", "Shader"},
    {14, "Illumin-VertexLit.shader", "Shader"},
    {15, "Illumin-Parallax.shader", "Shader"},
    {16, "Illumin-ParallaxSpec.shader", "Shader"},
    {20, "Reflect-Diffuse.shader", "Shader"},
    {21, "Reflect-Bumped.shader", "Shader"},
    {22, "Reflect-Glossy.shader", "Shader"},
    {23, "Reflect-BumpSpec.shader", "Shader"},
    {24, "Reflect-VertexLit.shader", "Shader"},
    {25, "Reflect-BumpNolight.shader", "Shader"},
    {26, "Reflect-BumpVertexLit.shader", "Shader"},
    {27, "Reflect-Parallax.shader", "Shader"},
    {28, "Reflect-ParallaxSpec.shader", "Shader"},
    {30, "Alpha-Diffuse.shader", "Shader"},
    {31, "Alpha-Bumped.shader", "Shader"},
    {32, "Alpha-Glossy.shader", "Shader"},
    {33, "Alpha-BumpSpec.shader", "Shader"},
    {34, "Alpha-VertexLit.shader", "Shader"},
    {35, "Alpha-Parallax.shader", "Shader"},
    {36, "Alpha-ParallaxSpec.shader", "Shader"},
    {50, "AlphaTest-VertexLit.shader", "Shader"},
    {51, "AlphaTest-Diffuse.shader", "Shader"},
    {52, "AlphaTest-Bumped.shader", "Shader"},
    {53, "AlphaTest-Glossy.shader", "Shader"},
    {54, "AlphaTest-BumpSpec.shader", "Shader"},
    {60, "Shadow-ScreenBlur.shader", "Shader"},
    {61, "Camera-DepthTexture.shader", "Shader"},
    {62, "Camera-DepthNormalTexture.shader", "Shader"},
    {63, "Internal-PrePassLighting.shader", "Shader"},
    {64, "Internal-PrePassCollectShadows.shader", "Shader"},
    {65, "Internal-CombineDepthNormals.shader", "Shader"},
    {66, "Internal-BlitCopy.shader", "Shader"},
    {100, "Decal.shader", "Shader"},
    {101, "Flare.shader", "Shader"},
    {102, "Internal-Flare.shader", "Shader"},
    {103, "skybox cubed.shader", "Shader"},
    {104, "skybox.shader", "Shader"},
    {105, "Internal-Halo.shader", "Shader"},
    {106, "Facets.shader", "Shader"},
    {107, "Sign.shader", "Shader"},
    {200, "Particle Add.shader", "Shader"},
    {201, "Particle AddMultiply.shader", "Shader"},
    {202, "Particle AddSmooth.shader", "Shader"},
    {203, "Particle Alpha Blend.shader", "Shader"},
    {205, "Particle Multiply.shader", "Shader"},
    {206, "Particle MultiplyDouble.shader", "Shader"},
    {207, "Particle Premultiply Blend.shader", "Shader"},
    {208, "Particle VertexLit Blended.shader", "Shader"},
    {9000, "Internal-GUITextureClip.shader", "Shader"},
    {9001, "Internal-GUITextureClipText.shader", "Shader"},
    {9002, "Internal-GUITexture.shader", "Shader"},
    {9003, "Internal-GUITextureBlit.shader", "Shader"},
    {10001, "Soft.psd", "Texture2D"},
    {10100, "Arial.ttf", "Material"},
    {10101, "Font.shader", "Shader"},
    {10102, "Arial.ttf", "Font"},
    {10103, "Arial.ttf", "Texture2D"},
    {10200, "Sphere.fbx", "Mesh"},
    {10202, "Cube.fbx", "Mesh"},
    {10203, "Cylinder.fbx", "Mesh"},
    {10204, "Plane.fbx", "Mesh"},
    {10205, "Capsule.fbx", "Mesh"},
    {10206, "New-Cylinder.fbx", "Mesh"},
    {10207, "New-Sphere.fbx", "Mesh"},
    {10208, "New-Capsule.fbx", "Mesh"},
    {10209, "New-Plane.fbx", "Mesh"},
    {10210, "Card.fbx", "Mesh"},
    {10300, "Default-Particle.psd", "Texture2D"},
    {10301, "Default-Particle.mat", "Material"},
    {10302, "Default-Diffuse.mat", "Material"},
    {10303, "Facets.mat", "Material"},
    {10304, "Sign.mat", "Material"},
    {10401, "EscToExit_back.png", "Texture2D"},
    {10402, "EscToExit_text.png", "Texture2D"},
    {11000, "GameSkin/GameSkin.guiskin", "MonoBehaviour"},
    {11001, "GameSkin/box.png", "Texture2D"},
    {11002, "GameSkin/button active.png", "Texture2D"},
    {11003, "GameSkin/button hover.png", "Texture2D"},
    {11004, "GameSkin/button on hover.png", "Texture2D"},
    {11005, "GameSkin/button on.png", "Texture2D"},
    {11006, "GameSkin/button.png", "Texture2D"},
    {11007, "GameSkin/horizontal scrollbar thumb.png", "Texture2D"},
    {11008, "GameSkin/horizontal scrollbar.png", "Texture2D"},
    {11009, "GameSkin/horizontalslider.png", "Texture2D"},
    {11010, "GameSkin/slider thumb active.png", "Texture2D"},
    {11011, "GameSkin/slider thumb.png", "Texture2D"},
    {11012, "GameSkin/slidert humb hover.png", "Texture2D"},
    {11013, "GameSkin/toggle active.png", "Texture2D"},
    {11014, "GameSkin/toggle hover.png", "Texture2D"},
    {11015, "GameSkin/toggle on hover.png", "Texture2D"},
    {11016, "GameSkin/toggle on.png", "Texture2D"},
    {11017, "GameSkin/toggle on active.png", "Texture2D"},
    {11018, "GameSkin/toggle.png", "Texture2D"},
    {11019, "GameSkin/vertical scrollbar thumb.png", "Texture2D"},
    {11020, "GameSkin/vertical scrollbar.png", "Texture2D"},
    {11021, "GameSkin/verticalslider.png", "Texture2D"},
    {11022, "GameSkin/window on.png", "Texture2D"},
    {11023, "GameSkin/window.png", "Texture2D"},
    {11024, "GameSkin/textfield.png", "Texture2D"},
    {11025, "GameSkin/textfield on.png", "Texture2D"},
    {11026, "GameSkin/textfield hover.png", "Texture2D"},
    {12000, "Terrain", "MonoScript"},
    {12001, "GUISkin", "MonoScript"},
};

std::span<const BuiltinResource> ListBuiltinResources() { return kResources; }

void BuiltinResourceTable::Initialize() {
    const std::string path(kBuiltinResourcesPath);
    m_Entries.clear();
    for (const auto& [pathID, name, className] : kResources)
        m_Entries.push_back(
            {{name, ClassNameToID(className)}, GetPersistentManager()->GetInstanceIDOfStoredObject(path, pathID)});
    std::ranges::sort(m_Entries, {}, &Entry::nameAndClassID);
}

Object* BuiltinResourceTable::GetResource(int classID, std::string_view name) const {
    const auto found = std::ranges::equal_range(m_Entries, std::pair(name, classID), {}, &Entry::nameAndClassID);
    if (found.empty()) return nullptr;
    Object* const object = FindOrLoadObject(found.front().instanceID);
    if (object && IsDerivedFromClassID(object->GetClassID(), classID)) return object;
    ReportMessage("The resource " + std::string(name) + " could not be loaded from the resource file!");
    return nullptr;
}

BuiltinResourceTable& GetBuiltinResourceTable() {
    static PerPlayer<BuiltinResourceTable> table;
    return *table;
}

} // namespace Nuvak
