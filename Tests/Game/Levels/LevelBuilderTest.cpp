// The game's own three landscapes, in the ride's scene with all else taken out.

#include "Game/Levels/LevelBuilder.h"

#include "Game/Bike/FollowCamera.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Levels/FieldGroundBuilder.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Tests/Pictures.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

namespace {

constexpr int kThemeCount = 3;

float Hills(float x) { return 70 * std::sin(x / 260) + 110 * std::sin(x / 700 + 1); }
/// As steep, as high and as low as the editor draws.
float Gorges(float x) {
    return std::clamp(1400 * std::sin(x / 520), -GameState::GroundExtent, GameState::GroundExtent);
}

/// The height of the highest triangle that is drawn at a place.
float GetDrawnHeight(float x, float z) {
    float highest = -kInfinity;
    for (const Ref<MeshFilter>& filter : Script::GetComponentsInChildren<MeshFilter>(Script::Find("World"))) {
        if (filter->GetName() != std::string_view("Facets") || !Script::GetComponent<Renderer>(filter)->GetEnabled())
            continue;
        const Mesh& mesh = *filter->GetSharedMesh();
        if (std::abs(mesh.GetBounds().center.x - x) > mesh.GetBounds().extent.x) continue;
        const Vector3 place = Vector3{x, 0, z} - Script::GetTransform(filter).GetPosition();
        const auto area = [&](const Vector3& a, const Vector3& b) { return Cross(a - place, b - place).y; };
        const std::vector<Vector3>& corners = mesh.GetVertices();
        for (size_t i = 0; i < corners.size(); i += 3) {
            const Vector3 &a = corners[i], &b = corners[i + 1], &c = corners[i + 2];
            if (std::min({a.x, b.x, c.x}) > x || std::max({a.x, b.x, c.x}) < x) continue;
            const Vector3 weights = {area(b, c), area(c, a), area(a, b)};
            if (std::min({weights.x, weights.y, weights.z}) > 0)
                highest = std::max(highest, Dot(weights, {a.y, b.y, c.y}) / Dot(weights, Vector3::kOne));
        }
    }
    return highest;
}

std::optional<float> GetSolidHeight(float x) {
    RaycastHit hit;
    return Physics::Raycast({x, 2000, 0}, -Vector3::kUp, hit) ? std::optional(hit.point.y) : std::nullopt;
}

std::map<int, int> CountObjects() {
    std::map<int, int> byClass;
    for (const Object* object : FindAllObjects<Object>()) ++byClass[object->GetClassID()];
    return byClass;
}

} // namespace

class LevelBuilderTest : public PlayerFixture {
protected:
    LevelBuilderTest() {
        StartPlayer(m_Data);
        for (int left = 300; left > 0 && !Script::Find(GameTexts::kBike); --left) RunFrames();
        Script::GetTransform(Script::Find("Bike/Shadow")).SetParent(&Script::GetTransform(Script::Find("World")));
        const Ref<GameObject> world = Script::Find("World"), camera = Camera::GetMain()->GetGameObject().Get();
        for (Transform* transform : FindAllObjects<Transform>())
            if (GameObject* object = transform->GetGameObject();
                !transform->GetParent() && object->IsActive() && world != object && camera != object)
                Script::Destroy(object);
        Script::Destroy(Script::GetComponent<FollowCamera>(camera));
        RunFrames();
    }
    ~LevelBuilderTest() override {
        StopPlayer();
        EXPECT_THAT(m_Reported.messages, testing::IsEmpty());
    }

    static void Build(int theme, float (*getHeight)(float)) {
        std::vector<Vector3> outline;
        for (float x = -2200; x <= 2200; x += 40) outline.push_back({x, getHeight(x), 0});
        GameState::GroundPoints = outline;
        Place(GameTexts::kStartMarker, outline.front());
        Place(GameTexts::kEndMarker, outline.back());
        LevelBuilder::Get()->BuildLevel(theme);
    }

    static void Place(std::string_view name, const Vector3& position) {
        Script::GetTransform(Script::Find(name)).SetPosition(position);
    }

    void Look(const Vector3& position, float degreesAlongTrack = 0) {
        Transform& camera = Script::GetTransform(Camera::GetMain());
        camera.SetPosition(position);
        camera.SetRotation(EulerDegreesToQuaternion({0, degreesAlongTrack, 0}));
        RunFrames();
    }

private:
    const ReportedMessages m_Reported;
    const DataFolder m_Data;
};

TEST_F(LevelBuilderTest, WheelsTouchTheGroundThatIsDrawn) {
    for (int theme = 0; theme < kThemeCount; ++theme)
        for (const auto outline : {Hills, Gorges}) {
            Build(theme, outline);
            for (float x = -2587.3f; x < 2600; x += 237) {
                SCOPED_TRACE(testing::Message() << "theme " << theme << " at " << x);
                const std::optional<float> solid = GetSolidHeight(x);
                ASSERT_TRUE(solid);
                EXPECT_NEAR(*solid, GetDrawnHeight(x, 0), 0.05f);
            }
            for (const float x : {-2200.0f, -1000.0f, 0.0f, 2120.0f, 2200.0f})
                EXPECT_NEAR(GetSolidHeight(x).value_or(kInfinity), outline(x), 0.05f);
        }
}

TEST_F(LevelBuilderTest, LandscapesLookAsTheyShouldWithinTheirBudgetOfTriangles) {
    const char* const names[kThemeCount] = {"Mountain", "Desert", "Volcano"};
    for (int theme = 0; theme < kThemeCount; ++theme) {
        Build(theme, Hills);
        Look({0, 0, -3100});
        EXPECT_LT(GetGfxDevice().GetStats().primitives, 40'000); // the rest is for the bike and the things
        Look({-1900, Hills(-1900) + 70, -230}, 55);
        EXPECT_LT(GetGfxDevice().GetStats().primitives, 40'000);
        Image picture = ReadPicture(1024, 768);
        picture.ReformatImage(256, 192, picture.format, BlitMode::ScaleFiltered);
        ExpectPicture(picture, std::string("Tests/Game/Levels/") + names[theme] + ".png");
    }
}

TEST_F(LevelBuilderTest, TheMaskKeepsTheNoiseOffTheTrack) {
    for (const int theme : {0, 1}) {
        Build(theme, Hills);
        const auto& builder = static_cast<FieldGroundBuilder&>(*LevelBuilder::Get()->GroundBuilders[theme]);
        const size_t columns = GameState::GroundPoints.size() + 2 * builder.MarginColumns;
        const std::vector<Color> mask = builder.MaskTexture->GetPixels();
        ASSERT_EQ(mask.size(), columns * (2 * builder.TrackRow + 5));
        for (int row = 0; row < 2 * builder.TrackRow + 5; ++row)
            EXPECT_EQ(mask[row * columns].a == 0, row == builder.TrackRow || row == builder.TrackRow + 1) << row;
    }
}

TEST_F(LevelBuilderTest, ChangingTheLandscapeUsesUpNothing) {
    const auto buildAll = [&] {
        for (int theme = 0; theme < kThemeCount; ++theme) Build(theme, Hills); // all in one frame
        RunFrames();
    };
    RunFrames(30); // until the effects that warm up the driver are gone
    buildAll();
    const std::map<int, int> objects = CountObjects();
    for (int i = 0; i < 3; ++i) buildAll();
    EXPECT_EQ(CountObjects(), objects);
}

TEST_F(LevelBuilderTest, NoThemeOnlyClearsTheGround) {
    Build(1, Hills);
    Build(LevelBuilder::kNoTheme, Gorges);
    EXPECT_FALSE(GetSolidHeight(0));
    EXPECT_EQ(GetDrawnHeight(7, 0), -kInfinity);
    EXPECT_EQ(LevelBuilder::Get()->GetCurrentIndex(), 1);
    EXPECT_EQ(Script::GetTransform(Script::Find("End piece")).GetPosition(), (Vector3{2300, Hills(2200), 0}));
}

TEST_F(LevelBuilderTest, ScattersCloudsOnlyWhenAsked) {
    const auto countClouds = [&](bool isLightPlain) {
        GameState::PlainLight = isLightPlain;
        Build(2, Hills);
        RunFrames();
        return Script::FindGameObjectsWithTag(GameTexts::kScatterTag).GetLength();
    };
    EXPECT_THAT(countClouds(false), testing::AllOf(testing::Ge(10), testing::Lt(30)));
    EXPECT_EQ(countClouds(true), 0);
}

TEST_F(LevelBuilderTest, AShadowLiesOnTheGroundAndFadesWithHeight) {
    Build(1, Hills);
    const auto getRedBelow = [&](float height) {
        Place("Shadow", {0, Hills(0) + height, 0});
        Look({0, Hills(0) + 30, -70});
        const Vector3 pixel = Camera::GetMain()->WorldToScreenPoint({0, Hills(0), 0});
        return GetPixel(static_cast<int>(pixel.x), 767 - static_cast<int>(pixel.y)) >> 24;
    };
    EXPECT_LT(getRedBelow(20) + 20, getRedBelow(200));
    EXPECT_LT(getRedBelow(200) + 20, getRedBelow(500));
}
