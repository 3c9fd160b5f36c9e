// How the contacts of two shapes are found, other than compounds. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/MeshContacts.h"
#include "Runtime/PhysicsKit/SolidContacts.h"

class btCollisionAlgorithm;
struct btCollisionAlgorithmConstructionInfo;
struct btCollisionObjectWrapper;

namespace Nuvak {

/// All pairs share them, and the memory that they need.
struct ContactFinders {
    MeshContactFinder mesh;
    SolidContactFinder solid;
};

/// One of the two is convex. `isSurfaceFirst`: the other one comes first, or the solid that something round touches.
btCollisionAlgorithm* MakePairAlgorithm(ContactFinders& finders, const btCollisionAlgorithmConstructionInfo& info,
                                        const btCollisionObjectWrapper& object0,
                                        const btCollisionObjectWrapper& object1, bool isSurfaceFirst);

/// How far from each other two shapes have contacts besides their motion, the smaller one of which has this size. Of
/// two free bodies that move together, one may be stopped while the other goes on.
btScalar FindMargin(const btCollisionObjectWrapper& first, const btCollisionObjectWrapper& second, btScalar size,
                    btScalar seconds);

} // namespace Nuvak
