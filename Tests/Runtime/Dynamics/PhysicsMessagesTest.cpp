#include "NuvakEngine/Physics.h"
#include "Runtime/Dynamics/FixedJoint.h"
#include "Runtime/Math/Random.h"
#include "Tests/Runtime/Dynamics/DynamicsFixture.h"
#include "Tests/TestScripts.h"

#include <map>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

/// Keeps book of the touches that go on, and complains of messages that don't fit it.
class TouchKeeper : public Script {
public:
    static inline std::vector<std::string> heard;
    static inline std::function<void(TouchKeeper& script, Collision* collision)> reaction;
    std::map<int, int> touches; ///< how many, by the other's instance ID

    void OnCollisionEnter(Collision& collision) { Hear("Enter", collision.GetGameObject(), 1, &collision); }
    void OnCollisionStay(Collision& collision) { Hear("Stay", collision.GetGameObject(), 0, &collision); }
    void OnCollisionExit(Collision& collision) { Hear("Exit", collision.GetGameObject(), -1, &collision); }
    void OnTriggerEnter(Collider& other) { Hear("TriggerEnter", other, 1); }
    void OnTriggerStay(Collider& other) { Hear("TriggerStay", other, 0); }
    void OnTriggerExit(Collider& other) { Hear("TriggerExit", other, -1); }
    void OnJointBreak(float) {
        EXPECT_TRUE(GetComponent<Joint>());
        heard.push_back(std::string(GetName()) + " JointBreak");
        if (reaction) reaction(*this, nullptr);
    }

private:
    void Hear(const char* message, Object& other, int change, Collision* collision = nullptr) {
        int& count = touches[other.GetInstanceID()];
        EXPECT_TRUE(change == 1 || count > 0) << message << " without an enter";
        if ((count += change) == 0) touches.erase(other.GetInstanceID());
        if (change == 0) return;
        heard.push_back(std::string(GetName()) + " " + message + " " + std::string(other.GetName()));
        if (reaction) reaction(*this, collision);
    }
};

} // namespace

IMPLEMENT_SCRIPT(TouchKeeper)

namespace {

class PhysicsMessagesTest : public DynamicsFixture {
protected:
    PhysicsMessagesTest() {
        RegisterTestScripts<TouchKeeper>();
        TakeHeard();
        Start(kFloor);
        Listen(Get<Collider>("Floor"));
    }
    ~PhysicsMessagesTest() override { TouchKeeper::reaction = nullptr; }

    static TouchKeeper& Listen(Component& beside) { return *Script::AddComponent<TouchKeeper>(beside); }
    static std::vector<std::string> TakeHeard() { return std::exchange(TouchKeeper::heard, {}); }
};

} // namespace

TEST_F(PhysicsMessagesTest, EachSideSeesTheOther) {
    Transform& cart = AddObject("Cart", {0, 30, 0});
    Add<SphereCollider>(AddObject("Lamp", {0, 20, 0}, &cart));
    Add<SphereCollider>(AddObject("Wheel", {0, -5, 0}, &cart)).SetRadius(5);
    Add<Rigidbody>(cart).SetVelocity({0, -100, 0});
    Listen(cart);
    Listen(Get<Collider>("Wheel"));
    TouchKeeper::reaction = [&](TouchKeeper& script, Collision* collision) {
        const bool isCart = script.GetName() == "Cart";
        EXPECT_EQ(collision->GetRigidbody().Get(), isCart ? nullptr : &Get<Rigidbody>("Cart"));
        EXPECT_EQ(collision->GetCollider()->GetName(), isCart ? "Floor" : "Wheel");
        EXPECT_THAT(collision->GetRelativeVelocity(), IsNear(0, isCart ? 102 : -102, 0, 1));
        const ContactPoint contact = collision->GetContacts()[0];
        EXPECT_THAT(contact.normal, IsNear(0, isCart ? 1 : -1, 0));
        EXPECT_THAT(contact.point, IsNear(0, 0, 0, 2));
        EXPECT_EQ(contact.thisCollider->GetName(), isCart ? "Wheel" : "Floor");
        EXPECT_EQ(contact.otherCollider.Get(), collision->GetCollider().Get());
    };
    Step(60);
    EXPECT_THAT(TakeHeard(), UnorderedElementsAre("Cart Enter Floor", "Floor Enter Cart"));
}

TEST_F(PhysicsMessagesTest, TriggersComeFirstThenCollisionsThenJoints) {
    Rigidbody& crate = AddCrate("Crate", {0, 10, 0});
    Listen(crate);
    Add<FixedJoint>(crate).SetBreakForce(0);
    auto& zone = Add<SphereCollider>(AddObject("Zone", {0, 20, 0}));
    zone.SetIsTrigger(true);
    Listen(zone);
    Step();
    EXPECT_THAT(TakeHeard(), ElementsAre("Zone TriggerEnter Crate", "Crate TriggerEnter Zone", "Floor Enter Crate",
                                         "Crate Enter Floor", "Crate JointBreak"));
    EXPECT_EQ(crate.GetComponent<Joint>(), nullptr);

    DestroyObjectImmediate(crate.GetGameObject());
    EXPECT_THAT(TakeHeard(), UnorderedElementsAre("Zone TriggerExit Crate", "Floor Exit Crate"));
    Step(2);
    EXPECT_THAT(TakeHeard(), IsEmpty());
}

TEST_F(PhysicsMessagesTest, WhatAMessageDestroysGoesAfterwards) {
    Listen(AddCrate("Crate", {0, 10, 0}));
    TouchKeeper::reaction = [](TouchKeeper& script, Collision* collision) {
        if (script.GetName() != "Floor" || collision->GetContactCount() == 0) return;
        Script::DestroyImmediate(collision->GetGameObject());
        Script::Destroy(collision->GetGameObject());
    };
    RunFrames();
    EXPECT_THAT(TakeReports(), ElementsAre(HasSubstr("Destroying object immediately is not permitted")));
    EXPECT_THAT(TakeHeard(), ElementsAre("Floor Enter Crate", "Crate Enter Floor", "Floor Exit Crate"));
    EXPECT_EQ(FindGameObject("Crate"), nullptr);
}

TEST_F(PhysicsMessagesTest, EachEnterHasItsExitWhateverHappensInBetween) {
    RandomGenerator random(7);
    const auto any = [&](float size) { return random.Range(-size, size); };
    std::vector<Ref<Transform>> things;
    const auto addThing = [&] {
        Transform& transform = AddObject("Thing", {any(50), 25 + any(15), any(50)});
        transform.SetLocalScale({20, 20, 20});
        Listen(transform);
        random.Get() % 2 ? (void)Add<BoxCollider>(transform) : (void)Add<SphereCollider>(transform);
        transform.GetComponent<Collider>()->SetIsTrigger(random.Get() % 5 == 0);
        if (random.Get() % 5) Add<Rigidbody>(transform);
        things.emplace_back(transform);
    };
    const auto meddle = [&](Transform& transform) {
        GameObject& object = *transform.GetGameObject();
        Collider* collider = object.GetComponent<Collider>();
        Rigidbody* body = object.GetComponent<Rigidbody>();
        switch (random.Get() % 11) {
        case 0: Script::Destroy(object); break;
        case 1: collider ? Script::Destroy(collider) : (void)Add<BoxCollider>(transform); break;
        case 2:
            for (Joint* joint : Script::GetComponents<Joint>(object)) Script::Destroy(joint);
            body ? Script::Destroy(body) : (void)Add<Rigidbody>(transform);
            break;
        case 3: object.IsActive() ? object.Deactivate(kDeactivateByCode) : object.Activate(); break;
        case 4: transform.SetParent(things[random.Get() % things.size()]); break;
        case 5: transform.SetParent(nullptr); break;
        case 6:
            if (collider) collider->SetIsTrigger(!collider->GetIsTrigger());
            break;
        case 7:
            if (collider) collider->SetEnabled(!collider->GetEnabled());
            break;
        case 8:
            if (body) body->SetIsKinematic(!body->GetIsKinematic());
            break;
        case 9:
            if (body) Add<FixedJoint>(transform).SetBreakForce(5);
            break;
        default:
            if (random.Get() % 4 == 0) Script::Destroy(Script::GetComponent<TouchKeeper>(object));
        }
    };
    TouchKeeper::reaction = [&](TouchKeeper& script, Collision*) {
        if (script.GetName() == "Thing" && random.Get() % 8 == 0) meddle(script.GetTransform());
    };

    for (int frame = 0; frame < 1000; ++frame) {
        for (Transform* thing : things)
            if (thing && thing->GetPosition().Length() > 200) Script::Destroy(thing->GetGameObject());
        std::erase(things, nullptr);
        while (things.size() < 30) addThing();
        meddle(*things[random.Get() % things.size()]);
        RunFrames();
    }
    EXPECT_THAT(TakeReports(), testing::Each(HasSubstr("Can't remove Rigidbody"))) << "that got a joint meanwhile";
    const std::vector<std::string> heard = TakeHeard();
    for (const char* message : {"Thing Exit Thing", "Floor Exit Thing", "Thing TriggerExit Thing", "Thing JointBreak"})
        EXPECT_GT(std::ranges::count(heard, message), 20) << message;

    TouchKeeper::reaction = nullptr;
    for (Collider* collider : FindAllObjects<Collider>()) collider->SetEnabled(false);
    Step();
    for (MonoBehaviour* component : FindAllObjects<MonoBehaviour>())
        EXPECT_THAT(static_cast<TouchKeeper*>(component->GetScript())->touches, IsEmpty());
}
