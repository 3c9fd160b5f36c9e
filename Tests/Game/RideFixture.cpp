#include "Tests/Game/RideFixture.h"

#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Game/Ride/LevelSession.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Graphics/Screenshot.h"
#include "Tests/SourceFolder.h"
#include "Tools/Import/Importers.h"

#include <gmock/gmock.h>

namespace {

constexpr float kOutlineStep = 40;
constexpr int kFramesToSettle = 30, kFramesOfGlance = 8;

} // namespace

RideFixture::~RideFixture() {
    StopPlayer();
    EXPECT_THAT(m_Reported.messages, testing::IsEmpty());
}

void RideFixture::StartGame() {
    StopPlayer();
    m_Held.clear();
    StartPlayer(m_Game);
    ASSERT_TRUE(RideUntil([] { return FindGameObject(GameTexts::kSession) && FindGameObject(GameTexts::kBike); }));
    GetCamera().SetEnabled(false);
}

void RideFixture::StartRide(const Outline& outline, int bike, int landscape) {
    StartGame();
    GameState::GroundPoints.clear();
    for (float x = kStart; x <= kEnd; x += kOutlineStep) GameState::GroundPoints.Push({x, outline(x), 0});
    GameState::SelectedBike = bike;
    const Ref<LevelSession> session = LevelSession::Get();
    session->StartMarker->SetPosition(GameState::GroundPoints.front());
    session->EndMarker->SetPosition(GameState::GroundPoints.back());
    LevelBuilder::Get()->BuildLevel(landscape);
    session->Respawn();

    Script::GetTransform(GetCamera()).SetPosition(GetBike().GetPosition()); // spares the flight
    ASSERT_TRUE(RideUntil(GameState::IsRideLive));
    RunFrames(kFramesToSettle);
}

void RideFixture::PutBike(const Vector3& place, float degrees) {
    Script::GetTransform(GetBike()).SetPositionAndRotation(place, EulerDegreesToQuaternion({0, 0, degrees}));
    Script::GetTransform(GetCamera()).SetPosition(place + Vector3{0, 30, -200});
    for (Rigidbody* body : Script::GetComponentsInChildren<Rigidbody>(GetBike())) {
        body->SetVelocity({});
        body->SetAngularVelocity({});
    }
}

void RideFixture::PlaceModel(std::string_view model, const Vector3& place, float scale) {
    ContentErrors errors;
    const std::string file = GetSourceFolder() + "/Content/Models/" + std::string(model) + ".model";
    Mesh* mesh = DynamicCast<Mesh>(ImportFile(file, {}, errors).objects.at(0));

    const Ref<GameObject> thing = Script::CreateGameObject(model);
    thing->SetLayer(Layers::kThings);
    Script::GetTransform(thing).SetLocalTRS(place, {}, Vector3::kOne * scale);
    Script::AddComponent<MeshFilter>(thing)->SetMesh(mesh);
    Script::AddComponent<MeshRenderer>(thing)->SetMaterial(
        Script::GetComponent<Renderer>(Script::Find(GameTexts::kPelvis))->GetSharedMaterial());
    Script::AddComponent<MeshCollider>(thing)->SetSharedMesh(mesh);
}

void RideFixture::Click(Vector2 pixel) {
    RunFrames(kFramesOfGlance);
    PlayerFixture::Click(pixel);
}

void RideFixture::Hold(std::vector<int> keys) {
    for (const int key : m_Held)
        if (std::ranges::count(keys, key) == 0) Send(KeyEvent{key, false});
    for (const int key : keys) Send(KeyEvent{key, true});
    m_Held = std::move(keys);
}

bool RideFixture::RideUntil(const std::function<bool()>& isThere, int frames) {
    while (frames-- > 0 && RunFrames())
        if (isThere()) return true;
    return false;
}

void RideFixture::TakePicture(const std::string& path) {
    GetCamera().SetEnabled(true);
    RunFrames();
    SaveScreenshot(path);
    GetCamera().SetEnabled(false);
}

Rigidbody& RideFixture::GetBody(std::string_view name) { return *Script::GetComponent<Rigidbody>(Script::Find(name)); }

Camera& RideFixture::GetCamera() {
    return *Script::GetComponent<Camera>(Script::FindGameObjectWithTag(GameTexts::kMainCameraTag));
}

float RideFixture::GetPitch() {
    const Vector3 ahead = GetBike().GetRotation() * Vector3::kRight;
    return RadiansToDegrees(std::atan2(ahead.y, ahead.x));
}
