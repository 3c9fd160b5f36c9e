#pragma once

#include "Runtime/Shaders/Pass.h"

namespace Nuvak {

namespace Lumora {

/// Copies what the camera has drawn so far into a global texture, which the passes behind it then bend, blur or tint.
/// Coordinates made from positions put every point where it was on the screen.
class GrabPass : public Pass {
public:
    explicit GrabPass(const ParserGrabPass& parsed);

    bool IsSupported() const override;
    /// Draws nothing itself.
    const VertexChannelBindings* ApplyPass(const PropertySheet& sheet) const override;

private:
    FastPropertyName m_Texture; // when named, one copy serves all objects of a camera
};

/// Gives the copies back once a camera is done.
void ReleaseGrabTextures();

} // namespace Lumora

} // namespace Nuvak
