#include "Runtime/Graphics/Screenshot.h"

#include "Platform/Folders.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Images/ImageFile.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"

#include <utility>

namespace Nuvak {

/// Empty while nobody waits for a picture.
static std::string& GetPendingPath() {
    static std::string path;
    return path;
}

bool SaveScreenshot(const std::string& path) {
    const ScreenManager& screen = GetScreenManager();
    const Image picture(screen.GetWindowWidth(), screen.GetWindowHeight(), TextureFormat::RGB24);
    if (!GetGfxDevice().ReadbackImage(picture, {0, 0, picture.width, picture.height}, 0, 0)) {
        ReportMessage("Failed to capture screen shot");
        return false;
    }
    if (!SaveImageToPNGFile(picture, path)) {
        ReportMessage("Failed to store screen shot");
        return false;
    }
    return true;
}

void RequestScreenshot(const std::string& fileName) { GetPendingPath() = JoinPath(GetDocumentsPath(), fileName); }

bool IsScreenshotRequested() { return !GetPendingPath().empty(); }
void CapturePendingScreenshot() { SaveScreenshot(std::exchange(GetPendingPath(), {})); }

} // namespace Nuvak
