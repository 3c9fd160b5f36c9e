#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Loading/GarbageCollectSharedAssets.h"
#include "Runtime/Math/Random.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Camera/RenderFixture.h"
#include "Tests/TestScripts.h"

namespace {

/// Hands every message of rendering to the test, and checks that those of visibility come in turn.
class Watcher : public Script {
public:
    static inline std::function<void(Watcher&, std::string_view message)> listener;
    bool IsSeen = false;

    void Awake() { IsSeen = GetComponent<Renderer>() && GetComponent<Renderer>()->IsVisible(); }
    void Start() { Hear("Start"); }
    void OnPreCull() { Hear("OnPreCull"); }
    void OnBecameVisible() {
        EXPECT_FALSE(std::exchange(IsSeen, true));
        Hear("OnBecameVisible");
    }
    void OnWillRenderObject() { Hear("OnWillRenderObject"); }
    void OnPreRender() { Hear("OnPreRender"); }
    void OnPostRender() { Hear("OnPostRender"); }
    void OnRenderObject() { Hear("OnRenderObject"); }
    void OnBecameInvisible() {
        EXPECT_TRUE(std::exchange(IsSeen, false));
        Hear("OnBecameInvisible");
    }

private:
    void Hear(std::string_view message) {
        if (listener) listener(*this, message);
    }
};

} // namespace

IMPLEMENT_SCRIPT(Watcher)

namespace {

constexpr std::string_view kSecondCamera = R"(
  - Second:
      components:
        - Camera: {m_Depth: 1, m_TargetTexture: Textures/Film}
--- # Textures/Film
RenderTexture: {m_Width: 16, m_Height: 16})";

/// Shows the same as the main camera, in the last quarter of the window.
constexpr std::string_view kCameraOnTheRight = R"(
  - Right:
      components:
        - Camera: {orthographic: true, orthographic size: 6, m_BackGroundColor: [0, 0, 0, 1], m_Depth: 1,
                   m_NormalizedViewPortRect: {x: 0.75, y: 0, width: 0.25, height: 1}})";

class RenderMessagesTest : public RenderFixture {
protected:
    static constexpr int kMiddleOfRight = kWidth * 7 / 8;

    RenderMessagesTest() { RegisterTestScripts<Watcher>(); }
    ~RenderMessagesTest() override { Watcher::listener = nullptr; }

    static Ref<Watcher> Watch(auto&& target) { return Script::AddComponent<Watcher>(target); }

    /// What the watchers hear in one frame, apart from "Start".
    std::string TraceFrame() {
        std::string trace;
        Watcher::listener = [&](Watcher& watcher, std::string_view message) {
            if (message != "Start") trace += std::string(watcher.GetName()) + "." + std::string(message) + " ";
        };
        RunFrames();
        Watcher::listener = nullptr;
        return trace;
    }
};

/// Things that two scripts watch each, and what is needed to see them.
struct Cast {
    Cast() : material(MakeMaterial(kLit)), mesh(MakeSquare()) {
        for (float x = -3; x <= 3; x += 2) {
            const Ref<Renderer> thing = AddThing(mesh, material, {x, 0, 10}, {1, x > 0 ? 1 : 2.0f, 1});
            for (int i = 0; i < 2; ++i) Script::AddComponent<Watcher>(thing);
            things.Push(thing);
        }
        Script::GetTransform(things[3]).SetParent(&Script::GetTransform(things[2]));
        light = Script::AddComponent<Light>(Script::CreateGameObject("Lamp"));
        light->SetRange(100);
    }

    Ref<Material> material;
    Ref<Mesh> mesh;
    ScriptArray<Ref<Renderer>> things;
    Ref<Light> light;
};

/// What a script can do to what is being drawn. It throws where that is gone already, as scripts do.
struct Misdeed {
    const char* name;
    void (*commit)(Watcher& self, Cast& cast);
};

Ref<Camera> GetCamera() { return Camera::GetCurrent() ? Camera::GetCurrent() : Camera::GetMain(); }

void ForAll(const Cast& cast, const auto& action) {
    for (const Ref<Renderer>& thing : cast.things)
        if (thing) action(thing);
}

void SwitchOffAndOn(Ref<GameObject> gameObject) {
    gameObject->Deactivate(kDeactivateByCode);
    gameObject->Activate();
}

constexpr Misdeed kMisdeeds[] = {
    {"throw", [](Watcher&, Cast&) { throw std::runtime_error("On purpose"); }},
    {"disable itself", [](Watcher& self, Cast&) { self.SetEnabled(false); }},
    {"destroy itself", [](Watcher& self, Cast&) { Script::DestroyImmediate(self); }},
    {"destroy its object", [](Watcher& self, Cast&) { Script::DestroyImmediate(self.GetGameObject()); }},
    {"switch its object off and on", [](Watcher& self, Cast&) { SwitchOffAndOn(self.GetGameObject()); }},
    {"copy its object", [](Watcher& self, Cast&) { Script::Instantiate(Ref(&self.GetGameObject())); }},
    {"disable the renderers",
     [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { thing->SetEnabled(false); }); }},
    {"enable the renderers", [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { thing->SetEnabled(true); }); }},
    {"switch the things off and on",
     [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { SwitchOffAndOn(thing->GetGameObject()); }); }},
    {"destroy the renderers",
     [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { Script::DestroyImmediate(thing); }); }},
    {"destroy the things",
     [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { Script::DestroyImmediate(thing->GetGameObject()); }); }},
    {"destroy the filters",
     [](Watcher&, Cast& cast) {
         ForAll(cast, [](auto& thing) { Script::DestroyImmediate(Script::GetComponent<MeshFilter>(thing)); });
     }},
    {"add scripts",
     [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { Script::AddComponent<Watcher>(thing); }); }},
    {"add many things",
     [](Watcher&, Cast& cast) {
         for (int i = 0; i < 40; ++i) AddThing(cast.mesh, cast.material, kAhead);
     }},
    {"scale the things",
     [](Watcher&, Cast& cast) {
         ForAll(cast, [](auto& thing) { Script::GetTransform(thing).SetLocalScale({1, 0, -3}); });
     }},
    {"move a thing nowhere",
     [](Watcher&, Cast& cast) {
         Script::GetTransform(cast.things[1]).SetLocalPosition({NAN, 0, INFINITY});
     }},
    {"take the materials away",
     [](Watcher&, Cast& cast) { ForAll(cast, [](auto& thing) { thing->SetMaterialCount(0); }); }},
    {"destroy the material", [](Watcher&, Cast& cast) { Script::DestroyImmediate(cast.material); }},
    {"change the shader", [](Watcher&, Cast& cast) { cast.material->SetShader(&MakeMaterial(kGlass)->GetShader()); }},
    {"empty the mesh", [](Watcher&, Cast& cast) { cast.mesh->Clear(); }},
    {"destroy the mesh", [](Watcher&, Cast& cast) { Script::DestroyImmediate(cast.mesh); }},
    {"unload unused assets", [](Watcher&, Cast&) { GarbageCollectSharedAssets(); }},
    {"disable the light", [](Watcher&, Cast& cast) { cast.light->SetEnabled(false); }},
    {"destroy the light", [](Watcher&, Cast& cast) { Script::DestroyImmediate(cast.light->GetGameObject()); }},
    {"add many lights",
     [](Watcher&, Cast&) {
         for (int i = 0; i < 20; ++i) Script::AddComponent<Light>(Script::CreateGameObject());
     }},
    {"disable the camera", [](Watcher&, Cast&) { GetCamera()->SetEnabled(false); }},
    {"destroy the camera", [](Watcher&, Cast&) { Script::DestroyImmediate(GetCamera()); }},
    {"destroy the camera's object", [](Watcher&, Cast&) { Script::DestroyImmediate(GetCamera()->GetGameObject()); }},
    {"destroy all cameras",
     [](Watcher&, Cast&) { ForEachLiving<Camera>([](Camera& camera) { Script::DestroyImmediate(camera); }); }},
    {"destroy the next camera",
     [](Watcher&, Cast&) {
         if (GetCamera() == Camera::GetMain()) Script::DestroyImmediate(Script::Find("Third"));
     }},
    {"add a camera", [](Watcher&, Cast&) { Script::AddComponent<Camera>(Script::CreateGameObject()); }},
    {"render with the camera", [](Watcher&, Cast&) { GetCamera()->Render(); }},
    {"render with the main camera", [](Watcher&, Cast&) { Ref(Camera::GetMain())->Render(); }},
    {"end the level's visibility", [](Watcher&, Cast&) { Culler::Flush(); }},
    {"load the level", [](Watcher&, Cast&) { Application::LoadLevel(0); }},
    {"destroy the camera's texture",
     [](Watcher&, Cast&) { Script::DestroyImmediate(GetCamera()->GetTargetTexture()); }},
};

/// Each try gets the level anew, with watched cameras and a cast.
class MisdeedTest : public RenderMessagesTest {
protected:
    MisdeedTest() {
        StartLevel("\n  - Third: {components: [{Camera: {m_ClearFlags: 4}}]}" + std::string(kSecondCamera));
    }

    void Play(const std::function<void(Watcher&, std::string_view message, Cast&)>& listener) {
        for (const char* camera : {"Camera", "Second"}) Watch(FindGameObject(camera));
        Cast cast;
        Watcher::listener = [&](Watcher& watcher, std::string_view message) { listener(watcher, message, cast); };
        for (const float x : {0, 0, 1000, 1000, 1000, 0}) {
            ForEachLiving<Camera>([&](Camera& camera) { Script::GetTransform(camera).SetPosition({x, 0, 0}); });
            ASSERT_TRUE(RunFrames());
            ExpectWatchersInStep();
        }
        Watcher::listener = nullptr;

        EnterLevel();
        AddThing(MakeSquare(), MakeMaterial(kFlat, kRed), kAhead);
        RunFrames();
        EXPECT_THAT(GetPixelAt(kAhead), Shows(0xFF0000)) << "frames go on";
        EXPECT_EQ(Camera::GetCurrent(), nullptr);
    }

private:
    static void ExpectWatchersInStep() {
        ForEachLiving<MonoBehaviour>([](MonoBehaviour& component) {
            const Renderer* renderer = component.GetComponent<Renderer>();
            EXPECT_EQ(static_cast<Watcher*>(component.GetScript())->IsSeen, renderer && renderer->IsVisible());
        });
    }

    ReportedMessages m_Errors; // scripts earn some
};

class MisdeedInMessage : public MisdeedTest, public testing::WithParamInterface<const char*> {};

} // namespace

TEST_F(RenderMessagesTest, ComeInOrderForEachCamera) {
    StartLevel(kSecondCamera);
    for (const char* camera : {"Camera", "Second"}) Watch(FindGameObject(camera));
    Watch(AddThing(MakeSquare(), nullptr, kAhead));
    const std::string all = "Camera.OnRenderObject Second.OnRenderObject Thing.OnRenderObject ";
    EXPECT_EQ(
        TraceFrame(),
        "Second.OnPreCull Thing.OnBecameVisible Thing.OnWillRenderObject Second.OnPreRender Second.OnPostRender " +
            all + "Camera.OnPreCull Thing.OnWillRenderObject Camera.OnPreRender Camera.OnPostRender " + all);
}

TEST_F(RenderMessagesTest, ACameraThatIsOffAnnouncesNoPicture) {
    StartLevel();
    Watch(Camera::GetMain());
    Camera& camera = *Camera::GetMain();
    camera.SetEnabled(false);
    Watcher::listener = [](Watcher&, std::string_view message) { ADD_FAILURE() << message; };
    camera.Render();
}

TEST_F(RenderMessagesTest, AThingBecomesInvisibleAfterAFrameUnseenOrWhenItLeaves) {
    StartLevel();
    Renderer& renderer = AddThing(MakeSquare(), nullptr, kAhead);
    GameObject& thing = *renderer.GetGameObject();
    const Ref<Watcher> watcher = Watch(thing);
    watcher->SetEnabled(false); // it hears of visibility all the same, and of nothing else
    EXPECT_EQ(TraceFrame(), "Thing.OnBecameVisible ");
    Script::GetTransform(thing).SetPosition({9.1f, 0, 10});
    EXPECT_EQ(TraceFrame(), "");
    EXPECT_EQ(TraceFrame(), "Thing.OnBecameInvisible ");
    Script::GetTransform(thing).SetPosition({8.9f, 0, 10});
    EXPECT_EQ(TraceFrame(), "Thing.OnBecameVisible ");

    renderer.SetEnabled(false);
    EXPECT_FALSE(watcher->IsSeen);
    renderer.SetEnabled(true);
    renderer.SetEnabled(false);
    EXPECT_EQ(TraceFrame(), "");
    renderer.SetEnabled(true);
    EXPECT_EQ(TraceFrame(), "Thing.OnBecameVisible ");

    Script::DontDestroyOnLoad(thing);
    Application::LoadLevel(0);
    EXPECT_EQ(TraceFrame(), "Thing.OnBecameInvisible Thing.OnBecameVisible ");
    Script::Destroy(thing);
    EXPECT_EQ(TraceFrame(), "Thing.OnBecameInvisible ");
}

TEST_F(RenderMessagesTest, WhatAScriptHidesIsNotDrawnAndWhatItEnablesWaitsAFrame) {
    StartLevel("\n  - Late: {components: [{Camera: {m_Enabled: false, m_BackGroundColor: [0, 0, 1, 1]}}]}");
    Watch(Camera::GetMain());
    Renderer& thing = AddThing(MakeSquare(), MakeMaterial(kFlat, kRed), kAhead);
    bool hasDrawnOver = false;
    Watcher::listener = [&](Watcher&, std::string_view message) {
        if (message == "OnPreRender") thing.SetEnabled(false);
        if (message == "OnRenderObject") hasDrawnOver = true;
        if (message != "OnPostRender") return;
        Find<Camera>("Late").SetEnabled(true);
        Camera::GetCurrent()->SetEnabled(false);
    };
    RunFrames();
    EXPECT_THAT(GetMiddlePixel(), Shows(0));
    EXPECT_FALSE(hasDrawnOver);
    RunFrames();
    EXPECT_THAT(GetMiddlePixel(), Shows(0x0000FF));
}

TEST_F(RenderMessagesTest, AScriptShowsOrHidesAThingForOneCameraAlone) {
    StartLevel(kCameraOnTheRight);
    for (const char* camera : {"Camera", "Right"}) Watch(FindGameObject(camera));
    Renderer& thing = AddThing(MakeSquare(), MakeMaterial(kFlat, kRed), kAhead);
    for (const std::string_view chosen : {"Camera", "Right"})
        for (const bool isShown : {false, true}) {
            SCOPED_TRACE(std::string(chosen) + (isShown ? " shows" : " hides"));
            thing.SetEnabled(!isShown);
            Watcher::listener = [&](Watcher& watcher, std::string_view message) {
                if (watcher.GetName() != chosen) return;
                if (message == "OnPreCull") thing.SetEnabled(isShown);
                if (message == "OnPostRender") thing.SetEnabled(!isShown);
            };
            RunFrames(2);
            EXPECT_THAT(GetMiddlePixel(), Shows((chosen == "Camera") == isShown ? 0xFF0000 : 0));
            EXPECT_THAT(GetPixel(kMiddleOfRight, kHeight / 2), Shows((chosen == "Right") == isShown ? 0xFF0000 : 0));
        }
}

TEST_F(RenderMessagesTest, AScriptTurnsAThingToEachCamera) {
    StartLevel(std::string(kCameraOnTheRight) + std::string(kSecondCamera));
    Transform& side = Find<Transform>("Right");
    side.SetPosition({-10, 0, 10});
    side.SetEulerAngles({0, 90, 0});
    Find<Transform>("Second").SetPosition({0, 0, 50});
    const Ref<Watcher> card = Watch(AddThing(MakeSquare(), MakeMaterial(kFlat, kRed), kAhead));
    for (const char* camera : {"Camera", "Right"}) Watch(FindGameObject(camera));
    for (const std::string_view when : {"OnWillRenderObject", "OnPreRender"}) {
        Watcher::listener = [&](Watcher&, std::string_view message) {
            if (message != when) return;
            const Ref<Camera> camera = Camera::GetCurrent();
            Script::GetTransform(card).SetRotation(Script::GetTransform(camera).GetRotation());
            if (camera->GetName() != "Second") Find<Camera>("Second").Render(); // which looks elsewhere
        };
        RunFrames(2);
        EXPECT_THAT(GetMiddlePixel(), Shows(0xFF0000)) << when;
        EXPECT_THAT(GetPixel(kMiddleOfRight, kHeight / 2), Shows(0xFF0000)) << when;
    }
}

TEST_F(RenderMessagesTest, AScriptWhoseStartHidesItsThingStillHearsBothInTurn) {
    StartLevel();
    Watch(Camera::GetMain());
    Renderer& thing = AddThing(MakeSquare(), nullptr, kAhead);
    Ref<Watcher> newcomer;
    std::vector<std::string_view> heard;
    Watcher::listener = [&](Watcher& watcher, std::string_view message) {
        if (message == "OnPreCull") newcomer = Watch(thing);
        if (&watcher != newcomer) return;
        heard.push_back(message);
        if (message == "Start") thing.SetEnabled(false);
    };
    RunFrames();
    EXPECT_THAT(heard, testing::ElementsAre("Start", "OnBecameVisible", "OnBecameInvisible", "OnRenderObject"));
}

TEST_P(MisdeedInMessage, LeavesFramesGoingAndVisibilityPaired) {
    for (const Misdeed& misdeed : kMisdeeds) {
        SCOPED_TRACE(misdeed.name);
        int count = 0;
        Play([&](Watcher& watcher, std::string_view message, Cast& cast) {
            if (message == GetParam() && ++count <= 4) misdeed.commit(watcher, cast);
        });
        EXPECT_GT(count, 0);
    }
}
INSTANTIATE_TEST_SUITE_P(RenderMessages, MisdeedInMessage,
                         testing::Values("OnPreCull", "OnBecameVisible", "OnWillRenderObject", "OnPreRender",
                                         "OnPostRender", "OnRenderObject", "OnBecameInvisible"),
                         [](const auto& test) { return test.param; });

TEST_F(MisdeedTest, AnyInAnyMessageAndInsideEachOther) {
    for (uint32_t seed = 0; seed < 40; ++seed) {
        SCOPED_TRACE(seed);
        RandomGenerator random(seed);
        int count = 0;
        Play([&](Watcher& watcher, std::string_view, Cast& cast) {
            if (random.RangeInt(0, 4) == 0 && ++count <= 25)
                kMisdeeds[random.RangeInt(0, std::ssize(kMisdeeds))].commit(watcher, cast);
        });
    }
}
