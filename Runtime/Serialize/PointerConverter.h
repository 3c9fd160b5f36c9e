#pragma once

/// A pointer between objects as a file stores it: which file (0 this one, n its n-th external), which object in it.
struct SerializedPointer {
    int fileID = 0;
    int pathID = 0;
};

/// Turns pointers between their form in memory, an instance ID, and their form in the file that is being read or
/// written. Without one, transfers store the instance ID itself.
class PointerConverter {
public:
    virtual ~PointerConverter() = default;
    virtual int ToInstanceID(SerializedPointer pointer) = 0;
    virtual SerializedPointer FromInstanceID(int instanceID) = 0;
};
