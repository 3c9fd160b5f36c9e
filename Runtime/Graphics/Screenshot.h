// What the window shows, as a PNG file without alpha.
#pragma once

#include <string>

namespace Nuvak {

/// Writes what has been drawn so far. False, with a report, when the file can't be written.
bool SaveScreenshot(const std::string& path);

/// Asks for the next frame that is shown, as a file in the user's documents. Of several requests the last one counts.
void RequestScreenshot(const std::string& fileName);
bool IsScreenshotRequested();
/// Right before the frame is shown.
void CapturePendingScreenshot();

} // namespace Nuvak
