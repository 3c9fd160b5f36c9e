#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Utilities/IntrusiveList.h"

namespace Nuvak {

class Animation;

/// Updates the animations that have something to do, in the order in which they joined.
class AnimationManager : public GlobalGameManager {
    DECLARE_CLASS(AnimationManager, GlobalGameManager)
public:
    void Add(ListNode<Animation>& animation, bool animatesPhysics) { GetList(animatesPhysics).push_back(animation); }

    /// In a fixed step those that animate physics, else the others. One that joins meanwhile waits for the next time.
    void Update();

private:
    List<Animation>& GetList(bool animatesPhysics) { return animatesPhysics ? m_PerFixedStep : m_PerFrame; }

    List<Animation> m_PerFrame, m_PerFixedStep;
};

} // namespace Nuvak
