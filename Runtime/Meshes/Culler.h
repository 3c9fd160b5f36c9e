// Finds what one camera sees. Scripts run between culling and drawing, and may disable, destroy or add anything. So a
// camera works inside a RenderingScope, in which nothing is freed: the visible list can't point to freed memory, and
// whoever walks it passes over the renderers that aren't visible any more.
#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <span>
#include <vector>

namespace Nuvak {

class CullingView;
class Renderer;

/// Lives while a camera culls or renders.
class RenderingScope {
public:
    RenderingScope() { ++s_Depth; }
    ~RenderingScope() { --s_Depth; }

    static bool IsRendering() { return s_Depth > 0; }

private:
    KeepDeletedObjects m_Keep;
    static inline int s_Depth = 0;
};

class Culler {
public:
    /// Sends "OnBecameVisible" and then "OnWillRenderObject".
    void Cull(const CullingView& view, const RenderingScope& scope);
    /// Until ClearResults, which comes before the end of the scope.
    std::span<Renderer* const> GetVisibleRenderers() const { return m_Visible; }
    void ClearResults() { m_Visible.clear(); }

    /// Makes all renderers invisible, before a level ends.
    static void Flush();

private:
    std::vector<Renderer*> m_Visible;
};

} // namespace Nuvak
