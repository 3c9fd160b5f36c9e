// The small picture of a level, which its file holds and the menu shows:
//
//     LevelPicture::View view(level);
//     co_yield WaitForEndOfFrame();
//     const std::unique_ptr<JpegEncoder> encoder = LevelPicture::Take();
#pragma once

#include "Game/Levels/LevelStore.h"
#include "Game/Support/JpegEncoder.h"
#include "NuvakEngine/NuvakEngine.h"

#include <memory>

namespace LevelPicture {

/// While it lives, frames show no GUI, and the stretch of the level with the most to see: things, and ups and downs of
/// the ground. It puts all back however its owner ends.
class View {
public:
    explicit View(const LevelStore& level);
    ~View();
    View(const View&) = delete;
    View& operator=(const View&) = delete;

private:
    Ref<Transform> m_Camera;
    Vector3 m_CameraPosition;
    int m_QualityLevel;
};

/// Of the frame that has just been drawn.
std::unique_ptr<JpegEncoder> Take();

} // namespace LevelPicture
