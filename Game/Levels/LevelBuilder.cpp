#include "Game/Levels/LevelBuilder.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Support/RideScene.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kRunOut = 100; ///< from a marker to its piece
// In the editor a piece stands a little above its marker, and at a depth of its own.
constexpr float kEditorLift = 2, kEditorStartDepth = 0, kEditorEndDepth = -5;

void DestroyTagged(std::string_view tag) {
    for (const Ref<GameObject>& object : Script::FindGameObjectsWithTag(tag)) Script::Destroy(object);
}

/// The piece takes the marker's place in the picture.
Ref<GameObject> PlacePiece(const Ref<GameObject>& prefab, std::string_view markerName, float shift, float editorDepth) {
    const Ref<GameObject> marker = Script::Find(markerName);
    Script::GetComponent<Renderer>(marker)->SetEnabled(false);
    Vector3 position = Script::GetTransform(marker).GetPosition() + Vector3::kRight * shift;
    if (!IsRideSceneLoaded()) position = {position.x, position.y + kEditorLift, editorDepth};
    return Script::Instantiate(prefab, position, {});
}

} // namespace

Ref<LevelBuilder> LevelBuilder::Get() { return GetComponent<LevelBuilder>(Find(GameTexts::kLevelBuilder)); }

void LevelBuilder::BuildLevel(int theme) {
    for (const Ref<GroundBuilder>& builder : GroundBuilders) builder->ClearMesh();
    if (theme >= GroundBuilders.GetLength()) return;
    m_CurrentTheme = theme;
    BuildGround();
    PlacePieces();
    ScatterScenery();
}

void LevelBuilder::RemoveLevel() {
    BuildLevel(kNoTheme);
    RenderSettings::SetSkybox(nullptr);
    Destroy(m_StartPiece);
    Destroy(m_EndPiece);
    DestroyTagged(GameTexts::kScatterTag);
    for (const std::string_view marker : {GameTexts::kStartMarker, GameTexts::kEndMarker})
        GetComponent<Renderer>(Find(marker))->SetEnabled(true);
}

void LevelBuilder::ApplySkybox() {
    const Ref<GroundBuilder>& builder = GroundBuilders[m_CurrentTheme];
    builder->Build();
    GetComponent<Landscape>(builder)->Sky.PaintSkybox(*Skyboxes[m_CurrentTheme]);
    RenderSettings::SetSkybox(Skyboxes[m_CurrentTheme]);
}

void LevelBuilder::ApplyCurrentMaterial(GameObject& object) const {
    for (const Ref<MeshRenderer>& renderer : GetComponentsInChildren<MeshRenderer>(object))
        if (std::ranges::count(ThemeMaterials, Ref<Material>(renderer->GetSharedMaterial())) > 0)
            renderer->SetMaterial(GetCurrentMaterial());
}

void LevelBuilder::PlacePieces() {
    Destroy(m_StartPiece);
    Destroy(m_EndPiece);
    m_StartPiece = PlacePiece(StartPiecePrefab, GameTexts::kStartMarker, -kRunOut, kEditorStartDepth);
    m_EndPiece = PlacePiece(EndPiecePrefab, GameTexts::kEndMarker, kRunOut, kEditorEndDepth);
}

/// High above the track.
void LevelBuilder::ScatterScenery() const {
    DestroyTagged(GameTexts::kScatterTag);
    if (GameState::PlainLight) return;
    const Vector3 extent = {0.8f * GameState::kSkyHalfWidth, 1.1f * GameState::kSkyHeight,
                            0.7f * GameState::kSkyHalfDepth};
    for (int left = Random::Range(10, 30); left > 0; --left)
        Instantiate(ScatterPrefabs[m_CurrentTheme],
                    {Random::Range(-extent.x, extent.x), extent.y, Random::Range(-extent.z, extent.z)}, {});
}

IMPLEMENT_SCRIPT(LevelBuilder)
