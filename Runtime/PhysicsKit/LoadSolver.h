// Lets heavy things lie, stand and fall on light ones. Only sources of this room include it.
//
// Bullet's solver goes from contact to contact, and each one moves both of its bodies. What lies between a heavy thing
// and the ground gives way to the one and then to the other, and the heavy one sinks through it. So once Bullet's
// rounds are over, others follow until no contact changes any more. Each first goes on a part of the way that the last
// one went, which saves most of them.
//
// Friction holds in all directions at once here, not only against the slip. Else light things would be squeezed out
// from below heavy ones, and fly away.
#pragma once

#include "Runtime/PhysicsKit/BulletTypes.h"

#include <functional>
#include <span>
#include <vector>

class btPersistentManifold;
struct btSolverBody;
struct btSolverConstraint;

namespace Nuvak {

class LoadSolver {
public:
    void StartStep();

    /// Whether one of the two weighs so much more than the other that it would sink through it.
    static bool IsLoad(const btPersistentManifold* manifold);

    /// Goes on with the contacts where the solver left them, and returns whether it had to. Each contact knows its
    /// place among the frictions. `solveOthers` gives joints and wheels their turn, and returns how many have had it.
    bool Settle(std::span<btSolverBody> bodies, std::span<btSolverConstraint> contacts,
                std::span<btSolverConstraint> frictions, float seconds, const std::function<size_t()>& solveOthers);

private:
    /// What an impulse of 1 does to a body.
    struct Response {
        Axes velocity;
        Axes spins[3]; ///< for each axis

        Axes GetSpin(const Axes& impulse) const {
            return spins[0] * impulse[0] + spins[1] * impulse[1] + spins[2] * impulse[2];
        }
    };
    struct Contact {
        int bodies[2];
        Axes arms[2]; ///< from the bodies' centres
        Axes normal;
        btScalar friction;
        Axes response{}; ///< of the velocity of the first against the second, to an impulse of 1 along the normal
        btScalar pushMass = 0, gripMass = 0; ///< along the normal and across it
        Axes wanted{};                       ///< change of that velocity in this step
        btScalar tolerance = 0;              ///< for the square of an impulse
        Axes impulse{};                      ///< on the first
        Axes lastChange{};                   ///< of the impulse, in the last round
    };

    static bool MustSettle(std::span<const btSolverBody> bodies, std::span<const btSolverConstraint> contacts,
                           float seconds);
    void FindResponses(std::span<const btSolverBody> bodies);
    Contact MakeContact(std::span<const btSolverBody> bodies, const btSolverConstraint& push,
                        const btSolverConstraint& grip, float seconds) const;
    /// Returns the square of the impulse that was missing.
    btScalar Solve(std::span<btSolverBody> bodies, Contact& contact) const;
    void Apply(std::span<btSolverBody> bodies, Contact& contact, const Axes& impulse) const;

    std::vector<Response> m_Responses; ///< of each body
    std::vector<Contact> m_Contacts;
    size_t m_TurnsLeft = 0; ///< of single contacts and joints, in this step
};

} // namespace Nuvak
