#include "Runtime/Shaders/PropertySheet.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

using namespace Lumora;
using testing::ElementsAre;

namespace {

std::shared_ptr<SampledTexture> MakeTexture(int id, TextureDimension dimension = kTextureDimension2D) {
    return std::make_shared<SampledTexture>(SampledTexture{.id = id, .dimension = dimension});
}

} // namespace

TEST(FastPropertyName, HasOneNumberForAllSpellingsOfABuiltinValue) {
    EXPECT_EQ(FastPropertyName("glstate_light2_position"), FastPropertyName("nuvak_LightPosition2"));
    EXPECT_EQ(FastPropertyName("nuvak_World2Shadow0").GetName(), "_World2Shadow");
    EXPECT_TRUE(FastPropertyName("_Time").IsBuiltinVector());
    EXPECT_TRUE(FastPropertyName("white").IsBuiltinTexture());

    EXPECT_EQ(FastPropertyName("_MainTex"), FastPropertyName("_MainTex"));
    EXPECT_NE(FastPropertyName("_MainTex"), FastPropertyName("_Maintex"));
    EXPECT_EQ(FastPropertyName("_Maintex").GetName(), "_Maintex");
    EXPECT_EQ(FastPropertyName().GetName(), "<noninit>");
    EXPECT_FALSE(FastPropertyName().IsBuiltinTexture());
}

TEST(PropertySheet, LooksUpOwnValuesThenGlobalOnes) {
    const FastPropertyName height("_Height"), color("_Tint"), time("_Time"), missing("_Missing");
    PropertySheet& global = GetGlobalShaderValues().sheet;
    PropertySheet sheet;
    global.SetFloat(height, 1);
    EXPECT_EQ(sheet.LookUpFloat(height), 1);
    sheet.SetFloat(height, 2);
    EXPECT_EQ(sheet.LookUpFloat(height), 2);

    global.SetVector(time, {5, 6, 7, 8});
    sheet.SetVector(time, {1, 1, 1, 1});
    EXPECT_EQ(sheet.LookUpVector(time), (Vector4f{5, 6, 7, 8})) << "a built-in value is the same for everybody";
    EXPECT_EQ(sheet.LookUpFloat(time), 5);

    EXPECT_EQ(sheet.LookUpFloat(missing), 0);
    EXPECT_EQ(sheet.LookUpVector(FastPropertyName()), Vector4f());
    EXPECT_EQ(sheet.LookUpMatrix(missing), Matrix4x4f());
}

TEST(PropertySheet, ShowsTheDefaultTextureWhereThereIsNone) {
    const FastPropertyName name("_Picture"), black("black");
    PropertySheet& global = GetGlobalShaderValues().sheet;
    global.SetTexture(black, MakeTexture(1));
    const auto shownBy = [&](const PropertySheet& sheet) { return sheet.LookUpTexture(name).GetTexture()->id; };

    PropertySheet sheet;
    EXPECT_EQ(sheet.LookUpTexture(name).GetTexture(), nullptr);
    sheet.textures[name].defaultTexture = black;
    EXPECT_EQ(shownBy(sheet), 1);
    const auto picture = MakeTexture(3);
    sheet.SetTexture(name, picture);
    EXPECT_EQ(shownBy(sheet), 3);
    EXPECT_EQ(shownBy(PropertySheet(sheet)), 3);
    picture->id = 0;
    EXPECT_EQ(shownBy(sheet), 1) << "a texture that is gone counts as none";
}

TEST(PropertySheet, ReportsATextureOfTheWrongDimension) {
    const FastPropertyName name("_Sky");
    PropertySheet sheet;
    sheet.textures[name] = TexEnv(kTextureDimensionCube);
    const ReportedMessages reported;
    sheet.SetTexture(name, MakeTexture(4));
    EXPECT_THAT(reported.messages, ElementsAre(testing::HasSubstr("Error assigning 2D texture to cubemap texture "
                                                                  "property '_Sky': Dimensions must match")));
    EXPECT_EQ(sheet.textures[name].GetTexture()->id, 4);
}

TEST(TexEnv, TurnsAboutItsPivot) {
    TexEnv environment;
    EXPECT_EQ(environment.GetMatrix(), nullptr);
    environment.SetPlacement({.pivot = {0.5f, 0.5f}, .rotation = 90});
    const Matrix4x4f& matrix = *environment.GetMatrix();
    const auto map = [&](float x, float y) {
        const Vector3f point = TransformPoint3x4(matrix, {x, y, 0});
        return Vector2f{point.x, point.y};
    };
    EXPECT_EQ(map(0, 0), (Vector2f{0, 1}));
    EXPECT_EQ(map(0.5f, 0.5f), (Vector2f{0.5f, 0.5f}));

    environment.SetPlacement({.scale = {2, 3}, .offset = {0.25f, 0}});
    EXPECT_EQ(map(1, 1), (Vector2f{2.25f, 3}));
    environment.SetPlacement({.scale = {1.0000001f, 1}});
    EXPECT_EQ(environment.GetMatrix(), nullptr);
}
