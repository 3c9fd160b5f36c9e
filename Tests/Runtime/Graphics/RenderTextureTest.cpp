#include "Runtime/Graphics/RenderTexture.h"

#include "Runtime/Graphics/RenderBufferManager.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Graphics/GraphicsTest.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

Owned<RenderTexture> MakeRenderTexture(int width, int height, RenderTextureFormat format = kRenderTextureARGB32) {
    Owned<RenderTexture> texture(CreateObject<RenderTexture>());
    texture->SetWidth(width);
    texture->SetHeight(height);
    texture->SetColorFormat(format);
    texture->Awake(kAwakeInstantiated);
    return texture;
}

class RenderTextureTest : public GraphicsTest {};

} // namespace

TEST_F(RenderTextureTest, WhatIsDrawnIntoItCanBeShown) {
    GfxDevice& device = GetGfxDevice();
    for (const RenderTextureFormat format : {kRenderTextureARGB32, kRenderTextureRGB565}) {
        const auto texture = MakeRenderTexture(32, 16, format);
        EXPECT_TRUE(RenderTexture::SetActive(texture.get()));
        EXPECT_FALSE(RenderTexture::SetActive(texture.get()));
        EXPECT_EQ(RenderTexture::GetActive(), texture.get());
        EXPECT_EQ(device.GetViewport().width, 32);
        device.Clear(kClearAllBuffers, ColorRGBAf::kRed);

        EXPECT_TRUE(RenderTexture::SetActive(nullptr));
        EXPECT_EQ(device.GetViewport().width, kWidth);
        device.Clear(kClearAllBuffers, ColorRGBAf::kBlack);
        DrawTexture(texture->GetTextureID(), {0, 0, 32, 16});
        EXPECT_EQ(ReadPixel(31, 15), 0xFF0000FFu);
        EXPECT_EQ(ReadPixel(32, 15), 0x000000FFu);
    }
}

TEST_F(RenderTextureTest, GrabsWhatWasDrawn) {
    GetGfxDevice().SetScissorRect({0, 0, 8, 8});
    GetGfxDevice().Clear(kClearAllBuffers, ColorRGBAf::kRed);
    GetGfxDevice().DisableScissor();
    const auto texture = MakeRenderTexture(64, 64);
    texture->GrabPixels({-10, -10, 100, 100});
    texture->GrabPixels({500, 0, -3, 5}); // nothing
    DrawTexture(texture->GetTextureID(), {100, 0, 64, 64});
    EXPECT_EQ(ReadPixel(107, 7), 0xFF0000FFu);
    EXPECT_EQ(ReadPixel(108, 7), 0x000000FFu);
}

TEST_F(RenderTextureTest, FitsTheDeviceOrIsRefused) {
    const auto absurd = MakeRenderTexture(65536, 64);
    EXPECT_TRUE(absurd->Create());
    EXPECT_EQ(absurd->GetDataWidth(), 4096);

    gGraphicsCaps.maxRenderTextureSize = 1024;
    const auto large = MakeRenderTexture(2048, 1024);
    EXPECT_TRUE(large->Create());
    EXPECT_EQ(large->GetDataWidth(), 1024);
    EXPECT_EQ(large->GetDataHeight(), 512);

    const ReportedMessages reported;
    EXPECT_FALSE(MakeRenderTexture(1500, 1000)->Create());
    EXPECT_FALSE(MakeRenderTexture(64, 64, kRenderTextureDepth)->Create());
    EXPECT_FALSE(MakeRenderTexture(64, 64, static_cast<RenderTextureFormat>(99))->Create());
    large->SetWidth(7);
    large->SetDepthFormat(kDepthBufferNone);
    EXPECT_EQ(large->GetDataWidth(), 1024);
    RenderTexture::SetActive(large.get());
    RenderTexture::GetActive()->Release();
    EXPECT_EQ(RenderTexture::GetActive(), nullptr);
    EXPECT_THAT(reported.messages,
                ElementsAre("RenderTexture.Create failed: requested size is too large.",
                            "RenderTexture.Create failed: format unsupported.",
                            "RenderTexture.Create failed: format unsupported.",
                            "Resizing of render texture that is loaded not supported!",
                            "Setting depth of render texture that is loaded not supported!",
                            "Releasing render texture that is set to be RenderTexture.active!",
                            "RenderTexture warning: Destroying active render texture. Switching to main context."));
}

TEST_F(RenderTextureTest, TemporaryTexturesAreLentAgainUntilTheyAreOld) {
    RenderBufferManager manager;
    const auto borrow = [&](int width) {
        return manager.GetTempBuffer(width, 16, kDepthBufferNone, kRenderTextureDefault);
    };
    RenderTexture* first = borrow(16);
    RenderTexture* second = borrow(16);
    EXPECT_NE(first, second);
    EXPECT_EQ(second->GetName(), "TempBuffer 2");
    EXPECT_EQ(borrow(-1)->GetDataWidth(), kWidth); // that of the viewport

    manager.ReleaseTempBuffer(first);
    manager.ReleaseTempBuffer(second);
    EXPECT_NE(borrow(32), first);
    EXPECT_EQ(borrow(16), first);

    const int instanceID = second->GetInstanceID();
    for (int frame = 0; frame < 15; ++frame) manager.GarbageCollect();
    EXPECT_TRUE(Object::LookUpInstanceID(instanceID));
    manager.GarbageCollect();
    EXPECT_FALSE(Object::LookUpInstanceID(instanceID));

    const ReportedMessages reported;
    const auto foreign = MakeRenderTexture(16, 16);
    manager.ReleaseTempBuffer(foreign.get());
    EXPECT_THAT(reported.messages,
                ElementsAre("Attempting to release RenderTexture that were not gotten as a temp buffer"));
    manager.Cleanup();
    EXPECT_EQ(FindAllObjects<RenderTexture>(), std::vector{foreign.get()});
}

TEST_F(RenderTextureTest, TemporaryCubesAreSquareAndNoSubstituteForFlatTextures) {
    RenderBufferManager manager;
    const auto borrow = [&](int width, int height, bool isCubemap) {
        return manager.GetTempBuffer(width, height, kDepthBufferNone, kRenderTextureARGB32, isCubemap);
    };
    for (const auto& [width, height] : {std::pair(64, 32), {48, 48}, {-1, -1}})
        EXPECT_FALSE(borrow(width, height, true));
    RenderTexture* cube = borrow(64, 64, true);
    EXPECT_EQ(cube->GetDimension(), kTextureDimensionCube);
    manager.ReleaseTempBuffer(cube);
    EXPECT_NE(borrow(64, 64, false), cube);
    EXPECT_EQ(borrow(64, 64, true), cube);
    manager.Cleanup();
}
