// Whole frames of a field of 2,000 boxes and rocks, all in view: twelve materials, two of them transparent, every kind
// of scale, fog, a sun and 19 lamps. First against the GL calls of one such frame, sent again from a recording; then
// with a GL that does nothing, which leaves the engine's own time.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "Benchmarks/Runtime/GfxDevice/RecordingGL.h"
#include "NuvakEngine/Rendering.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Math/Random.h"
#include "Tests/DataFolder.h"
#include "Tests/TestShapes.h"

#include <cstdlib>

namespace {

constexpr int kColumns = 50, kRows = 40, kRenderers = kColumns * kRows, kLamps = 19;
constexpr int kWidth = 1024, kHeight = 768;

constexpr std::string_view kContent = R"(
BuildSettings: {levels: [Levels/Field]}
PlayerSettings: {defaultScreenWidth: 1024, defaultScreenHeight: 768, defaultScreenOrientation: 3}
--- # Levels/Field
objects:
  - Camera:
      tag: MainCamera
      components:
        - Transform: {m_LocalPosition: {x: 0, y: 72, z: -52}, m_LocalRotation: [60, 0, 0]}
        - Camera
  - Sun:
      components:
        - Transform: {m_LocalRotation: [50, -30, 0]}
        - Light: {m_Type: 1, m_Intensity: 0.3}
RenderSettings: {m_Fog: true, m_FogDensity: 0.004}
)";

class Field {
public:
    Field() {
        AddLamps();
        AddThings();
    }

    void RunFrame() {
        m_Player->RunFrame();
        m_Clock.Advance(1.0 / 30);
    }

    void TurnThings() {
        for (Transform* thing : m_Things) thing->SetLocalRotation(m_Turn * thing->GetLocalRotation());
    }

private:
    ColorRGBAf GetRandomColor() {
        return {m_Random.Range(0.3f, 1), m_Random.Range(0.3f, 1), m_Random.Range(0.3f, 1), 0.6f};
    }

    void AddLamps() {
        for (int i = 0; i < kLamps; ++i) {
            GameObject& lamp = CreateGameObjectWithComponents("Lamp", {"Light"});
            const bool isSpot = i % 5 == 0;
            Transform& transform = *lamp.GetComponent<Transform>();
            transform.SetPosition({m_Random.Range(-45, 45), isSpot ? 25.0f : 4.0f, m_Random.Range(-35, 35)});
            transform.SetEulerAngles({90, 0, 0});
            Light& light = *lamp.GetComponent<Light>();
            light.SetType(isSpot ? kLightSpot : kLightPoint);
            light.SetRange(isSpot ? 60 : 20);
            light.SetColor(GetRandomColor());
            light.SetIntensity(2);
        }
    }

    Material* MakeCheckedMaterial(std::string_view shader) {
        Material* material = Material::CreateMaterial(*GetBuiltinResource<Shader>(shader));
        material->SetColor(GetRandomColor());
        material->SetMainTex(MakeBuiltinTexture(16, 16, TextureFormat::RGBA32, [](int x, int y) {
            return (x / 4 + y / 4) % 2 ? ColorRGBA32{255, 255, 255, 255} : ColorRGBA32{190, 190, 190, 255};
        }));
        return material;
    }

    void AddThings() {
        std::vector<Material*> materials;
        for (int i = 0; i < 12; ++i)
            materials.push_back(MakeCheckedMaterial(i < 10 ? "Normal-Diffuse.shader" : "Alpha-Diffuse.shader"));
        Mesh *box = GetBuiltinResource<Mesh>("Cube.fbx"), *rock = MakeBall(5, 4);
        for (int i = 0; i < kRenderers; ++i) {
            const int kind = m_Random.RangeInt(0, 10);
            const Vector3f scale = kind < 6   ? Vector3f::kOne
                                   : kind < 9 ? Vector3f::kOne * m_Random.Range(0.6f, 1.2f)
                                              : Vector3f{-1, m_Random.Range(1.2f, 2), 1};
            const Vector3f position = {2.0f * (i % kColumns) - kColumns + 1, 0, 2.0f * (i / kColumns) - kRows + 1};
            Material* material = materials[static_cast<size_t>(m_Random.RangeInt(0, 12))];
            m_Things.push_back(AddThing(i % 2 ? box : rock, material, position, scale).GetComponent<Transform>());
            m_Things.back()->SetEulerAngles({0, m_Random.Range(0, 360), 0});
        }
    }

    DataFolder m_Data{kContent};
    DrivenClock m_Clock;
    std::unique_ptr<Player> m_Player = Player::Start(m_Data.GetPath());
    RandomGenerator m_Random{1};
    std::vector<Transform*> m_Things;
    Quaternionf m_Turn = NormalizeSafe(Quaternionf{0, 0.01f, 0, 1});
};

std::vector<uint8_t> GetPictureOf(const auto& draw) {
    std::vector<uint8_t> pixels(kWidth * kHeight * 4);
    glClear(GL_COLOR_BUFFER_BIT);
    draw();
    GetGfxDevice().CaptureScreenshot({0, 0, kWidth, kHeight}, pixels.data());
    return pixels;
}

void CompareWithRecording(GLRecorder& recorder) {
    Field field;
    const auto frame = [&] {
        field.RunFrame();
        glFinish();
    };
    const auto replay = [&] {
        recorder.Replay();
        glFinish();
    };
    ReportFigure("2000 renderers, the first frame", MillisecondsOf(frame), "ms, in which the driver compiles");
    recorder.Record(frame);
    if (GetPictureOf(frame) != GetPictureOf(replay)) std::puts("The two ways draw different pictures.");
    ComparePairs("2000 renderers, 20 lights, against their GL calls", 1.2, 101, frame, replay);
    ReportFigure("  triangles", GetGfxDevice().GetStats().primitives, "");

    int total = 0;
    for (const auto& [name, count] : recorder.CountCalls()) {
        total += count;
        if (count >= kRenderers / 20)
            ReportFigure("  " + std::string(name), double(count) / kRenderers, "calls a renderer");
    }
    ReportFigure("  all of GL", double(total) / kRenderers, "calls a renderer");
}

/// `change` comes before each frame and isn't timed.
void ReportOwnTime(std::string_view name, Field& field, const auto& change) {
    std::vector<double> times(1001);
    size_t allocations = 0;
    for (double& time : times) {
        change();
        const size_t allocationsBefore = GetAllocationCount();
        time = MillisecondsOf([&] { field.RunFrame(); }) * 1000;
        allocations += GetAllocationCount() - allocationsBefore;
    }
    std::ranges::sort(times);
    ReportFigure(name, times[times.size() / 2] / kRenderers, "microseconds a renderer (bar 1)");
    ReportFigure(name, double(allocations) / double(times.size()), "allocations a frame (bar 0)");
}

void ReportOwnTimes() {
    Field field;
    for (int i = 0; i < 3; ++i) field.RunFrame();
    Transform& camera = *Camera::GetMain()->GetComponent<Transform>();
    float phase = 0;
    const auto sway = [&] { camera.SetPosition({std::sin(phase += 0.1f), 72, -52}); };
    ReportOwnTime("2000 renderers, own time, the camera moves", field, sway);
    ReportOwnTime("2000 renderers, own time, all of them turn", field, [&] { field.TurnThings(); });
}

} // namespace

void BenchmarkRenderLoop() {
    setenv("MESA_SHADER_CACHE_DISABLE", "true", true); // so that the first frame is the same in every run
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    if (GLRecorder* recorder = GLRecorder::Find()) return CompareWithRecording(*recorder);
    if (IsGLIdle()) return ReportOwnTimes();
    RunAgainWithGL("librecordinggl.so", "Render loop");
    RunAgainWithGL("libidlegl.so", "Render loop");
}
