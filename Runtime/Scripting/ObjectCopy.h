#pragma once

#include "Runtime/Scripting/CloneObject.h"
#include "Runtime/Utilities/FrameArena.h"

namespace Nuvak {

/// CloneObjectImpl in two steps, for those who change a copy before its scripts see it.
class ObjectCopy {
public:
    ObjectCopy(Object& source, const WorldPose* pose);

    /// The copy of the source itself.
    Object& GetObject() const { return *m_Copies.front().object; }
    /// Answers with that; null when a script destroyed it at once.
    Object* Awake();

private:
    KeepDeletedObjects m_Keep;
    std::pmr::vector<ObjectEntry> m_Copies{&GetFrameArena()};
};

} // namespace Nuvak
