// Knows whether anybody sees what an Animation moves, so that it can rest meanwhile.
#pragma once

#include "Runtime/Math/AABB.h"
#include "Runtime/Meshes/VisibilityWatcher.h"

#include <vector>

namespace Nuvak {

class Animation;
class Transform;

class AnimationCulling final : public VisibilityWatcher {
public:
    explicit AnimationCulling(Animation& animation) : m_Animation(animation) {}
    ~AnimationCulling() { WatchNothing(); }

    bool IsVisible() const { return m_IsVisible; }

    /// The renderers at and below a transform. False, and it watches nothing, when one has another watcher.
    bool WatchRenderers(const Transform& root);
    /// A box in the space of the animation's transform.
    void WatchBounds(const AABB& bounds);
    void WatchNothing();

private:
    void RecheckRendererVisibility() override;
    void DetachRenderer(Renderer& renderer) override;
    void CullBounds(const CullingView& view) override;
    void EndFrameVisibility() override;

    bool CollectRenderers(const Transform& transform);
    void SetVisible(bool visible);

    Animation& m_Animation;
    bool m_IsVisible = false;
    std::vector<Renderer*> m_Renderers;
    AABB m_Bounds;
    ListPlace m_BoundsPlace;
    bool m_WasSeenThisFrame = false;
};

} // namespace Nuvak
