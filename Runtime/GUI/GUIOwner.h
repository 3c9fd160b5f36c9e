#pragma once

#include "Runtime/GUI/GUIControlIDList.h"
#include "Runtime/GUI/LayoutTree.h"
#include "Runtime/Math/Color.h"

namespace Nuvak {

class GUISkin;

/// What a script or a window keeps from one call of its controls to the next.
struct GUIOwner {
    GUIControlIDList controlIDs;
    LayoutTree layout;
    int depth = 1;
};

/// What scripts set for the controls that follow.
struct GUILook {
    const GUISkin* skin = nullptr;
    ColorRGBAf color = ColorRGBAf::kWhite;
    ColorRGBAf backgroundColor = ColorRGBAf::kWhite;
    ColorRGBAf contentColor = ColorRGBAf::kWhite;
    bool isEnabled = true;

    ColorRGBAf GetBackgroundTint() const { return GetTint() * backgroundColor; }
    ColorRGBAf GetContentTint() const { return GetTint() * contentColor; }
    ColorRGBAf GetTint() const { return isEnabled ? color : color * ColorRGBAf{1, 1, 1, 0.5f}; }
};

} // namespace Nuvak
