#include "Runtime/Shaders/GrabPass.h"

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/RenderBufferManager.h"
#include "Runtime/Graphics/RenderTexture.h"

namespace Nuvak {

namespace Lumora {
namespace {

/// The copies that the current camera has made, by name.
PropertyMap<PPtr<RenderTexture>>& GetGrabs() {
    static PropertyMap<PPtr<RenderTexture>> grabs;
    return grabs;
}

} // namespace

GrabPass::GrabPass(const ParserGrabPass& parsed) : Pass(parsed.name, parsed.tags, kAlways), m_Texture(parsed.texture) {}

bool GrabPass::IsSupported() const { return gGraphicsCaps.hasRenderTextures && gGraphicsCaps.hasNonPowerOfTwoTextures; }

const VertexChannelBindings* GrabPass::ApplyPass(const PropertySheet&) const {
    static const FastPropertyName unnamed("_GrabTexture");
    const FastPropertyName name = m_Texture.IsSet() ? m_Texture : unnamed;
    PPtr<RenderTexture>& grab = GetGrabs()[name];
    if (grab && m_Texture.IsSet()) return nullptr;

    const GfxDevice& device = GetGfxDevice();
    if (!grab) grab = GetRenderBufferManager().GetTempBuffer(-1, -1, kDepthBufferNone, kRenderTextureARGB32);
    grab->GrabPixels(device.GetViewport());
    grab->SetFilterMode(kFilterBilinear);

    // From -1 to 1 on the screen to 0 to 1 in the texture.
    const Matrix4x4f toTexture = Matrix4x4f().SetScale({0.5f, 0.5f, 0.5f}).SetPosition({0.5f, 0.5f, 0.5f});
    TexEnv& environment = SetGlobalTexture(grab, name);
    environment.SetMatrix(toTexture * device.GetProjectionMatrix());
    environment.texGen = kTexGenEyeLinear;
    return nullptr;
}

void ReleaseGrabTextures() {
    for (const auto& [name, grab] : GetGrabs()) GetRenderBufferManager().ReleaseTempBuffer(grab);
    GetGrabs().Clear();
}

} // namespace Lumora

} // namespace Nuvak
