// Knows which object lies in which file, and loads it when somebody asks for its instance ID.
//
// Every file that is mentioned gets a slot, every stored object that is mentioned an instance ID, both for the whole
// run. Files are opened when an object of theirs is needed.
//
// What comes from memory under the path of a closed file may be that file again, or a newer one. With the same bytes it
// is the same, and brings what nobody had needed yet. Other bytes get another slot, and so IDs of their own: objects of
// the old file may still be in use.
//
// The loading thread reads whole files while frames go on. What it has read waits here, complete but outside the object
// map, until the main thread integrates it: enters it in the map, checks it and awakes it. One mutex guards all this.
// It is held while an object is read, never while one is checked or awoken.
#pragma once

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/Loading/FairMutex.h"
#include "Runtime/Loading/PendingObjects.h"
#include "Runtime/Loading/Remapper.h"
#include "Runtime/Loading/SerializedFile.h"

#include <functional>
#include <map>

namespace Nuvak {

/// The engine's built-in resources, as content names their file.
inline constexpr std::string_view kBuiltinResourcesPath = "library/nuvak default resources";
/// That file in the Data folder.
inline constexpr std::string_view kBuiltinResourcesFile = "nuvak default resources";

class PersistentManager final : public ObjectSource {
public:
    /// The manager becomes the process's source of objects until it ends.
    PersistentManager();
    ~PersistentManager() override;

    // Paths are told apart without regard to case. The first spelling counts.

    /// Makes `from` mean the file `to`, unless `from` has a target already. An empty `to` removes it.
    void SetPathRemap(const std::string& from, const std::string& to);
    /// Makes `path` mean a file that lies in memory, until CloseFile. Without an owner, the caller keeps the bytes for
    /// as long. False when they are no such file, or another file is open under the path.
    bool LoadMemoryStream(const std::string& path, KeptBytes content, std::optional<KeptBytes> streamedData = {});
    bool IsMemoryStream(const std::string& path);
    void CloseFile(const std::string& path);
    /// Closes the files on disk. They open again when they are needed.
    void UnloadUnusedFiles();

    /// The instance ID of a file's object, whether or not they exist.
    int GetInstanceIDOfStoredObject(const std::string& path, int pathID);
    /// -1 when the file can't be opened or doesn't hold the object.
    int GetStoredClassID(const std::string& path, int pathID);
    /// The instance ID of a file's first object of a class; 0 without one.
    int FindObjectOfClass(const std::string& path, int classID);
    /// The instance ID of a stored picture or font as it is drawn at several times its size; 0 when the data have none.
    int FindLargeForm(int instanceID, int scale);
    /// Keeps the IDs up to 10000 for the global managers, which are loaded by now, and what came with them.
    void ReserveInstanceIDRange();

    Object* ReadObject(int instanceID) override;
    Object* ReadObjectForLoadingThread(int instanceID) override;
    bool CanLoadObject(int instanceID) override;
    Object* FindPendingObject(int instanceID) override;
    void ForgetPersistentObject(int instanceID) override;
    /// Fills an object with what the file of an instance ID holds. False, with a report, when there is no file.
    bool ReadStoredFields(int instanceID, Object& object);

    // For the loading thread. Objects that are in memory or waiting already are passed over.

    /// All objects of a file. False when it can't be opened.
    bool ReadAllObjectsOfFile(const std::string& path);
    /// Makes new objects from those that the caller takes, as if they had been made at run time: they belong to no
    /// file, and the same file gives others the next time. Their pointers to each other lead to the new ones. False,
    /// with a report, when it can't be opened.
    bool ReadFileAsNewObjects(const std::string& path, const std::function<bool(int classID, int instanceID)>& takes);

    // For the main thread.

    /// Integrates what waits, one object after the other, until the time is over. At least one, if there is any.
    /// Says whether nothing is left.
    bool IntegratePendingObjects(double seconds);
    /// Integrates all that waits as one: everything is in the map before anything is checked, and everything is checked
    /// before anything awakes.
    void IntegrateAllPendingObjects();

private:
    /// Whoever reads a whole file keeps it, also while somebody else closes it.
    struct OpenFile {
        int slot;
        std::unique_ptr<SerializedFile> file;
        std::vector<int> externalSlots;     ///< where pointers with file IDs from 1 up lead
        std::vector<KeptBytes> memory = {}; ///< its bytes and those that it streams; empty for a file on disk
    };
    struct FileSlot {
        std::string path;
        std::shared_ptr<OpenFile> open = {}; ///< null while closed
        std::optional<size_t> digest = {};   ///< of the last file that lay in memory and was closed
    };
    struct StoredObject {
        std::shared_ptr<OpenFile> open;
        const SerializedFile::Entry* entry = nullptr; ///< null when there is no such object
        int firstNewID = 0;                           ///< of a file that is read as new objects, else 0
    };
    class FileReader;

    int GetSlot(const std::string& path);
    /// Of the file that a slot's path means.
    const std::string& GetFilePath(int slot) const;
    std::shared_ptr<OpenFile> Open(int slot);
    std::shared_ptr<OpenFile> PutIntoSlot(int slot, std::unique_ptr<SerializedFile> file);
    int MovePathToNewSlot(int slot);
    StoredObject FindStoredObject(int instanceID);

    Object* ReadPendingObject(int instanceID, const SerializedFile::Entry& entry, FileReader& reader);
    void CheckAndAwake(Object& object, AwakeMode mode);

    FairMutex m_Mutex;
    std::vector<FileSlot> m_Slots;
    std::map<std::string, int> m_SlotsByPath;       // by path in lower case
    std::map<std::string, std::string> m_PathRemap; // by path in lower case
    Remapper m_Remapper;
    PendingObjects m_Pending;
    // The file that is being read as new objects: the one at place i of its table has the ID firstNewID + 2i.
    std::shared_ptr<OpenFile> m_NewObjectsFile;
    int m_FirstNewID = 0;

    // Of the main thread.
    int m_CheckDepth = 0;
    std::vector<ObjectEntry> m_CheckedObjects; // that aren't awake yet
};

/// What the user is told about a file of the game that can't be opened.
std::string DescribeUnreadableFile(const std::string& path);

/// The manager of this process; null before start-up and after shutdown.
PersistentManager* GetPersistentManager();

} // namespace Nuvak
