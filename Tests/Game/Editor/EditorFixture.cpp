#include "Tests/Game/Editor/EditorFixture.h"

namespace {

constexpr int kDoubleClickFrames = 11;

Vector2 GetMiddle(const Rect& place) { return {place.x + place.width / 2, place.y + place.height / 2}; }

} // namespace

/// The editor needs its camera, so the driver is told to fill no pixels.
EditorFixture::EditorFixture() { setenv("LP_NO_RAST", "1", true); }

void EditorFixture::TearDown() {
    StopPlayer(); // while its draft still goes to this test's home
    unsetenv("LP_NO_RAST");
}

void EditorFixture::SetUp() {
    StartGame();
    EnterEditor();
}

void EditorFixture::EnterEditor() {
    Click(kEditorTab);
    RunFrames(3);
    ASSERT_EQ(Application::GetLoadedLevelName(), "Editor");
}

void EditorFixture::Click(Vector2 pixel) {
    RideFixture::Click(pixel);
    RunFrames();
}

void EditorFixture::Click(Tool tool) { Click(GetMiddle(EditorToolbar::GetPlace(tool))); }

void EditorFixture::ClickNotice(int index, int count) { Click(InWindow(152 * (index - (count - 1) / 2.0f), 72)); }

void EditorFixture::Stroke(const std::vector<Vector2>& pixels) {
    Touch(kTouchBegan, pixels[0].x, pixels[0].y);
    for (const Vector2& pixel : pixels | std::views::drop(1)) {
        Touch(kTouchMoved, pixel.x, pixel.y);
        RunFrames();
    }
    RunFrames();
    Touch(kTouchEnded, pixels.back().x, pixels.back().y);
    RunFrames(4);
}

void EditorFixture::Key(int key) {
    Send(KeyEvent{key, true});
    RunFrames();
    Send(KeyEvent{key, false});
    RunFrames(2);
}

void EditorFixture::DrawLine() {
    std::vector<Vector2> line;
    for (float x = kStart; x < kEnd; x += 300) line.push_back(ToPixel({x, 40 * std::sin(x / 400), 0}));
    Stroke(line);
}

void EditorFixture::DrawGround() {
    DrawLine();
    Click(Tool::Scenery);
}

Ref<EditableObject> EditorFixture::Place(int kind, const Vector3& point) {
    const Rect palette = EditorToolbar::GetPalettePlace();
    const Vector2 firstCell = {palette.x + 30, palette.y + 30};
    Send(HoverEvent{firstCell});
    for (const float notches : {100.0f, -static_cast<float>(kind)}) { // a notch is a cell
        Send(WheelEvent{{0, notches}});
        RunFrames(2);
    }
    const float hidden = 20 * ThingPalette::kCellSize - palette.width;
    Stroke({firstCell + Vector2{std::max(0.0f, kind * ThingPalette::kCellSize - hidden), 0}, ToPixel(point)});
    Send(WheelEvent{{0, -100}}); // back from the first thing
    RunFrames(10);
    if (GameState::Selection.empty()) return nullptr;
    return Script::GetComponent<EditableObject>(GameState::Selection[0]);
}

void EditorFixture::Drag(const Ref<EditableObject>& thing, const Vector3& to) {
    const Vector2 way = ToPixel(to) - ToPixel(thing->GetTransform().GetPosition());
    Stroke({ToPixel(thing), ToPixel(thing) + way});
}

void EditorFixture::SaveAs(const std::string& name) {
    if (!GameState::SaveWindowOpen) Click(Tool::Save);
    RunFrames(kDoubleClickFrames);
    Click(InWindow(180, -72));
    Hold({kKeyLeftCtrl, 'a'});
    Hold({});
    Key(kKeyBackspace);
    Send(TextEvent{name});
    RunFrames();
    Click(InWindow(0, 132));
    ASSERT_TRUE(RideUntil([] { return !GameState::IsPictureBeingTaken(); }, 10'000));
    RunFrames();
}

void EditorFixture::Open(int kind, int row) {
    if (!GameState::LevelListOpen) Click(Tool::Open);
    Click(InWindow(130 * (kind - 1), -125));
    Send(HoverEvent{InWindow(0, 0)});
    Send(WheelEvent{{0, 1000}});
    RunFrames(2);
    Click(InWindow(0, -66 + 50 * row));
}

Vector2 EditorFixture::InWindow(float x, float y) {
    return Vector2(Screen::GetWidth() / 2 + x, Screen::GetHeight() / 2 - 24 + y);
}

Vector2 EditorFixture::ToPixel(const Vector3& point) {
    const Vector3 onScreen = Camera::GetMain()->WorldToScreenPoint(point);
    return {onScreen.x, Screen::GetHeight() - onScreen.y};
}

Vector2 EditorFixture::ToPixel(const Ref<EditableObject>& thing) {
    return ToPixel(thing->GetTransform().TransformPoint(thing->GetComponent<BoxCollider>()->GetCenter()));
}

GameHud& EditorFixture::GetHud() { return *Script::GetComponent<GameHud>(Script::Find("HUD")); }

ScriptArray<LevelObjectRecord> EditorFixture::RecordScene() {
    LevelStore level;
    for (const Ref<EditableObject>& thing : Things::FindAll()) level.MakeRecord(thing->GetGameObject(), thing->Dynamic);
    return level.Records;
}

LevelStore EditorFixture::ReadOwn(const std::string& fileName) {
    LevelStore level(fileName);
    EXPECT_EQ(level.Read(LevelStore::kOwn), LevelReading::Done);
    return level;
}
