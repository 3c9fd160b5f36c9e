#include "Game/Bike/BikeController.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Audio/AudioSource.h"
#include "Tests/Game/RideFixture.h"

namespace {

class Bike : public RideFixture {
protected:
    /// A loose cube whose father has the name.
    static Ref<Rigidbody> MakeThing(std::string_view holder, const Vector3& place, float mass = 1) {
        const Ref<GameObject> thing = Script::CreateGameObject();
        thing->SetLayer(Layers::kThings);
        Script::GetTransform(thing).SetParent(&Script::GetTransform(Script::CreateGameObject(holder)));
        Script::GetTransform(thing).SetPosition(place);
        Script::AddComponent<BoxCollider>(thing)->SetSize({6, 6, 6});
        const Ref<Rigidbody> body = Script::AddComponent<Rigidbody>(thing);
        body->SetMass(mass);
        return body;
    }
};

TEST_F(Bike, EachFingerHoldsItsControlUntilItIsLifted) {
    StartRide();
    const auto expectControls = [&](float throttle, float lean) {
        RunFrames(2);
        EXPECT_EQ(std::pair(BikeController::GetThrottle(), BikeController::GetLean()), std::pair(throttle, lean));
    };
    for (const bool areSidesSwapped : {false, true}) {
        GameState::TouchAreasSwapped = areSidesSwapped;
        const float leanX = areSidesSwapped ? 900 : 100, throttleX = 1000 - leanX;
        Hold({kKeyDown});
        expectControls(-1, 0);
        Touch(kTouchBegan, leanX, 400, 0);
        expectControls(0, 1);
        Touch(kTouchBegan, throttleX, 700, 1);
        expectControls(1, 1);
        Touch(kTouchMoved, 500, 100, 1);
        expectControls(1, 1);
        Touch(kTouchEnded, leanX, 400, 0);
        expectControls(1, 0);
        Touch(kTouchEnded, 500, 100, 1);
        expectControls(-1, 0);
    }
}

TEST_F(Bike, AFingerThatIsDownBeforeTheRideIsLiveCountsFromThenOn) {
    StartRide();
    Touch(kTouchBegan, 900, 700);
    const auto restart = [&] {
        Hold({'r'});
        RunFrames(2);
        Hold({});
        ASSERT_FALSE(GameState::IsRideLive());
    };
    restart();
    Touch(kTouchBegan, 100, 700, 1);
    Touch(kTouchMoved, 900, 400);
    ASSERT_TRUE(RideUntil(GameState::IsRideLive));
    RunFrames(2);
    EXPECT_EQ(std::pair(BikeController::GetThrottle(), BikeController::GetLean()), std::pair(1.0f, -1.0f));
    restart();
    Touch(kTouchEnded, 900, 400);
    ASSERT_TRUE(RideUntil(GameState::IsRideLive));
    RunFrames(2);
    EXPECT_EQ(std::pair(BikeController::GetThrottle(), BikeController::GetLean()), std::pair(0.0f, -1.0f));
}

TEST_F(Bike, TheEngineFollowsTheThrottleAndTheBrakeWins) {
    StartRide();
    const Ref<AudioSource> engine = Script::GetComponent<AudioSource>(GetBike());
    const auto hears = [&](std::string_view clip) {
        return RideUntil([&] { return engine->GetIsPlaying() && engine->GetClip()->GetName() == clip; }, 90);
    };
    EXPECT_FALSE(engine->GetIsPlaying());
    const float pitchAtRest = engine->GetPitch();
    Hold({kKeyUp});
    EXPECT_TRUE(hears("ScramblerUp"));
    EXPECT_TRUE(hears("ScramblerHeld"));
    EXPECT_GT(engine->GetPitch(), 1.2f * pitchAtRest);
    Hold({kKeyUp, kKeySpace});
    EXPECT_TRUE(hears("ScramblerDown"));
    RunFrames(90);
    EXPECT_FALSE(engine->GetIsPlaying());
    EXPECT_LT(GetBike().GetVelocity().Length(), 1);
    EXPECT_FALSE(GameState::Crashed);
}

TEST_F(Bike, OnlyAHardHitOfAHarmfulThingThrowsTheRiderOff) {
    const struct {
        std::string_view holder;
        float mass;
        bool crashes;
    } cases[] = {{"Pebble", 1, false}, {GameTexts::kHarmlessMark, 20, false}, {"Rock", 20, true}};
    StartRide();
    for (const auto& hit : cases) {
        const Ref<Rigidbody> thing =
            MakeThing(hit.holder, GetBody("Head").GetPosition() + Vector3{0, 4, -10}, hit.mass);
        thing->SetVelocity({0, 0, 10});
        RunFrames(3);
        Script::Destroy(Script::GetGameObject(thing));
        EXPECT_EQ(GameState::Crashed, hit.crashes) << hit.holder;
    }
}

TEST_F(Bike, AFlatTyreSpreadsOnTheGroundHoweverTheWheelTurns) {
    StartRide();
    const Ref<Renderer> front = Script::GetComponent<Renderer>(Script::Find("Front flat"));
    const Ref<Renderer> rear = Script::GetComponent<Renderer>(Script::Find("Rear flat"));
    BikeController::CapsuleTyreFlat = true;
    RunFrames();
    EXPECT_TRUE(rear->GetEnabled());
    EXPECT_FALSE(front->GetEnabled());

    BikeController::SphereTyreFlat = true;
    Hold({kKeyDown});
    for (int frame = 0; frame < 5; ++frame) {
        RunFrames();
        for (const Ref<Renderer>& bulge : {front, rear}) EXPECT_GT(Script::GetTransform(bulge).GetUp().y, 0.99f);
    }
    PutBike({0, 100, 0});
    RunFrames(2);
    EXPECT_FALSE(front->GetEnabled() || rear->GetEnabled());
}

TEST_F(Bike, TheCameraTrailsAtSpeedAndBacksAwayOnRequest) {
    StartRide();
    const Transform& camera = Script::GetTransform(Script::FindGameObjectWithTag(GameTexts::kMainCameraTag));
    const auto getYaw = [&] { return std::remainder(camera.GetEulerAngles().y, 360.0f); };
    EXPECT_NEAR(getYaw(), 0, 1);
    Hold({kKeyUp});
    RunFrames(150);
    EXPECT_NEAR(GetBike().GetPosition().x - camera.GetPosition().x, 235, 25);
    EXPECT_NEAR(getYaw(), 57, 4);
    Hold({'z'});
    RunFrames(70);
    EXPECT_EQ(camera.GetPosition().z, -600);
}

TEST_F(Bike, CrashesAndRestartsLeaveNothingBehind) {
    StartRide();
    const auto crashAndCountObjects = [&](int framesUntilRestart) {
        Hold({kKeyEscape});
        RunFrames(framesUntilRestart);
        Hold({'r'});
        RunFrames(2);
        EXPECT_TRUE(RideUntil(GameState::IsRideLive, 40));
        return Object::FindAllDerivedObjects(Object::kClassID).size();
    };
    const size_t afterOne = crashAndCountObjects(20);
    for (const int frames : {1, 2, 3, 12, 40}) EXPECT_EQ(crashAndCountObjects(frames), afterOne) << frames;
}

TEST(TurnCounter, CountsThreeQuartersInOneDirectionInTheAir) {
    constexpr float kTouchDown = -1;
    const struct {
        std::vector<float> rolls;
        int turns;
    } cases[] = {{{10, 100, 190, 280, 350, 10, 100, 190, 280}, 2},
                 {{350, 260, 170, 80}, 1},
                 {{10, 100, 190, 170, 80, 10}, 0},
                 {{10, 100, 190, 100, 190, 280}, 1},
                 {{10, 100, 190, kTouchDown, 280}, 0},
                 {{350, 10, 350, 10, 80}, 0}};
    for (const auto& flight : cases) {
        TurnCounter counter;
        int turns = 0;
        float previous = 0;
        for (const float entry : flight.rolls) {
            const float roll = entry == kTouchDown ? previous : entry;
            turns += counter.Step(roll, std::remainder(roll - previous, 360.0f), entry != kTouchDown);
            previous = roll;
        }
        EXPECT_EQ(turns, flight.turns) << testing::PrintToString(flight.rolls);
    }
}

} // namespace
