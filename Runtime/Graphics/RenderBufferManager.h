// Lends render textures for short use: to image filters, for copies of the screen. One that comes back waits for the
// next who wants the same size and formats, and is destroyed after 15 frames without use.
#pragma once

#include "Runtime/GfxDevice/RenderSurface.h"

#include <vector>

namespace Nuvak {

class RenderTexture;

class RenderBufferManager {
public:
    /// A side of -1 takes that of the viewport. The caller gives the texture back with ReleaseTempBuffer. Null for a
    /// cube whose sides aren't one power of two.
    RenderTexture* GetTempBuffer(int width, int height, DepthBufferFormat depthFormat, RenderTextureFormat colorFormat,
                                 bool isCubemap = false);
    /// Null is passed over.
    void ReleaseTempBuffer(RenderTexture* texture);

    /// Once a frame.
    void GarbageCollect();
    /// Destroys all textures, lent ones too.
    void Cleanup();

private:
    struct FreeTexture {
        int instanceID;
        int lastUse; ///< the frame in which it came back
    };

    std::vector<FreeTexture> m_Free; // the oldest first
    std::vector<int> m_Taken;        // instance IDs
    int m_CreatedCount = 0;
    int m_Frame = 0;
};

RenderBufferManager& GetRenderBufferManager();

} // namespace Nuvak
