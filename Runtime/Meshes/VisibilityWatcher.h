// For what rests while nobody sees it, such as an animation. A watcher follows some renderers, or else a box of its
// own, which cameras test like those of renderers. Scripts may run in what it is told.
#pragma once

#include "Runtime/BaseClasses/WalkedList.h"

namespace Nuvak {

class CullingView;
class Renderer;

class VisibilityWatcher {
public:
    // From the renderers that name it as their watcher.
    virtual void RecheckRendererVisibility() = 0;
    virtual void DetachRenderer(Renderer& renderer) = 0;

    // From the scene, while it stands in GetWatchersOfBounds.
    virtual void CullBounds(const CullingView& view) = 0;
    virtual void EndFrameVisibility() = 0;

protected:
    ~VisibilityWatcher() = default;
};

WalkedList<VisibilityWatcher*>& GetWatchersOfBounds();

} // namespace Nuvak
