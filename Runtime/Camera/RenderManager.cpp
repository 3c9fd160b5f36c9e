#include "Runtime/Camera/RenderManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Camera/Camera.h"

void RenderManager::AddCamera(Camera& camera) {
    RemoveCamera(camera);
    const auto isDeeper = [&](const Camera* other) { return other->GetDepth() > camera.GetDepth(); };
    m_Cameras.insert(std::ranges::find_if(m_Cameras, isDeeper), &camera);
}

void RenderManager::RemoveCamera(Camera& camera) { std::erase(m_Cameras, &camera); }

void RenderManager::RenderOffscreenCameras() {
    RenderCamerasOfKind(true);
    RenderTexture::SetActive(nullptr);
}

void RenderManager::RenderCameras() { RenderCamerasOfKind(false); }

void RenderManager::RenderCamerasOfKind(bool offscreen) {
    const KeepDeletedObjects keep;
    m_DueCameras.clear();
    for (Camera* camera : m_Cameras)
        if ((camera->GetTargetTexture() != nullptr) == offscreen) m_DueCameras.push_back(camera);
    for (Camera* camera : m_DueCameras)
        if (camera->IsRegistered()) camera->Render();
}

void RenderManager::RemoveRenderable(Renderable& renderable) {
    std::erase_if(m_Renderables, [&](const auto& entry) { return entry.second == &renderable; });
}

template <class TransferFunction> void RenderManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

IMPLEMENT_CLASS(RenderManager)
