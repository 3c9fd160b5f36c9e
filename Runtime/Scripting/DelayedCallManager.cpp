#include "Runtime/Scripting/DelayedCallManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

DelayedCall DelayedCallManager::Schedule(const Object* owner, float delay, int passes, std::function<void()> function,
                                         bool isRepeated) {
    // What has no delay comes before what has waited for this moment. A delay that isn't a number is none.
    const float wait = delay > 0 || delay < 0 ? delay : -1;
    const DelayedCall call = {GetTimeManager().GetTime() + wait, ++m_LastNumber};
    m_Calls.emplace(call, Entry{owner ? owner->GetInstanceID() : 0, passes, GetTimeManager().GetFrameCount(),
                                isRepeated, std::move(function)});
    return call;
}

void DelayedCallManager::CancelCall(const DelayedCall& call) {
    if (call == m_RunningCall) m_RunningCall = {};
    m_Calls.erase(call);
}

void DelayedCallManager::Update(int passes) {
    const KeepDeletedObjects keep;
    const double now = GetTimeManager().GetTime();
    const int frame = GetTimeManager().GetFrameCount();
    std::vector<DelayedCall> dueCalls = std::exchange(m_DueCalls, {});
    for (const auto& [call, entry] : m_Calls) {
        if (call.dueTime > now) break;
        if (entry.passes & passes && !(entry.passes & kNotInThisFrame && entry.frame == frame))
            dueCalls.push_back(call);
    }

    for (const DelayedCall& call : dueCalls) {
        auto node = m_Calls.extract(call);
        if (!node) continue; // cancelled by an earlier one
        const Entry& entry = node.mapped();
        if (entry.ownerID != 0 && !Object::LookUpInstanceID(entry.ownerID)) continue;
        m_RunningCall = call;
        entry.function();
        if (entry.isRepeated && m_RunningCall == call) m_Calls.insert(std::move(node));
    }
    m_RunningCall = {};
    dueCalls.clear();
    m_DueCalls = std::move(dueCalls);
}

template <class TransferFunction> void DelayedCallManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

IMPLEMENT_CLASS(DelayedCallManager)

} // namespace Nuvak
