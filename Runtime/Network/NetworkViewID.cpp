// The packed form: a bit that says "long", after it a 0 (a 1 would be a form of 64 bits), a bit that says "allocated",
// then the level prefix of a scene ID, and the number.
#include "Runtime/Network/NetworkViewID.h"

#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

namespace {

struct FieldWidths {
    int prefix, id;

    bool Hold(const NetworkViewID& viewID) const { return viewID.levelPrefix >> prefix == 0 && viewID.id >> id == 0; }
};

FieldWidths GetWidths(bool isScene, bool isLong) {
    if (isScene) return isLong ? FieldWidths{15, 14} : FieldWidths{4, 10};
    return {0, isLong ? 29 : 14};
}

// A field goes byte by byte from its low end.
void WriteField(BitWriter& message, uint32_t value, int width) {
    for (int done = 0; done < width; done += 8) message.WriteBits(value >> done, std::min(8, width - done));
}
uint32_t ReadField(BitReader& message, int width) {
    uint32_t value = 0;
    for (int done = 0; done < width; done += 8) value |= message.ReadBits(std::min(8, width - done)) << done;
    return value;
}

} // namespace

std::string NetworkViewID::ToString() const {
    return IsSceneID() ? FormatString("SceneID: %u Level Prefix: %u", id, levelPrefix)
                       : FormatString("AllocatedID: %d", static_cast<int>(id));
}

void NetworkViewID::Write(BitWriter& message) const {
    const bool isLong = !GetWidths(IsSceneID(), false).Hold(*this);
    const FieldWidths widths = GetWidths(IsSceneID(), isLong);
    if (!widths.Hold(*this)) return NetworkViewID().Write(message);
    message.WriteBit(isLong);
    if (isLong) message.WriteBit(false);
    message.WriteBit(!IsSceneID());
    WriteField(message, levelPrefix, widths.prefix);
    WriteField(message, id, widths.id);
}

NetworkViewID NetworkViewID::Read(BitReader& message) {
    if (!message.Require(16)) return {};
    const bool isLong = message.ReadBit();
    const bool is64Bits = isLong && message.ReadBit();
    if (isLong && !message.Require(is64Bits ? 62 : 30)) return {};
    const Type type = message.ReadBit() ? Type::Allocated : Type::Scene;
    if (is64Bits) return {.type = type};
    const FieldWidths widths = GetWidths(type == Type::Scene, isLong);
    return {ReadField(message, widths.prefix), ReadField(message, widths.id), type};
}

void ViewIDAllocator::Reset(uint32_t batchSize, NetworkPlayer server, NetworkPlayer self) {
    *this = {};
    m_BatchSize = batchSize;
    m_Server = server;
    m_Self = self;
}

uint32_t ViewIDAllocator::AllocateBatch(NetworkPlayer player) {
    m_BatchOwners.push_back(player);
    return static_cast<uint32_t>(m_BatchOwners.size() - 1);
}

bool ViewIDAllocator::AddBatch(uint32_t batch) {
    const uint64_t end = (uint64_t{batch} + 1) * m_BatchSize;
    if (end - 1 > NetworkViewID::kHighestAllocatedID) return false;
    m_OwnBatches.push_back(batch);
    const uint32_t first = std::max(batch * m_BatchSize, 1u); // 0 is no ID
    if (first < end) m_FreeRanges.push_back({first, static_cast<uint32_t>(end - first)});
    return true;
}

size_t ViewIDAllocator::CountFreeIDs() const {
    size_t count = 0;
    for (const Range& range : m_FreeRanges) count += range.count;
    return count;
}

NetworkViewID ViewIDAllocator::Allocate() {
    if (m_FreeRanges.empty()) return {};
    Range& range = m_FreeRanges.front();
    const NetworkViewID id = {.id = range.first++};
    if (--range.count == 0) m_FreeRanges.pop_front();
    return id;
}

NetworkPlayer ViewIDAllocator::FindOwner(const NetworkViewID& id) const {
    if (id.IsSceneID()) return m_Server;
    if (!id.IsAssigned()) return kNoPlayer;
    const uint32_t batch = id.id / m_BatchSize;
    if (m_Self == m_Server) return batch < m_BatchOwners.size() ? m_BatchOwners[batch] : kNoPlayer;
    return std::ranges::count(m_OwnBatches, batch) > 0 ? m_Self : m_Server;
}

} // namespace Nuvak
