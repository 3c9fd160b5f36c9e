// Scripts beside a camera can change its picture before it is shown:
//
//     void Sepia::OnRenderImage(RenderTexture* source, RenderTexture* destination) {
//         ImageFilters::Blit(source, destination, *Tint);
//     }
//
// The camera then draws into a temporary texture. The filters run in the order of the components, each on what the one
// before it wrote, and the last one writes to the camera's target. Two textures take turns, however many filters run.
#pragma once

namespace Nuvak {

class Camera;
class RenderTexture;
class Texture;
class Material;

/// Lives for one picture of a camera.
class ImageFilters {
public:
    static constexpr int kAllPasses = -1;

    /// Whether the device can draw into a texture as large as the screen.
    static bool AreSupported();
    /// Covers the destination with a material whose "_MainTex" is the source, unless that is null. A null destination
    /// is the window. Of the current camera's target only that camera's part is covered. What is drawn next goes where
    /// it went before.
    static void Blit(Texture* source, RenderTexture* destination, Material& material, int pass = kAllPasses);
    static void BlitCopy(Texture* source, RenderTexture* destination);

    /// Before the camera draws. With `drawsOnTarget` it draws where it would without filters, and they get a copy. With
    /// `force` that goes for a camera without filters too.
    ImageFilters(const Camera& camera, bool drawsOnTarget, bool force = false);
    ~ImageFilters();
    ImageFilters(const ImageFilters&) = delete;
    ImageFilters& operator=(const ImageFilters&) = delete;

    /// What the camera draws into in place of its target, or null.
    RenderTexture* GetCanvas() const { return m_DrawsOnTarget ? nullptr : m_Picture; }
    /// After it has drawn. The picture reaches the target, which is the active one then, whatever scripts have done.
    /// One that was forced and met no filter only does with `copyWhenEmpty`.
    void Apply(bool copyWhenEmpty = false);

private:
    bool RunFilters();

    const Camera& m_Camera;
    bool m_DrawsOnTarget;
    bool m_IsEmpty = true;
    RenderTexture* m_Picture = nullptr; // so far; null without filters
    RenderTexture* m_Spare = nullptr;
};

} // namespace Nuvak
