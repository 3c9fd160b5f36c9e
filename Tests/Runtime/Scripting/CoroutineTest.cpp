#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Scripting/ScriptFrame.h"
#include "Tests/TestScripts.h"

#include <gmock/gmock.h>

#include <memory>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Writes down the frame and what it does.
class Diary : public Script {
public:
    std::vector<std::string> Lines;
    int Frame = 0;

    void Update() { ++Frame; }
    void Write(const std::string& line) { Lines.push_back(std::to_string(Frame) + " " + line); }

    Coroutine Wait() {
        Write("begins");
        co_yield nullptr;
        Write("next frame");
        co_yield WaitForSeconds(0.05f);
        Write("0.05 seconds later");
        co_yield WaitForEndOfFrame();
        Write("drawn");
        co_yield WaitForEndOfFrame();
        Write("drawn again");
    }
    Coroutine Fail() {
        co_yield nullptr;
        throw std::runtime_error("Out of ink");
    }
    Coroutine KeepUntilTheEnd(std::shared_ptr<int> value) {
        while (*value > 0) co_yield nullptr;
    }
    Coroutine DestroyItself() {
        co_yield nullptr;
        DestroyImmediate(GetGameObject());
        Write("still here");
        co_yield nullptr;
        Write("gone");
    }
};

} // namespace

IMPLEMENT_SCRIPT(Diary, CalledByName<&Diary::Wait>)

namespace {

class Coroutines : public ScriptFrame {
protected:
    Coroutines() {
        RegisterTestScripts<Diary>();
        diary = Script::AddComponent<Diary>(CreateGameObjectWithComponents("Diary"));
    }
    ~Coroutines() override {
        if (diary) Script::DestroyImmediate(diary->GetGameObject());
    }

    Ref<Diary> diary;
};

} // namespace

TEST_F(Coroutines, ContinueWhenTheirWaitIsOver) {
    Script::SendMessage(diary, "Wait");
    RunFrames(6);
    EXPECT_THAT(diary->Lines,
                ElementsAre("0 begins", "1 next frame", "3 0.05 seconds later", "3 drawn", "4 drawn again"));
}

TEST_F(Coroutines, GoOnWhileTheirScriptIsDisabled) {
    diary->StartCoroutine(diary->Wait());
    diary->SetEnabled(false);
    RunFrames(6);
    EXPECT_EQ(diary->Lines.size(), 5u);
}

TEST_F(Coroutines, EndWithAnErrorAndLeaveTheirScriptAlone) {
    const ReportedMessages reported;
    diary->StartCoroutine(diary->Fail());
    RunFrames(3);
    EXPECT_THAT(reported.messages, ElementsAre("Out of ink"));
    EXPECT_EQ(diary->Frame, 3);
}

TEST_F(Coroutines, EndWithTheirComponentAndFreeWhatTheyHold) {
    const auto value = std::make_shared<int>(1);
    diary->StartCoroutine(diary->KeepUntilTheEnd(value));
    const std::weak_ptr<int> dropped = [&] {
        auto other = std::make_shared<int>(1);
        (void)diary->KeepUntilTheEnd(other); // never started
        return other;
    }();
    RunFrames(2);
    EXPECT_EQ(value.use_count(), 2);
    EXPECT_TRUE(dropped.expired());
    Script::DestroyImmediate(diary->GetGameObject());
    EXPECT_EQ(value.use_count(), 1);
    RunFrame();
}

TEST_F(Coroutines, MayDestroyTheirOwnObject) {
    const KeepDeletedObjects keep;
    Diary& script = *diary;
    script.StartCoroutine(script.DestroyItself());
    RunFrames(3);
    EXPECT_THAT(script.Lines, ElementsAre("1 still here"));
    EXPECT_THROW(static_cast<void>(diary->Wait()), NullReferenceException);
}
