#pragma once

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Tests/OffscreenWindow.h"

#include <gtest/gtest.h>

#include <memory>

namespace Nuvak {
inline namespace Tests {

/// Destroys the object when it goes.
struct ObjectDeleter {
    void operator()(Object* object) const { Object::DeleteObject(object); }
};
template <class T> using Owned = std::unique_ptr<T, ObjectDeleter>;

/// For tests that need a device: a window without a display, black at first.
class GraphicsTest : public testing::Test {
protected:
    static constexpr int kWidth = 256, kHeight = 128;

    explicit GraphicsTest(int width = kWidth, int height = kHeight) : m_Window(width, height) {
        GetScreenManager().SetSize(width, height);
        InitializeGfxDevice();
        GetGfxDevice().SetViewport({0, 0, width, height});
        GetGfxDevice().Clear(kClearAllBuffers, ColorRGBAf::kBlack);
    }

    /// Fills a part of the target with a part of a texture, from its lower left to (u, v).
    static void DrawTexture(int textureID, const PixelRectangle& place, float u = 1, float v = 1,
                            const BlendStateDesc& blend = {}) {
        GfxDevice& device = GetGfxDevice();
        device.SetViewport(place);
        device.SetBlendState(device.CreateBlendState(blend), 0);
        device.SetDepthState(device.CreateDepthState({false, kCompareAlways}));
        device.SetRasterState(device.CreateRasterState({}));
        const TextureStage stage = {.textureID = textureID};
        device.SetTextureCombiners({&stage, 1});
        device.ImmediateBegin(kImmediateQuads);
        for (const auto& [x, y] : {std::pair(0, 0), {0, 1}, {1, 1}, {1, 0}}) {
            device.ImmediateTexCoordAll(static_cast<float>(x) * u, static_cast<float>(y) * v);
            device.ImmediateVertex(static_cast<float>(x * 2 - 1), static_cast<float>(y * 2 - 1), 0);
        }
        device.ImmediateEnd();
    }

private:
    OffscreenWindow m_Window;
};

} // namespace Tests
} // namespace Nuvak
