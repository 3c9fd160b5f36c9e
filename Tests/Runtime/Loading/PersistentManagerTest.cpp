// Also runs under the thread sanitiser.

#include "Runtime/Loading/PersistentManager.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/File.h"
#include "Tests/Damage.h"
#include "Tests/ReportedMessages.h"
#include "Tests/StoredScene.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// Stands in for the components that use their transform when they awake.
class Tree : public Component {
    DECLARE_CLASS(Tree, Component)
public:
    void Awake(AwakeMode) override { m_AwokeWithTransform = GetComponent<Transform>(); }
    bool m_AwokeWithTransform = false;
};

template <class TransferFunction> void Tree::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }
IMPLEMENT_CLASS(Tree)

/// A folder for files, a manager that reads them, and no object left over from one test to the next.
class Loading : public testing::Test {
protected:
    Loading() : m_Folder(FindMemoryFolder() + "/LoadingTest" + std::to_string(getpid()) + "/") {
        std::filesystem::create_directory(m_Folder);
        for (const Object* object : Object::FindAllDerivedObjects(Object::kClassID))
            m_ObjectsBefore.insert(object->GetInstanceID());
    }
    ~Loading() override {
        DestroyLoadedObjects();
        RemovePath(m_Folder);
    }

    std::string Path(const std::string& name) const { return m_Folder + name; }

    std::string Write(const std::string& name, std::span<const std::byte> bytes) const {
        std::ofstream(Path(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        return Path(name);
    }

    /// The game objects of a file as a level has them.
    std::vector<GameObject*> LoadLevel(const std::string& path) {
        std::vector<int> instanceIDs;
        m_Manager.ReadFileAsNewObjects(path, [&](int classID, int instanceID) {
            instanceIDs.push_back(instanceID);
            // Other classes need the managers of a player.
            return classID == GameObject::kClassID || classID == Transform::kClassID;
        });
        m_Manager.IntegrateAllPendingObjects();
        std::vector<GameObject*> gameObjects;
        ForEachLiving<GameObject>(instanceIDs, [&](GameObject& gameObject) { gameObjects.push_back(&gameObject); });
        return gameObjects;
    }

    void DestroyLoadedObjects() {
        const auto destroyAll = [&](int classID, const auto& destroy) {
            for (const Object* found : Object::FindAllDerivedObjects(classID))
                m_Found.push_back(found->GetInstanceID());
            for (const int instanceID : std::exchange(m_Found, {}))
                if (Object* object = Object::LookUpInstanceID(instanceID);
                    object && !m_ObjectsBefore.contains(instanceID))
                    destroy(object);
        };
        destroyAll(GameObject::kClassID, [](Object* object) { DestroyObjectImmediate(object); });
        destroyAll(Object::kClassID, [](Object* object) { Object::DeleteObject(object); });
    }

    PersistentManager m_Manager;

private:
    static std::string FindMemoryFolder() { return IsDirectory("/dev/shm") ? "/dev/shm" : testing::TempDir(); }

    std::string m_Folder;
    std::set<int> m_ObjectsBefore;
    std::vector<int> m_Found;
};

} // namespace

TEST_F(Loading, ObjectsComeWhenTheyAreAskedFor) {
    const std::string path = Write("assets", WriteSerializedFile(StoreFamilies(3, 3)));
    const int rootID = m_Manager.GetInstanceIDOfStoredObject(path, 1);
    EXPECT_EQ(rootID, 2);
    EXPECT_EQ(m_Manager.GetInstanceIDOfStoredObject(Path("ASSETS"), 1), rootID);
    EXPECT_EQ(m_Manager.GetStoredClassID(path, 2), Transform::kClassID);
    EXPECT_EQ(m_Manager.GetStoredClassID(path, 99), -1);

    PPtr<GameObject> root;
    root.SetInstanceID(rootID);
    ASSERT_TRUE(root);
    EXPECT_TRUE(root->IsPersistent());
    EXPECT_FALSE(root->IsActive()); // a model for copies
    const Transform* transform = root->GetComponent<Transform>();
    ASSERT_EQ(transform->GetChildCount(), 2);
    EXPECT_EQ(transform->GetChild(1)->GetName(), "Object 2");
    EXPECT_EQ(transform->GetChild(1)->GetPosition(), Vector3f(2, 2, 0));

    // What was destroyed doesn't come again.
    DestroyObjectImmediate(root);
    EXPECT_EQ(root.Get(), nullptr);
    EXPECT_FALSE(IsObjectAvailable(m_Manager.GetInstanceIDOfStoredObject(path, 1)));
}

TEST_F(Loading, PersistentIDsStartAbove10000OnceTheManagersAreThere) {
    m_Manager.ReserveInstanceIDRange();
    EXPECT_EQ(m_Manager.GetInstanceIDOfStoredObject("any", 1), 10002);
    EXPECT_EQ(m_Manager.GetInstanceIDOfStoredObject("any", 7), 10004);
    EXPECT_EQ(m_Manager.GetInstanceIDOfStoredObject("any", 1), 10002);
}

TEST_F(Loading, PointersLeadIntoOtherFiles) {
    Write("other", WriteSerializedFile(StoreFamilies(1, 1)));
    // The father stands in the other file. The third pointer leads into a file that isn't named, the last nowhere.
    const SerializedObject objects[] = {
        StoredGameObject{.name = "Child", .components = {{Transform::kClassID, {0, 2}}}}.Store(1),
        StoredTransform{.gameObject = {0, 1}, .father = {1, 2}}.Store(2),
        StoredGameObject{.name = "Lost", .components = {{Transform::kClassID, {0, 4}}}}.Store(3),
        StoredTransform{.gameObject = {0, 3}, .father = {2, 2}, .children = {{0, 77}}}.Store(4),
    };
    const std::string externals[] = {Path("other")};
    const std::vector<GameObject*> level = LoadLevel(Write("level", WriteSerializedFile(objects, externals)));
    ASSERT_EQ(level.size(), 2u);
    ASSERT_TRUE(level[0]->GetComponent<Transform>()->GetParent());
    EXPECT_EQ(level[0]->GetComponent<Transform>()->GetParent()->GetName(), "Object 0");
    EXPECT_EQ(level[1]->GetComponent<Transform>()->GetParent(), nullptr);
    EXPECT_EQ(level[1]->GetComponent<Transform>()->GetChildCount(), 0);
}

TEST_F(Loading, ALevelGivesNewObjectsEachTime) {
    const std::string path = Write("level", WriteSerializedFile(StoreFamilies(20, 5)));
    const std::vector<GameObject*> first = LoadLevel(path);
    const std::vector<GameObject*> second = LoadLevel(path);
    for (const auto& level : {first, second}) {
        ASSERT_EQ(level.size(), 20u);
        for (size_t i = 0; i < level.size(); ++i) {
            EXPECT_EQ(level[i]->GetName(), "Object " + std::to_string(i));
            EXPECT_TRUE(level[i]->IsActive());
            EXPECT_FALSE(level[i]->IsPersistent());
            const Transform* transform = level[i]->GetComponent<Transform>();
            ASSERT_TRUE(transform);
            EXPECT_EQ(transform->GetGameObject(), level[i]);
            EXPECT_EQ(transform->GetParent(), i % 5 ? level[i - i % 5]->GetComponent<Transform>() : nullptr);
        }
    }
    EXPECT_NE(first[0], second[0]);
}

TEST_F(Loading, MissingFilesAndObjectsAreNull) {
    const ReportedMessages reported;
    EXPECT_EQ(FindOrLoadObject(m_Manager.GetInstanceIDOfStoredObject(Path("none"), 1)), nullptr);
    EXPECT_FALSE(m_Manager.ReadAllObjectsOfFile(Path("none")));
    EXPECT_EQ(FindOrLoadObject(12344), nullptr);
    EXPECT_EQ(m_Manager.ReadObjectForLoadingThread(0), nullptr) << "What a null pointer in a preload table asks for";
    EXPECT_THAT(reported.messages, IsEmpty());
}

TEST_F(Loading, BuiltinResourcesAreRemappedAndHidden) {
    const std::string path = Write("builtin", WriteSerializedFile(StoreFamilies(1, 1)));
    m_Manager.SetPathRemap(std::string(kBuiltinResourcesPath), path);
    m_Manager.SetPathRemap(std::string(kBuiltinResourcesPath), "elsewhere"); // the first one stays
    const int instanceID = m_Manager.GetInstanceIDOfStoredObject("Library/nuvak default resources", 1);
    ASSERT_TRUE(FindOrLoadObject(instanceID));
    EXPECT_EQ(FindOrLoadObject(instanceID)->GetHideFlags(), kHideAll);
}

TEST_F(Loading, AFileInMemoryStaysUntilItIsClosed) {
    const std::vector<std::byte> bytes = WriteSerializedFile(StoreFamilies(2, 2));
    const SilentConsole silence;
    EXPECT_FALSE(m_Manager.LoadMemoryStream("download", {std::span(bytes).first(30)}));
    EXPECT_FALSE(m_Manager.IsMemoryStream("download"));
    ASSERT_TRUE(m_Manager.LoadMemoryStream("download", {bytes}));
    EXPECT_FALSE(m_Manager.LoadMemoryStream("download", {bytes})) << "The first file stays";

    m_Manager.UnloadUnusedFiles();
    EXPECT_TRUE(m_Manager.IsMemoryStream("Download"));
    EXPECT_EQ(LoadLevel("download").size(), 2u);
    m_Manager.CloseFile("download");
    EXPECT_THAT(LoadLevel("download"), IsEmpty());
}

TEST_F(Loading, AFileInMemoryIsTheSameWhenItIsOpenedAgainAndANewerOneIsNot) {
    const std::vector<std::byte> older = WriteSerializedFile(StoreFamilies(2, 1)),
                                 newer = WriteSerializedFile(StoreFamilies(3, 1));
    const auto getGameObject = [&](int index) {
        PPtr<GameObject> gameObject;
        gameObject.SetInstanceID(m_Manager.GetInstanceIDOfStoredObject("download", 2 * index + 1));
        return gameObject;
    };
    const std::string externals[] = {"download"};
    const SerializedObject child =
        StoredGameObject{.name = "Child", .components = {{Transform::kClassID, {0, 2}}}}.Store(1);
    const std::vector<std::byte> user = WriteSerializedFile(
        std::array{child, StoredTransform{.gameObject = {0, 1}, .father = {1, 2}}.Store(2)}, externals);
    ASSERT_TRUE(m_Manager.LoadMemoryStream("user", {user}));

    ASSERT_TRUE(m_Manager.LoadMemoryStream("download", {older}));
    const PPtr<GameObject> used = getGameObject(0), unused = getGameObject(1);
    GameObject* const inUse = used;
    ASSERT_TRUE(inUse);
    m_Manager.CloseFile("download");
    ASSERT_TRUE(m_Manager.LoadMemoryStream("download", {older}));
    EXPECT_EQ(getGameObject(0).Get(), inUse);
    EXPECT_TRUE(unused) << "Nobody had needed it before";
    m_Manager.CloseFile("download");

    ASSERT_TRUE(m_Manager.LoadMemoryStream("download", {newer}));
    EXPECT_EQ(used.Get(), inUse);
    GameObject* const successor = getGameObject(0);
    ASSERT_TRUE(successor);
    EXPECT_NE(successor, inUse);
    const std::vector<GameObject*> level = LoadLevel("user");
    ASSERT_EQ(level.size(), 1u);
    EXPECT_EQ(level[0]->GetComponent<Transform>()->GetParent(), successor->GetComponent<Transform>());
}

TEST_F(Loading, RepairsWhatPointsTheWrongWay) {
    const SerializedObject objects[] = {
        // Two fathers of each other.
        StoredGameObject{.name = "A", .components = {{Transform::kClassID, {0, 2}}}}.Store(1),
        StoredTransform{.gameObject = {0, 1}, .father = {0, 4}, .children = {{0, 4}}}.Store(2),
        StoredGameObject{.name = "B", .components = {{Transform::kClassID, {0, 4}}}}.Store(3),
        StoredTransform{.gameObject = {0, 3}, .father = {0, 2}, .children = {{0, 2}}}.Store(4),
        // A component that is a game object, and a father that is one.
        StoredGameObject{.name = "C", .components = {{Transform::kClassID, {0, 1}}}}.Store(5),
        StoredGameObject{.name = "D", .components = {{Transform::kClassID, {0, 7}}}}.Store(6),
        StoredTransform{.gameObject = {0, 6}, .father = {0, 1}}.Store(7),
    };
    const ReportedMessages reported;
    const std::vector<GameObject*> level = LoadLevel(Write("level", WriteSerializedFile(objects)));
    ASSERT_EQ(level.size(), 4u);
    const Transform* a = level[0]->GetComponent<Transform>();
    const Transform* b = level[1]->GetComponent<Transform>();
    EXPECT_EQ(a->GetParent(), nullptr);
    EXPECT_EQ(b->GetParent(), a);
    EXPECT_EQ(b->GetChildCount(), 0);
    ASSERT_TRUE(level[2]->GetComponent<Transform>());
    EXPECT_EQ(level[2]->GetComponent<Transform>()->GetGameObject(), level[2]);
    EXPECT_EQ(level[3]->GetComponent<Transform>()->GetParent(), nullptr);
    EXPECT_THAT(reported.messages, Contains(HasSubstr("Transform is its own ancestor")));
}

TEST_F(Loading, ComponentsThatComeOnDemandAwakeWhenTheirGameObjectIsRepaired) {
    const RegisteredClass realTree = *FindRegisteredClass(Tree::kClassID);
    RegisteredClass standIn = realTree;
    standIn.create = []() -> Object* { return new Tree; };
    standIn.instanceSize = sizeof(Tree);
    AddToClassRegistry(standIn);
    const SerializedObject objects[] = {
        StoredGameObject{.name = "Without a transform", .components = {{Tree::kClassID, {0, 2}}}}.Store(1),
        {2, Tree::kClassID, StoreFields(StoredPointer{0, 1})},
    };
    const std::string path = Write("assets", WriteSerializedFile(objects));
    const SilentConsole silence;
    auto* gameObject = DynamicCast<GameObject>(FindOrLoadObject(m_Manager.GetInstanceIDOfStoredObject(path, 1)));
    EXPECT_TRUE(gameObject->GetComponent<Tree>()->m_AwokeWithTransform);
    AddToClassRegistry(realTree);
}

/// Whole hierarchies, with nothing in them twice and no way that leads in a circle.
static void ExpectSoundHierarchy(const GameObject& gameObject) {
    const Transform* transform = gameObject.GetComponent<Transform>();
    ASSERT_TRUE(transform);
    ASSERT_EQ(transform->GetGameObject(), &gameObject);
    std::set<const Transform*> family = {transform};
    for (const Transform* father = transform->GetParent(); father; father = father->GetParent())
        ASSERT_TRUE(family.insert(father).second && father->GetGameObject());
    for (int i = 0; i < transform->GetChildCount(); ++i) {
        ASSERT_TRUE(family.insert(transform->GetChild(i)).second);
        ASSERT_EQ(transform->GetChild(i)->GetParent(), transform);
    }
    transform->GetLocalToWorldMatrix();
}

// The long form: --gtest_filter=Loading.SurvivesDamagedFiles --gtest_repeat=50
TEST_F(Loading, SurvivesDamagedFiles) {
    constexpr int kCount = 9;
    const std::string externals[] = {Path("other")};
    Write("other", WriteSerializedFile(StoreFamilies(2, 2)));
    const std::vector<std::byte> valid = WriteSerializedFile(StoreFamilies(kCount, 3), externals);

    const NoHugeAllocations noHugeAllocations;
    const ReportedMessages reported;
    const SilentConsole silence;
    for (int copy = 0; copy < 2000 && !HasFailure(); ++copy) {
        const std::string bytes = Damage({reinterpret_cast<const char*>(valid.data()), valid.size()});
        const std::string path = Write("damaged", std::as_bytes(std::span(bytes)));
        const size_t messagesBefore = reported.messages.size();
        if (!SerializedFile::Open(path)) {
            EXPECT_GT(reported.messages.size(), messagesBefore) << "refused without a word";
        } else if (copy % 2)
            LoadLevel(path);
        else // on demand, starting anywhere
            for (int i = 0; i < 2 * kCount; ++i)
                FindOrLoadObject(m_Manager.GetInstanceIDOfStoredObject(path, (copy / 2 + 7 * i) % (2 * kCount) + 1));
        for (const GameObject* gameObject : FindAllObjects<GameObject>()) ExpectSoundHierarchy(*gameObject);
        DestroyLoadedObjects();
        m_Manager.CloseFile(path);
        m_Manager.CloseFile(Path("other"));
    }
}

TEST_F(Loading, TheMainThreadTakesWhatItNeedsWhileAFileIsRead) {
    constexpr int kCount = 1000;
    const std::string path = Write("assets", WriteSerializedFile(StoreFamilies(kCount, 10)));
    std::vector<PPtr<GameObject>> gameObjects(kCount);
    for (int i = 0; i < kCount; ++i)
        gameObjects[static_cast<size_t>(i)].SetInstanceID(m_Manager.GetInstanceIDOfStoredObject(path, 2 * i + 1));

    std::thread loadingThread([&] { m_Manager.ReadAllObjectsOfFile(path); });
    for (size_t i = 0; i < kCount; i += 3) { // some from the file, some that were read already
        const size_t place = i % 2 ? i : kCount - 1 - i;
        ASSERT_TRUE(gameObjects[place]);
        ASSERT_EQ(gameObjects[place]->GetName(), "Object " + std::to_string(place));
    }
    loadingThread.join();
    while (!m_Manager.IntegratePendingObjects(0)) {
    }
    for (size_t i = 0; i < kCount; ++i) {
        const Object* object = Object::LookUpInstanceID(gameObjects[i].GetInstanceID());
        ASSERT_TRUE(object);
        ASSERT_EQ(object->GetName(), "Object " + std::to_string(i));
    }
    EXPECT_EQ(FindAllObjects<GameObject>().size(), FindAllObjects<Transform>().size());
}
