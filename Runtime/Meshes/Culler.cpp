#include "Runtime/Meshes/Culler.h"

#include "Runtime/Meshes/Scene.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

void Culler::Cull(const CullingView& view, const RenderingScope&) {
    GetScene().Cull(view, m_Visible);
    for (Renderer* renderer : m_Visible)
        if (renderer->WantsWillRenderObject() && renderer->IsVisible())
            renderer->GetGameObject()->DispatchMessage("OnWillRenderObject");
}

void Culler::Flush() {
    if (RenderingScope::IsRendering())
        ReportMessage("Flushing Culler but we havent completed rendering. Are you setting material.shader inside of a "
                      "Render call?");
    if (auto* scene = GetManager<Scene>()) scene->ReleaseAllVisibilityNodes();
}

} // namespace Nuvak
