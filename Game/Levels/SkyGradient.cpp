#include "Game/Levels/SkyGradient.h"

namespace {

constexpr int kSize = 128;

Color GetColor(const SkyGradient& sky, const Vector3& direction) {
    const float degrees = RadiansToDegrees(std::asin(Normalize(direction).y));
    const auto above =
        std::ranges::upper_bound(sky.Stops.begin() + 1, sky.Stops.end() - 1, degrees, {}, &SkyGradient::Stop::Degrees);
    const SkyGradient::Stop& below = above[-1];
    return Mathf::Lerp(below.Paint, above->Paint, (degrees - below.Degrees) / (above->Degrees - below.Degrees));
}

/// The outermost pixels lie on the cube's edges, so that neighbouring sides agree there.
Texture2D* PaintSide(const SkyGradient& sky, const Vector3& middle, const Vector3& up) {
    const auto spread = [](int pixel) { return static_cast<float>(2 * pixel) / (kSize - 1) - 1; };
    std::vector<Color> pixels;
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x)
            pixels.push_back(GetColor(sky, middle + Vector3::kRight * spread(x) + up * spread(y)));
    Texture2D* texture = Texture2D::Create(kSize, kSize, TextureFormat::ARGB32, false);
    texture->SetWrapMode(kWrapClamp);
    texture->SetPixels(pixels);
    texture->Apply();
    return texture;
}

} // namespace

void SkyGradient::PaintSkybox(Material& skybox) const {
    if (skybox.GetTexture("_UpTex") || Stops.size() < 2) return;
    Texture2D* const side = PaintSide(*this, Vector3::kForward, Vector3::kUp);
    for (const char* name : {"_FrontTex", "_BackTex", "_LeftTex", "_RightTex"})
        skybox.SetTexture(FastPropertyName(name), side);
    skybox.SetTexture("_UpTex", PaintSide(*this, Vector3::kUp, Vector3::kForward));
    skybox.SetTexture("_DownTex", PaintSide(*this, -Vector3::kUp, Vector3::kForward));
}
