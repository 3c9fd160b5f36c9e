// A script whose part a test writes. It notes every message that it gets, as "Name.Message", and then does what the
// test has set for that line:
//
//     parts["Guest.Update"] = [](Actor&) { Application::Quit(); };
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "Tests/PlayerFixture.h"

#include <map>

namespace Nuvak {
inline namespace Tests {

class Actor : public Script {
public:
    ScriptArray<Ref<Object>> Props;
    int Updates = 0;
    template <class TransferFunction> void Transfer(TransferFunction& transfer) { transfer.Transfer(Props, "Props"); }

    void Awake() { Hear("Awake"); }
    void OnEnable() { Hear("OnEnable"); }
    void Start() { Hear("Start"); }
    void Update() {
        ++Updates;
        Hear("Update");
    }
    void OnLevelWasLoaded(int level) { Hear("OnLevelWasLoaded(" + std::to_string(level) + ")"); }
    void OnApplicationPause(bool isPaused) {
        Hear(isPaused ? "OnApplicationPause(true)" : "OnApplicationPause(false)");
    }
    void OnApplicationQuit() { Hear("OnApplicationQuit"); }
    void OnDisable() { Hear("OnDisable"); }
    void OnDestroy() { Hear("OnDestroy"); }
    void Hear(const std::string& message);

    /// Hears the message when the wait is over.
    void HearAfter(auto wait, std::string message) { StartCoroutine(Wait(std::move(wait), std::move(message))); }

private:
    Coroutine Wait(auto wait, std::string message) {
        co_yield wait;
        Hear(message);
    }
};

/// Actors play for the one stage that there is.
class Stage {
public:
    Stage();
    ~Stage();

    /// The lines since the last call, with ", " between them.
    std::string TakeTrace() { return std::exchange(m_Trace, {}); }

    std::map<std::string, std::function<void(Actor&)>> parts;
    bool notesUpdates = true;

private:
    friend Actor;
    std::string m_Trace;
};

/// The stage outlives the player, whose scripts hear of the end.
class PlayerWithActors : public Stage, public PlayerFixture {};

} // namespace Tests
} // namespace Nuvak
