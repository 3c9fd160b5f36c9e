#include "Runtime/Meshes/Scene.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Meshes/VisibilityWatcher.h"

WalkedList<VisibilityWatcher*>& GetWatchersOfBounds() {
    static auto* watchers = new WalkedList<VisibilityWatcher*>; // they may outlast a level, and with it the scene
    return *watchers;
}

namespace Nuvak {

Scene::~Scene() {
    m_Renderers.Walk([&](const CullRecord& record) {
        RemoveRenderer(*record.renderer);
        record.renderer->UpdateSceneMembership();
    });
}

void Scene::AddRenderer(Renderer& renderer) {
    renderer.m_Scene = this;
    m_Renderers.Join(renderer.m_ScenePlace, {&renderer});
}

void Scene::RemoveRenderer(Renderer& renderer) {
    renderer.m_Scene = nullptr;
    m_Renderers.Leave(renderer.m_ScenePlace);
    m_Visible.Leave(renderer.m_VisiblePlace);
}

void Scene::RendererChanged(Renderer& renderer) { m_Renderers[renderer.m_ScenePlace].isStale = true; }

Scene::CullRecord Scene::Refresh(Renderer& renderer) {
    const AABB bounds = renderer.GetWorldAABB();
    const bool isFinite = std::isfinite(Dot(Abs(bounds.center) + bounds.extent, Vector3f::kOne));
    const uint32_t layerMask = isFinite ? 1u << renderer.GetGameObject()->GetLayer() : 0;
    renderer.m_Node.worldBounds = bounds;
    renderer.m_Node.layerMask = layerMask;
    renderer.m_IsNodeStale = true;
    return m_Renderers[renderer.m_ScenePlace] = {&renderer, bounds, layerMask, false};
}

void Scene::Cull(const Frustum& frustum, uint32_t cullingMask, std::vector<Renderer*>& visible) {
    GetWatchersOfBounds().Walk([&](VisibilityWatcher* watcher) { watcher->CullBounds(frustum, cullingMask); });
    const size_t first = visible.size();
    m_Renderers.Walk([&](CullRecord record) {
        if (record.isStale) record = Refresh(*record.renderer);
        if (record.layerMask & cullingMask && AABBInsideFrustum(record.bounds, frustum))
            visible.push_back(record.renderer);
    });
    bool hasWokenWatcher = false;
    for (Renderer* renderer : std::span(visible).subspan(first)) {
        if (renderer->m_Scene != this) continue;
        hasWokenWatcher |= renderer->HasWatcher() && !renderer->IsVisible();
        MakeVisible(*renderer);
    }
    if (!hasWokenWatcher) return;

    // An animation that comes into view has moved its renderers just now.
    for (Renderer* renderer : std::span(visible).subspan(first)) {
        if (renderer->m_Scene != this || !m_Renderers[renderer->m_ScenePlace].isStale) continue;
        Refresh(*renderer);
        MakeVisible(*renderer);
    }
}

void Scene::MakeVisible(Renderer& renderer) {
    renderer.m_WasSeenThisFrame = true;
    if (std::exchange(renderer.m_IsNodeStale, false)) renderer.FillVisibilityNode(renderer.m_Node);
    if (renderer.IsVisible()) return;
    m_Visible.Join(renderer.m_VisiblePlace, &renderer);
    renderer.SupportedMessagesDidChange(renderer.GetGameObject()->ComputeSupportedMessages());
    renderer.SendVisibilityMessage();
}

void Scene::MakeInvisible(Renderer& renderer) {
    m_Visible.Leave(renderer.m_VisiblePlace);
    renderer.SendVisibilityMessage();
}

void Scene::EndFrameVisibility() {
    const KeepDeletedObjects keep;
    m_Visible.Walk([&](Renderer* renderer) {
        if (!std::exchange(renderer->m_WasSeenThisFrame, false)) MakeInvisible(*renderer);
    });
    GetWatchersOfBounds().Walk([](VisibilityWatcher* watcher) { watcher->EndFrameVisibility(); });
}

void Scene::ReleaseAllVisibilityNodes() {
    const KeepDeletedObjects keep;
    m_Visible.Walk([&](Renderer* renderer) { MakeInvisible(*renderer); });
}

template <class TransferFunction> void Scene::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_PVSData, "m_PVSData");
    transfer.Align();
    transfer.Transfer(m_PVSObjectsArray, "m_PVSObjectsArray");
}

IMPLEMENT_CLASS(Scene)

} // namespace Nuvak
