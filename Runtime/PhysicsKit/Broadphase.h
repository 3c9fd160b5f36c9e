// Finds what may touch: Bullet's two trees of boxes, one for what moves and one for what rests, kept from growing
// crooked.
#pragma once

#include "Runtime/PhysicsKit/PairTable.h"

#include <BulletCollision/BroadphaseCollision/btDbvtBroadphase.h>

#include <algorithm>

namespace Nuvak {

class Broadphase : public btDbvtBroadphase {
public:
    Broadphase() : btDbvtBroadphase(&m_Pairs) {}

    btBroadphaseProxy* createProxy(const btVector3& min, const btVector3& max, int shapeType, void* object, int group,
                                   int groupsToMeet, btDispatcher* dispatcher) override {
        btBroadphaseProxy* proxy =
            btDbvtBroadphase::createProxy(min, max, shapeType, object, group, groupsToMeet, dispatcher);
        for (int& count : m_NewLeaves) ++count;
        if (IsCrooked(DYNAMIC_SET)) Balance(DYNAMIC_SET);
        return proxy;
    }

    void calculateOverlappingPairs(btDispatcher* dispatcher) override {
        btDbvtBroadphase::calculateOverlappingPairs(dispatcher);
        if (m_StepsToBalance > 0 && --m_StepsToBalance == 0)
            Balance(FIXED_SET);
        else if (m_StepsToBalance == 0 && IsCrooked(FIXED_SET))
            m_StepsToBalance = STAGECOUNT; // until what is new and rests has changed over to this tree
    }

private:
    /// Bullet puts a new leaf beside the nearest one. So tiles that come row by row make a tree as deep as their rows
    /// are long.
    bool IsCrooked(int set) const {
        constexpr int kFewLeaves = 64;
        return m_NewLeaves[set] >= std::max(kFewLeaves, m_sets[set].m_leaves / 2);
    }
    void Balance(int set) {
        m_sets[set].optimizeTopDown(4);
        m_NewLeaves[set] = 0;
    }

    PairTable m_Pairs;
    int m_NewLeaves[2] = {}; ///< since each tree was balanced
    int m_StepsToBalance = 0;
};

} // namespace Nuvak
