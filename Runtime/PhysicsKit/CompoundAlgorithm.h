// How the contacts of bodies of several shapes are found. Only sources of this room include it.
#pragma once

class btCollisionAlgorithm;
struct btCollisionAlgorithmConstructionInfo;
struct btCollisionObjectWrapper;

namespace Nuvak {

/// At least one of the two is a compound.
btCollisionAlgorithm* MakeCompoundAlgorithm(const btCollisionAlgorithmConstructionInfo& info,
                                            const btCollisionObjectWrapper& object0,
                                            const btCollisionObjectWrapper& object1);

} // namespace Nuvak
