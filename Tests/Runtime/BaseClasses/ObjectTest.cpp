#include "Runtime/BaseClasses/Object.h"

#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Utilities/FlatMap.h"

#include <gmock/gmock.h>

#include <map>
#include <random>

using namespace Nuvak;

using testing::ElementsAre;

TEST(ClassRegistry, KnowsNamesAndDescent) {
    EXPECT_EQ(ClassNameToID("GameObject"), 1);
    EXPECT_EQ(ClassNameToID("Nuvak::GameObject"), -1);
    EXPECT_EQ(ClassIDToName(7), "");
    EXPECT_TRUE(IsDerivedFromClassID(Transform::kClassID, Component::kClassID));
    EXPECT_TRUE(IsDerivedFromClassID(Transform::kClassID, Object::kClassID));
    EXPECT_FALSE(IsDerivedFromClassID(Component::kClassID, Transform::kClassID));
    EXPECT_THAT(CollectDerivedClassIDs(EditorExtension::kClassID, true), testing::Not(testing::Contains(130)));
}

TEST(Object, IsFoundByItsIDUntilItIsDeleted) {
    Object* object = Object::CreateObjectOfClass(EditorExtension::kClassID);
    const int instanceID = object->GetInstanceID();
    EXPECT_LT(instanceID, 0);
    EXPECT_EQ(instanceID % 2, 0);
    EXPECT_EQ(Object::LookUpInstanceID(instanceID), object);

    Object::DeleteObject(object);
    EXPECT_EQ(FindOrLoadObject(instanceID), nullptr);
    EXPECT_EQ(Object::CreateObjectOfClass(NamedObject::kClassID), nullptr) << "an abstract class";
}

TEST(Object, KeepsItsMemoryWhileSomebodyMayBeInside) {
    Object* object = Object::CreateObjectOfClass(EditorExtension::kClassID);
    const int instanceID = object->GetInstanceID();
    const KeepDeletedObjects keep;
    Object::DeleteObject(object);
    EXPECT_EQ(Object::LookUpInstanceID(instanceID), nullptr);
    EXPECT_EQ(object->GetInstanceID(), instanceID);
}

TEST(Object, PointersAnswerNullForAnotherClass) {
    Object* object = Object::CreateObjectOfClass(EditorExtension::kClassID);
    PPtr<Transform> pointer;
    LazyObjectPtr<Transform> lazyPointer;
    pointer.SetInstanceID(object->GetInstanceID());
    lazyPointer.SetInstanceID(object->GetInstanceID());
    EXPECT_EQ(lazyPointer.GetInstanceID(), object->GetInstanceID());
    EXPECT_EQ(pointer.Get(), nullptr);
    EXPECT_EQ(lazyPointer.Get(), nullptr);
    Object::DeleteObject(object);
}

TEST(FlatMap, AgreesWithAnOrdinaryMap) {
    std::minstd_rand random(7);
    std::map<int, int> expected;
    FlatMap<int, int, 0> map;
    for (int round = 0; round < 200'000; ++round) {
        // Runs of neighbouring keys that drift and collide, as instance IDs do.
        const int key = static_cast<int>(random() % 500) + round / 100 + 1;
        if (random() % 3) {
            EXPECT_EQ(map.Insert(key, round), expected.emplace(key, round).second);
        } else {
            map.Erase(key);
            expected.erase(key);
        }
        const int* found = map.Find(key);
        ASSERT_EQ(found ? *found : -1, expected.contains(key) ? expected[key] : -1);
    }
    map.Erase(0);
    EXPECT_EQ(map.Find(0), nullptr) << "The empty key stands for no key";
    EXPECT_EQ(map.GetSize(), expected.size());
    std::map<int, int> visited;
    map.ForEach([&](int key, int value) { visited.emplace(key, value); });
    EXPECT_EQ(visited, expected);
}
