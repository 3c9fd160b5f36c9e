#include "Runtime/Meshes/Culler.h"

#include "Runtime/Meshes/Scene.h"
#include "Runtime/Utilities/LogReporter.h"

void Culler::Cull(const Matrix4x4f& worldToClip, uint32_t cullingMask, const RenderingScope&) {
    GetScene().Cull(ExtractProjectionPlanes(worldToClip), cullingMask, m_Visible);
    for (Renderer* renderer : m_Visible)
        if (renderer->WantsWillRenderObject() && renderer->IsVisible())
            renderer->GetGameObject()->DispatchMessage("OnWillRenderObject");
}

void Culler::Flush() {
    if (RenderingScope::IsRendering())
        ReportMessage("Flushing Culler but we havent completed rendering. Are you setting material.shader inside of a "
                      "Render call?");
    if (auto* scene = GetManager<Nuvak::Scene>()) scene->ReleaseAllVisibilityNodes();
}
