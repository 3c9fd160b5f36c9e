#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/ValueTypes.h"

using namespace Nuvak;

/// Five stars that show a rating, to the nearest half.
struct StarRow {
    Ref<Texture> StarEmpty, StarHalf, StarFull;
    SCRIPT_FIELDS(StarEmpty, StarHalf, StarFull)

    /// The squares of the stars follow `first` to the right.
    void Draw(const Rect& first, float rating) const;
    /// The same as buttons, which light up to the one under the pointer. Answers with the number of the one that was
    /// pressed, or 0.
    int Ask(const Rect& first, float rating) const;
};
