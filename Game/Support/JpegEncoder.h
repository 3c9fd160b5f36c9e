#pragma once

#include <atomic>
#include <string>
#include <thread>

namespace Nuvak {
class Texture2D;
}

using namespace Nuvak;

/// Makes a baseline JPEG file of a texture on a thread of its own, while frames go on:
///
///     JpegEncoder encoder(texture, 75);
///     while (!encoder.IsDone()) co_yield nullptr;
///     level.Data = encoder.GetBytes();
class JpegEncoder {
public:
    /// The pixels are copied: the texture may change or go at once. Qualities run from 1 to 100.
    JpegEncoder(const Texture2D& texture, float quality);

    bool IsDone() const { return m_Done.load(std::memory_order_acquire); }
    /// Empty, with an error in the log, until it is done.
    std::string GetBytes() const;

private:
    std::string m_Bytes;
    std::atomic<bool> m_Done = false;
    std::jthread m_Worker; ///< last, so that it has ended before the others go
};
