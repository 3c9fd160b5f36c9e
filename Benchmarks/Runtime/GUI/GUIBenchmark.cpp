// Whole frames of an editor's bar with 40 icons and a window with a list of 200 names. First against the GL calls of
// one such frame, sent again from a recording; then with a GL that does nothing, which leaves the engine's own time.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "Benchmarks/Runtime/GfxDevice/RecordingGL.h"
#include "NuvakEngine/GUI.h"
#include "NuvakEngine/NuvakEngine.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/BuiltinTextures.h"
#include "Tests/DataFolder.h"
#include "Tests/TestScripts.h"

#include <cstdlib>

class EditorControls : public Script {
public:
    void Start() {
        for (int i = 0; i < 40; ++i)
            m_Icons.emplace_back(MakeBuiltinTexture(32, 32, TextureFormat::RGBA32, [i](int x, int y) {
                return ColorRGBA32{255, 255, 255, static_cast<uint8_t>(x * y + i)};
            }));
        for (int i = 0; i < 200; ++i) m_Names.push_back("A level with the number " + std::to_string(i));
    }

    void OnGUI() {
        GUI::Box({0, 668, 1024, 100});
        for (int i = 0; i < 10; ++i) GUI::Button({(i < 4 ? 20 : 410) + kCell * i, 680, kCell, kCell}, m_Icons[i]);
        m_BarScroll = GUI::BeginScrollArea({270, 680, 370, 80}, m_BarScroll, {0, 0, kCell * m_Icons.size(), kCell});
        for (size_t i = 0; i < m_Icons.size(); ++i) GUI::HoldButton({kCell * i, 0, kCell, kCell}, m_Icons[i]);
        GUI::EndScrollArea();
        GUI::Window(
            1, {300, 100, 400, 500}, [this](int) { List(); }, "Levels");
    }

private:
    static constexpr float kCell = 60;

    void List() {
        m_ListScroll = GUI::BeginScrollArea({20, 60, 360, 420}, m_ListScroll, {0, 0, 330, kCell * m_Names.size()});
        for (size_t i = 0; i < m_Names.size(); ++i) GUI::Button({0, kCell * i, 330, kCell}, m_Names[i]);
        GUI::EndScrollArea();
    }

    std::vector<Ref<Texture>> m_Icons;
    std::vector<std::string> m_Names;
    Vector2f m_BarScroll, m_ListScroll;
};

IMPLEMENT_SCRIPT(EditorControls)

namespace {

constexpr std::string_view kContent = R"(
BuildSettings: {levels: [Levels/Editor]}
PlayerSettings: {defaultScreenWidth: 1024, defaultScreenHeight: 768, defaultScreenOrientation: 3}
--- # Levels/Editor
objects: [Camera: {components: [Camera, EditorControls]}]
)";

class Editor {
public:
    Editor() {
        for (int i = 0; i < 3; ++i) RunFrame();
    }

    void RunFrame() {
        m_Player->RunFrame();
        m_Clock.Advance(1.0 / 30);
    }

    /// On the thumb of the list, from its top down.
    void Touch(TouchPhase phase, float way) {
        m_Player->GetEvents().Push(TouchEvent{.phase = phase, .position = {670, 170 + way}});
    }

private:
    DataFolder m_Data{kContent};
    DrivenClock m_Clock;
    std::unique_ptr<Player> m_Player = Player::Start(m_Data.GetPath());
};

void CompareWithRecording(GLRecorder& recorder) {
    Editor editor;
    const auto frame = [&] {
        editor.RunFrame();
        glFinish();
    };
    recorder.Record(frame);
    ComparePairs("An editor's GUI, against its GL calls", 1.2, 301, frame, [&] {
        recorder.Replay();
        glFinish();
    });
    ReportFigure("  triangles", GetGfxDevice().GetStats().primitives, "");
}

void ReportOwnTimes() {
    Editor editor;
    std::vector<double> times(1001);
    const std::function<void()> frame = [&] { editor.RunFrame(); };
    const size_t allocationsBefore = GetAllocationCount();
    for (double& time : times) time = MillisecondsOf(frame);
    const size_t allocations = GetAllocationCount() - allocationsBefore;
    ReportFigure("An editor's GUI, own time, still", Median(times), "ms a frame");
    ReportFigure("An editor's GUI, still", double(allocations) / double(times.size()), "allocations a frame (bar 0)");

    editor.Touch(kTouchBegan, 0);
    for (float phase = 0; double& time : times)
        time = MillisecondsOf(frame, [&] { editor.Touch(kTouchMoved, 200 - 200 * std::cos(phase += 0.02f)); });
    ReportFigure("An editor's GUI, own time, a finger scrolls the list", Median(times), "ms a frame (bar 0.5)");
}

} // namespace

void BenchmarkGUI() {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    RegisterTestScripts<EditorControls>();
    if (GLRecorder* recorder = GLRecorder::Find()) return CompareWithRecording(*recorder);
    if (IsGLIdle()) return ReportOwnTimes();
    RunAgainWithGL("librecordinggl.so", "GUI");
    RunAgainWithGL("libidlegl.so", "GUI");
}
