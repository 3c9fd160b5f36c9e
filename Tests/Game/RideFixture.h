#pragma once

#include "Game/GameState.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <functional>

/// The real game on a track that the test shapes, ridden with the real keys:
///
///     StartRide([](float x) { return x * 0.1f; });
///     Hold({kKeyUp});
///     EXPECT_TRUE(RideUntil([] { return GameState::Finished; }));
///
/// Nothing is drawn unless a picture is taken. Anything in the log fails the test.
class RideFixture : public PlayerFixture {
protected:
    /// The ground's height at an x from kStart to kEnd.
    using Outline = std::function<float(float)>;
    static constexpr float kStart = -2200, kEnd = 2200;
    static float Flat(float) { return 0; }

    ~RideFixture() override;

    /// Starts the game anew, and returns when the chosen level is built.
    void StartGame();
    /// Starts the game anew, and returns when the bike has settled at the start and answers.
    void StartRide(const Outline& outline = Flat, int bike = 0, int landscape = 0);
    /// Puts bike and rider somewhere else, at rest: the ground between the wheels at `place`, the front raised.
    static void PutBike(const Vector3& place, float degrees = 0);
    /// A fixed thing of a model in Content/Models.
    static void PlaceModel(std::string_view model, const Vector3& place, float scale);

    /// With a glance first: what has just come takes no click.
    void Click(Vector2 pixel);
    /// These keys from now on, and no others.
    void Hold(std::vector<int> keys);
    /// Runs frames, and asks after each. False when the time is up.
    bool RideUntil(const std::function<bool()>& isThere, int frames = 600);
    /// Runs a frame and writes what it shows as a PNG.
    void TakePicture(const std::string& path);

    /// What has been reported so far, which then doesn't fail the test.
    std::vector<std::string> TakeMessages() { return std::exchange(m_Reported.messages, {}); }

    static Camera& GetCamera();
    static Rigidbody& GetBody(std::string_view name);
    static Rigidbody& GetBike() { return GetBody("Bike"); }
    /// How far the bike's front is raised, from -180 to 180 degrees.
    static float GetPitch();

private:
    const DataFolder m_Game;
    ReportedMessages m_Reported;
    std::vector<int> m_Held;
};
