#include "Tests/Runtime/Animation/AnimationFixture.h"

#include "Tests/TestScripts.h"

IMPLEMENT_SCRIPT(Listener, CalledByName<&Listener::OnEvent>, CalledByName<&Listener::OnText>,
                 CalledByName<&Listener::OnInt>, CalledByName<&Listener::OnFloat>, CalledByName<&Listener::OnMode>,
                 CalledByName<&Listener::OnObject>, CalledByName<&Listener::OnDouble>)

AnimationFixture::AnimationFixture() { RegisterTestScripts<Listener>(); }

void AnimationFixture::StartFigure(const Clips& clips, const std::string& fields, const std::string& rest) {
    std::string paths;
    Clips files;
    for (const auto& [name, text] : clips) {
        paths += "Animations/" + name + ", ";
        files["Animations/" + name + ".clip"] = text;
    }
    StopPlayer();
    StartPlayer(m_Folder.emplace(R"(
BuildSettings: {levels: [Levels/Stage]}
PlayerSettings: {defaultScreenWidth: 320, defaultScreenHeight: 240, defaultScreenOrientation: 3}
--- # Levels/Stage
objects:)" + std::string(kFlatCamera) +
                                     R"(
  - Figure:
      components:
        - Listener: {}
        - Animation: {m_Animations: [)" +
                                     paths + "], " + fields + "}" + rest,
                                 std::initializer_list<std::string_view>(), files));
    RunFrames(2); // the first frames have lengths of their own
    m_Time = GetTimeManager().GetTime();
}

AnimationState& AnimationFixture::Restart(std::string_view name) {
    m_Time = GetTimeManager().GetTime();
    GetListener().Heard.clear();
    GetAnimation().Stop();
    AnimationState& state = *GetAnimation().GetState(name);
    GetAnimation().Play(state);
    return state;
}
