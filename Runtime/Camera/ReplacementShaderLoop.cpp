#include "Runtime/Camera/ReplacementShaderLoop.h"

#include "Runtime/Camera/RenderLoop.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

using Lumora::SubShader;

namespace {

struct ReplacementRenderObject {
    const SubShader* subShader;
    float distance;
    Renderer* renderer;
    int materialIndex;
};

const SubShader* FindReplacement(Shader& replacement, Shader& own, std::string_view tag) {
    const std::vector<SubShader>& subShaders = replacement.GetIntShader().subShaders;
    if (tag.empty()) return &subShaders.front();
    const std::string* value = own.GetIntShader().subShaders.front().tags.Find(tag);
    if (!value) return nullptr;
    const auto found =
        std::ranges::find_if(subShaders, [&](const SubShader& one) { return one.tags.Has(tag, *value); });
    return found != subShaders.end() ? &*found : nullptr;
}

} // namespace

void RunReplacementShaderLoop(std::span<Renderer* const> visible, Shader& shader, std::string_view tag) {
    std::vector<ReplacementRenderObject> objects;
    for (Renderer* renderer : visible) {
        if (!renderer->IsVisible()) continue;
        const Vector3f& center = renderer->GetVisibilityNode().worldBounds.center;
        const float distance = -TransformPoint3x4(GetGfxDevice().GetViewMatrix(), center).z;
        for (int i = 0; i < renderer->GetMaterialCount(); ++i)
            if (const SubShader* subShader = FindReplacement(shader, GetMaterialToDraw(*renderer, i).GetShader(), tag))
                objects.push_back({subShader, distance, renderer, i});
    }
    std::ranges::stable_sort(objects, {},
                             [](const auto& object) { return std::pair(object.subShader, object.distance); });

    Lumora::GetGlobalShaderValues().sheet.SetVector("nuvak_Scale", {0, 0, 0, 1});
    for (const auto& [subShader, distance, renderer, materialIndex] : objects)
        for (const auto& pass : subShader->UsablePasses()) {
            const VertexChannelBindings* channels = GetMaterialToDraw(*renderer, materialIndex).ApplyPass(*pass);
            if (!channels) continue;
            const VisibilityNode& node = renderer->GetVisibilityNode();
            SetupObjectMatrix(node.worldMatrix, node.transformType);
            renderer->Render(renderer->GetSubsetIndex(materialIndex), *channels);
        }
    SetupObjectMatrix({}, 0);
}

} // namespace Nuvak
