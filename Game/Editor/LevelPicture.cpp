#include "Game/Editor/LevelPicture.h"

#include "Game/Editor/EditorCamera.h"
#include "Game/GameState.h"
#include "Game/Support/TextureScaler.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/Texture2D.h"

namespace {

constexpr float kQuality = 75;

/// The middle of the screen, in about the picture's shape.
PixelRectangle GetCapturedArea() {
    const int width = std::min(Screen::GetWidth(), Screen::GetHeight() * 3 / 2);
    const int height = std::min(Screen::GetHeight(), width * LevelPicture::kHeight / LevelPicture::kWidth);
    return {(Screen::GetWidth() - width) / 2, (Screen::GetHeight() - height) / 2, width, height};
}

} // namespace

LevelPicture::View::View()
    : m_Camera(Script::GetTransform(Camera::GetMain())), m_CameraPosition(m_Camera->GetPosition()),
      m_QualityLevel(GetManager<QualitySettings>()->GetCurrentLevel()) {
    GameState::TestingFromEditor = true;
    QualitySettings::DecreaseLevel();
    EditorCamera::ShowWholeLevel();
}

LevelPicture::View::~View() {
    GameState::TestingFromEditor = false;
    GetManager<QualitySettings>()->SetCurrentLevel(m_QualityLevel);
    if (m_Camera) m_Camera->SetPosition(m_CameraPosition);
}

std::unique_ptr<JpegEncoder> LevelPicture::Take() {
    const PixelRectangle area = GetCapturedArea();
    const Ref<Texture2D> picture = Texture2D::Create(area.width, area.height, TextureFormat::RGB24, false);
    picture->ReadPixels(area, 0, 0);
    // A pixel is made of four: halving first lets all of them count, so that thin things don't break up.
    while (picture->GetDataWidth() > 2 * kWidth && picture->GetDataHeight() > 2 * kHeight)
        TextureScaler::ScaleBilinear(*picture, picture->GetDataWidth() / 2, picture->GetDataHeight() / 2);
    TextureScaler::ScaleBilinear(*picture, kWidth, kHeight);
    auto encoder = std::make_unique<JpegEncoder>(*picture, kQuality);
    Script::Destroy(picture);
    return encoder;
}
