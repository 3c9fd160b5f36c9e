// What the riding camera shows of the way ahead, as far as a rider takes notice: a thing that looks dangerous, and the
// ground on which he will come down.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"

#include <optional>
#include <string>
#include <vector>

class Sight {
public:
    /// The things of the level that is open, as they stand before a ride.
    Sight();

    /// In each frame of a ride.
    void Look(const Rigidbody& bike);

    /// The way to the next thing that looks dangerous. One behind a ramp is to be jumped, and doesn't count.
    float GetWayToDanger() const { return m_WayToDanger; }
    /// The slope on which the bike will come down, in degrees. Nothing while that place isn't on the screen.
    std::optional<float> GetLandingSlope() const { return m_LandingSlope; }

    /// What the rider has fallen over, most likely.
    std::string FindCulprit(const Rigidbody& bike) const;

    struct Encounter {
        std::string kind;
        float place = 0;   ///< x
        float warning = 0; ///< the seconds from the first sight of it to the moment at which one must have stopped
    };
    /// Of all dangers that he has met and couldn't jump, the one that gave the shortest warning.
    const std::optional<Encounter>& GetShortestWarning() const { return m_ShortestWarning; }

private:
    struct Danger {
        std::string kind;
        Ref<Transform> body;
        bool isJumped = false; ///< or ridden over
        bool isMet = false;
        std::optional<float> warning = {}; ///< once it has been seen
    };
    bool IsOnScreen(const Vector3& point) const;
    std::optional<float> FindLandingSlope(const Rigidbody& bike) const;

    Ref<Camera> m_Camera;
    std::vector<Danger> m_Dangers;
    float m_WayToDanger = kInfinity;
    std::optional<float> m_LandingSlope;
    std::optional<Encounter> m_ShortestWarning;
};
