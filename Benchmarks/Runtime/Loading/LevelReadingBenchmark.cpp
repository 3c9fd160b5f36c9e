// Reading 50,000 game objects with a transform from a file, as a level is read, against a hand-written loop that knows
// both classes. The engine also checks and awakes its objects.

#include "Benchmarks/Pairs.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/FlatMap.h"
#include "Tests/StoredScene.h"
#include "Tests/TemporaryFolder.h"

#include <cstring>
#include <memory>
#include <thread>

#include <malloc.h>

namespace {

constexpr int kCount = 50'000;

/// What a reader without an engine would make: the same fields, as large as the engine's objects, nothing else.
struct BareTransform;
struct BareGameObject {
    virtual ~BareGameObject() = default;
    std::vector<std::pair<int, BareTransform*>> components;
    std::string name;
    uint32_t layer;
    uint16_t tag;
    bool isActive;
    std::byte rest[sizeof(GameObject) - 72];
};
struct BareTransform {
    virtual ~BareTransform() = default;
    BareGameObject* gameObject;
    Quaternionf rotation;
    Vector3f position;
    Vector3f scale;
    std::vector<BareTransform*> children;
    BareTransform* father;
    std::byte rest[sizeof(Transform) - 88];
};
static_assert(sizeof(BareGameObject) == sizeof(GameObject) && sizeof(BareTransform) == sizeof(Transform));

struct BareScene {
    std::vector<BareGameObject*> gameObjects;
    std::vector<BareTransform*> transforms;
    FlatMap<int, void*, 0> objects;

    ~BareScene() {
        for (BareGameObject* gameObject : gameObjects) delete gameObject;
        for (BareTransform* transform : transforms) delete transform;
    }

    void Read(const std::string& path) {
        std::string file;
        ReadWholeFileToString(file, path);
        const char* cursor;
        const auto read = [&]<class T>(T value) {
            std::memcpy(&value, cursor, sizeof(T));
            cursor += sizeof(T);
            return value;
        };
        // Objects alternate, and their path IDs count up from 1: the pointer to one is its place.
        const auto readPathID = [&] {
            read(0);
            return static_cast<size_t>(read(0));
        };
        for (int i = 0; i < kCount; ++i) {
            gameObjects.push_back(new BareGameObject);
            transforms.push_back(new BareTransform);
        }
        const auto getTransform = [&](size_t pathID) { return pathID ? transforms[pathID / 2 - 1] : nullptr; };

        constexpr size_t tableStart = sizeof(SerializedFileHeader) + 8 + 16;
        uint32_t dataOffset;
        std::memcpy(&dataOffset, file.data() + 12, 4);
        dataOffset = __builtin_bswap32(dataOffset);
        objects.Reserve(2 * kCount);
        for (size_t i = 0; i < 2 * kCount; ++i) {
            cursor = file.data() + tableStart + 20 * i + 4;
            cursor = file.data() + dataOffset + read(0);
            if (i % 2 == 0) {
                BareGameObject& gameObject = *gameObjects[i / 2];
                gameObject.components.resize(read(size_t{}) & 0xFFFFFFFF);
                cursor -= 4;
                for (auto& [classID, component] : gameObject.components) {
                    classID = read(0);
                    component = getTransform(readPathID());
                }
                gameObject.layer = read(0u);
                const auto length = read(0u);
                gameObject.name.assign(cursor, length);
                cursor += (length + 3) & ~3u;
                gameObject.tag = read(uint16_t{});
                gameObject.isActive = read(uint8_t{}) != 0;
                objects.Insert(static_cast<int>(i) + 1, &gameObject);
            } else {
                BareTransform& transform = *transforms[i / 2];
                transform.gameObject = gameObjects[readPathID() / 2];
                transform.rotation = read(Quaternionf());
                transform.position = read(Vector3f());
                transform.scale = read(Vector3f());
                transform.children.resize(read(0u));
                for (BareTransform*& child : transform.children) child = getTransform(readPathID());
                transform.father = getTransform(readPathID());
                objects.Insert(static_cast<int>(i) + 1, &transform);
            }
        }
    }
};

size_t GetUsedMemory() { return mallinfo2().uordblks + mallinfo2().hblkhd; }

/// Beside its stored fields a game object with a transform keeps what a frame would else work out or search for: the
/// world matrix, its place among the active objects, the way from IDs to both, and their identity. Names of up to 15
/// letters and up to three components lie within the object, whether or not there are so many.
void ReportMemory(std::span<const SerializedObject> objects, size_t used) {
    double stored = 0;
    for (const SerializedObject& object : objects) stored += static_cast<double>(object.bytes.size()) / kCount;
    const std::pair<const char*, double> parts[] = {
        {"  stored fields", stored},
        {"  kept world matrix", sizeof(Matrix4x4f)},
        {"  class, ID, flags and script handle of both", 2 * sizeof(Object)},
        {"  place among the active objects", sizeof(ListNode<GameObject>)},
        {"  entries of the ID map", 2 * sizeof(Object*)},
    };
    double rest = static_cast<double>(used) / kCount;
    ReportFigure("Memory of a game object with a transform", rest, "bytes");
    for (const auto& [name, size] : parts) {
        ReportFigure(name, size, "bytes");
        rest -= size;
    }
    ReportFigure("  room for name, components and children; padding", rest, "bytes");
}

} // namespace

void BenchmarkLevelReading() {
    const TemporaryFolder folder;
    const std::string path = folder / "level";
    const std::vector<SerializedObject> stored = StoreFamilies(kCount, 10);
    const std::vector<std::byte> bytes = WriteSerializedFile(stored);
    WriteBufferToNewFile(bytes.data(), bytes.size(), path);

    PersistentManager manager;
    std::vector<int> objectIDs;
    const auto take = [&](int, int instanceID) {
        objectIDs.push_back(instanceID);
        return true;
    };
    const auto readLevel = [&] {
        manager.ReadFileAsNewObjects(path, take);
        manager.IntegrateAllPendingObjects();
    };
    auto bareScene = std::make_unique<BareScene>();
    const auto clear = [&] {
        bareScene = std::make_unique<BareScene>();
        ForEachLiving<GameObject>(std::exchange(objectIDs, {}),
                                  [](Object& doomed) { DestroyObjectImmediate(&doomed); });
        manager.CloseFile(path);
    };

    const size_t before = GetUsedMemory();
    readLevel();
    manager.CloseFile(path);
    ReportMemory(stored, GetUsedMemory() - before - objectIDs.capacity() * sizeof(int));

    // Freed memory stays in the process, or the bare way would mostly wait for new pages.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    // Until a process has had a second thread, the C library skips its locks. The player always has one.
    std::thread([] {}).join();
    const auto readBare = [&] { bareScene->Read(path); };
    ComparePairs("Reading a level of 50,000 game objects", 1.6, 101, readLevel, readBare, clear);
    clear();
}
