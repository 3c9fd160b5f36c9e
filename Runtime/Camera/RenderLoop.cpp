#include "Runtime/Camera/RenderLoop.h"

#include "Runtime/Camera/Camera.h"
#include "Runtime/Camera/RenderManager.h"
#include "Runtime/Camera/RenderSettings.h"
#include "Runtime/Camera/Skybox.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/LightmapSettings.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Meshes/Renderer.h"

#include <bit>

namespace Nuvak {

using Lumora::Pass;

namespace {

constexpr int kEndOfQueues = 32768;
constexpr int kDrawIndexBits = 24;

// Numbers as bits that sort as they do. Unlike floats, these can't break the sorting when one is no number.
uint64_t ToSortable(int value) { return static_cast<uint32_t>(value) ^ 0x80000000u; }
uint64_t ToSortable(float value) {
    const auto bits = std::bit_cast<uint32_t>(value);
    return bits & 0x80000000u ? ~bits : bits | 0x80000000u;
}

bool UsesLightmap(const Renderer& renderer) {
    return renderer.IsLightmapped() &&
           GetManager<LightmapSettings>()->GetSampledLightmap(renderer.GetLightmapIndex()).lightmap;
}

bool IsPassSuitable(const Pass& pass, bool usesLightmap) {
    if (pass.RequiresSoftVegetation() && !GetManager<QualitySettings>()->GetCurrent().softVegetation) return false;
    return pass.GetLightMode() == Lumora::kAlways ||
           pass.GetLightMode() == (usesLightmap ? Lumora::kVertexLM : Lumora::kVertex);
}

void SetupLightmaps(int index, const Vector4f& tilingOffset) {
    static const FastPropertyName kLightmap("nuvak_Lightmap"), kIndirect("nuvak_LightmapInd"),
        kTilingOffset("nuvak_LightmapST"), kMatrix("nuvak_LightmapMatrix");
    auto [lightmap, indirect] = GetManager<LightmapSettings>()->GetSampledLightmap(index);
    Lumora::PropertySheet& sheet = Lumora::GetGlobalShaderValues().sheet;
    sheet.SetTexture(kLightmap, std::move(lightmap));
    sheet.SetTexture(kIndirect, std::move(indirect));
    sheet.SetVector(kTilingOffset, tilingOffset);
    sheet.SetMatrix(
        kMatrix,
        Matrix4x4f().SetScale({tilingOffset.x, tilingOffset.y, 1}).SetPosition({tilingOffset.z, tilingOffset.w, 0}));
}

} // namespace

Material& GetMaterialToDraw(const Renderer& renderer, int index) {
    Material* material = renderer.GetSharedMaterial(index);
    return material ? *material : Material::GetHiddenDefaultMaterial();
}

void RenderLoop::Run(const Camera& camera, std::span<Renderer* const> visible, Material* skybox) {
    m_Lights.Gather();
    m_Draws.clear();
    m_Order.clear();
    const Matrix4x4f& view = GetGfxDevice().GetViewMatrix();
    for (Renderer* renderer : visible) {
        if (!renderer->IsVisible()) continue;
        const Vector3f center = TransformPoint3x4(view, renderer->GetVisibilityNode().worldBounds.center);
        AddDraws(*renderer, camera.IsOrthographic() ? -center.z : center.LengthSquared());
    }
    std::ranges::sort(m_Order);

    DrawQueues(camera, 0, kFirstTransparentQueue);
    if (skybox) RenderSkybox(*skybox, camera);
    DrawQueues(camera, kFirstTransparentQueue, kEndOfQueues);
}

/// `distance` only has to grow with the real one.
void RenderLoop::AddDraws(Renderer& renderer, float distance) {
    const bool usesLightmap = UsesLightmap(renderer);
    const int batchKey = renderer.GetStaticBatchKey();
    PassSetup setup;
    if (usesLightmap) {
        setup.lightmapIndex = renderer.GetLightmapIndex();
        // A combined mesh has each part's place in the lightmap in its coordinates.
        setup.lightmapTilingOffset = batchKey != 0 ? Vector4f{1, 1, 0, 0} : renderer.GetLightmapTilingOffset();
    }
    std::optional<LightSet> lights;

    for (int materialIndex = 0; materialIndex < renderer.GetMaterialCount(); ++materialIndex) {
        setup.material = &GetMaterialToDraw(renderer, materialIndex);
        const Lumora::IntShader& shader = setup.material->GetShader().GetIntShader();
        const int subShader = shader.GetActiveSubShader(usesLightmap);
        if (subShader < 0) continue;
        const auto passes = shader.subShaders[static_cast<size_t>(subShader)].UsablePasses();
        const int queue = shader.renderQueue;
        const bool isOpaque = queue < kFirstTransparentQueue;
        // Parts of one combined mesh stay together. Other objects draw their materials in order.
        const uint64_t group = ToSortable(batchKey > 0 ? batchKey | 1 << 30 : batchKey < 0 ? batchKey : materialIndex);

        const size_t firstDraw = m_Draws.size();
        for (size_t passIndex = 0; passIndex < passes.size(); ++passIndex) {
            setup.pass = passes[passIndex].get();
            if (!IsPassSuitable(*setup.pass, usesLightmap)) continue;
            const bool isLit = setup.pass->IsLit();
            if (isLit && !lights) lights = m_Lights.SelectVertexLights(renderer.GetVisibilityNode(), usesLightmap);
            const bool isFirstPass = m_Draws.size() == firstDraw;
            m_Order.push_back(
                {.high = uint64_t(queue) << 33 | (isOpaque ? 0 : ToSortable(-distance)) << 1 | !isFirstPass,
                 .middle = group << 32 | ToSortable(setup.material->GetInstanceID()),
                 .low = passIndex << 56 | (isOpaque ? ToSortable(distance) : 0) << kDrawIndexBits | m_Draws.size()});
            const bool isAlone = !isFirstPass && batchKey == 0;
            m_Draws.push_back(
                {setup, isLit ? *lights : LightSet(), &renderer, renderer.GetSubsetIndex(materialIndex), isAlone});
            m_Draws[firstDraw].isAlone = isAlone;
        }
    }
}

/// Draws the objects of some queues, and each Renderable of these before the objects of its own, unless that is the
/// first.
void RenderLoop::DrawQueues(const Camera& camera, int firstQueue, int endQueue) {
    const auto findQueue = [&](int queue) {
        return std::ranges::lower_bound(m_Order, SortKey{uint64_t(queue) << 33, 0, 0});
    };
    const auto& renderables = GetRenderManager().GetRenderables();
    auto next = findQueue(firstQueue);
    for (auto entry = renderables.lower_bound(firstQueue); entry != renderables.lower_bound(endQueue); ++entry) {
        const auto end = findQueue(std::max(entry->first, firstQueue + 1));
        DrawObjects({std::exchange(next, end), end});
        entry->second->Render(camera);
    }
    DrawObjects({next, findQueue(endQueue)});
}

void RenderLoop::DrawObjects(std::span<const SortKey> keys) {
    if (keys.empty()) return;
    GetRenderSettings().ApplyAmbient();
    m_Lights.ForgetDeviceLights();

    const Draw* previous = nullptr;
    const VertexChannelBindings* channels = nullptr;
    for (const SortKey& key : keys) {
        const Draw& draw = m_Draws[key.low & ((1 << kDrawIndexBits) - 1)];
        const PassSetup& setup = draw.setup;
        // A pass without channels draws nothing but does something, such as copying the screen: for each object anew.
        const bool changesPass = !channels || setup != previous->setup;
        if (changesPass || draw.isAlone || draw.lights != previous->lights) {
            m_Batch.Flush();
            if (setup.pass->IsLit()) m_Lights.SetupVertexLights(draw.lights);
        }
        if (changesPass) {
            if (setup.lightmapIndex >= 0) SetupLightmaps(setup.lightmapIndex, setup.lightmapTilingOffset);
            channels = setup.material->ApplyPass(*setup.pass);
        }
        if (channels) m_Batch.Add(*draw.renderer, draw.subsetIndex, *channels);
        previous = &draw;
    }
    m_Batch.Flush();
    SetupObjectMatrix({}, 0);
}

} // namespace Nuvak
