#pragma once

namespace Nuvak {

class Object;

/// Where objects come from that aren't in memory yet: serialised files. The object map asks it when an ID is missing.
class ObjectSource {
public:
    virtual ~ObjectSource() = default;

    /// Loads the object of an instance ID and awakes it, on the main thread. Null when no file holds it.
    virtual Object* ReadObject(int instanceID) = 0;
    /// Loads it on another thread, where it is only filled; the main thread awakes it later.
    virtual Object* ReadObjectForLoadingThread(int instanceID) = 0;
    virtual bool CanLoadObject(int instanceID) = 0;
    /// One that the calling thread has read and the main thread hasn't taken yet, or null. Loads nothing.
    virtual Object* FindPendingObject(int instanceID) = 0;
    /// The object is being destroyed: its file doesn't produce it again.
    virtual void ForgetPersistentObject(int instanceID) = 0;
};

/// The one source of the process; null before start-up and in programs that read no files.
ObjectSource* GetObjectSource();
void SetObjectSource(ObjectSource* source);

} // namespace Nuvak
