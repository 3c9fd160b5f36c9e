#pragma once

#include "Platform/SystemServices.h"
#include "Runtime/Settings/ScreenManager.h"

namespace Nuvak {

namespace Screen {

/// In pixels, as the GUI, touches and cameras count them. In large windows each is a square of several that the window
/// has, so that a GUI of any size in pixels can be read; `PlayerSettings: {minimumScreenWidth: ...}` says how small the
/// window may get, and so when that begins.
inline int GetWidth() { return GetScreenManager().GetWidth(); }
inline int GetHeight() { return GetScreenManager().GetHeight(); }
/// The side of such a square: 1, 2 or 3. What reads the picture back, as Texture2D::ReadPixels does, gets all of them.
inline int GetScale() { return GetScreenManager().GetScale(); }

inline ScreenOrientation GetOrientation() { return GetScreenManager().GetOrientation(); }
/// The picture turns after this frame.
inline void SetOrientation(ScreenOrientation orientation) { GetScreenManager().RequestOrientation(orientation); }

inline bool GetFullScreen() { return false; }

/// Hides the cursor and holds it where it is, for games that look around with the mouse. The axes "Mouse X" and
/// "Mouse Y" then know no end. Clicks press no buttons of the GUI meanwhile: a menu needs the cursor free.
inline bool GetLockCursor() { return GetScreenManager().IsCursorLocked(); }
inline void SetLockCursor(bool isLocked) { GetScreenManager().LockCursor(isLocked); }

/// The cursor stands for a finger, which can't be hidden: setting this does nothing.
inline bool GetShowCursor() { return true; }
inline void SetShowCursor(bool) {}

/// Seconds without a touch until the screen may go dark; 0 is never. Any other number leaves the time to the system.
inline float GetSleepTimeout() { return IsIdleTimerEnabled() ? 15 : 0; }
inline void SetSleepTimeout(float seconds) { SetIdleTimerEnabled(seconds != 0); }

} // namespace Screen

} // namespace Nuvak
