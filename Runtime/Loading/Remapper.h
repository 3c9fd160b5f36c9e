#pragma once

#include "Runtime/Utilities/FlatMap.h"

#include <cstdint>

namespace Nuvak {

/// An object of a file: the file's slot in the persistent manager, and the object's path ID.
struct FileAndLocalID {
    int slot = -1;
    int pathID = 0;
};

/// Gives every stored object that is mentioned an instance ID, which it keeps whether or not it is in memory.
class Remapper {
public:
    /// 0 when no IDs are left.
    int GetOrCreateInstanceID(FileAndLocalID location);
    /// Null for an ID that stands for no stored object.
    const FileAndLocalID* Find(int instanceID) const { return m_Locations.Find(instanceID >> 1); }
    void Remove(int instanceID);

    /// The first of `count` IDs, in steps of 2, that stand for no stored object; 0 when so many aren't left.
    int ReserveInstanceIDs(size_t count);
    /// New IDs are above this one.
    void RaiseHighestInstanceID(int instanceID);

private:
    static uint64_t GetKey(FileAndLocalID location) {
        return static_cast<uint64_t>(location.slot) << 32 | static_cast<uint32_t>(location.pathID);
    }

    FlatMap<uint64_t, int> m_InstanceIDs;
    FlatMap<int, FileAndLocalID, 0> m_Locations; // by half the instance ID
    int m_HighestInstanceID = 0;
};

} // namespace Nuvak
