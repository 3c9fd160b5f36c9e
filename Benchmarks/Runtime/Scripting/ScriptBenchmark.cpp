// Calling "Update" of many scripts against plain virtual calls, and copying a prefab against building it by hand.

#include "Benchmarks/Pairs.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/FrameArena.h"
#include "Tests/TestScripts.h"

#include <memory>
#include <string>
#include <vector>

/// Turns by its speed.
class Spinner : public Script {
public:
    float Angle = 0;
    float Speed = 0.1f;
    template <class TransferFunction> void Transfer(TransferFunction& transfer) { transfer.Transfer(Speed, "Speed"); }
    void Update() { Angle = Angle > 360 ? 0 : Angle + Speed; }
};
IMPLEMENT_SCRIPT(Spinner)

/// Points at two other objects of its prefab.
class Link : public Script {
public:
    Ref<Transform> Next;
    Ref<Link> Previous;
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(Next, "Next");
        transfer.Transfer(Previous, "Previous");
    }
};
IMPLEMENT_SCRIPT(Link)

// Outside of the unnamed namespace, or the compiler would see that there is one such class and make no virtual calls.
struct PlainScript {
    virtual ~PlainScript() = default;
    virtual void Update() = 0;
};
struct PlainSpinner : PlainScript {
    void Update() override { angle = angle > 360 ? 0 : angle + speed; }
    float angle = 0;
    float speed = 0.1f;
};

namespace {

void CompareUpdates() {
    constexpr int count = 10'000;
    constexpr int rounds = 100;
    std::vector<GameObject*> gameObjects;
    std::vector<std::unique_ptr<PlainScript>> plainSpinners;
    for (int i = 0; i < count; ++i) {
        gameObjects.push_back(&CreateGameObjectWithComponents("Spinner"));
        Script::AddComponent<Spinner>(*gameObjects.back());
        plainSpinners.push_back(std::make_unique<PlainSpinner>());
    }
    GetDelayedCallManager().Update(kFrameStart);

    const auto updateScripts = [] {
        for (int round = 0; round < rounds; ++round) GetBehaviourManager().Update();
    };
    const auto callPlainSpinners = [&] {
        for (int round = 0; round < rounds; ++round)
            for (const auto& spinner : plainSpinners) spinner->Update();
    };
    ComparePairs("10,000 scripts with Update", 2, 21, updateScripts, callPlainSpinners);
    for (GameObject* gameObject : gameObjects) DestroyObjectImmediate(gameObject);
}

/// A chain of 50 game objects whose scripts hold 100 references to each other.
GameObject& BuildChain() {
    std::vector<Link*> links;
    for (int i = 0; i < 50; ++i) {
        GameObject& gameObject = CreateGameObjectWithComponents("Link");
        links.push_back(Script::AddComponent<Link>(gameObject));
        if (i > 0) links[i]->GetTransform().SetParent(&links[i / 2]->GetTransform());
    }
    for (size_t i = 0; i < links.size(); ++i) {
        links[i]->Next = links[(i + 1) % links.size()]->GetTransform();
        links[i]->Previous = links[(i + links.size() - 1) % links.size()];
    }
    return links.front()->GetGameObject();
}

void CompareCopies() {
    const Ref<GameObject> prefab = BuildChain();
    std::vector<GameObject*> made;
    const auto destroyMade = [&] {
        for (GameObject* gameObject : std::exchange(made, {})) DestroyObjectImmediate(gameObject);
        GetFrameArena().Reset(); // as the end of a frame does
    };
    constexpr int count = 20;
    const auto copy = [&] {
        for (int i = 0; i < count; ++i) made.push_back(Script::Instantiate(prefab));
    };
    const auto build = [&] {
        for (int i = 0; i < count; ++i) made.push_back(&BuildChain());
    };
    ComparePairs("Copy a prefab of 50 objects with 100 references", 3, 51, copy, build, destroyMade);
    destroyMade();
    Script::Destroy(prefab);
}

/// The bare way is a level with nothing else in it.
void CompareFinding() {
    std::vector<GameObject*> things;
    for (int i = 0; i < 2000; ++i) things.push_back(&CreateGameObjectWithComponents("Crate-0-" + std::to_string(i)));
    things.push_back(&CreateGameObjectWithComponents("Bike"));
    bool isFull = false;
    const auto fillOrEmpty = [&] {
        isFull = !isFull;
        for (GameObject* thing : things) thing->Deactivate(kDeactivateByCode);
        for (GameObject* thing : things)
            if (isFull || thing == things.back()) thing->Activate();
    };
    const auto find = [] {
        for (int i = 0; i < 10'000; ++i) Script::Find(i % 2 ? "Bike" : "Wreck");
    };
    ComparePairs("Find by name, 10,000 times among 2,000 objects", 2, 51, find, find, fillOrEmpty);
    for (GameObject* thing : things) DestroyObjectImmediate(thing);
}

} // namespace

void BenchmarkScripts() {
    RegisterTestScripts<Spinner, Link>();
    SetGameManager(FindManagerSlot(TimeManager::kClassID), CreateObject<TimeManager>());
    SetGameManager(FindManagerSlot(DelayedCallManager::kClassID), CreateObject<DelayedCallManager>());
    CompareUpdates();
    CompareCopies();
    CompareFinding();
    Object::DeleteObject(&GetDelayedCallManager());
    Object::DeleteObject(&GetTimeManager());
}
