#include "Game/Editor/LevelPicture.h"

#include "Game/GameState.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Support/TextureScaler.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/Texture2D.h"

namespace {

constexpr float kQuality = 75;

// The stretch that is shown.
constexpr float kReach = 450;          ///< to both sides of its middle
constexpr float kThingLikeClimb = 250; ///< a small thing is as much to see as so much up or down
constexpr float kHeadroom = 120;       ///< above all that stands there

// In shares of the picture. The menu draws a button in its middle and a badge in its upper right corner.
constexpr float kGroundHeight = 0.22f, kSkyHeight = 0.1f, kShiftToLeft = 0.08f;

/// The middle of the screen, in the picture's shape.
PixelRectangle GetCapturedArea() {
    const int width =
        std::min(Screen::GetWidth(), Screen::GetHeight() * LevelStore::kPictureWidth / LevelStore::kPictureHeight);
    const int height = width * LevelStore::kPictureHeight / LevelStore::kPictureWidth;
    return {(Screen::GetWidth() - width) / 2, (Screen::GetHeight() - height) / 2, width, height};
}

/// What is nearer to x counts more, so the place with the most has it all around.
float CountSights(const LevelStore& level, float x) {
    const auto getNearness = [x](const Vector3& point) {
        return Mathf::Max(0.0f, 1 - Mathf::Abs(point.x - x) / kReach);
    };
    float sights = 0;
    for (const LevelObjectRecord& thing : level.Records)
        sights += getNearness(thing.Position) * thing.Scale / kSmallThingScale;
    for (size_t i = 1; i < level.Points.size(); ++i)
        sights +=
            getNearness(level.Points[i]) * Mathf::Abs(level.Points[i].y - level.Points[i - 1].y) / kThingLikeClimb;
    return sights;
}

/// From the side, with the lowest ground near the lower edge and the highest thing near the upper one.
Vector3 ChooseViewpoint(const LevelStore& level) {
    const float x =
        std::ranges::max(level.Points, {}, [&](const Vector3& point) { return CountSights(level, point.x); }).x;
    float lowest = GameState::GroundExtent, highest = -lowest;
    const auto include = [&](const Vector3& point) {
        if (Mathf::Abs(point.x - x) > kReach) return;
        lowest = Mathf::Min(lowest, point.y);
        highest = Mathf::Max(highest, point.y + kHeadroom);
    };
    std::ranges::for_each(level.Points, include);
    std::ranges::for_each(level.Records, include, &LevelObjectRecord::Position);

    const float shape = float{LevelStore::kPictureWidth} / LevelStore::kPictureHeight;
    const float height = Mathf::Max(2 * kReach / shape, (highest - lowest) / (1 - kGroundHeight - kSkyHeight));
    const float screenHeight = height * Screen::GetHeight() / GetCapturedArea().height;
    const float distance = screenHeight / 2 * Camera::GetMain()->GetProjectionMatrix()(1, 1);
    return {x + kShiftToLeft * height * shape, lowest + (0.5f - kGroundHeight) * height, -distance};
}

} // namespace

LevelPicture::View::View(const LevelStore& level)
    : m_Camera(Script::GetTransform(Camera::GetMain())), m_CameraPosition(m_Camera->GetPosition()),
      m_QualityLevel(GetManager<QualitySettings>()->GetCurrentLevel()) {
    GameState::PictureBeingTaken = true;
    GetManager<QualitySettings>()->ShowLevel(m_QualityLevel - 1);
    m_Camera->SetPosition(ChooseViewpoint(level));
}

LevelPicture::View::~View() {
    GameState::PictureBeingTaken = false;
    GetManager<QualitySettings>()->ShowLevel(m_QualityLevel);
    if (m_Camera) m_Camera->SetPosition(m_CameraPosition);
}

std::unique_ptr<JpegEncoder> LevelPicture::Take() {
    PixelRectangle area = GetCapturedArea();
    for (int* const length : {&area.x, &area.y, &area.width, &area.height}) *length *= Screen::GetScale();
    const Ref<Texture2D> picture = Texture2D::Create(area.width, area.height, TextureFormat::RGB24, false);
    picture->ReadPixels(area, 0, 0);
    // A pixel is made of four: halving first lets all of them count, so that thin things don't break up.
    while (picture->GetDataWidth() > 2 * LevelStore::kPictureWidth &&
           picture->GetDataHeight() > 2 * LevelStore::kPictureHeight)
        TextureScaler::ScaleBilinear(*picture, picture->GetDataWidth() / 2, picture->GetDataHeight() / 2);
    TextureScaler::ScaleBilinear(*picture, LevelStore::kPictureWidth, LevelStore::kPictureHeight);
    auto encoder = std::make_unique<JpegEncoder>(*picture, kQuality);
    Script::Destroy(picture);
    return encoder;
}
