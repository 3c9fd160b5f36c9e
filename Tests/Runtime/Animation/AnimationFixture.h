#pragma once

#include "Runtime/Animation/Animation.h"
#include "Runtime/Scripting/Script.h"
#include "Runtime/Settings/TimeManager.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

#include <functional>

namespace Nuvak {
inline namespace Tests {

/// Notes the events that reach it.
class Listener : public Script {
public:
    float Mood = 0;
    bool IsWide = false;
    SCRIPT_FIELDS(Mood, IsWide)

    std::vector<std::string> Heard;
    std::function<void(const AnimationEvent&)> React;

    void OnEvent(const AnimationEvent& event) {
        Heard.push_back(event.data);
        if (React) React(event);
    }
    void OnText(const std::string& text) { Heard.push_back(text); }
    void OnInt(int number) { Heard.push_back(std::to_string(number)); }
    void OnFloat(float number) { Heard.push_back(std::to_string(number)); }
    void OnMode(PlayMode mode) { Heard.push_back(mode == PlayMode::StopAll ? "StopAll" : "other"); }
    void OnObject(Transform* transform) { Heard.push_back(transform ? "transform" : "null"); }
    void OnDouble(double) { Heard.push_back("double"); }
};

/// A level with one Animation, on "Figure", that has clips of the test and a Listener beside it.
class AnimationFixture : public RenderFixture {
protected:
    using Clips = std::map<std::string, std::string>;

    AnimationFixture();
    ~AnimationFixture() override { StopPlayer(); }

    /// `fields` are the Animation's; `rest` may add components, then children, then objects.
    void StartFigure(const Clips& clips, const std::string& fields = "", const std::string& rest = "");
    /// Moves the Animation on in one step, without a frame.
    void Advance(double seconds) { GetAnimation().UpdateAnimation(m_Time += seconds); }
    /// Plays a state alone from its start.
    AnimationState& Restart(std::string_view name);

    static Animation& GetAnimation() { return Find<Animation>("Figure"); }
    static Listener& GetListener() { return *Script::GetComponent<Listener>(FindGameObject("Figure")); }
    static float GetX(std::string_view name = "Figure") { return Find<Transform>(name).GetLocalPosition().x; }

private:
    std::optional<DataFolder> m_Folder;
    double m_Time = 0;
};

} // namespace Tests
} // namespace Nuvak
