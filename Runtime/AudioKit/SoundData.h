#pragma once

#include "Runtime/Utilities/File.h"

#include <vector>

namespace Nuvak {

/// The bytes of a sound file, wherever they lie. Several threads read them at once.
class SoundData {
public:
    virtual ~SoundData() = default;

    virtual size_t GetSize() const = 0;
    /// How many of the bytes are there by now: fewer than all while a download runs.
    virtual size_t GetArrivedSize() const { return GetSize(); }
    /// Copies what is there of the bytes from a position on, and says how many that were.
    virtual size_t Read(size_t position, void* buffer, size_t size) const = 0;

    bool IsComplete() const { return GetArrivedSize() == GetSize(); }

    /// Whatever they look like. Else the bytes themselves say what they are.
    bool isMPEG = false;
};

std::shared_ptr<SoundData> MakeMemorySoundData(KeptBytes bytes);
std::shared_ptr<SoundData> MakeMemorySoundData(std::vector<uint8_t> bytes);

} // namespace Nuvak
