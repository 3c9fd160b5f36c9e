#include "Runtime/Loading/PendingObjects.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

/// Of the ID's entry, or of the one that follows it.
size_t PendingObjects::GetPosition(int instanceID) const {
    return static_cast<size_t>(std::ranges::lower_bound(m_Entries, instanceID, {}, &ObjectEntry::instanceID) -
                               m_Entries.begin());
}

Object* PendingObjects::Search(int instanceID) const {
    const ObjectEntry& entry = m_Entries[GetPosition(instanceID)];
    return entry.instanceID == instanceID ? entry.object : nullptr;
}

void PendingObjects::Insert(Object& object) {
    const size_t position = GetPosition(object.GetInstanceID());
    if (m_Entries[position].instanceID == object.GetInstanceID())
        m_Entries[position] = ObjectEntry(object);
    else
        m_Entries.emplace(m_Entries.begin() + static_cast<ptrdiff_t>(position), object);
    m_First = std::min(m_First, position);
}

Object* PendingObjects::Take(int instanceID) {
    Object* object = Find(instanceID);
    if (!object) return nullptr;
    m_Entries[GetPosition(instanceID)].object = nullptr;
    while (!IsEmpty() && !m_Entries[m_First].object) ++m_First;
    if (IsEmpty()) TakeAll();
    return object;
}

std::vector<ObjectEntry> PendingObjects::TakeAll() {
    m_First = 0;
    std::vector<ObjectEntry> entries = std::exchange(m_Entries, {});
    std::erase_if(entries, [](const ObjectEntry& entry) { return !entry.object; });
    return entries;
}

} // namespace Nuvak
