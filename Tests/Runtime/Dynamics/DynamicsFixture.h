#pragma once

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

namespace Nuvak {
inline namespace Tests {

/// The real player with the game's time scale, so ten steps in a frame. A test fails when it leaves a report unread.
class DynamicsFixture : public PlayerFixture {
protected:
    static constexpr float kStep = 0.02f;
    /// An object for a level, with its surface at height 0.
    static constexpr const char* kFloor =
        "  - Floor: {components: [BoxCollider: {m_Size: {x: 4000, y: 100, z: 4000}, m_Center: {y: -50}}]}\n";

    ~DynamicsFixture() override {
        StopPlayer();
        EXPECT_THAT(TakeReports(), testing::IsEmpty());
    }

    /// `objects` are the lines of the level's list, and may go on with assets.
    void Start(const std::string& objects = "  []", const std::string& physicsSettings = "{}") {
        StopPlayer();
        StartPlayer("BuildSettings: {levels: [Levels/First]}\nTimeManager: {m_TimeScale: 6}\nPhysicsManager: " +
                    physicsSettings + "\n--- # Levels/First\nobjects:\n" + objects);
    }

    /// Physics alone, without the frames around it.
    static void Step(int count = 1) {
        for (int i = 0; i < count; ++i) GetPhysicsManager().FixedStep();
    }

    template <class T> static T& Get(std::string_view name) { return *FindGameObject(name)->GetComponent<T>(); }

    static Transform& AddObject(std::string_view name, const Vector3f& position = {}, Transform* father = nullptr) {
        Transform& transform = *CreateGameObjectWithComponents(name).GetComponent<Transform>();
        transform.SetParent(father, false);
        transform.SetLocalPosition(position);
        return transform;
    }
    template <class T> static T& Add(const Component& beside) { return *AddComponent<T>(*beside.GetGameObject()); }
    /// A cube of size 20.
    static Rigidbody& AddCrate(std::string_view name, const Vector3f& position, Transform* father = nullptr) {
        Transform& transform = AddObject(name, position, father);
        Add<BoxCollider>(transform).SetSize({20, 20, 20});
        return Add<Rigidbody>(transform);
    }

    std::vector<std::string> TakeReports() { return std::exchange(m_Reported.messages, {}); }

private:
    ReportedMessages m_Reported;
};

MATCHER_P2(IsNear, expected, tolerance, "") {
    *result_listener << "(" << arg.x << ", " << arg.y << ", " << arg.z << ") is " << Distance(arg, expected) << " away";
    return Distance(arg, expected) <= tolerance;
}

inline auto IsNear(float x, float y, float z, float tolerance = 0.01f) { return IsNear(Vector3f{x, y, z}, tolerance); }

} // namespace Tests
} // namespace Nuvak
