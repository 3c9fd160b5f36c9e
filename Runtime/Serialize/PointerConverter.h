#pragma once

namespace Nuvak {

/// A pointer between objects as a file stores it: which file (0 this one, n its n-th external), which object in it.
struct SerializedPointer {
    int fileID = 0;
    int pathID = 0;
};

/// Turns pointers between their form in memory, an instance ID, and their form in the file that is being read or
/// written. As it stands here, the instance ID itself is stored.
class PointerConverter {
public:
    virtual ~PointerConverter() = default;
    virtual int ToInstanceID(SerializedPointer pointer) { return pointer.fileID; }
    virtual SerializedPointer FromInstanceID(int instanceID) { return {.fileID = instanceID, .pathID = 0}; }
};

} // namespace Nuvak
