// Also runs under the thread sanitiser.

#include "Runtime/Shaders/Material.h"
#include "Runtime/Utilities/Thread.h"
#include "Tests/AllocatedBytes.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Engine/Actor.h"
#include "Tests/TestScripts.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

class Homebody : public Script {
public:
    Homebody() {
        if (!CurrentThreadIsMainThread()) throw ScriptException("It stays here.");
    }
};

} // namespace

IMPLEMENT_SCRIPT(Homebody)

namespace {

constexpr std::string_view kLevels = R"(
BuildSettings: {levels: [Levels/First, Levels/Second, Levels/Extra]}
PlayerSettings: {defaultScreenWidth: 64, defaultScreenHeight: 64}
ResourceManager: {m_Container: {things/Crate: Prefabs/Crate}}
--- # Levels/First
objects:
  - Keeper: {components: [Actor]}
  - Guest:
      components: [Actor: {Props: [Materials/Moss, Prefabs/Crate]}]
      children: [Hat]
--- # Levels/Second
objects:
  - Host: {components: [Actor: {Props: [Materials/Sand]}]}
--- # Levels/Extra
objects:
  - Visitor: {components: [Actor]}
--- # Prefabs/Crate
Crate:
  components: [Actor: {Props: [Lid, Materials/Wood]}]
  children: [Lid]
--- # Materials/Moss
Material: {}
--- # Materials/Sand
Material: {}
--- # Materials/Wood
Material: {}
)";

class LevelLoading : public PlayerWithActors {
protected:
    void ChangeLevel(int index) {
        Application::LoadLevel(index);
        RunFrames(1);
    }
    static Actor& FindActor(std::string_view name) { return *Script::GetComponent<Actor>(Script::Find(name)); }
    static bool IsInMemory(std::string_view name) {
        return !FindInstanceIDs<Object>([&](const Object& object) { return object.GetName() == name; }).empty();
    }
};

} // namespace

TEST_F(LevelLoading, ScriptsLiveByTheTimeline) {
    parts["Keeper.Awake"] = [](Actor& keeper) { Script::DontDestroyOnLoad(keeper); };
    parts["Keeper.Start"] = [](Actor& keeper) { keeper.HearAfter(WaitForSeconds(0.1f), "woke"); };
    parts["Guest.Update"] = [](Actor& guest) {
        if (guest.Updates == 3) Application::LoadLevel("second");
    };
    parts["Host.Update"] = [](Actor& host) {
        if (host.Updates == 3) Application::Quit();
    };
    const auto expectFrame = [&](float time, std::string_view trace, bool goesOn = true) {
        EXPECT_EQ(RunFrames(1), goesOn);
        EXPECT_NEAR(Time::GetTime(), time, 1e-4);
        EXPECT_EQ(TakeTrace(), trace);
    };

    StartPlayer(kLevels);
    EXPECT_EQ(TakeTrace(), "Keeper.Awake, Keeper.OnEnable, Guest.Awake, Guest.OnEnable");
    expectFrame(0, "Keeper.Start, Guest.Start, Keeper.Update, Guest.Update");
    expectFrame(0.02f, "Keeper.Update, Guest.Update");
    expectFrame(0.0533f, "Keeper.Update, Guest.Update");
    expectFrame(0.0867f, "Keeper.OnDisable, Guest.OnDisable, Guest.OnDestroy, Host.Awake, Host.OnEnable, "
                         "Keeper.OnEnable, Keeper.OnLevelWasLoaded(1), Host.Start, Host.OnLevelWasLoaded(1), "
                         "Host.Update, Keeper.Update");
    expectFrame(0.12f, "Host.Update, Keeper.Update, Keeper.woke");
    Send(PauseEvent());
    expectFrame(0.12f, "Keeper.OnApplicationPause(true), Host.OnApplicationPause(true)");
    Send(ResumeEvent());
    expectFrame(0.14f, "Keeper.OnApplicationPause(false), Host.OnApplicationPause(false), Host.Update, Keeper.Update",
                false);
    StopPlayer();
    EXPECT_EQ(TakeTrace(), "Keeper.OnApplicationQuit, Host.OnApplicationQuit, Keeper.OnDisable, Keeper.OnDestroy, "
                           "Host.OnDisable, Host.OnDestroy");
}

TEST_F(LevelLoading, WhatGoesWrongOnTheLoadingThreadNamesItsObject) {
    RegisterTestScripts<Homebody>();
    testing::internal::CaptureStdout();
    StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
--- # Levels/First
objects: [House: {children: [Door: {components: [Homebody]}]}])");
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("It stays here.\nHomebody.Homebody (Door)"));
}

TEST_F(LevelLoading, AKeptChildStaysWhereItIsWithoutItsFather) {
    StartPlayer(kLevels);
    FindActor("Guest").GetTransform().SetPosition({1, 2, 3});
    const Ref<GameObject> hat = Script::Find("Guest/Hat");
    Script::DontDestroyOnLoad(hat);
    Script::DontDestroyOnLoad(FindActor("Keeper"));
    FindActor("Keeper").Props = {Script::Find("Guest")};
    ChangeLevel(1);
    EXPECT_EQ(Application::GetLoadedLevelName(), "Second");
    EXPECT_EQ(Script::Find("/Hat"), hat);
    EXPECT_EQ(Script::GetTransform(hat).GetPosition(), (Vector3{1, 2, 3}));
    EXPECT_FALSE(FindActor("Keeper").Props[0]) << "a reference doesn't keep what belongs to the scene";
}

TEST_F(LevelLoading, InTheBackgroundFramesGoOnAndOneCoroutineWaits) {
    notesUpdates = false;
    StartPlayer(kLevels);
    RunFrames(1);
    TakeTrace();
    const ReportedMessages reported;
    const auto load = Application::LoadLevel("Extra", {.additive = true, .inBackground = true});
    FindActor("Keeper").HearAfter(load, "loaded");
    FindActor("Guest").HearAfter(load, "refused");
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("can only be yielded once")));

    RunFrames(3);
    EXPECT_TRUE(Application::GetIsLoadingLevel());
    EXPECT_EQ(load->GetProgress(), 0.9f) << "read, and not yet in the scene";
    EXPECT_EQ(TakeTrace(), "Guest.refused");
    RunFrames(1);
    EXPECT_FALSE(Application::GetIsLoadingLevel());
    EXPECT_EQ(load->GetProgress(), 1);
    EXPECT_EQ(TakeTrace(), "Visitor.Awake, Visitor.OnEnable, Keeper.loaded, Visitor.Start");
    EXPECT_EQ(Application::GetLoadedLevelName(), "First");

    FindActor("Guest").HearAfter(Application::LoadLevel(1, {.inBackground = true}), "never");
    RunFrames(5);
    EXPECT_THAT(TakeTrace(), Not(HasSubstr("never"))) << "it ended with its level";
}

TEST_F(LevelLoading, TheAssetsOfALevelCanComeBeforeIt) {
    StartPlayer(kLevels);
    LevelPaths paths(1);
    paths.level.clear();
    const auto load = GetPreloadManager().QueueLevelLoad(paths, kLoadSingle, false);
    RunFrames(2);
    EXPECT_TRUE(load->IsDone());
    EXPECT_TRUE(IsInMemory("Sand"));
    EXPECT_TRUE(Script::Find("Guest"));
    EXPECT_EQ(Application::GetLoadedLevelName(), "First");
}

TEST_F(LevelLoading, AnImmediateLoadTakesThoseThatWaitAlongByPriority) {
    StartPlayer(kLevels);
    Application::LoadLevel("Levels/Extra", {.additive = true, .inBackground = true});
    Application::LoadLevel("Second")->SetPriority(4);
    RunFrames(1);
    EXPECT_TRUE(Script::Find("Host"));
    EXPECT_TRUE(Script::Find("Visitor")) << "it came second, or it would be gone";
}

TEST_F(LevelLoading, ALevelThatLoadsItselfDoesSoOnceAFrame) {
    int loads = 0;
    parts["Guest.Awake"] = [&](Actor&) {
        ++loads;
        Application::LoadLevel(0);
    };
    StartPlayer(kLevels);
    RunFrames(3);
    EXPECT_EQ(loads, 4);
}

TEST_F(LevelLoading, RefusesLevelsThatThereAreNot) {
    StartPlayer(kLevels);
    std::filesystem::remove(Application::GetDataPath() + "/level1");
    const ReportedMessages reported;
    EXPECT_FALSE(Application::LoadLevel("Third"));
    EXPECT_FALSE(Application::LoadLevel(3));
    EXPECT_FALSE(Application::LoadLevel("Extra"));
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("Level 'Third' (-1) couldn't be loaded"),
                                               HasSubstr("Level '' (3)"), HasSubstr("Level 'Extra' (2)")));
    EXPECT_FALSE(Application::GetIsLoadingLevel());

    EXPECT_TRUE(Application::LoadLevel("Second"));
    GetPersistentManager()->CloseFile("level0");
    std::filesystem::remove(Application::GetDataPath() + "/level0"); // between the question and the load
    RunFrames(2);
    EXPECT_TRUE(FindGameObject("Guest")) << "The scene stays";
    EXPECT_EQ(Application::GetLoadedLevelName(), "First");
}

TEST_F(LevelLoading, ScriptsMayDestroyAnythingWhileTheLevelChanges) {
    for (const char* line : {"Keeper.OnDisable", "Guest.OnDisable", "Guest.OnDestroy", "Host.Awake", "Host.OnEnable",
                             "Keeper.OnEnable", "Keeper.OnLevelWasLoaded(1)", "Host.Start"}) {
        SCOPED_TRACE(line);
        StartPlayer(kLevels);
        Script::DontDestroyOnLoad(FindActor("Keeper"));
        parts[line] = [](Actor&) {
            ForEachLiving<GameObject>([](GameObject& gameObject) { Script::DestroyImmediate(gameObject); });
        };
        ChangeLevel(1);
        EXPECT_THAT(TakeTrace(), HasSubstr(line));
        parts.clear();
        ChangeLevel(2);
        EXPECT_TRUE(Script::Find("Visitor"));
        StopPlayer();
    }
}

TEST_F(LevelLoading, WhatScriptsMakeAtTheEndOfALevelEndsWithIt) {
    StartPlayer(kLevels);
    parts["Guest.OnDestroy"] = [](Actor&) {
        Script::CreateGameObject("Late");
        Script::DontDestroyOnLoad(Script::CreateGameObject("Souvenir"));
    };
    ChangeLevel(1);
    EXPECT_TRUE(Script::Find("Souvenir"));
    EXPECT_FALSE(Script::Find("Late"));
}

TEST_F(LevelLoading, UnloadsWhatNothingReachesAndLoadsItAgain) {
    StartPlayer(kLevels);
    // The prefab's script now holds its own lid, which must not keep the prefab.
    EXPECT_EQ(Resources::Load<Actor>("Things/crate")->Props[0]->GetName(), "Lid");
    Script::Instantiate(Ref(CreateObject<Material>()))->SetName("Made");
    ChangeLevel(1);
    for (const char* name : {"Moss", "Crate", "Lid", "Wood", "Made"}) EXPECT_FALSE(IsInMemory(name)) << name;
    EXPECT_TRUE(IsInMemory("Sand"));

    const Ref<GameObject> crate = Script::Instantiate(Resources::Load<GameObject>("things/crate"));
    EXPECT_EQ(Script::GetComponent<Actor>(crate)->Props[1]->GetName(), "Wood");
    EXPECT_TRUE(Script::Find("Crate/Lid"));
    EXPECT_FALSE(Resources::Load<Material>("things/crate"));
    EXPECT_FALSE(Resources::Load("crate"));
}

TEST_F(LevelLoading, KeepsWhatScriptsHoldOutsideOfTheirFields) {
    StartPlayer(kLevels);
    Ref<Actor> prefab = Resources::Load<Actor>("things/crate");
    prefab->Props.Push(CreateObject<Material>());
    prefab->Props[2]->SetName("Made");
    ChangeLevel(1);
    for (const char* name : {"Crate", "Lid", "Wood", "Made"}) EXPECT_TRUE(IsInMemory(name)) << name;
    EXPECT_EQ(prefab->Props[2]->GetName(), "Made");
    prefab = nullptr;
    ChangeLevel(1);
    EXPECT_FALSE(IsInMemory("Crate"));
}

TEST_F(LevelLoading, ObjectsAndMemoryStayFlatOverAThousandChanges) {
    parts["Guest.Start"] = [](Actor& guest) {
        Script::DontDestroyOnLoad(guest.Props[0]);
        guest.HearAfter(WaitForSeconds(1000), "never");
        Script::Instantiate(guest.Props[1]);
    };
    StartPlayer(kLevels);
    SetConsoleOutputStream(nullptr);
    const auto changeLevels = [&](int count) {
        for (int i = 1; i <= count; ++i) {
            const auto load = Application::LoadLevel(i % 2, {.inBackground = i % 3 == 0});
            while (!load->IsDone()) RunFrames(1);
            TakeTrace();
        }
    };
    changeLevels(30);
    const size_t objects = FindAllObjects<Object>().size(), bytes = GetAllocatedBytes();
    changeLevels(1000);
    SetConsoleOutputStream(stdout);
    EXPECT_EQ(FindAllObjects<Object>().size(), objects);
    // The map of objects has pages of 8 KB, of which one more or less may be in use.
    EXPECT_LT(GetAllocatedBytes(), bytes + 20'000);
}

TEST_F(LevelLoading, AQuitInTheMiddleOfALoadEndsCleanly) {
    for (int frames = 0; frames < 3; ++frames) {
        StartPlayer(kLevels);
        FindActor("Guest").HearAfter(Application::LoadLevel(1, {.inBackground = true}), "never");
        FindActor("Keeper").HearAfter(Application::LoadLevel(2, {.inBackground = true}), "never");
        RunFrames(frames);
        StopPlayer();
        const std::string trace = TakeTrace();
        EXPECT_EQ(trace.find("Host.OnDestroy") != trace.npos, frames > 0) << "only a load that has begun completes";
        EXPECT_THAT(trace, Not(testing::AnyOf(HasSubstr("Visitor"), HasSubstr("never"))));
        EXPECT_THAT(FindAllObjects<Object>(), IsEmpty());
    }
}

TEST(LevelLoadingOnTheRealClock, TheMainThreadLoadsWhatItNeedsMeanwhile) {
    const Stage stage;
    const DataFolder data(kLevels);
    UseOffscreenDriver();
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    KeepDriverMapped();
    for (int i = 1; i <= 50; ++i) {
        const auto load = Application::LoadLevel(i % 2, {.inBackground = true});
        while (!load->IsDone()) {
            ASSERT_EQ(Resources::Load<Actor>("things/crate")->Props[1]->GetName(), "Wood");
            GetPreloadManager().Update();
        }
        ASSERT_TRUE(Script::Find(i % 2 ? "Host" : "Guest"));
    }
}
