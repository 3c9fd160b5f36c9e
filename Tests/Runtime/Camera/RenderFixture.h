#pragma once

#include "NuvakEngine/Application.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Tests/Pictures.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestShapes.h"

#include <gmock/gmock.h>

namespace Nuvak {
inline namespace Tests {

inline constexpr ColorRGBAf kRed = {1, 0, 0, 1}, kGreen = {0, 1, 0, 1}, kBlue = {0, 0, 1, 1};
inline constexpr Vector3f kAhead = {0, 0, 10};

/// Matches a pixel of GetPixel with a colour 0xRRGGBB, as far as renderers round alike.
MATCHER_P(Shows, color, "") {
    *result_listener << "which is 0x" << std::hex << (arg >> 8) << ", not 0x" << color;
    for (const int shift : {0, 8, 16})
        if (std::abs(static_cast<int>(arg >> 8 >> shift & 255) - (color >> shift & 255)) > 3) return false;
    return true;
}

/// A player with a window of 320 x 240.
class RenderFixture : public PlayerFixture {
protected:
    static constexpr int kWidth = 320, kHeight = 240;

    /// Stands at the origin, looks along z and shows 16 x 12 units on black.
    static constexpr std::string_view kFlatCamera = R"(
  - Camera:
      tag: MainCamera
      components:
        - Camera: {orthographic: true, orthographic size: 6, m_BackGroundColor: [0, 0, 0, 1]})";

    /// `rest` may add objects to the level, then give its managers, then assets.
    void StartLevel(std::string_view rest = "", std::string_view camera = kFlatCamera, std::string_view build = "") {
        StartLevels({std::string(camera) + std::string(rest)}, build);
    }

    /// Runs `check` for each case in a level of its own, whose `rest` is `textOf` the case.
    void ForEachLevel(const auto& cases, const auto& textOf, const auto& check) {
        std::vector<std::string> levels;
        for (const auto& one : cases) levels.push_back(std::string(kFlatCamera) + textOf(one));
        StartLevels(levels, "");
        for (int index = 0; const auto& one : cases) {
            SCOPED_TRACE(textOf(one));
            EnterLevel(index++);
            check(one);
        }
    }

    /// Much faster than another start.
    void EnterLevel(int index = 0) {
        Application::LoadLevel(index);
        RunFrames();
    }

    /// The pixel at which the main camera shows a point.
    uint32_t GetPixelAt(const Vector3f& point) const {
        const Vector3f pixel = Camera::GetMain()->WorldToScreenPoint(point);
        return GetPixel(static_cast<int>(pixel.x), kHeight - 1 - static_cast<int>(pixel.y));
    }
    uint32_t GetMiddlePixel() const { return GetPixel(kWidth / 2, kHeight / 2); }

    template <class T> static T& Find(std::string_view name) { return *FindGameObject(name)->GetComponent<T>(); }

private:
    void StartLevels(const std::vector<std::string>& levels, std::string_view build) {
        std::string names, files;
        for (int index = 0; const std::string& level : levels) {
            const std::string name = "Levels/Stage" + std::to_string(index++);
            names += name + ", ";
            files += "\n--- # " + name + "\nobjects:" + level;
        }
        StopPlayer();
        StartPlayer("BuildSettings: {levels: [" + names + "], " + std::string(build) +
                    "}\nPlayerSettings: {defaultScreenWidth: 320, defaultScreenHeight: 240, "
                    "defaultScreenOrientation: 3}" +
                    files);
    }
};

} // namespace Tests
} // namespace Nuvak
