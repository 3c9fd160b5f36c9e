#pragma once

#include "Platform/SystemServices.h"
#include "Runtime/Settings/ScreenManager.h"

namespace Screen {

// In pixels.
inline int GetWidth() { return GetScreenManager().GetWidth(); }
inline int GetHeight() { return GetScreenManager().GetHeight(); }

inline ScreenOrientation GetOrientation() { return GetScreenManager().GetOrientation(); }
/// The picture turns after this frame.
inline void SetOrientation(ScreenOrientation orientation) { GetScreenManager().RequestOrientation(orientation); }

inline bool GetFullScreen() { return false; }

/// The cursor stands for a finger, which can't be hidden: setting this does nothing.
inline bool GetShowCursor() { return true; }
inline void SetShowCursor(bool) {}

/// Seconds without a touch until the screen may go dark; 0 is never. Any other number leaves the time to the system.
inline float GetSleepTimeout() { return IsIdleTimerEnabled() ? 15 : 0; }
inline void SetSleepTimeout(float seconds) { SetIdleTimerEnabled(seconds != 0); }

} // namespace Screen
