#include "Runtime/Loading/PersistentManager.h"

#include "Platform/Clock.h"
#include "Runtime/Loading/AwakeQueue.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

static PersistentManager* persistentManager = nullptr;

PersistentManager* GetPersistentManager() { return persistentManager; }

PersistentManager::PersistentManager() {
    persistentManager = this;
    SetObjectSource(this);
}

PersistentManager::~PersistentManager() {
    persistentManager = nullptr;
    SetObjectSource(nullptr);
    for (const PendingObject& pending : m_Pending) delete pending.object;
}

static bool CanProduceClass(int classID) {
    const RegisteredClass* record = FindRegisteredClass(classID);
    return record && record->create;
}

/// Turns the pointers of the file that is being read into instance IDs.
class PersistentManager::FilePointers final : public PointerConverter {
public:
    FilePointers(Remapper& remapper, const StoredObject& stored) : m_Remapper(remapper), m_Stored(stored) {}

    int ToInstanceID(SerializedPointer pointer) override {
        if (pointer.pathID == 0) return 0;
        const OpenFile& open = *m_Stored.open;
        if (pointer.fileID == 0) {
            if (m_Stored.firstNewID == 0) return m_Remapper.GetOrCreateInstanceID({open.slot, pointer.pathID});
            const SerializedFile::Entry* target = open.file->FindObject(pointer.pathID);
            return target ? m_Stored.firstNewID + 2 * open.file->GetIndex(*target) : 0;
        }
        const auto external = static_cast<size_t>(pointer.fileID) - 1;
        if (external >= open.externalSlots.size()) return 0;
        return m_Remapper.GetOrCreateInstanceID({open.externalSlots[external], pointer.pathID});
    }

private:
    Remapper& m_Remapper;
    const StoredObject& m_Stored;
};

// Files

int PersistentManager::GetSlot(const std::string& path) {
    const auto [entry, isNew] = m_SlotsByPath.try_emplace(ToLowerCopy(path), static_cast<int>(m_Slots.size()));
    if (isNew) m_Slots.push_back({.path = path, .open = nullptr});
    return entry->second;
}

std::shared_ptr<PersistentManager::OpenFile> PersistentManager::Open(int slot) {
    const FileSlot& fileSlot = m_Slots[static_cast<size_t>(slot)];
    if (fileSlot.open || fileSlot.path.empty()) return fileSlot.open;

    const auto remapped = m_PathRemap.find(ToLowerCopy(fileSlot.path));
    const std::string path = MakeAbsolutePath(remapped == m_PathRemap.end() ? fileSlot.path : remapped->second);
    if (!IsRegularFile(path)) return nullptr;
    const bool isBuiltin = CompareNoCase(fileSlot.path, kBuiltinResourcesPath) == 0;
    auto file =
        SerializedFile::Open(path, isBuiltin ? SerializedFileKind::BuiltinResources : SerializedFileKind::Ordinary);
    if (!file) return nullptr;

    auto open = std::make_shared<OpenFile>(OpenFile{.slot = slot, .file = std::move(file), .externalSlots = {}});
    for (const std::string& external : open->file->GetExternalPaths()) open->externalSlots.push_back(GetSlot(external));
    return m_Slots[static_cast<size_t>(slot)].open = std::move(open);
}

void PersistentManager::SetPathRemap(const std::string& from, const std::string& to) {
    std::scoped_lock lock(m_Mutex);
    if (to.empty())
        m_PathRemap.erase(ToLowerCopy(from));
    else
        m_PathRemap.try_emplace(ToLowerCopy(from), to);
}

void PersistentManager::CloseFile(const std::string& path) {
    std::scoped_lock lock(m_Mutex);
    m_Slots[static_cast<size_t>(GetSlot(path))].open = nullptr;
}

void PersistentManager::UnloadUnusedFiles() {
    std::scoped_lock lock(m_Mutex);
    int closed = 0;
    for (FileSlot& slot : m_Slots)
        if (std::exchange(slot.open, nullptr)) ++closed;
    ConsolePrintf(
        "Unloading %d Unused Serialized files (Serialized files now loaded: %d / Dirty serialized files: %d)\n", closed,
        0, 0);
}

// Instance IDs

int PersistentManager::GetInstanceIDOfStoredObject(const std::string& path, int pathID) {
    std::scoped_lock lock(m_Mutex);
    return m_Remapper.GetOrCreateInstanceID({GetSlot(path), pathID});
}

int PersistentManager::GetStoredClassID(const std::string& path, int pathID) {
    std::scoped_lock lock(m_Mutex);
    const auto open = Open(GetSlot(path));
    const SerializedFile::Entry* entry = open ? open->file->FindObject(pathID) : nullptr;
    return entry ? entry->classID : -1;
}

void PersistentManager::ReserveInstanceIDRange() {
    std::scoped_lock lock(m_Mutex);
    m_Remapper.RaiseHighestInstanceID(10000);
    Object::LowerInstanceIDCounter();
}

PersistentManager::StoredObject PersistentManager::FindStoredObject(int instanceID) {
    StoredObject stored;
    if (const FileAndLocalID* location = m_Remapper.Find(instanceID)) {
        const int pathID = location->pathID;
        stored.open = Open(location->slot);
        if (stored.open) stored.entry = stored.open->file->FindObject(pathID);
    } else if (m_NewObjectsFile && instanceID >= m_FirstNewID) {
        const auto& entries = m_NewObjectsFile->file->GetEntries();
        const auto index = static_cast<size_t>(instanceID - m_FirstNewID) / 2;
        if (index < entries.size())
            stored = {.open = m_NewObjectsFile, .entry = &entries[index], .firstNewID = m_FirstNewID};
    }
    return stored;
}

bool PersistentManager::CanLoadObject(int instanceID) {
    std::scoped_lock lock(m_Mutex);
    if (FindPendingObject(instanceID) != m_Pending.end()) return true;
    const StoredObject stored = FindStoredObject(instanceID);
    return stored.entry && CanProduceClass(stored.entry->classID);
}

void PersistentManager::ForgetPersistentObject(int instanceID) {
    std::scoped_lock lock(m_Mutex);
    const StoredObject stored = FindStoredObject(instanceID);
    if (stored.entry) stored.open->file->MarkObjectDeleted(stored.entry->pathID);
    m_Remapper.Remove(instanceID);
}

// Reading

void PersistentManager::Fill(Object& object, const StoredObject& stored) {
    object.SetPersistent(stored.firstNewID == 0);
    FilePointers pointers(m_Remapper, stored);
    stored.open->file->ReadObject(*stored.entry, object, pointers);
}

Object* PersistentManager::ReadObject(int instanceID) {
    AwakeMode mode = kAwakeLoadedOnThread;
    Object* object = nullptr;
    {
        std::scoped_lock lock(m_Mutex);
        if (const auto pending = FindPendingObject(instanceID); pending != m_Pending.end()) {
            object = pending->object;
            m_Pending.erase(pending);
            Object::InsertIntoIDMap({&object, 1});
        } else {
            const StoredObject stored = FindStoredObject(instanceID);
            if (!stored.entry) return nullptr;
            mode = kAwakeLoaded;
            // In the map before it is filled, so that whatever it loads meanwhile can point back at it.
            object = Object::CreateObjectOfClass(stored.entry->classID, instanceID);
            if (!object) {
                ReportMessage("Could not produce class with ID " + std::to_string(stored.entry->classID));
                return nullptr;
            }
            Fill(*object, stored);
        }
    }
    object->CheckConsistency();
    object->Awake(mode);
    return Object::LookUpInstanceID(instanceID); // it may have destroyed itself
}

bool PersistentManager::ReloadObjectFromFile(Object& object) {
    {
        std::scoped_lock lock(m_Mutex);
        if (!m_Remapper.Find(object.GetInstanceID())) {
            ReportMessage("Trying to reload asset from disk that is not stored on disk");
            return false;
        }
        const StoredObject stored = FindStoredObject(object.GetInstanceID());
        if (!stored.entry) {
            ReportMessage("Trying to reload asset but can't find object on disk");
            return false;
        }
        Fill(object, stored);
    }
    object.CheckConsistency();
    object.Awake(kAwakeLoaded);
    return true;
}

Object* PersistentManager::ReadPendingObject(int instanceID, const StoredObject& stored) {
    Object* object = Object::ProduceObject(stored.entry->classID, instanceID);
    if (!object) return nullptr;
    // Among the others before it is filled, for the same reason as above.
    auto next = m_Pending.end(); // almost always: IDs are read in ascending order
    while (next != m_Pending.begin() && std::prev(next)->instanceID > instanceID) --next;
    m_Pending.insert(next, {instanceID, object});
    Fill(*object, stored);
    object->AwakeOnLoadingThread();
    return object;
}

Object* PersistentManager::ReadObjectForLoadingThread(int instanceID) {
    std::scoped_lock lock(m_Mutex);
    if (const auto pending = FindPendingObject(instanceID); pending != m_Pending.end()) return pending->object;
    if (Object* object = Object::LookUpInstanceIDLocked(instanceID)) return object;
    const StoredObject stored = FindStoredObject(instanceID);
    return stored.entry ? ReadPendingObject(instanceID, stored) : nullptr;
}

void PersistentManager::ReadObjectsForLoadingThread(std::span<const int> instanceIDs) {
    for (const int instanceID : instanceIDs) ReadObjectForLoadingThread(instanceID);
}

bool PersistentManager::ReadAllObjectsOfFile(const std::string& path) {
    m_Mutex.lock();
    const auto open = Open(GetSlot(path));
    m_Mutex.unlock();
    if (!open) return false;
    for (const SerializedFile::Entry& entry : open->file->GetEntries()) {
        std::scoped_lock lock(m_Mutex);
        if (!entry.isDestroyed && CanProduceClass(entry.classID))
            ReadObjectForLoadingThread(m_Remapper.GetOrCreateInstanceID({open->slot, entry.pathID}));
    }
    return true;
}

bool PersistentManager::ReadFileAsNewObjects(const std::string& path, const std::function<bool(int classID)>& isWanted,
                                             std::vector<int>& instanceIDs) {
    std::unique_lock lock(m_Mutex);
    const auto open = Open(GetSlot(path));
    if (!open) return false;
    const auto& entries = open->file->GetEntries();
    StoredObject stored{.open = open, .entry = nullptr, .firstNewID = m_Remapper.ReserveInstanceIDs(entries.size())};
    if (stored.firstNewID == 0) {
        ReportMessage("No instance IDs are left for the objects of '" + path + "'");
        return false;
    }
    m_NewObjectsFile = open;
    m_FirstNewID = stored.firstNewID;
    int instanceID = stored.firstNewID;
    for (const SerializedFile::Entry& entry : entries) {
        if (!entry.isDestroyed && CanProduceClass(entry.classID) && isWanted(entry.classID)) {
            stored.entry = &entry;
            if (FindPendingObject(instanceID) == m_Pending.end()) ReadPendingObject(instanceID, stored);
            instanceIDs.push_back(instanceID);
            m_Mutex.LetOthersIn();
        }
        instanceID += 2;
    }
    m_NewObjectsFile = nullptr;
    return true;
}

// Integration

std::deque<PersistentManager::PendingObject>::iterator PersistentManager::FindPendingObject(int instanceID) {
    if (m_Pending.empty() || instanceID > m_Pending.back().instanceID) return m_Pending.end();
    const auto found = std::ranges::lower_bound(m_Pending, instanceID, {}, &PendingObject::instanceID);
    return found != m_Pending.end() && found->instanceID == instanceID ? found : m_Pending.end();
}

bool PersistentManager::IntegratePendingObjects(double seconds) {
    const double end = MonotonicSeconds() + seconds;
    for (int instanceID = 0;; ReadObject(instanceID)) {
        std::scoped_lock lock(m_Mutex);
        if (m_Pending.empty()) return true;
        if (instanceID != 0 && MonotonicSeconds() >= end) return false;
        instanceID = m_Pending.front().instanceID;
    }
}

void PersistentManager::IntegrateAllPendingObjects() {
    std::vector<Object*> objects;
    {
        std::scoped_lock lock(m_Mutex);
        for (const PendingObject& pending : m_Pending) objects.push_back(pending.object);
        m_Pending.clear();
        Object::InsertIntoIDMap(objects);
    }
    AwakeQueue queue;
    for (Object* object : objects) {
        object->CheckConsistency();
        queue.Add(*object);
    }
    queue.AwakeAll(kAwakeLoadedOnThread);
}
