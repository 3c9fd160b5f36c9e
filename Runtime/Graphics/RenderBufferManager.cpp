#include "Runtime/Graphics/RenderBufferManager.h"

#include "Runtime/Graphics/RenderTexture.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <bit>

namespace Nuvak {

/// Null when somebody else has destroyed it.
static RenderTexture* FindTexture(int instanceID) {
    return DynamicCast<RenderTexture>(Object::LookUpInstanceID(instanceID));
}

RenderTexture* RenderBufferManager::GetTempBuffer(int width, int height, DepthBufferFormat depthFormat,
                                                  RenderTextureFormat colorFormat, bool isCubemap) {
    if (isCubemap && (width <= 0 || width != height || !std::has_single_bit(static_cast<unsigned>(width))))
        return nullptr;
    if (colorFormat == kRenderTextureDefault) colorFormat = GetGfxDevice().GetCurrentColorFormat();
    if (width == -1) width = GetGfxDevice().GetViewport().width;
    if (height == -1) height = GetGfxDevice().GetViewport().height;

    const auto found = std::ranges::find_if(m_Free, [&](const FreeTexture& free) {
        const RenderTexture* texture = FindTexture(free.instanceID);
        return texture && texture->GetDataWidth() == width && texture->GetDataHeight() == height &&
               texture->GetDepthFormat() == depthFormat && texture->GetColorFormat() == colorFormat &&
               texture->GetIsCubemap() == isCubemap;
    });
    RenderTexture* texture;
    if (found != m_Free.end()) {
        texture = FindTexture(found->instanceID);
        m_Free.erase(found);
        GLTextureSettings settings;
        settings.m_WrapMode = kWrapClamp;
        texture->SetSettings(settings);
    } else {
        texture = CreateObject<RenderTexture>();
        texture->SetHideFlags(kDontSave);
        texture->SetName(FormatString("TempBuffer %d", ++m_CreatedCount));
        texture->SetWidth(width);
        texture->SetHeight(height);
        texture->SetColorFormat(colorFormat);
        texture->SetDepthFormat(depthFormat);
        texture->SetIsCubemap(isCubemap);
        texture->Awake(kAwakeInstantiated);
    }
    m_Taken.push_back(texture->GetInstanceID());
    return texture;
}

void RenderBufferManager::ReleaseTempBuffer(RenderTexture* texture) {
    if (!texture) return;
    if (std::erase(m_Taken, texture->GetInstanceID()) == 0) {
        ReportMessage("Attempting to release RenderTexture that were not gotten as a temp buffer", kLogError,
                      texture->GetInstanceID());
        return;
    }
    m_Free.push_back({texture->GetInstanceID(), m_Frame});
}

void RenderBufferManager::GarbageCollect() {
    constexpr int kFramesToKeep = 15;
    ++m_Frame;
    std::erase_if(m_Free, [&](const FreeTexture& free) {
        if (m_Frame - free.lastUse <= kFramesToKeep) return false;
        Object::DeleteObject(FindTexture(free.instanceID));
        return true;
    });
}

void RenderBufferManager::Cleanup() {
    for (const int instanceID : m_Taken) Object::DeleteObject(FindTexture(instanceID));
    for (const FreeTexture& free : m_Free) Object::DeleteObject(FindTexture(free.instanceID));
    m_Taken.clear();
    m_Free.clear();
}

RenderBufferManager& GetRenderBufferManager() {
    static RenderBufferManager manager;
    return manager;
}

} // namespace Nuvak
