// How the contacts of two objects are found. Bullet calls an algorithm for each pair of shapes that are near each
// other; these take the place of its own.
//
// Contacts are known before the shapes meet, as soon as they can do so within the step. So the solver lets a shape
// arrive, and it doesn't sink in, however fast it comes. All of them are found anew in each step.
#pragma once

#include "Runtime/PhysicsKit/PairAlgorithm.h"

#include <BulletCollision/CollisionDispatch/btCollisionCreateFunc.h>

class btCollisionDispatcher;

namespace Nuvak {

class ContactAlgorithms {
public:
    void Register(btCollisionDispatcher& dispatcher);

private:
    struct PairMaker : btCollisionAlgorithmCreateFunc {
        btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                       const btCollisionObjectWrapper* object0,
                                                       const btCollisionObjectWrapper* object1) override;
        ContactFinders* finders = nullptr;
    };
    struct CompoundMaker : btCollisionAlgorithmCreateFunc {
        btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                       const btCollisionObjectWrapper* object0,
                                                       const btCollisionObjectWrapper* object1) override;
    };

    PairMaker m_SurfaceSecond, m_SurfaceFirst;
    CompoundMaker m_Compound;
    ContactFinders m_Finders;
};

} // namespace Nuvak
