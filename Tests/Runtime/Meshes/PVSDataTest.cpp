// The long form, 100,000 damaged copies: --gtest_filter=PVSData.Damaged* --gtest_repeat=50

#include "Runtime/Animation/Animation.h"
#include "Tests/Damage.h"
#include "Tests/Runtime/Camera/RenderFixture.h"
#include "Tests/Runtime/Meshes/PVSEncoder.h"
#include "Tools/TextForms.h"

#include <numeric>
#include <random>

namespace {

constexpr PVSNode Leaf(uint32_t value) { return {.second = value}; }
constexpr PVSNode SplitAtX(float x, uint32_t below, uint32_t above) { return {0, below, above, -x}; }

/// A wall at x = 0 between a western and an eastern room. Cells: west, within the wall, east. Objects: the wall, what
/// stands in the west, what stands in the east, and the two rooms as regions.
PVSDescription DescribeTwoRooms() {
    return {.matrix = {"##.", "###", "#.#"},
            .cellRows = {0, 1, 2},
            .objectColumns = {0, 1, 1, 2, 2, 1, 2},
            .objectIDs = {4, 0, 1, 2, 3},
            .bounds = {{-20, -20, -20}, {20, 20, 20}},
            .cellTree = {SplitAtX(-1, 1, 2), Leaf(0), SplitAtX(1, 3, 4), Leaf(1), Leaf(2)},
            .regionTree = {SplitAtX(0, 1, 2), Leaf(5), Leaf(6)}};
}

std::optional<PVSData> Decode(const std::string& bytes) {
    return PVSData::Decode(std::vector<uint8_t>(bytes.begin(), bytes.end()));
}

std::vector<uint32_t> ListVisible(const PVSData& pvs, int cell) {
    std::vector<uint32_t> ids;
    pvs.ForEachVisible(cell, [&](uint32_t id) { ids.push_back(id); });
    return ids;
}

} // namespace

TEST(PVSData, DecodesMatricesOfAnyShape) {
    std::mt19937 random;
    for (const auto& [columns, rows] : {std::pair(1, 1), {3, 3}, {2, 9}, {37, 5}, {64, 64}}) {
        PVSDescription data = DescribeTwoRooms();
        data.matrix.assign(rows, std::string(columns, '.'));
        for (int y = 0; y < rows; ++y) // with full and empty stretches
            for (int x = 0; x < columns; ++x)
                if (x > 2 * y || (x + y < 30 && random() % 2)) data.matrix[y][x] = '#';
        data.cellRows.resize(rows);
        data.objectColumns.resize(columns);
        std::iota(data.cellRows.begin(), data.cellRows.end(), 0);
        std::iota(data.objectColumns.begin(), data.objectColumns.end(), 0);

        const PVSData pvs = Decode(EncodePVS(data)).value();
        for (int y = 0; y < rows; ++y) {
            std::string row;
            for (int x = 0; x < columns; ++x) row += pvs.IsVisible(x, y) ? '#' : '.';
            ASSERT_EQ(row, data.matrix[y]) << columns << " x " << rows << ", row " << y;
        }
    }
}

TEST(PVSData, AnswersForPointsAndBoxes) {
    PVSDescription data = DescribeTwoRooms();
    data.cellRows[1] = -1;
    const PVSData pvs = Decode(EncodePVS(data)).value();
    EXPECT_EQ(pvs.GetCell({-1, 0, 0}), 0);
    EXPECT_EQ(pvs.GetCell({20, 20, 20}), 2);
    EXPECT_EQ(pvs.GetCell({0, 20.01f, 0}), -1);
    EXPECT_THAT(ListVisible(pvs, 2), testing::ElementsAre(4, 2, 3));
    EXPECT_THAT(ListVisible(pvs, 1), testing::IsEmpty());
    EXPECT_EQ(ListVisible(pvs, 3), data.objectIDs);
    EXPECT_FALSE(pvs.IsBoxVisible(0, {{5, 0, 0}, {4, 4, 4}}));
    EXPECT_TRUE(pvs.IsBoxVisible(0, {{5, 0, 0}, {6, 1, 1}})) << "it reaches into this room";
    EXPECT_TRUE(pvs.IsBoxVisible(0, {{5, 0, 0}, {1, 21, 1}})) << "it sticks out of the level";
    EXPECT_TRUE(pvs.IsBoxVisible(0, {{0, 0, 0}, {0, 1, 1}})) << "it lies between the rooms";
}

TEST(PVSData, RefusesOtherVersionsAndWhatLeadsNowhere) {
    void (*const kFaults[])(PVSDescription&) = {
        [](PVSDescription& data) { data.version = 4; },
        [](PVSDescription& data) { data.cellRows[0] = 3; },
        [](PVSDescription& data) { data.objectColumns[0] = 3; },
        [](PVSDescription& data) { data.cellTree[2].first = 0; },
        [](PVSDescription& data) { data.cellTree[2].first = 2; },
        [](PVSDescription& data) { data.regionTree[0].second = 1; },
        [](PVSDescription& data) { data.regionTree[0].second = 3; },
    };
    for (const auto& spoil : kFaults) {
        PVSDescription data = DescribeTwoRooms();
        spoil(data);
        EXPECT_FALSE(Decode(EncodePVS(data))) << &spoil - kFaults;
    }
}

TEST(PVSData, DamagedCopiesAreRefusedOrAnswer) {
    PVSDescription data = DescribeTwoRooms();
    for (int row = 0; row < 9; ++row) data.matrix.push_back(data.matrix[row % 2]); // so that all three codes are used
    const std::string valid = EncodePVS(data);
    const NoHugeAllocations noHugeAllocations;
    int refused = 0;
    for (int copy = 0; copy < 2000; ++copy) {
        const std::optional<PVSData> pvs = Decode(Damage(valid));
        refused += !pvs;
        if (!pvs) continue;
        for (const float x : {-5.0f, 0.0f, 5.0f}) {
            const int cell = pvs->GetCell({x, 0, 0});
            ListVisible(*pvs, cell);
            pvs->IsBoxVisible(cell, {{-x, 0, 0}, Vector3f::kOne});
        }
    }
    EXPECT_THAT(refused, testing::AllOf(testing::Gt(100), testing::Lt(1900)));
}

namespace {

class TwoRooms : public RenderFixture {
protected:
    static std::string DescribeLevel(bool hasData) {
        std::string text = "\n  - Sun: {components: [Transform: {m_LocalRotation: [40, 50, 0]}, Light: {m_Type: 1}]}";
        const auto add = [&](const std::string& name, const std::string& transform) {
            text += "\n  - " + name + ": {components: [Transform: {" + transform +
                    "}, MeshFilter: {m_Mesh: Builtin/Models/Cube}, "
                    "MeshRenderer: {m_Materials: [Builtin/Materials/Default-Diffuse]}]}";
        };
        add("Wall", "m_LocalScale: [0.2, 39, 39]");
        add("Bed", "m_LocalPosition: [-5, -1, 1]");
        add("Chest", "m_LocalPosition: [-14, 0, -2]");
        add("Stove", "m_LocalPosition: [5, 1, 1]");
        add("Table", "m_LocalPosition: [14, -1, -2]");
        add("Cat", "m_LocalPosition: [8, 0, 0]");
        if (!hasData) return text;
        return text + "\nScene: {m_PVSObjectsArray: [Bed, Chest, Stove, Table, Wall], m_PVSData: '" +
               EncodeBase64(EncodePVS(DescribeTwoRooms())) + "'}";
    }

    static constexpr std::string_view kEye = "\n  - Eye: {tag: MainCamera, components: [Camera]}";

    struct Walk {
        std::vector<Image> pictures;
        std::vector<int> rendererCounts;
    };

    /// From outside in the west through both rooms, looking east and then west, while the cat comes the other way.
    Walk WalkThrough(bool hasData) {
        StartLevel(DescribeLevel(hasData), kEye);
        Walk walk;
        for (const float heading : {90.0f, -90.0f})
            for (const float x : {-25.0f, -10.0f, -3.0f, 0.5f, 3.0f, 10.0f}) {
                Find<Transform>("Eye").SetPosition({x, 0, 0});
                Find<Transform>("Eye").SetEulerAngles({0, heading, 0});
                Find<Transform>("Cat").SetPosition({heading > 0 ? 8.0f : -8.0f, 0, 0});
                RunFrames(2);
                walk.pictures.push_back(ReadPicture(kWidth, kHeight));
                walk.rendererCounts.push_back(std::ranges::count_if(FindAllObjects<Renderer>(), &Renderer::IsVisible));
            }
        return walk;
    }
};

} // namespace

TEST_F(TwoRooms, AWalkDrawsFewerRenderersAndTheSamePictures) {
    const Walk plain = WalkThrough(false), culled = WalkThrough(true);
    EXPECT_THAT(plain.rendererCounts, testing::ElementsAre(6, 5, 4, 3, 3, 1, 0, 1, 3, 4, 4, 5));
    EXPECT_THAT(culled.rendererCounts, testing::ElementsAre(6, 2, 1, 3, 3, 1, 0, 1, 3, 4, 1, 2));
    for (size_t i = 0; i < plain.pictures.size(); ++i)
        EXPECT_EQ(ShareOfDifferentPixels(plain.pictures[i], culled.pictures[i], 1), 0) << "step " << i;
}

TEST_F(TwoRooms, WatchedBoundsRestBehindTheWallAndBeyondTheirLayersDistance) {
    StartLevel(R"(
  - Clock:
      layer: Water
      components:
        - Transform: {m_LocalPosition: [12, 0, 0]}
        - Animation: {m_CullingType: BasedOnUserBounds, m_UserAABB: {m_Extent: [1, 1, 1]}})" +
                   DescribeLevel(true),
               kEye);
    AnimationCulling watcher(Find<Animation>("Clock"));
    watcher.WatchBounds({{}, Vector3f::kOne});
    const auto isSeenFrom = [&](float x) {
        Find<Transform>("Eye").SetPosition({x, 0, 0});
        Find<Transform>("Eye").SetEulerAngles({0, 90, 0});
        RunFrames(2);
        return watcher.IsVisible();
    };
    EXPECT_FALSE(isSeenFrom(-3));
    EXPECT_TRUE(isSeenFrom(3));

    constexpr int kWater = 4;
    std::array<float, 32> distances = {};
    distances[kWater] = 5;
    Camera::GetMain()->SetLayerCullDistances(distances);
    FindGameObject("Table")->SetLayer(kWater);
    EXPECT_FALSE(isSeenFrom(3));
    EXPECT_FALSE(Find<Renderer>("Table").IsVisible());
    EXPECT_TRUE(Find<Renderer>("Cat").IsVisible());
    EXPECT_TRUE(isSeenFrom(7));
}
