#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Scripting/ScriptFrame.h"

#include <gmock/gmock.h>

using Nuvak::GameObject;
using testing::ElementsAre;
using testing::IsEmpty;

static std::vector<std::string> trace;

static std::vector<std::string> TakeTrace() { return std::exchange(trace, {}); }

/// Writes down what it is told.
class Witness : public Script {
public:
    void Awake() { Write("Awake"); }
    void OnEnable() { Write("OnEnable"); }
    void Start() { Write("Start"); }
    void FixedUpdate() { Write("FixedUpdate"); }
    void Update() { Write("Update"); }
    void LateUpdate() { Write("LateUpdate"); }
    void OnDisable() { Write("OnDisable"); }
    void OnDestroy() { Write("OnDestroy"); }
    void OnJointBreak(float) { Write("OnJointBreak"); }
    void OnPreCull() { Write("OnPreCull"); }
    void Ring() { Write("Ring"); }

private:
    void Write(const std::string& message) { trace.push_back(std::string(GetName()) + "." + message); }
};
IMPLEMENT_SCRIPT(Witness, CalledByName<&Witness::Ring>)

class ScriptLife : public ScriptFrame {
protected:
    ~ScriptLife() override {
        for (GameObject* gameObject : FindAllObjects<GameObject>())
            if (!gameObject->IsBeingDestroyed()) DestroyObjectImmediate(gameObject);
        trace.clear();
    }

    template <class S> static S& AddScript(std::string_view name = "A") {
        return *Script::AddComponent<S>(CreateGameObjectWithComponents(name));
    }
};

TEST_F(ScriptLife, FollowsTheTimeline) {
    Witness& script = AddScript<Witness>();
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
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnDisable"));
    RunFrame();
    EXPECT_THAT(TakeTrace(), ElementsAre("A.OnDestroy"));
}
