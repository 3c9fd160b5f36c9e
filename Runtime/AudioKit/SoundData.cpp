#include "Runtime/AudioKit/SoundData.h"

#include <algorithm>

namespace Nuvak {

namespace {

class MemorySoundData : public SoundData {
public:
    explicit MemorySoundData(KeptBytes content) : m_Content(std::move(content)) {}

    size_t GetSize() const override { return m_Content.bytes.size(); }
    size_t Read(size_t position, void* buffer, size_t size) const override {
        const size_t start = std::min(position, GetSize()), count = std::min(size, GetSize() - start);
        std::ranges::copy(m_Content.bytes.subspan(start, count), static_cast<std::byte*>(buffer));
        return count;
    }

private:
    const KeptBytes m_Content;
};

} // namespace

std::shared_ptr<SoundData> MakeMemorySoundData(KeptBytes bytes) {
    return std::make_shared<MemorySoundData>(std::move(bytes));
}

std::shared_ptr<SoundData> MakeMemorySoundData(std::vector<uint8_t> bytes) {
    const auto owner = std::make_shared<const std::vector<uint8_t>>(std::move(bytes));
    return MakeMemorySoundData({std::as_bytes(std::span(*owner)), owner});
}

} // namespace Nuvak
