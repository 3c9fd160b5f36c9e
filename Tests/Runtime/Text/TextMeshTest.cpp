#include "Runtime/Text/TextMesh.h"

#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

class TextMeshTest : public RenderFixture {};

} // namespace

TEST_F(TextMeshTest, StandsInTheScene) {
    StartLevel(R"(
  - Sign:
      components:
        - Transform: {m_LocalPosition: [0, 1.5, 12], m_LocalRotation: [0, 35, 0]}
        - TextMesh: {m_Text: "Ridgeline\n2 km", m_Anchor: MiddleCenter, m_Alignment: Center, m_CharacterSize: 1.4}
        - MeshRenderer: {m_Materials: [Builtin/Fonts/Arial]}
  - Road:
      components:
        - Transform: {m_LocalPosition: [-6, -2, 11], m_LocalRotation: [50, 0, 0], m_LocalScale: [1, 1.5, 1]}
        - MeshRenderer: {m_Materials: [Builtin/Fonts/Arial]}
        - TextMesh: {m_Text: "Slow\tdown", m_CharacterSize: 0.7})",
               "\n  - Camera: {components: [Camera: {m_BackGroundColor: 2b3a4a}]}");
    RunFrames();
    ExpectPicture(ReadPicture(kWidth, kHeight), "Tests/Runtime/Text/TextMeshes.png");
}

TEST_F(TextMeshTest, FollowsItsFontAndTakesItsMeshAlong) {
    StartLevel(R"(
  - Sign: {components: [TextMesh: {m_Text: ab, m_Font: Fonts/Grid}, MeshRenderer]}
--- # Fonts/Grid
Font: {})");
    TextMesh& text = Find<TextMesh>("Sign");
    EXPECT_EQ(text.GetMesh().GetVertexCount(), 8);
    EXPECT_FLOAT_EQ(text.GetMesh().GetBounds().GetMax().x, 2) << "a cell of a grid is a unit";

    text.GetFont()->SetCharacters({{'a', {}, {}, 30}, {'b', {}, {}, 20}}, {}, 10, 10);
    text.GetFont()->Awake(kAwakeCreated);
    EXPECT_FLOAT_EQ(Find<Renderer>("Sign").GetLocalAABB().GetMax().x, 5) << "other fonts count a tenth";

    DestroyObjectImmediate(&text);
    RunFrames();
    EXPECT_FALSE(Find<MeshRenderer>("Sign").GetMeshToDraw());
}
