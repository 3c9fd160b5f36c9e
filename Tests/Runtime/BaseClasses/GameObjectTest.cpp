#include "Runtime/BaseClasses/GameObject.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

TEST(GameObject, HoldsComponentsThatMayBeThere) {
    const ReportedMessages reported;
    GameObject& gameObject = CreateGameObjectWithComponents("Bike");
    std::string error;
    EXPECT_EQ(AddComponentByClassName(gameObject, "NuvakEngine.Transform", &error), nullptr);
    EXPECT_EQ(error, "Can't add component 'Transform' to Bike because such a component is already added to the game "
                     "object!");
    EXPECT_EQ(AddComponentByClassName(gameObject, "Spoke", &error), nullptr);
    EXPECT_EQ(error, "Can't add component because class 'Spoke' doesn't exist!");
    EXPECT_EQ(AddComponentByClassName(gameObject, "TagManager", &error), nullptr);
    EXPECT_EQ(error, "Can't add component because 'TagManager' is not derived from Component.");

    DestroyObjectImmediate(gameObject.GetComponent<Transform>());
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("Can't destroy Transform component.")));
    EXPECT_NE(gameObject.GetComponent<Transform>(), nullptr);
    DestroyObjectImmediate(&gameObject);
}

TEST(GameObject, IsFoundByTagWhileActive) {
    GameObject& gameObject = CreateGameObjectWithComponents("Finish line");
    const int finish = TagManager::FindTagByName("Finish");
    EXPECT_EQ(FindGameObjectWithTag(finish), nullptr);
    gameObject.SetTag(finish);
    EXPECT_EQ(FindGameObjectWithTag(finish), &gameObject);
    gameObject.Deactivate(kDeactivateByCode);
    EXPECT_EQ(FindGameObjectWithTag(finish), nullptr);
    gameObject.Activate();
    EXPECT_EQ(FindGameObjectWithTag(finish), &gameObject);
    gameObject.SetTag(0);
    EXPECT_EQ(FindGameObjectWithTag(0), nullptr) << "untagged objects are never found by tag";
    DestroyObjectImmediate(&gameObject);
}

TEST(GameObject, RefusesLayersOutOfRange) {
    const ReportedMessages reported;
    GameObject& gameObject = CreateGameObjectWithComponents("Ground");
    gameObject.SetLayer(31);
    gameObject.SetLayer(32);
    gameObject.SetLayer(-1);
    EXPECT_EQ(gameObject.GetLayer(), 31);
    EXPECT_EQ(reported.messages.size(), 2u);
    DestroyObjectImmediate(&gameObject);
}

TEST(GameObject, IsDestroyedWithItsDescendants) {
    GameObject& father = CreateGameObjectWithComponents("Father");
    GameObject& child = CreateGameObjectWithComponents("Child");
    child.GetComponent<Transform>()->SetParent(father.GetComponent<Transform>());
    const int ids[] = {father.GetInstanceID(), child.GetInstanceID(), child.GetComponent<Transform>()->GetInstanceID()};
    DestroyObjectImmediate(&father);
    for (const int instanceID : ids) EXPECT_EQ(Object::LookUpInstanceID(instanceID), nullptr);
}

TEST(TagManager, KeepsTheFirstOfTwoEqualNames) {
    const ReportedMessages reported;
    TagManager::RegisterTag(kFirstUserTag, "Player");
    EXPECT_EQ(TagManager::FindTagByName("Player"), 6);
    EXPECT_EQ(TagManager::GetTagName(kFirstUserTag), "Player");
    TagManager::RegisterLayer(8, "Water");
    EXPECT_EQ(TagManager::GetLayerName(8), "Water");
    EXPECT_THAT(reported.messages, ElementsAre("Default GameObject Tag: Player already registered",
                                               "Default GameObject BitMask: Water already registered"));
    TagManager::SetupBuiltinTagsAndLayers();
}
