#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Scripting/ScriptFrame.h"
#include "Tests/TestScripts.h"

#include <gmock/gmock.h>

#include <algorithm>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<std::string> trace;
std::vector<std::string> TakeTrace() { return std::exchange(trace, {}); }

/// What scripts do in each of their messages, beside writing them down.
std::function<void(Script& script, std::string_view message)> reaction;

class Witness : public Script {
public:
    void Awake() { Hear("Awake"); }
    void OnEnable() { Hear("OnEnable"); }
    void Start() { Hear("Start"); }
    void FixedUpdate() { Hear("FixedUpdate"); }
    void Update() { Hear("Update"); }
    void LateUpdate() { Hear("LateUpdate"); }
    void OnDisable() { Hear("OnDisable"); }
    void OnDestroy() { Hear("OnDestroy"); }
    void OnJointBreak(float) { Hear("OnJointBreak"); }
    void OnPreCull() { Hear("OnPreCull"); }
    void Ring() { Hear("Ring"); }

private:
    void Hear(const std::string& message) {
        trace.push_back(std::string(GetName()) + "." + message);
        if (reaction) reaction(*this, message);
    }
};

} // namespace

IMPLEMENT_SCRIPT(Witness, CalledByName<&Witness::Ring>)

static Witness& AddWitness(std::string_view name) {
    return *Script::AddComponent<Witness>(CreateGameObjectWithComponents(name));
}

namespace {

class ScriptLife : public ScriptFrame {
protected:
    ScriptLife() { RegisterTestScripts<Witness>(); }
    ~ScriptLife() override {
        reaction = nullptr;
        for (Object* gameObject : Object::FindAllDerivedObjects(GameObject::kClassID))
            if (Object::LookUpInstanceID(gameObject->GetInstanceID())) DestroyObjectImmediate(gameObject);
        trace.clear();
    }
};

} // namespace

TEST_F(ScriptLife, FollowsTheTimeline) {
    Witness& script = AddWitness("A");
    EXPECT_THAT(TakeTrace(), ElementsAre("A.Awake", "A.OnEnable"));
    RunFrame();
    EXPECT_THAT(TakeTrace(), ElementsAre("A.Start", "A.FixedUpdate", "A.Update", "A.LateUpdate"));
    script.SetEnabled(false);
    RunFrame();
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnDisable"));
    script.SetEnabled(true);
    RunFrame();
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnEnable", "A.FixedUpdate", "A.Update", "A.LateUpdate"));

    Script::Destroy(script.GetGameObject());
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnDisable")) << "stops at once";
    RunFrame();
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnDestroy"));
}

TEST_F(ScriptLife, PaysStartBeforeTheFirstMessage) {
    Witness& script = AddWitness("A");
    GameObject& gameObject = script.GetGameObject();
    TakeTrace();
    gameObject.DispatchMessage("OnJointBreak", 1.0f);
    EXPECT_THAT(TakeTrace(), ElementsAre("A.Start", "A.OnJointBreak"));

    // A disabled script owes it on, and hears only what isn't for enabled ones.
    script.SetEnabled(false);
    gameObject.DispatchMessage("OnJointBreak", 1.0f);
    gameObject.DispatchMessage("OnPreCull");
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnDisable", "A.OnJointBreak"));

    Witness& other = AddWitness("B");
    other.SetEnabled(false);
    RunFrame();
    other.SendMessage(other, "Ring");
    other.SetEnabled(true);
    EXPECT_THAT(TakeTrace(), ElementsAre("B.Awake", "B.OnEnable", "B.OnDisable", "B.Ring", "B.OnEnable"));
    RunFrame();
    EXPECT_EQ(TakeTrace().front(), "B.Start");
}

TEST_F(ScriptLife, StartsWhatWasMadeInUpdateInTheSameFrame) {
    AddWitness("A");
    reaction = [](Script& script, std::string_view message) {
        if (message == "Update" && script.GetName() == "A") AddWitness("B");
    };
    RunFrame();
    EXPECT_THAT(TakeTrace(), ElementsAre("A.Awake", "A.OnEnable", "A.Start", "A.FixedUpdate", "A.Update", "B.Awake",
                                         "B.OnEnable", "B.Start", "A.LateUpdate", "B.LateUpdate"));
}

TEST_F(ScriptLife, PrefabsDoNotRunButTheirCopiesDo) {
    GameObject& prefab = CreateGameObjectWithComponents("Prefab");
    prefab.SetPersistent(true);
    prefab.Awake(kAwakeLoaded);
    Witness& script = *Script::AddComponent<Witness>(prefab);
    script.GetMonoBehaviour().SetPersistent(true);
    RunFrame();
    EXPECT_THAT(TakeTrace(), IsEmpty());
    const Ref<Witness> copy = Script::Instantiate(Ref<Witness>(script));
    EXPECT_THAT(TakeTrace(), ElementsAre("Prefab.Awake", "Prefab.OnEnable"));
    EXPECT_NE(&copy->GetGameObject(), &prefab);
    EXPECT_EQ(FindTransformByAbsolutePath("Prefab"), &copy->GetTransform());
}

TEST_F(ScriptLife, ToldOfTheEndWhileTheHierarchyStands) {
    Witness& father = AddWitness("Father");
    Witness& child = AddWitness("Child");
    child.GetTransform().SetParent(&father.GetTransform());
    TakeTrace();
    reaction = [](Script& script, std::string_view message) {
        EXPECT_EQ(script.GetTransform().GetRoot().GetName(), "Father") << message;
    };
    Script::DestroyImmediate(father.GetGameObject());
    EXPECT_THAT(TakeTrace(), ElementsAre("Father.OnDisable", "Father.OnDestroy", "Child.OnDisable", "Child.OnDestroy"));
}

TEST_F(ScriptLife, AMessageReachesThoseBehindOneThatEndsInIt) {
    GameObject& gameObject = AddWitness("A").GetGameObject();
    for (int i = 0; i < 2; ++i) Script::AddComponent<Witness>(gameObject);
    RunFrame();
    reaction = [](Script& script, std::string_view message) {
        if (message == "Ring" || message == "OnJointBreak") Script::DestroyImmediate(script);
    };
    TakeTrace();
    Script::SendMessage(gameObject, "Ring");
    EXPECT_EQ(std::ranges::count(TakeTrace(), "A.Ring"), 3);
    for (int i = 0; i < 3; ++i) Script::AddComponent<Witness>(gameObject);
    gameObject.DispatchMessage("OnJointBreak", 1.0f);
    EXPECT_EQ(std::ranges::count(TakeTrace(), "A.OnJointBreak"), 3);
}

TEST_F(ScriptLife, WhatIsToBeDestroyedStopsButNeitherItsCopiesNorWhatLeavesIt) {
    Witness& father = AddWitness("Father");
    Witness& child = AddWitness("Child");
    child.GetTransform().SetParent(&father.GetTransform());
    RunFrame();
    Script::Destroy(father.GetGameObject());
    Script::Instantiate(father)->GetGameObject().SetName("Copy");
    reaction = [&](Script&, std::string_view message) {
        if (message == "OnDestroy") child.GetTransform().SetParent(nullptr);
    };
    RunFrame();
    TakeTrace();
    RunFrame();
    EXPECT_THAT(TakeTrace(), testing::IsSupersetOf({"Copy.Update", "Child.Update"}));
}

namespace {

struct Deed {
    const char* name;
    std::function<void(Script& script)> act;
    const char* error = nullptr; // what the log says
};

} // namespace

static const Deed kDeeds[] = {
    {"throws", [](Script&) { throw std::runtime_error("No way"); }, "No way"},
    {"throws a number", [](Script&) { throw 7; }, "Unknown error"},
    {"follows a destroyed object",
     [](Script&) {
         const Ref<GameObject> gone = CreateGameObjectWithComponents("Gone");
         Script::DestroyImmediate(gone);
         gone->SetLayer(3);
     },
     "NullReferenceException: A null value was found where an object was required."},
    {"destroys itself", [](Script& script) { Script::Destroy(script); }},
    {"destroys its object", [](Script& script) { Script::Destroy(script.GetGameObject()); }},
    {"destroys itself at once", [](Script& script) { Script::DestroyImmediate(script); }},
    {"destroys its object at once", [](Script& script) { Script::DestroyImmediate(script.GetGameObject()); }},
    {"destroys its father at once",
     [](Script& script) { Script::DestroyImmediate(script.GetTransform().GetRoot().GetGameObject()); }},
    {"destroys its neighbours at once",
     [](Script& script) {
         for (const Ref<Witness>& other : Script::GetComponents<Witness>(script))
             if (other != &script) Script::DestroyImmediate(other);
     }},
    {"disables itself", [](Script& script) { script.SetEnabled(false); }},
    {"enables itself", [](Script& script) { script.SetEnabled(true); }},
    {"adds a script", [](Script& script) { Script::AddComponent<Witness>(script); }},
    {"gets a child", [](Script& script) { AddWitness("Child").GetTransform().SetParent(&script.GetTransform()); }},
    {"leaves its father", [](Script& script) { script.GetTransform().SetParent(nullptr); }},
};

namespace {

class MisbehavingScript : public ScriptLife, public testing::WithParamInterface<const char*> {};

} // namespace

/// Whatever a script does in a message: errors are logged, and everybody else goes on.
TEST_P(MisbehavingScript, DoesNotStopTheFrame) {
    for (const Deed& deed : kDeeds) {
        SCOPED_TRACE(deed.name);
        const ReportedMessages reported;
        const Ref<Witness> before = AddWitness("Before");
        const Ref<GameObject> father = CreateGameObjectWithComponents("Father");
        const Ref<GameObject> culprit = CreateGameObjectWithComponents("Culprit");
        Script::GetTransform(culprit).SetParent(&Script::GetTransform(father));
        int deedCount = 0;
        reaction = [&](Script& script, std::string_view message) {
            if (message == GetParam() && script.GetName() == "Culprit" && ++deedCount < 10) deed.act(script);
        };
        for (int i = 0; i < 3 && culprit; ++i) Script::AddComponent<Witness>(culprit);
        const Ref<Witness> after = AddWitness("After");

        RunFrame();
        if (culprit) culprit->DispatchMessage("OnJointBreak", 1.0f);
        if (culprit) Script::SendMessage(culprit, "Ring");
        if (culprit)
            if (const auto script = Script::GetComponent<Witness>(culprit)) script->SetEnabled(false);
        if (father) Script::DestroyImmediate(father);
        if (culprit) Script::DestroyImmediate(culprit);
        TakeTrace();
        RunFrame();
        EXPECT_GT(deedCount, 0);
        EXPECT_THAT(TakeTrace(), testing::IsSupersetOf({"Before.Update", "After.Update"}));
        EXPECT_TRUE(!deed.error || std::ranges::count(reported.messages, deed.error) > 0);
        for (const Ref<Witness>& witness : {before, after}) Script::DestroyImmediate(witness->GetGameObject());
    }
}

INSTANTIATE_TEST_SUITE_P(In, MisbehavingScript,
                         testing::Values("Awake", "OnEnable", "Start", "FixedUpdate", "Update", "LateUpdate",
                                         "OnDisable", "OnDestroy", "OnJointBreak", "Ring"),
                         [](const auto& info) { return info.param; });
