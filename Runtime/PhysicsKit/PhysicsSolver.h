// Finds the impulses that contacts, joints and wheels give in a step. Only sources of this room include it.
//
// It's Bullet's solver with our own rows and rounds. For each island of bodies that touch or hang together, Bullet
// calls
//   - `convertJoints` and `convertContacts`, which write a row for each direction in which something is held,
//   - the split impulses, which push apart what overlaps deeply,
//   - `solveSingleIteration` for each round over all rows,
//   - `solveGroupCacheFriendlyFinish`, where loads and piles settle, and joints keep their impulses for the next step.
#pragma once

#include "Runtime/PhysicsKit/JointConstraint.h"
#include "Runtime/PhysicsKit/LoadSolver.h"
#include "Runtime/PhysicsKit/PileSolver.h"
#include "Runtime/PhysicsKit/WheelSolver.h"

#include <BulletDynamics/ConstraintSolver/btSequentialImpulseConstraintSolver.h>

#include <vector>

namespace Nuvak {

/// Contacts and joints come in the world's order, which Bullet loses when it sorts them by islands.
class PhysicsSolver final : public btSequentialImpulseConstraintSolver {
public:
    LoadSolver loads;
    PileSolver piles;
    WheelSolver wheels;

protected:
    void convertContacts(btPersistentManifold** manifolds, int count, const btContactSolverInfo& info) override;
    void convertJoints(btTypedConstraint** joints, int count, const btContactSolverInfo& info) override;
    void solveGroupCacheFriendlySplitImpulseIterations(btCollisionObject** bodies, int bodyCount,
                                                       btPersistentManifold** manifolds, int manifoldCount,
                                                       btTypedConstraint** joints, int jointCount,
                                                       const btContactSolverInfo& info, btIDebugDraw* drawer) override;
    btScalar solveSingleIteration(int iteration, btCollisionObject** bodies, int bodyCount,
                                  btPersistentManifold** manifolds, int manifoldCount, btTypedConstraint** joints,
                                  int jointCount, const btContactSolverInfo& info, btIDebugDraw* drawer) override;
    btScalar solveGroupCacheFriendlyFinish(btCollisionObject** bodies, int count,
                                           const btContactSolverInfo& info) override;

private:
    void AddContacts(btPersistentManifold& manifold, bool isPiled, const btContactSolverInfo& info);
    static void AimFriction(const btRigidBody& first, const btRigidBody& second, const btVector3& held, int contacts,
                            btManifoldPoint& point);
    static void AimSlowFriction(const btRigidBody& first, const btRigidBody& second, btManifoldPoint& point);
    void StartFriction(btSolverConstraint& row, const btVector3& held);
    bool SettleLoads(float seconds);
    void AddRow(JointConstraint& joint, const JointRow& row, int firstRow, const btContactSolverInfo& info,
                int hardEnd = -1);

    std::vector<size_t> m_LayerEnds; ///< among the contacts, where each layer of the piles ends
    bool m_HasLoads = false;         ///< whether something heavy touches something light
    // Of each row.
    btAlignedObjectArray<int> m_Slots;
    btAlignedObjectArray<float> m_Velocities;
};

} // namespace Nuvak
