// Faceted land from a few numbers. A sheet is a cross-section of rows, from near to far, that is drawn out along the
// track or once around the level. Each row has a corner every few steps, pushed aside at random; the strip from one row
// to the next is cut into flat triangles of one colour each. Rows come in belts that share a line of hills.
//
// The opacity of a colour says how much of it is lit: with 0 it glows by itself. Models of plants follow that, too.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Math/Random.h"
#include "Runtime/Meshes/Mesh.h"

class FacetPainter;
class GroundGrid;

/// Copies of a model that stand in clumps on a strip, where that isn't steep.
struct Planting {
    Ref<Mesh> Model;
    float Every = 500; ///< from clump to clump, on average
    int Clump = 1;     ///< the most in one
    Vector2 Size = {1, 1};
    Vector2 Lift = {0, 0}; ///< above the land: clouds, which show the level their long side
    bool Clings = false;   ///< to steep land too
    SCRIPT_FIELDS(Model, Every, Clump, Size, Lift, Clings)
};

struct LandRow {
    float At = 0;       ///< the row of the ground's grid that it follows, with a fraction
    float Y = 0, Z = 0; ///< from there; in a ring, the height and the radius
    float Share = 0;    ///< of the hills' height
    Vector3 Rough;      ///< how far its corners stray to either side
    float Haze = 0;     ///< how much of it is lost in the air
    // Of the strip from here to the next row.
    Color Paint = Color::kWhite;
    ScriptArray<Planting> Plants;
    SCRIPT_FIELDS(At, Y, Z, Share, Rough, Haze, Paint, Plants)
};

/// Crests and dips in turn, each of a height and at a distance between two bounds.
struct HillLine {
    Vector2 Crests, Dips;
    Vector2 Apart = {1000, 1000};
    float Roundness = 1; ///< 0 joins them with straight slopes
    float Level = 0;     ///< the share of the way that stays level: table mountains
    SCRIPT_FIELDS(Crests, Dips, Apart, Roundness, Level)
};

struct LandBelt {
    float Step = 0;   ///< from corner to corner; 0 for one at each column of the grid
    float Smooth = 0; ///< it follows the grid's mean height within this distance
    float Vary = 0;   ///< how much lighter or darker a facet may be
    HillLine Hills;
    float SnowLine = kInfinity; ///< facets with their middle above it are white
    ScriptArray<LandRow> Rows;
    SCRIPT_FIELDS(Step, Smooth, Vary, Hills, SnowLine, Rows)
};

struct LandSheet {
    bool IsRing = false;
    /// Its heights count from the track's lowest point or from 0, whichever is lower: no camera gets below that.
    bool IsForeground = false;
    float Reach = 0; ///< along x to either side, sinking away towards its ends; 0 for as far as the grid goes
    ScriptArray<LandBelt> Belts;
    SCRIPT_FIELDS(IsRing, IsForeground, Reach, Belts)
};

void PaintSheet(const LandSheet& sheet, const GroundGrid& grid, RandomGenerator& random, FacetPainter& painter);
