#include "Runtime/BaseClasses/TransferUtility.h"

#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Serialize/PPtrVisitTransfer.h"

#include <algorithm>
#include <memory_resource>
#include <unordered_set>

namespace Nuvak {

std::vector<std::byte> WriteObjectToBuffer(Object& object) {
    std::vector<std::byte> bytes;
    bytes.reserve(256); // enough for nearly every component
    BinaryWriteTransfer transfer(bytes);
    object.VirtualTransfer(transfer);
    return bytes;
}

void ReadObjectFromBuffer(Object& object, std::span<const std::byte> bytes) {
    MemoryCacher cache(bytes);
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    object.VirtualTransfer(transfer);
}

void CopySerializedData(Object& source, Object& destination) {
    ReadObjectFromBuffer(destination, WriteObjectToBuffer(source));
    destination.ResetTransientState();
    destination.Awake(kAwakeInstantiated);
}

namespace {

class IDCollectorFunctor final : public GenerateIDFunctor {
public:
    int GenerateInstanceID(int instanceID, uint32_t flags) override {
        if (flags & kStrongReference && instanceID != 0) instanceIDs.push_back(instanceID);
        return instanceID;
    }
    std::vector<int> instanceIDs;
};

class RemapFunctorVectorMap final : public GenerateIDFunctor {
public:
    explicit RemapFunctorVectorMap(std::span<const std::pair<int, int>> newIDs) : m_NewIDs(newIDs) {}

    int GenerateInstanceID(int instanceID, uint32_t flags) override {
        if (flags & kClearWhenCloned) return 0;
        if (flags & kKeepWhenCopied) return instanceID;
        const auto entry = std::ranges::lower_bound(m_NewIDs, instanceID, {}, &std::pair<int, int>::first);
        if (entry != m_NewIDs.end() && entry->first == instanceID) return entry->second;
        return flags & kClearWhenUnmapped ? 0 : instanceID;
    }

private:
    std::span<const std::pair<int, int>> m_NewIDs;
};

} // namespace

std::vector<Object*> CollectStrongReferences(Object& object) {
    std::vector<Object*> found;
    std::pmr::monotonic_buffer_resource memory;
    std::pmr::unordered_set<int> foundIDs(&memory);
    IDCollectorFunctor collector;
    std::vector<int>& waiting = collector.instanceIDs; // not by recursion: hierarchies can be deep
    waiting.push_back(object.GetInstanceID());
    while (!waiting.empty()) {
        const int instanceID = waiting.back();
        waiting.pop_back();
        if (!foundIDs.insert(instanceID).second) continue;
        Object* next = FindOrLoadObject(instanceID);
        if (!next) continue;
        found.push_back(next);
        const auto waitingBefore = std::ssize(waiting);
        PPtrVisitTransfer visit(collector, false);
        next->VirtualTransfer(visit);
        std::reverse(waiting.begin() + waitingBefore, waiting.end());
    }
    return found;
}

void RemapObjectPointers(Object& object, std::span<const std::pair<int, int>> newIDs) {
    RemapFunctorVectorMap remap(newIDs);
    PPtrVisitTransfer visit(remap, true);
    object.VirtualTransfer(visit);
}

} // namespace Nuvak
