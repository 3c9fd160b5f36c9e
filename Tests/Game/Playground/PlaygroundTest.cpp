// The game's own first level, played with fingers.

#include "Runtime/Camera/Camera.h"
#include "Runtime/Dynamics/CharacterJoint.h"
#include "Runtime/Dynamics/HingeJoint.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Math/Random.h"
#include "Runtime/Scripting/Script.h"
#include "Tests/Runtime/Dynamics/DynamicsFixture.h"

class PlaygroundTest : public DynamicsFixture {
protected:
    PlaygroundTest() { StartAnew(); }
    ~PlaygroundTest() override { StopPlayer(); }

    void StartAnew() {
        StopPlayer();
        StartPlayer(m_Data);
        RunFrames();
    }

    static Vector3f PlaceOf(std::string_view path) { return Get<Transform>(path).GetPosition(); }
    template <class T> static ScriptArray<Ref<T>> AllIn(std::string_view path) {
        return Script::GetComponentsInChildren<T>(FindGameObject(path));
    }

    void TouchAt(TouchPhase phase, const Vector3f& place) {
        const Vector3f pixel = Camera::GetMain()->WorldToScreenPoint(place);
        Touch(phase, pixel.x, Camera::GetMain()->GetPixelHeight() - pixel.y);
        RunFrames();
    }
    void Press(const Vector3f& place) { TouchAt(kTouchBegan, m_Finger = place); }
    void Drag(const Vector3f& way, int frames) {
        for (int i = 0; i < frames; ++i) TouchAt(kTouchMoved, m_Finger += way / static_cast<float>(frames));
    }
    void Release() { TouchAt(kTouchEnded, m_Finger); }

private:
    const DataFolder m_Data;
    Vector3f m_Finger;
};

TEST_F(PlaygroundTest, PlaysByItself) {
    MinMaxAABB rider, ice;
    float widestFlap = 0, shortestSpring = kInfinity;
    for (int frame = 0; frame < 120; ++frame) {
        RunFrames();
        rider.Encapsulate(PlaceOf("Rider/Chest"));
        ice.Encapsulate(PlaceOf("Toys/Ice"));
        widestFlap = std::max(widestFlap, Angle(Get<Transform>("Flap").GetUp(), Vector3f::kUp));
        shortestSpring = std::min(shortestSpring, Distance(PlaceOf("Front wheel"), PlaceOf("Front spring")));
    }
    EXPECT_GT(rider.max.x - rider.min.x, 80) << "he swings";
    EXPECT_GT(rider.min.y, 170) << "and holds on";
    EXPECT_GT(widestFlap, 45);
    EXPECT_NEAR(ice.min.y, 12, 2) << "it slid down";
    EXPECT_NEAR(ice.max.y, 400, 10) << "and the launcher threw it up";
    EXPECT_LT(shortestSpring, Distance(PlaceOf("Front wheel"), PlaceOf("Front spring")) - 3) << "the bike landed";

    float top = 0;
    for (const Rigidbody* body : AllIn<Rigidbody>("Toys")) {
        if (body->GetName() != "Crate") continue;
        EXPECT_TRUE(body->IsSleeping());
        top = std::max(top, body->GetPosition().y);
    }
    EXPECT_NEAR(top, 3.5f * 36, 0.5f) << "four layers";
}

TEST_F(PlaygroundTest, AFingerLiftsHoldsAndThrows) {
    const Rigidbody& rock = Get<Rigidbody>("Toys/Rock");
    const Vector3f start = rock.GetPosition();
    Press(start);
    Drag({0, 50, 0}, 10);
    RunFrames(20);
    EXPECT_THAT(rock.GetPosition(), IsNear(start + Vector3f{0, 50, 0}, 4));

    Drag({0, 90, 0}, 6);
    Release();
    EXPECT_EQ(FindGameObject("Grip"), nullptr);
    EXPECT_THAT(rock.GetVelocity(), IsNear(0, 75, 0, 20)) << "about as fast as the finger";
}

TEST_F(PlaygroundTest, TheRiderDropsWhenPulledComesApartWhenYankedAndIsSetUpAgain) {
    const size_t ropeAndHands = AllIn<Nuvak::HingeJoint>("Swing").size();
    Press(PlaceOf("Rider/Pelvis"));
    Drag({-40, -110, 0}, 25);
    Release();
    RunFrames(45);
    EXPECT_EQ(AllIn<Nuvak::HingeJoint>("Swing").size(), ropeAndHands - 2);
    EXPECT_LT(PlaceOf("Rider/Chest").y, 120);
    EXPECT_EQ(AllIn<Nuvak::CharacterJoint>("Rider").size(), 10u);

    Press(PlaceOf("Rider/Head"));
    Drag({-250, 300, 0}, 3);
    RunFrames(3);
    Release();
    EXPECT_LT(AllIn<Nuvak::CharacterJoint>("Rider").size(), 10u);

    Press(PlaceOf("Reset sign"));
    EXPECT_EQ(AllIn<Nuvak::CharacterJoint>("Rider").size(), 10u);
    EXPECT_GT(PlaceOf("Rider/Chest").y, 170);
}

TEST_F(PlaygroundTest, WildFingersLoseNothingAndPlayTheSameTwice) {
    const auto play = [this] {
        RandomGenerator random(1);
        std::vector<PhysicsPose> poses;
        for (int stroke = 0; stroke < 20; ++stroke) {
            const auto bodies = AllIn<Rigidbody>("Toys");
            Press(bodies[static_cast<int>(random.Get() % bodies.size())]->GetPosition());
            for (int i = 0; i < 2; ++i) Drag({random.Range(-400.0f, 400.0f), random.Range(-300.0f, 300.0f), 0}, 4);
            Release();
            for (const Rigidbody* body : AllIn<Rigidbody>("Toys")) {
                const Vector3f place = body->GetPosition();
                EXPECT_TRUE(std::abs(place.x) < 420 && place.y > -10 && place.y < 900 && std::abs(place.z) < 1)
                    << body->GetName() << " at " << place.x << ", " << place.y << ", " << place.z;
                poses.push_back({place, body->GetRotation()});
            }
        }
        return poses;
    };
    const std::vector<PhysicsPose> first = play();
    StartAnew();
    EXPECT_TRUE(play() == first);
}
