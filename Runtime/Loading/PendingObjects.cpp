#include "Runtime/Loading/PendingObjects.h"

#include <algorithm>
#include <utility>

/// Of the ID's entry, or of the one that follows it.
size_t PendingObjects::GetPosition(int instanceID) const {
    if (m_Entries.empty() || instanceID > m_Entries.back().instanceID) return m_Entries.size();
    return static_cast<size_t>(std::ranges::lower_bound(m_Entries, instanceID, {}, &ObjectEntry::instanceID) -
                               m_Entries.begin());
}

Object* PendingObjects::Find(int instanceID) const {
    const size_t position = GetPosition(instanceID);
    return position < m_Entries.size() && m_Entries[position].instanceID == instanceID ? m_Entries[position].object
                                                                                       : nullptr;
}

void PendingObjects::Add(Object& object) {
    const size_t position = GetPosition(object.GetInstanceID());
    if (position == m_Entries.size())
        m_Entries.emplace_back(object);
    else if (m_Entries[position].instanceID == object.GetInstanceID())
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
