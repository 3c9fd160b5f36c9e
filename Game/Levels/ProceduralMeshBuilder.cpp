#include "Game/Levels/ProceduralMeshBuilder.h"

#include "Game/GameState.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

/// The strip's rows run once around it.
enum Row { kFrontBottom, kFrontTop, kBackTop, kBackBottom, kFrontTopAgain, kRowCount };
constexpr float kThickness = 20;

constexpr int kCellsPerBlock = 4, kHalfBlock = kCellsPerBlock / 2;
constexpr Vector3 kBlockSize = {160, 160, 150};
constexpr int kColumnWithoutWedge = 10;
// How far below the track a stack begins.
constexpr float kLevelGap = 11, kSlopeGap = 13, kTurningGap = 120;

void ShapeProfile(GroundGrid& grid) {
    for (int column = 0; column < grid.GetColumnCount(); ++column)
        for (int row = 0; row < kRowCount; ++row) {
            Vector3& vertex = grid.At(column, row);
            vertex.y -= row == kFrontBottom || row == kBackBottom ? kThickness : 0;
            vertex.z = row == kBackTop || row == kBackBottom ? GameState::GroundDepth : -GameState::GroundDepth;
        }
}

/// Whether the track both rises and falls over the block at this column.
bool IsTurningPoint(const GroundGrid& grid, int column) {
    bool rises = false, falls = false;
    for (int i = column - kHalfBlock; i < column + kHalfBlock; ++i) {
        rises |= grid.At(i, kFrontTop).y < grid.At(i + 1, kFrontTop).y;
        falls |= grid.At(i, kFrontTop).y > grid.At(i + 1, kFrontTop).y;
    }
    return rises && falls;
}

} // namespace

GroundBuilder::Ground ProceduralMeshBuilder::MakeGround(std::span<const Vector3> outline, RandomGenerator&) {
    const int blocks = (static_cast<int>(outline.size()) + 2 * MarginColumns + kCellsPerBlock - 1) / kCellsPerBlock;
    Ground ground = {GroundGrid(outline, MarginColumns, blocks * kCellsPerBlock + 1, kRowCount), 0, kRowCount};
    ShapeProfile(ground.grid);
    for (int block = 0; block < blocks; ++block) PlaceStack(ground, block * kCellsPerBlock + kHalfBlock);
    return ground;
}

void ProceduralMeshBuilder::PlaceStack(Ground& ground, int column) const {
    const GroundGrid& grid = ground.grid;
    const auto getHeight = [&](int i) { return grid.At(i, kFrontTop).y; };
    const auto place = [&](const Ref<Mesh>& model, float y, float height, float turn) {
        const Matrix4x4 matrix = Matrix4x4().SetTRS({grid.GetX(column), y, 0}, EulerDegreesToQuaternion({0, turn, 0}),
                                                    {kBlockSize.x, height, kBlockSize.z});
        ground.parts.push_back({&*model, matrix, kFrontBottom});
    };

    const float slope =
        (getHeight(column + kHalfBlock) - getHeight(column - kHalfBlock)) / (grid.GetSpacing() * kCellsPerBlock);
    const float rise = GameState::GroundHeight * std::abs(slope);
    const bool isSteep = rise >= SlopeThreshold, hasWedge = column != kColumnWithoutWedge;
    float top = getHeight(column);
    if (IsTurningPoint(grid, column) && (hasWedge || !isSteep)) {
        top -= kTurningGap;
    } else if (isSteep) {
        top -= kSlopeGap - rise / 10;
        if (hasWedge) place(SlopeModel, top, kBlockSize.y * std::abs(slope), slope > 0 ? 0 : 180);
        top -= rise;
    } else {
        top -= kLevelGap;
    }

    const float depth = getHeight(column) + GameState::GroundExtent + StackExtraDepth;
    for (int left = Convert::ToInteger(depth / GameState::GroundHeight); left > 0; --left) {
        place(SupportModel, top, kBlockSize.y, 0);
        top -= GameState::GroundHeight;
    }
}

IMPLEMENT_SCRIPT(ProceduralMeshBuilder, RequiresComponent<Landscape>)
