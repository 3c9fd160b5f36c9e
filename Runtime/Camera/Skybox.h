#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Shaders/Material.h"

namespace Nuvak {

class Camera;

/// Gives the camera beside it a sky of its own.
class Skybox : public Behaviour {
    DECLARE_CLASS(Skybox, Behaviour)
public:
    Checked<Material> GetMaterial() const { return m_CustomSkybox; }

private:
    PPtr<Material> m_CustomSkybox;
};

/// Draws a sky behind everything that the camera has drawn. A material of six passes gives the sides of a cube, in the
/// order +Z, -Z, +X, -X, +Y, -Y; any other is one picture that turns with the camera.
void RenderSkybox(Material& material, const Camera& camera);

} // namespace Nuvak
