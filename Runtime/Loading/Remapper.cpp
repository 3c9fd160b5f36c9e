#include "Runtime/Loading/Remapper.h"

#include <algorithm>
#include <climits>

namespace Nuvak {

int Remapper::GetOrCreateInstanceID(FileAndLocalID location) {
    if (const int* instanceID = m_InstanceIDs.Find(GetKey(location))) return *instanceID;
    const int instanceID = ReserveInstanceIDs(1);
    if (instanceID == 0) return 0;
    m_InstanceIDs.Insert(GetKey(location), instanceID);
    m_Locations.Insert(instanceID >> 1, location);
    return instanceID;
}

void Remapper::Remove(int instanceID) {
    if (const FileAndLocalID* location = Find(instanceID)) m_InstanceIDs.Erase(GetKey(*location));
    m_Locations.Erase(instanceID >> 1);
}

int Remapper::ReserveInstanceIDs(size_t count) {
    if (count > static_cast<size_t>(INT_MAX - m_HighestInstanceID) / 2) return 0;
    const int first = m_HighestInstanceID + 2;
    m_HighestInstanceID += 2 * static_cast<int>(count);
    return first;
}

void Remapper::RaiseHighestInstanceID(int instanceID) {
    m_HighestInstanceID = std::max(m_HighestInstanceID, instanceID);
}

} // namespace Nuvak
