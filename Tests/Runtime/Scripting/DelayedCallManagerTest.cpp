#include "Tests/Runtime/Scripting/ScriptFrame.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class DelayedCalls : public ScriptFrame {
protected:
    std::function<void()> Note(const std::string& name) {
        return [this, name] { notes.push_back(name); };
    }
    void Schedule(const std::string& name, float delay, int passes = kAfterUpdates) {
        GetDelayedCallManager().ScheduleCall(nullptr, delay, passes, Note(name));
    }
    std::vector<std::string> notes;
};

} // namespace

TEST_F(DelayedCalls, RunByDueTimeThenByOrderOfScheduling) {
    Schedule("third", 0.01f);
    Schedule("second", 0);
    Schedule("first", -10);
    Schedule("also second", std::nanf(""));
    Schedule("later", 5);
    RunFrames(3);
    EXPECT_THAT(notes, ElementsAre("first", "second", "also second", "third"));
}

TEST_F(DelayedCalls, ScheduledInAPassWaitForTheNext) {
    GetDelayedCallManager().ScheduleCall(nullptr, 0, kFrameEnd, [this] {
        notes.push_back("a");
        Schedule("b", 0, kFrameEnd);
    });
    RunFrame();
    EXPECT_THAT(notes, ElementsAre("a"));
    RunFrame();
    EXPECT_THAT(notes, ElementsAre("a", "b"));
}

TEST_F(DelayedCalls, AreDroppedWithTheirOwnerAndWhenCancelled) {
    DelayedCallManager& calls = GetDelayedCallManager();
    GameObject& owner = CreateGameObjectWithComponents("Owner");
    const auto held = std::make_shared<int>();
    calls.ScheduleCall(&owner, 0, kAfterUpdates, [this, held] { notes.push_back("owned"); });
    const DelayedCall cancelled = calls.ScheduleCall(nullptr, 0, kAfterUpdates, [held] { FAIL(); });
    DelayedCall repeated;
    repeated = calls.ScheduleRepeatedCall(nullptr, kAfterUpdates, [&, held] {
        notes.push_back("repeated");
        if (notes.size() == 3) calls.CancelCall(repeated);
    });
    DestroyObjectImmediate(&owner);
    calls.CancelCall(cancelled);
    RunFrames(4);
    EXPECT_THAT(notes, ElementsAre("repeated", "repeated", "repeated"));
    EXPECT_EQ(held.use_count(), 1);
}
