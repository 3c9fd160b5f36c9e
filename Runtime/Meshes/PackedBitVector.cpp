#include "Runtime/Meshes/PackedBitVector.h"

#include "Runtime/Meshes/BitUnpacker.h"

#include <algorithm>
#include <array>
#include <bit>

namespace Nuvak {

namespace {

constexpr int kMostBits = 32;
constexpr int kQuaternionBits = 32;

constexpr uint64_t GetMask(int bits) { return (uint64_t{1} << bits) - 1; }

class BitWriter {
public:
    BitWriter(std::vector<uint8_t>& bytes, size_t bitCount) : m_Bytes(bytes) { bytes.assign((bitCount + 7) / 8, 0); }

    /// The value must fit into the bits.
    void Write(uint32_t value, int bits) {
        size_t byte = m_Position / 8;
        for (uint64_t rest = uint64_t{value} << m_Position % 8; rest; rest >>= 8)
            m_Bytes[byte++] |= static_cast<uint8_t>(rest);
        m_Position += bits;
    }

private:
    std::vector<uint8_t>& m_Bytes;
    size_t m_Position = 0;
};

bool HoldsItems(const BitUnpacker& reader, size_t items, int bits) {
    return bits <= kMostBits && items * bits <= reader.GetBitsLeft();
}

/// The step at or below a share of the whole range. The first for what is no number.
uint32_t Quantize(double share, int bits) {
    return share > 0 ? static_cast<uint32_t>(static_cast<double>(GetMask(bits)) * std::min(share, 1.0)) : 0;
}

double Dequantize(uint32_t step, int bits) { return bits > 0 ? step / static_cast<double>(GetMask(bits)) : 0; }

int GetComponentBits(int component, int largest) { return component == (largest + 1) % 4 ? 9 : 10; }

} // namespace

void PackedBitVectorFloat::PackFloats(std::span<const float> values, int bits, bool followRange) {
    float least = kInfinity, most = -kInfinity;
    for (const float value : values)
        if (std::isfinite(value)) least = std::min(least, value), most = std::max(most, value);
    m_Start = least <= most ? least : 0;
    m_Range = least <= most ? most - least : 0;
    if (followRange) bits = static_cast<int>(std::clamp<float>(bits + std::ceil(std::log2(m_Range)), 0, kMostBits));
    m_BitSize = static_cast<uint8_t>(bits);
    m_NumItems = static_cast<uint32_t>(values.size());

    BitWriter writer(m_Data, values.size() * bits);
    for (const float value : values) writer.Write(Quantize((double{value} - m_Start) / m_Range, bits), bits);
}

std::vector<float> PackedBitVectorFloat::UnpackFloats(size_t mostItems) const {
    BitUnpacker reader(m_Data);
    if (m_NumItems > mostItems || !HoldsItems(reader, m_NumItems, m_BitSize) || !std::isfinite(m_Start + m_Range))
        return {};
    std::vector<float> values(m_NumItems);
    for (float& value : values)
        value = static_cast<float>(m_Start + m_Range * Dequantize(reader.Read(m_BitSize), m_BitSize));
    return values;
}

void PackedBitVectorInt::PackInts(std::span<const uint32_t> values) {
    m_BitSize = values.empty() ? 0 : static_cast<uint8_t>(std::bit_width(std::ranges::max(values)));
    m_NumItems = static_cast<uint32_t>(values.size());
    BitWriter writer(m_Data, values.size() * m_BitSize);
    for (const uint32_t value : values) writer.Write(value, m_BitSize);
}

std::vector<uint32_t> PackedBitVectorInt::UnpackInts(size_t mostItems) const {
    BitUnpacker reader(m_Data);
    if (m_NumItems > mostItems || !HoldsItems(reader, m_NumItems, m_BitSize)) return {};
    std::vector<uint32_t> values(m_NumItems);
    for (uint32_t& value : values) value = reader.Read(m_BitSize);
    return values;
}

void PackedBitVectorQuaternion::PackQuats(std::span<const Quaternionf> rotations) {
    m_NumItems = static_cast<uint32_t>(rotations.size());
    BitWriter writer(m_Data, rotations.size() * kQuaternionBits);
    for (const Quaternionf& rotation : rotations) {
        const std::array components = {rotation.x, rotation.y, rotation.z, rotation.w};
        const auto size = [](float component) { return std::abs(component); };
        const int largest = static_cast<int>(std::ranges::max_element(components, {}, size) - components.begin());
        writer.Write(largest, 2);
        writer.Write(components[largest] < 0, 1);
        for (int i = 0; i < 4; ++i) {
            const int bits = GetComponentBits(i, largest);
            if (i != largest) writer.Write(Quantize((components[i] + 1) * 0.5, bits), bits);
        }
    }
}

std::vector<Quaternionf> PackedBitVectorQuaternion::UnpackQuats() const {
    BitUnpacker reader(m_Data);
    if (!HoldsItems(reader, m_NumItems, kQuaternionBits)) return {};
    std::vector<Quaternionf> rotations(m_NumItems);
    for (Quaternionf& rotation : rotations) {
        const int largest = static_cast<int>(reader.Read(2));
        const float sign = reader.Read(1) ? -1 : 1;
        std::array<float, 4> components;
        float squares = 0;
        for (int i = 0; i < 4; ++i) {
            if (i == largest) continue;
            const int bits = GetComponentBits(i, largest);
            components[i] = static_cast<float>(Dequantize(reader.Read(bits), bits) * 2 - 1);
            squares += components[i] * components[i];
        }
        components[largest] = sign * std::sqrt(std::max(1 - squares, 0.0f));
        rotation = {components[0], components[1], components[2], components[3]};
    }
    return rotations;
}

} // namespace Nuvak
