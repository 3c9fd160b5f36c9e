#include "Runtime/Camera/LensFlare.h"

#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

constexpr std::string_view kCamera = R"(
  - Camera: {tag: MainCamera, components: [Camera: {m_BackGroundColor: [0, 0, 0, 1]}, FlareLayer]})";

/// One white square on the source, whatever the brightness.
constexpr std::string_view kSquare = R"(
--- # Textures/Square
Flare: {m_FlareTexture: Textures/White, m_Elements: [{m_Size: 5, m_Zoom: false}]}
--- # Textures/White
Texture2D: {m_Width: 1, m_Height: 1, m_CompleteImageSize: 3, m_TextureFormat: RGB24, m_ImageCount: 1, image data: ////})";

class LensFlareTest : public RenderFixture {
protected:
    static GameObject& AddWall(const Vector3f& position, const Vector3f& scale) {
        GameObject& wall =
            *AddThing(MakeSquare(), MakeMaterial(kFlat, {0.2f, 0.2f, 0.2f, 1}), position, scale).GetGameObject();
        AddComponent<BoxCollider>(wall)->SetSize({2, 2, 0.1f});
        return wall;
    }

    /// A grid of 2 x 2: a star, a ring, a disc and a streak.
    static void PaintPictures(Texture2D& texture) {
        texture.InitTexture(128, 128, TextureFormat::RGB24, false);
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x) {
                const Vector2f at = {static_cast<float>(x % 64) / 31.5f - 1, static_cast<float>(y % 64) / 31.5f - 1};
                const float glow = std::max(0.0f, 1 - at.Length());
                const float lights[] = {glow * glow * (1 + 1 / (1 + 200 * std::abs(at.x * at.y))),
                                        1 - 10 * std::abs(glow - 0.15f), 8 * glow,
                                        2 * glow - 8 * std::abs(at.x - at.y)};
                texture.SetPixel(x, y, ColorRGBAf::kWhite * lights[(y < 64) * 2 + x / 64]);
            }
        texture.Apply();
    }
};

} // namespace

TEST_F(LensFlareTest, FadesBehindAWall) {
    StartLevel(R"(
  - Lamp: {components: [Transform: {m_LocalPosition: [-8, 5, 20]}, Light: {m_Flare: Textures/Lens, m_Color: ffe8c0}]}
--- # Textures/Lens
Flare:
  m_FlareTexture: Textures/White
  m_TextureLayout: 3
  m_Elements:
    - {m_ImageIndex: 0, m_Size: 30}
    - {m_ImageIndex: 3, m_Size: 25, m_Rotate: true, m_Color: 806040}
    - {m_ImageIndex: 2, m_Size: 3, m_Position: 0.7, m_Color: 305030}
    - {m_ImageIndex: 2, m_Size: 6, m_Position: 1.3, m_Color: 302050}
    - {m_ImageIndex: 1, m_Size: 16, m_Position: 2, m_Color: 204060})" +
                   std::string(kSquare),
               kCamera);
    PaintPictures(*DynamicCast<Texture2D>(FindAllObjects<Flare>().at(0)->GetTexture()));
    Transform& wall = *AddWall({-8, 0, 10}, {2, 4, 1}).GetComponent<Transform>();
    const Image strip(3 * kWidth, kHeight, TextureFormat::RGBA32);
    for (int step = 0; step < 3; ++step) {
        RunFrames(11);
        strip.ClipImage(step * kWidth, 0, kWidth, kHeight).BlitFrom(ReadPicture(kWidth, kHeight));
        wall.SetPosition({-5, 0, 10});
    }
    ExpectPicture(strip, "Tests/Runtime/Camera/FadingFlare.png");
}

TEST_F(LensFlareTest, ComesInAThirdOfASecondAndGoesInTwo) {
    StartLevel(
        "\n  - Glint: {components: [Transform: {m_LocalPosition: [0, 0, 20]}, LensFlare: {m_Flare: Textures/Square}]}" +
            std::string(kSquare),
        kCamera);
    const auto lookAfter = [&](int frames) {
        RunFrames(frames);
        return GetMiddlePixel();
    };
    EXPECT_THAT(lookAfter(12), Shows(0xFFFFFF));
    GameObject& wall = AddWall(kAhead, Vector3f::kOne);
    wall.GetComponent<Renderer>()->SetEnabled(false);
    EXPECT_THAT(lookAfter(10), Shows(0x808080));
    EXPECT_THAT(lookAfter(10), Shows(0));
    wall.SetLayer(2); // which rays ignore
    EXPECT_THAT(lookAfter(5), Shows(0x808080));

    Transform& camera = Find<Transform>("Camera");
    camera.SetEulerAngles({0, 180, 0});
    RunFrames(20);
    camera.SetEulerAngles({});
    EXPECT_THAT(lookAfter(2), Shows(0x333333)) << "it wasn't seen from behind";
    Find<FlareLayer>("Camera").SetEnabled(false);
    EXPECT_THAT(lookAfter(1), Shows(0));
}

TEST_F(LensFlareTest, DependsOnItsSource) {
    const struct {
        std::string source, managers;
        int color;
    } cases[] = {
        {"components: [Transform: {m_LocalRotation: [0, 180, 0]}, Light: {m_Type: 1, $, m_Color: ff8000}]", "",
         0xFF8000},
        {"components: [Light: {m_Type: 1, $}]", "", 0},
        {"components: [@, Light: {$}]", "RenderSettings: {m_FlareStrength: 0.5}", 0x808080},
        {"components: [@, Light: {$}]", "RenderSettings: {m_Fog: true, m_FogDensity: 0.1}", 0x5E5E5E},
        {"layer: TransparentFX, components: [@, Light: {$}]", "", 0},
        {"components: [Transform: {m_LocalPosition: [0, 0, 1001]}, LensFlare: {$}]", "", 0},
    };
    for (auto [source, managers, color] : cases) {
        SCOPED_TRACE(source + managers);
        source.replace(source.find('$'), 1, "m_Flare: Textures/Square");
        if (const size_t at = source.find('@'); at != source.npos)
            source.replace(at, 1, "Transform: {m_LocalPosition: [0, 0, 10]}");
        StartLevel("\n  - Source: {" + source + "}\n" + managers + std::string(kSquare), kCamera);
        RunFrames(12);
        EXPECT_THAT(GetMiddlePixel(), Shows(color));
    }
}

TEST_F(LensFlareTest, FindsItsPicturesInEachLayout) {
    const struct {
        int layout;
        uint32_t image;
        Rectf place;
    } cases[] = {
        {0, 0, {0, 0, 1, 0.5f}},          {0, 4, {0.5f, 0.75f, 0.5f, 0.25f}},
        {1, 2, {0, 0.75f, 0.5f, 0.25f}},  {1, 6, {0.75f, 0.625f, 0.25f, 0.125f}},
        {3, 3, {0.5f, 0.5f, 0.5f, 0.5f}}, {-7, 0, {0, 0, 1, 1}},
    };
    std::string objects, assets;
    for (const auto& one : cases) {
        const std::string name = std::to_string(&one - cases);
        objects += "\n  - Glint: {components: [LensFlare: {m_Flare: Textures/" + name + "}]}";
        assets += "\n--- # Textures/" + name + "\nFlare: {m_TextureLayout: " + std::to_string(one.layout) + "}";
    }
    StartLevel(objects + assets, kCamera);
    ASSERT_EQ(FindAllObjects<Flare>().size(), std::size(cases));
    for (const Flare* flare : FindAllObjects<Flare>()) {
        const auto& [layout, image, place] = cases[std::stoi(std::string(flare->GetName()))];
        const Rectf found = flare->GetImageRect(image);
        EXPECT_THAT(found, testing::FieldsAre(place.x, place.y, place.width, place.height)) << layout << ", " << image;
    }
}
