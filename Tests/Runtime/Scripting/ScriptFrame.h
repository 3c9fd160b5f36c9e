#pragma once

#include "Platform/Clock.h"
#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Settings/TimeManager.h"

#include <gtest/gtest.h>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// What a frame does for scripts, without a player around it: a thirtieth of a second on a clock driven by the test.
class ScriptFrame : public testing::Test {
protected:
    ScriptFrame() {
        SetGameManager(FindManagerSlot(TimeManager::kClassID), CreateObject<TimeManager>());
        SetGameManager(FindManagerSlot(DelayedCallManager::kClassID), CreateObject<DelayedCallManager>());
    }
    ~ScriptFrame() override {
        Object::DeleteObject(&GetDelayedCallManager());
        Object::DeleteObject(&GetTimeManager());
    }

    void RunFrame() {
        m_Clock.Advance(1.0 / 30);
        GetTimeManager().Update();
        GetDelayedCallManager().Update(kFrameStart);
        while (GetTimeManager().StepFixedCycle()) {
            GetFixedBehaviourManager().Update();
            GetDelayedCallManager().Update(kAfterFixedUpdate);
        }
        GetBehaviourManager().Update();
        GetDelayedCallManager().Update(kAfterUpdates);
        GetLateBehaviourManager().Update();
        GetDelayedCallManager().Update(kAfterUpdates);
        GetDelayedCallManager().Update(kFrameEnd);
    }
    void RunFrames(int count) {
        for (int i = 0; i < count; ++i) RunFrame();
    }

private:
    DrivenClock m_Clock;
};

} // namespace Tests
} // namespace Nuvak
