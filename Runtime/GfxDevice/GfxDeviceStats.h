// What a frame cost the device.
#pragma once

#include <chrono>
#include <cstdint>

namespace Nuvak {

class GfxDeviceStats {
public:
    using Clock = std::chrono::steady_clock;

    int drawCalls = 0;
    int primitives = 0;          ///< as the callers count them
    int effectivePrimitives = 0; ///< as GL does: with the empty triangles that join strips
    int vertices = 0;
    int batchedObjects = 0;
    int textureBinds = 0;
    int redundantTextureBinds = 0; ///< asked for while the texture was bound already
    int renderTargetChanges = 0;
    int renderTextureGrabs = 0;
    int vertexBufferUploads = 0;
    int vertexBufferUploadBytes = 0;
    // Spent in GL, while timesCalls is set.
    Clock::duration drawTime = {}, clearTime = {};
    Clock::duration stopwatchTime = {};

    // These outlive the frame.
    int64_t renderTextureBytes = 0; ///< held now
    /// Reads the clock before and after each draw and clear. That costs about as much as the device's own part of a
    /// small draw.
    bool timesCalls = false;

    /// Starts the stopwatch, or stops it and adds the time since its start.
    void SetTiming(bool start) {
        if (!start && m_IsTiming) stopwatchTime += Clock::now() - m_Start;
        m_IsTiming = start;
        m_Start = Clock::now();
    }

    /// Makes a call to GL, and adds the time that it takes to one of the sums.
    template <class Call> void Time(Clock::duration& sum, Call call) {
        if (!timesCalls) return call();
        const auto start = Clock::now();
        call();
        sum += Clock::now() - start;
    }

    void ResetFrame() {
        GfxDeviceStats next;
        next.renderTextureBytes = renderTextureBytes;
        next.timesCalls = timesCalls;
        next.m_IsTiming = m_IsTiming;
        next.m_Start = m_Start;
        *this = next;
    }

    struct DrawSize {
        int primitives, effectivePrimitives, vertices;
    };
    void AddDraw(const DrawSize& size) {
        ++drawCalls;
        primitives += size.primitives;
        effectivePrimitives += size.effectivePrimitives;
        vertices += size.vertices;
    }

private:
    bool m_IsTiming = false;
    Clock::time_point m_Start;
};

} // namespace Nuvak
