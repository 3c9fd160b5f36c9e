// What a lens flare looks like: pictures from one texture, strung along the line from the light through the middle of
// the screen.
//
// `m_TextureLayout` says where they lie in the texture, counted from the top left. With 0, the usual one, it is twice
// as high as wide: the first picture is its upper half, and four small ones share the lower. 2 is a single picture, 3
// are 2 x 2 of them, 4 are 3 x 3, and so on.
#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Graphics/Texture.h"
#include "Runtime/Math/Rectf.h"

namespace Nuvak {

struct FlareElement {
    uint32_t m_ImageIndex = 0;
    float m_Position = 0; ///< 0 at the light, 1 in the middle of the screen
    float m_Size = 0.5f;  ///< half a side, in hundredths of the distance
    ColorRGBAf m_Color = {1, 1, 1, 0};
    bool m_UseLightColor = true;
    bool m_Rotate = false; ///< turns with the line
    bool m_Zoom = true;    ///< shrinks as the flare fades
    bool m_Fade = true;    ///< darkens as it does; always, without the light's colour

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

class Flare : public NamedObject {
    DECLARE_CLASS(Flare, NamedObject)
public:
    Checked<Texture> GetTexture() const { return m_FlareTexture; }
    /// Where a picture lies in the texture, from 0 to 1 and from the top left, without the outer half of its border.
    Rectf GetImageRect(uint32_t imageIndex) const;

    /// With the pass that the caller has set. `source` is in the camera's view space.
    void Draw(const Vector3f& source, float brightness, const ColorRGBAf& lightColor,
              const VertexChannelBindings& channels) const;

private:
    /// Every other number is that of a grid with one column and row fewer.
    enum Layout { kOneLargeFourSmall, kOneLargeTwoMediumEightSmall };

    PPtr<Texture> m_FlareTexture;
    int m_TextureLayout = kOneLargeFourSmall;
    std::vector<FlareElement> m_Elements = {FlareElement()};
    bool m_UseFog = true;
};

} // namespace Nuvak
