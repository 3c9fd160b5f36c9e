#include "Runtime/PhysicsKit/ContactAlgorithms.h"

#include "Runtime/PhysicsKit/CompoundAlgorithm.h"

#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>

namespace Nuvak {

btCollisionAlgorithm* ContactAlgorithms::PairMaker::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                                             const btCollisionObjectWrapper* object0,
                                                                             const btCollisionObjectWrapper* object1) {
    return MakePairAlgorithm(*finders, info, *object0, *object1, m_swapped);
}

btCollisionAlgorithm*
ContactAlgorithms::CompoundMaker::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                           const btCollisionObjectWrapper* object0,
                                                           const btCollisionObjectWrapper* object1) {
    return MakeCompoundAlgorithm(info, *object0, *object1);
}

void ContactAlgorithms::Register(btCollisionDispatcher& dispatcher) {
    m_SurfaceSecond.finders = m_SurfaceFirst.finders = &m_Finders;
    m_SurfaceFirst.m_swapped = true;
    constexpr int kConvex[] = {SPHERE_SHAPE_PROXYTYPE, CAPSULE_SHAPE_PROXYTYPE, BOX_SHAPE_PROXYTYPE,
                               CONVEX_HULL_SHAPE_PROXYTYPE};
    constexpr int kMesh[] = {TRIANGLE_MESH_SHAPE_PROXYTYPE, CUSTOM_CONCAVE_SHAPE_TYPE};
    const auto isRound = [](int shape) { return shape == SPHERE_SHAPE_PROXYTYPE || shape == CAPSULE_SHAPE_PROXYTYPE; };
    const auto useCompound = [&](int shape) {
        dispatcher.registerCollisionCreateFunc(shape, COMPOUND_SHAPE_PROXYTYPE, &m_Compound);
        dispatcher.registerCollisionCreateFunc(COMPOUND_SHAPE_PROXYTYPE, shape, &m_Compound);
    };
    for (const int shape : kConvex) {
        for (const int other : kConvex)
            dispatcher.registerCollisionCreateFunc(
                shape, other, isRound(other) && !isRound(shape) ? &m_SurfaceFirst : &m_SurfaceSecond);
        for (const int mesh : kMesh) {
            dispatcher.registerCollisionCreateFunc(shape, mesh, &m_SurfaceSecond);
            dispatcher.registerCollisionCreateFunc(mesh, shape, &m_SurfaceFirst);
        }
        useCompound(shape);
    }
    for (const int mesh : kMesh) useCompound(mesh);
    useCompound(COMPOUND_SHAPE_PROXYTYPE);
}

} // namespace Nuvak
