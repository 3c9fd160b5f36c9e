#include "Tools/StreamedData.h"

#include "Runtime/Audio/AudioClip.h"
#include "Tools/AppendBytes.h"
#include "Tools/FieldText.h"

#include <cstring>

namespace Nuvak {

namespace {

uint32_t ReadWord(std::span<const std::byte> object, size_t offset) {
    uint32_t word = 0;
    if (offset + sizeof word > object.size()) throw std::runtime_error("A clip is shorter than its class says.");
    std::memcpy(&word, &object[offset], sizeof word);
    return word;
}

struct DataField {
    size_t start; ///< behind the count
    uint32_t size;
};

/// It is a clip's last field.
std::optional<DataField> FindStreamedData(const ClassLayout& layout, std::span<const std::byte> object) {
    if (layout.classID != AudioClip::kClassID ||
        ReadWord(object, FindFieldOffset(layout.fields, object, "m_Stream")) != AudioClip::kStreamFromDisk)
        return std::nullopt;
    const size_t offset = FindFieldOffset(layout.fields, object, "m_AudioData");
    return DataField{offset + sizeof(uint32_t), ReadWord(object, offset)};
}

} // namespace

void MoveStreamedDataOut(const ClassLayout& layout, std::vector<std::byte>& object,
                         std::vector<std::byte>& streamedData) {
    const std::optional<DataField> field = FindStreamedData(layout, object);
    if (!field) return;
    const auto offset = static_cast<uint32_t>(streamedData.size());
    AppendBytes(streamedData, std::span(object).subspan(field->start, field->size));
    object.resize(field->start);
    Append(object, offset);
}

void MoveStreamedDataBack(const ClassLayout& layout, std::vector<std::byte>& object,
                          std::span<const std::byte> streamedData) {
    const std::optional<DataField> field = FindStreamedData(layout, object);
    if (!field) return;
    const size_t offset = ReadWord(object, field->start);
    if (offset + field->size > streamedData.size())
        throw std::runtime_error("The data of a streamed clip are missing.");
    object.resize(field->start);
    AppendBytes(object, streamedData.subspan(offset, field->size));
}

} // namespace Nuvak
