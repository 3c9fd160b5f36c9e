// On the real clock, so that the loading thread and the frames run at the same time.
// Also runs under the thread sanitiser.

#include "NuvakEngine/Application.h"
#include "Runtime/Camera/RenderManager.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Scripting/Script.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/DataFolder.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

namespace {

constexpr int kTiles = 16, kTileSide = 8, kTextureHeight = 256;

struct Paint {
    const char* base64; // of one RGB24 pixel
    uint32_t shown;
};
constexpr Paint kPaints[] = {{"/wAA", 0xFF0000FF}, {"AP8A", 0x00FF00FF}, {"AAD/", 0x0000FFFF}};

/// A square of the window's lowest row.
std::string TileText(int tile) {
    return FormatString(R"(
  - Tile %d:
      components:
        - Transform: {m_LocalPosition: {x: %d.5, y: 0.5, z: 0}}
        - MeshFilter: {m_Mesh: Builtin/Models/Cube}
        - MeshRenderer: {m_Materials: [Materials/Tile%d]})",
                        tile, tile, tile);
}

/// Some textures have odd sides, and some stay readable.
std::string AssetsText(int tile) {
    const int width = tile % 4 ? 128 : 100;
    std::string pixels;
    for (int i = 0; i < width * kTextureHeight; ++i) pixels += kPaints[tile % 3].base64;
    return FormatString(R"(
--- # Materials/Tile%d
Material:
  m_Shader: Builtin/Shaders/Internal-BlitCopy
  m_SavedProperties: {m_TexEnvs: {_MainTex: {m_Texture: Textures/Tile%d}}}
--- # Textures/Tile%d
Texture2D: {m_Width: %d, m_Height: %d, m_CompleteImageSize: %d, m_TextureFormat: 3, m_ImageCount: 1, m_IsReadable: %s,
            image data: )",
                        tile, tile, tile, width, kTextureHeight, width * kTextureHeight * 3,
                        tile % 5 ? "false" : "true") +
           pixels + "}";
}

/// The first level has the camera and the first tile, the second all other tiles.
std::string ContentText() {
    std::string text = R"(
BuildSettings: {levels: [Levels/First, Levels/Rest]}
PlayerSettings: {defaultScreenWidth: 128, defaultScreenHeight: 128, defaultScreenOrientation: 3}
--- # Levels/First
objects:
  - Camera:
      components:
        - Transform: {m_LocalPosition: {x: 8, y: 8, z: -10}}
        - Camera: {orthographic: true, orthographic size: 8, m_BackGroundColor: [0, 0, 0, 1]})";
    text += TileText(0) + "\n--- # Levels/Rest\nobjects:";
    for (int tile = 1; tile < kTiles; ++tile) text += TileText(tile);
    for (int tile = 0; tile < kTiles; ++tile) text += AssetsText(tile);
    return text;
}

uint32_t ColorOfTile(int tile) { return ReadPixel(tile * kTileSide + kTileSide / 2, kTileSide / 2); }

} // namespace

TEST(TextureLoading, GoesOnWhileFramesAreDrawn) {
    const DataFolder data(ContentText());
    UseOffscreenDriver();
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    KeepDriverMapped();
    const ReportedMessages reported;

    for (int round = 0; round < 5; ++round) {
        Application::LoadLevel(0);
        player->RunFrame();
        ASSERT_EQ(ColorOfTile(1), 0x000000FFu);
        const size_t texturesBefore = FindAllObjects<Texture2D>().size();

        // Without the wait for the next frame, in which the thread would be done.
        const auto load = Application::LoadLevel(1, {.additive = true, .inBackground = true});
        while (!load->IsDone()) {
            GetPreloadManager().Update();
            GetRenderManager().RenderCameras();
            ASSERT_EQ(ColorOfTile(0), kPaints[0].shown);
        }

        player->RunFrame();
        ASSERT_EQ(FindAllObjects<Texture2D>().size(), texturesBefore + kTiles - 1);
        for (int tile = 0; tile < kTiles; ++tile) ASSERT_EQ(ColorOfTile(tile), kPaints[tile % 3].shown) << tile;
    }

    // Most of the pixels are only in the file by now.
    for (Material* material : FindAllObjects<Material>())
        if (Texture* texture = material->GetTexture("_MainTex"))
            material->SetTexture("_MainTex", Script::Instantiate(Script::Instantiate(texture)));
    player->RunFrame();
    for (int tile = 0; tile < kTiles; ++tile) EXPECT_EQ(ColorOfTile(tile), kPaints[tile % 3].shown) << tile;

    for (Texture2D* texture : FindAllObjects<Texture2D>())
        EXPECT_EQ(texture->GetLevelData().empty(), !texture->IsReadable()) << texture->GetName();
    EXPECT_THAT(reported.messages, testing::IsEmpty());
}
