// What a frame cost the device.
#pragma once

#include <chrono>
#include <cstdint>

class GfxDeviceStats {
public:
    int drawCalls = 0;
    int primitives = 0;
    int vertices = 0;
    int batchedObjects = 0;
    int textureBinds = 0;
    int redundantTextureBinds = 0; ///< Asked for while the texture was bound already.
    int renderTargetChanges = 0;
    int renderTextureGrabs = 0;
    int vertexBufferUploads = 0;
    int vertexBufferUploadBytes = 0;
    std::chrono::steady_clock::duration drawTime = {}; ///< Spent in GL's draw calls, while timing is on.

    int64_t renderTextureBytes = 0; ///< Held now; it outlives the frame.

    /// Reads the clock before and after each draw call from now on. That costs about as much as the device's own part
    /// of a small draw.
    void SetTiming(bool on) { m_Timing = on; }
    bool IsTiming() const { return m_Timing; }

    /// Adds the time that a draw call takes.
    template <class DrawCall> void AddTimed(DrawCall draw) {
        const auto start = std::chrono::steady_clock::now();
        draw();
        drawTime += std::chrono::steady_clock::now() - start;
    }

    void ResetFrame() {
        GfxDeviceStats next;
        next.renderTextureBytes = renderTextureBytes;
        next.m_Timing = m_Timing;
        *this = next;
    }

    void AddDraw(int primitiveCount, int vertexCount) {
        ++drawCalls;
        primitives += primitiveCount;
        vertices += vertexCount;
    }

private:
    bool m_Timing = false;
};
