#include "Tests/Rider/ProvingGround.h"

#include "Game/Bike/BikeController.h"
#include "Game/Editor/LevelPicture.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Menus/RideOverlay.h"
#include "Game/Ride/LevelSession.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"
#include "Platform/PlayerPrefs.h"
#include "Runtime/Engine/PlayerLoop.h"
#include "Runtime/Graphics/Screenshot.h"
#include "Runtime/Shaders/TextAsset.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/OffscreenWindow.h"
#include "Tools/Import/Importers.h"

#include <thread>

namespace {

constexpr int kFrameRate = 30;
constexpr int kLongestWait = 20 * kFrameRate;
constexpr float kLongestRide = 40; ///< nobody limps home on a flat tyre for longer
constexpr float kLongestStandstill = 5, kLeastProgress = 20;
constexpr int kPatience = 100; ///< attempts

Camera& GetCamera() { return *Script::GetComponent<Camera>(Script::FindGameObjectWithTag(GameTexts::kMainCameraTag)); }

BikeState Observe(const Rigidbody& bike, int frame, const Sight& sight) {
    const Vector3 ahead = bike.GetRotation() * Vector3::kRight;
    return {.frame = frame,
            .seconds = static_cast<float>(frame) / kFrameRate,
            .position = bike.GetPosition(),
            .velocity = bike.GetVelocity(),
            .pitch = RadiansToDegrees(std::atan2(ahead.y, ahead.x)),
            .spin = RadiansToDegrees(bike.GetAngularVelocity().z),
            .isFrontUp = BikeController::IsFrontUp,
            .isRearUp = BikeController::IsRearUp,
            .wayToDanger = sight.GetWayToDanger(),
            .landingSlope = sight.GetLandingSlope()};
}

void StopDrawing() {
    GetCamera().SetEnabled(false);
    Script::GetComponent<RideOverlay>(LevelSession::Get())->SetEnabled(false);
    Script::Destroy(Script::Find("Scene bar"));
}

} // namespace

ProvingGround::ProvingGround() {
    UseOffscreenDriver();
    PlayerPrefs::Open("");
    m_Clock.emplace();
    m_Player = Player::Start(m_Data.GetPath());
    KeepDriverMapped();
    RunUntil([] { return !!Script::Find(GameTexts::kBike); });
    GameState::MusicVolume = 0; // nobody listens, and it takes time
    m_Levels.assign(GameState::BuiltInLevels.begin(), GameState::BuiltInLevels.end());
}

void ProvingGround::RunFrame() {
    m_Player->RunFrame();
    m_Clock->Advance(1.0 / kFrameRate);
}

void ProvingGround::RunUntil(const std::function<bool()>& isThere) {
    for (int frame = 0; !isThere(); ++frame) {
        if (frame == kLongestWait) throw std::runtime_error("No ride begins in " + GameState::ChosenLevel);
        RunFrame();
    }
}

void ProvingGround::Replace(const std::string& level, const std::string& file) {
    ContentErrors errors;
    const ImportedAsset track = ImportFile(file, {}, errors);
    if (track.objects.empty()) throw std::runtime_error(errors.GetMessages().at(0));
    LevelStore store(StripExtension(GetFileNamePart(file)));
    store.ReadFromData(DynamicCast<TextAsset>(track.objects[0])->GetScript());
    store.LevelName = ToLevelFileName(level);
    if (!store.Write(LevelStore::kBuiltIn)) throw std::runtime_error("Can't write " + level);
}

void ProvingGround::Open(const std::string& level, int bike, std::optional<int> landscape) {
    m_Level.LevelName = ToLevelFileName(level);
    if (m_Level.Read(LevelStore::kBuiltIn) != LevelReading::Done) throw std::runtime_error("Can't read " + level);
    GameState::ChosenLevel = level;
    GameState::SelectedBike = bike;
    GameState::ChosenLandscape = landscape.value_or(m_Level.GetLandscape());

    const Ref<LevelSession> last = LevelSession::Get();
    Application::LoadLevel(GameTexts::kRideScene);
    RunUntil([&] { return !last; });
    StopDrawing();
    RunUntil([] { return !!Script::Find(GameTexts::kBike); });
}

void ProvingGround::Restart() {
    Hold({});
    LevelSession::Get()->Respawn();
    Script::GetTransform(GetCamera()).SetPosition(GameState::GroundPoints.front()); // spares the flight
    RunUntil(GameState::IsRideLive);
}

void ProvingGround::Hold(const RideKeys& keys) {
    for (size_t hand = 0; hand < keys.size(); ++hand) {
        if (keys[hand] == m_Held[hand]) continue;
        if (m_Held[hand] != kNoKey) m_Player->GetEvents().Push(KeyEvent{m_Held[hand], false});
        if (keys[hand] != kNoKey) m_Player->GetEvents().Push(KeyEvent{keys[hand], true});
    }
    m_Held = keys;
}

RideResult ProvingGround::Ride(const Rider& rider, int attempt) {
    Restart();
    const Ref<Rigidbody> body = Script::GetComponent<Rigidbody>(Script::Find(GameTexts::kBike));
    Sight sight;
    Hands hands(attempt);
    RideResult result{.reach = body->GetPosition().x, .culprit = {}, .shortestWarning = {}, .keys = {}};
    float lastProgress = 0;
    for (int frame = 0; !GameState::Crashed && !GameState::Finished; ++frame) {
        sight.Look(*body);
        const BikeState bike = Observe(*body, frame, sight);
        result.seconds = bike.seconds;
        result.pitch = bike.pitch;
        result.culprit = sight.FindCulprit(*body);
        if (bike.position.x > result.reach + kLeastProgress) {
            result.reach = bike.position.x;
            lastProgress = bike.seconds;
        }
        if (bike.seconds > std::min(kLongestRide, lastProgress + kLongestStandstill)) break;
        Hold(hands.Step(frame, result.keys.emplace_back(rider(bike))));
        RunFrame();
    }
    result.isWon = GameState::Finished;
    result.shortestWarning = sight.GetShortestWarning();
    return result;
}

RideResult ProvingGround::RideUntilWon(const RidePlan& plan) {
    RideResult result;
    for (int attempt = 0; attempt < kPatience && !result.isWon; ++attempt) result = Ride(FollowPlan(plan), attempt);
    return result;
}

void ProvingGround::TakePicture(const std::string& path) {
    GetCamera().SetEnabled(true);
    RedrawFrame();
    SaveScreenshot(path);
    GetCamera().SetEnabled(false);
}

std::string ProvingGround::TakeLevelPicture() {
    RunUntil([] { return GameState::Running; }); // by then the bridges hang
    GetCamera().SetEnabled(true);
    const LevelPicture::View view(m_Level);
    RedrawFrame();
    const std::unique_ptr<JpegEncoder> encoder = LevelPicture::Take();
    GetCamera().SetEnabled(false);
    while (!encoder->IsDone()) std::this_thread::yield();
    return encoder->GetBytes();
}
