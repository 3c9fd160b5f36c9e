// Calls that wait for a moment of game time and for a certain place in the frame. At each such place, a pass, the frame
// runs those that are due: in the order of their due times, equal ones in the order of scheduling. Calls that are
// scheduled during a pass wait for the next one.
#pragma once

#include "Runtime/BaseClasses/GameManager.h"

#include <compare>
#include <functional>
#include <map>
#include <memory_resource>

namespace Nuvak {

/// The passes of a frame, as bits.
enum DelayedCallPasses {
    kAfterFixedUpdate = 1,
    kAfterUpdates = 2, ///< after Update and again after LateUpdate
    kFrameStart = 4,
    kNotInThisFrame = 8, ///< no pass: keeps a call for the frames after this one
    kLevelLoaded = 16,
    kFrameEnd = 32, ///< after drawing
};

/// Names a scheduled call.
struct DelayedCall {
    double dueTime = 0;
    int number = 0;
    auto operator<=>(const DelayedCall&) const = default;
};

class DelayedCallManager : public GlobalGameManager {
    DECLARE_CLASS(DelayedCallManager, GlobalGameManager)
public:
    /// Calls in the first of the passes in which `delay` seconds are over. Without a delay that is the next of them,
    /// and calls with negative delays come before others. The call is dropped when its owner is destroyed; null owns
    /// nothing. Its function is freed as soon as the call is gone, however it goes.
    DelayedCall ScheduleCall(const Object* owner, float delay, int passes, std::function<void()> function) {
        return Schedule(owner, delay, passes, std::move(function), false);
    }
    /// Calls in each of the passes, until it is cancelled or its owner destroyed.
    DelayedCall ScheduleRepeatedCall(const Object* owner, int passes, std::function<void()> function) {
        return Schedule(owner, 0, passes, std::move(function), true);
    }
    /// A call may cancel itself. Does nothing for one that is gone.
    void CancelCall(const DelayedCall& call);

    /// Runs what is due in the passes.
    void Update(int passes);

private:
    struct Entry {
        int ownerID;
        int passes;
        int frame; // in which it was scheduled
        bool isRepeated;
        std::function<void()> function;
    };

    DelayedCall Schedule(const Object* owner, float delay, int passes, std::function<void()> function, bool isRepeated);

    std::pmr::unsynchronized_pool_resource m_Memory;
    std::pmr::map<DelayedCall, Entry> m_Calls{&m_Memory};
    std::vector<DelayedCall> m_DueCalls; // of the running pass; kept for its memory
    DelayedCall m_RunningCall;           // while it runs, it isn't among the others
    int m_LastNumber = 0;
};

inline DelayedCallManager& GetDelayedCallManager() { return *GetManager<DelayedCallManager>(); }

} // namespace Nuvak
