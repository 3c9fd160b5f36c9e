// Lets wheels carry, drive and brake their body. Only sources of this room include it.
//
// Each wheel looks for the ground with one ray. There it gives three impulses: the suspension's, and the tyre's along
// and across its way. Each is the one that fits the velocities at the end of the step, so that stiff springs and
// grippy tyres stay calm. They are found in turns with those of contacts and joints, since each changes what the others
// find: a parked truck also holds what its load pushes it with.
#pragma once

#include "Runtime/PhysicsKit/SceneRecords.h"

#include <functional>
#include <span>
#include <vector>

struct btSolverBody;

namespace Nuvak {

class PhysicsWorld;
struct PhysicsSettings;

class WheelSolver {
public:
    WheelSolver();
    ~WheelSolver();

    /// Before contacts are looked for: wakes bodies whose ground has changed.
    void FindGround(PhysicsWorld& world, std::span<ActorRecord* const> bodies, const PhysicsSettings& settings,
                    float seconds);

    /// Calls back with each wheel's body and the one that it stands on.
    void ForEachPair(const std::function<void(const btRigidBody&, const btRigidBody&)>& see) const;

    /// From now on `Solve` turns to the wheels of these bodies, which the solver works on.
    void Join(std::span<btSolverBody> bodies);
    bool HaveJoined() const { return !m_Joined.empty(); }
    /// One turn. Returns the greatest change of a velocity.
    float Solve();

    /// When all bodies are solved.
    void Finish();

private:
    class Wheel;

    std::vector<Wheel> m_Wheels;
    std::vector<Wheel*> m_Joined;
    float m_MaxPushSpeed = 0;
};

} // namespace Nuvak
