#pragma once

/// A pointer between objects as a file stores it: which file (0 this one, n its n-th external), which object in it.
struct SerializedPointer {
    int fileID = 0;
    int pathID = 0;
};

/// Turns pointers of the file that is being read into instance IDs. Without one, what is stored is the instance ID
/// itself.
class PointerConverter {
public:
    virtual ~PointerConverter() = default;
    virtual int ToInstanceID(SerializedPointer pointer) = 0;
};
