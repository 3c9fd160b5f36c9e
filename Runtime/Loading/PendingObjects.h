#pragma once

#include "Runtime/BaseClasses/Object.h"

namespace Nuvak {

/// Objects that were read on the loading thread and wait for the main thread, by ascending instance ID. They are mostly
/// read in that order, so an object is added at the end; one that is taken leaves a hole until all are.
class PendingObjects {
public:
    bool IsEmpty() const { return m_First == m_Entries.size(); }
    /// Where taking them in their order begins. Not for an empty list.
    int GetFirstInstanceID() const { return m_Entries[m_First].instanceID; }
    /// Null for an object that doesn't wait here.
    Object* Find(int instanceID) const { return FollowsAll(instanceID) ? nullptr : Search(instanceID); }

    void Reserve(size_t count) { m_Entries.reserve(m_Entries.size() + count); }
    void Add(Object& object) {
        if (FollowsAll(object.GetInstanceID()))
            m_Entries.emplace_back(object);
        else
            Insert(object);
    }
    /// The same as Find, but the object waits no longer.
    Object* Take(int instanceID);
    std::vector<ObjectEntry> TakeAll();

private:
    bool FollowsAll(int instanceID) const { return m_Entries.empty() || instanceID > m_Entries.back().instanceID; }
    size_t GetPosition(int instanceID) const;
    Object* Search(int instanceID) const;
    void Insert(Object& object);

    std::vector<ObjectEntry> m_Entries;
    size_t m_First = 0; // there are only holes before it
};

} // namespace Nuvak
