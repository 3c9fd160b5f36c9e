#include "Runtime/Animation/AnimationCulling.h"

#include "Runtime/Animation/Animation.h"
#include "Runtime/Meshes/CullingView.h"
#include "Runtime/Meshes/Renderer.h"

#include <algorithm>

namespace Nuvak {

void AnimationCulling::SetVisible(bool visible) {
    if (std::exchange(m_IsVisible, visible) != visible) m_Animation.VisibilityChanged();
}

void AnimationCulling::WatchNothing() {
    for (Renderer* renderer : m_Renderers) renderer->SetWatcher(nullptr);
    m_Renderers.clear();
    GetWatchersOfBounds().Leave(m_BoundsPlace);
}

// By renderers

bool AnimationCulling::WatchRenderers(const Transform& root) {
    WatchNothing();
    if (!CollectRenderers(root)) {
        WatchNothing();
        return false;
    }
    RecheckRendererVisibility();
    return true;
}

bool AnimationCulling::CollectRenderers(const Transform& transform) {
    if (Renderer* renderer = transform.GetComponent<Renderer>()) {
        if (renderer->HasWatcher()) return false;
        renderer->SetWatcher(this);
        m_Renderers.push_back(renderer);
    }
    for (int i = 0; i < transform.GetChildCount(); ++i)
        if (!CollectRenderers(*transform.GetChild(i))) return false;
    return true;
}

void AnimationCulling::RecheckRendererVisibility() {
    SetVisible(std::ranges::any_of(m_Renderers, &Renderer::IsVisible));
}

void AnimationCulling::DetachRenderer(Renderer& renderer) { std::erase(m_Renderers, &renderer); }

// By a box

void AnimationCulling::WatchBounds(const AABB& bounds) {
    WatchNothing();
    m_Bounds = bounds;
    GetWatchersOfBounds().Join(m_BoundsPlace, this);
}

void AnimationCulling::CullBounds(const CullingView& view) {
    if (m_WasSeenThisFrame || !m_Animation.IsActive()) return;
    const Transform* transform = m_Animation.GetComponent<Transform>();
    if (!transform) return;
    const AABB bounds = TransformAABBByMatrix4x4(m_Bounds, transform->GetLocalToWorldMatrix());
    if (!view.Sees(bounds, 1u << m_Animation.GetGameObject()->GetLayer())) return;
    m_WasSeenThisFrame = true;
    SetVisible(true);
}

void AnimationCulling::EndFrameVisibility() {
    if (!std::exchange(m_WasSeenThisFrame, false)) SetVisible(false);
}

} // namespace Nuvak
