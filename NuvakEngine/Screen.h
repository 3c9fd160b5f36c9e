#pragma once

#include "Runtime/Settings/ScreenManager.h"

namespace Screen {

// In pixels.
inline int GetWidth() { return GetScreenManager().GetWidth(); }
inline int GetHeight() { return GetScreenManager().GetHeight(); }

inline ScreenOrientation GetOrientation() { return GetScreenManager().GetOrientation(); }
/// The picture turns after this frame.
inline void SetOrientation(ScreenOrientation orientation) { GetScreenManager().RequestOrientation(orientation); }

} // namespace Screen
