#include "Runtime/Animation/AnimationManager.h"

#include "Runtime/Animation/Animation.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

void AnimationManager::Update() {
    const TimeManager& time = GetTimeManager();
    List<Animation>& list = GetList(time.IsInFixedStep());

    // Events run scripts, for which any animation may leave or join.
    List<Animation> waiting;
    waiting.append(list);
    while (!waiting.empty()) {
        Animation& animation = waiting.front();
        list.push_back(animation.m_ManagerNode);
        animation.UpdateAnimation(time.GetTime());
    }
}

template <class TransferFunction> void AnimationManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

IMPLEMENT_CLASS(AnimationManager)

} // namespace Nuvak
