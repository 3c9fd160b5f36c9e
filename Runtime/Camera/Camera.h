// Turns the scene into a picture, and converts between the two. Points on the screen are pixels from the bottom left,
// with the distance in front of the camera as their z.
//
// Matrices and the aspect are worked out when asked for, from the transform and the size of the target, so they are
// never out of date.
//
// A cockpit and a planet don't fit into one picture, where far things that lie close together would show through each
// other. Two cameras at the same place show both, the one for what is far before the other:
//
//     - Camera: {near clip plane: 90, far clip plane: 60000}
//     - Camera: {near clip plane: 0.05, far clip plane: 100, m_Depth: 1, m_ClearFlags: ClearDepthOnly}
#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/BitField.h"
#include "Runtime/Graphics/RenderTexture.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Math/Ray.h"
#include "Runtime/Math/Rectf.h"
#include "Runtime/Meshes/Culler.h"
#include "Runtime/Settings/PlayerSettings.h"

namespace Nuvak {

class Camera;
class RenderLoop;
class Shader;
class Material;

/// What a camera paints over before it draws.
enum CameraClearFlags : uint32_t { kClearToSkybox = 1, kClearToColor, kClearDepthOnly, kDontClear };

/// Something that draws over one camera's finished picture, such as its GUI layer.
class CameraOverlay {
public:
    virtual void RenderOverlay(Camera& camera) = 0;

protected:
    ~CameraOverlay() = default;
};

class Camera : public Behaviour {
    DECLARE_CLASS(Camera, Behaviour)
public:
    Camera();
    ~Camera() override;

    /// The first enabled camera of an active game object with the tag "MainCamera"; null without one.
    static Checked<Camera> GetMain();
    /// The one that renders now; null in between.
    static Checked<Camera> GetCurrent();

    float GetNear() const { return m_Near; }
    float GetFar() const { return m_Far; }
    bool IsOrthographic() const { return m_Orthographic; }
    /// From bottom to top, in degrees.
    float GetFieldOfView() const { return m_FieldOfView; }
    void SetFieldOfView(float degrees) { m_FieldOfView = degrees; }
    /// Half the height of an orthographic picture, in the world.
    float GetOrthographicSize() const { return m_OrthographicSize; }
    void SetOrthographicSize(float size) { m_OrthographicSize = size; }
    float GetDepth() const { return m_Depth; }
    uint32_t GetCullingMask() const { return m_CullingMask.m_Bits; }
    /// Whatever a camera asks for, this device lights vertices.
    static RenderingPath GetRenderingPath() { return kRenderingPathVertexLit; }
    /// For each layer, from how far on its objects aren't drawn; 0 for the far plane.
    void SetLayerCullDistances(const std::array<float, 32>& distances) { m_LayerCullDistances = distances; }
    /// Null for the window.
    Checked<RenderTexture> GetTargetTexture() const { return m_TargetTexture; }
    Vector3f GetPosition() const;
    /// How fast it moved between its last two pictures.
    const Vector3f& GetVelocity() const { return m_Velocity; }

    /// The part of the target that it draws into, as scripts count the screen's pixels.
    Rectf GetPixelRect() const;
    /// The same as the device counts them.
    Rectf GetDeviceRect() const;
    float GetPixelWidth() const { return GetPixelRect().width; }
    float GetPixelHeight() const { return GetPixelRect().height; }
    float GetAspect() const;
    /// False when its settings make no picture.
    bool IsValidToRender() const;

    /// In view space the camera looks down -z.
    Matrix4x4f GetViewMatrix() const;
    Matrix4x4f GetProjectionMatrix() const { return GetProjectionMatrixWithNear(m_Near); }
    Matrix4x4f GetProjectionMatrixWithNear(float near) const;
    Matrix4x4f GetWorldToClipMatrix() const { return GetProjectionMatrix() * GetViewMatrix(); }
    Matrix4x4f GetCameraToWorldMatrix() const { return GetPose().Scale({1, 1, -1}); }
    /// All zeros when the projection is flat.
    Matrix4x4f GetClipToWorldMatrix() const;

    // Zero where there is no answer, as for a point beside a perspective camera.
    Vector3f WorldToScreenPoint(const Vector3f& point) const;
    Vector3f ScreenToWorldPoint(const Vector3f& point) const;
    /// The viewport reaches from 0 to 1.
    Vector3f ScreenToViewportPoint(const Vector3f& point) const;
    Vector3f WorldToViewportPoint(const Vector3f& point) const;
    /// Starts on the near plane. The point's z doesn't count.
    Ray ScreenPointToRay(const Vector3f& point) const;
    /// How wide the picture is at the far plane, in the world.
    float GetFarPlaneWorldWidth() const;

    /// Culls and draws, with all the messages that scripts get on the way. Does nothing while the camera is disabled.
    void Render();
    /// Draws only the objects, with a shader in place of their own. With a tag, each gets the subshader that has the
    /// same value for it as its own shader, and is left out where there is none.
    void RenderWithShader(Shader& shader, std::string_view tag);

    /// While it renders: what it has found to draw. Scripts may have made some of them invisible since.
    std::span<Renderer* const> GetVisibleRenderers() const { return m_Culler.GetVisibleRenderers(); }

    /// Until the node leaves its list.
    void AddOverlay(ListNode<CameraOverlay>& overlay) { m_Overlays.push_back(overlay); }

    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override;

private:
    class CurrentScope;

    Matrix4x4f GetPose() const;
    Matrix4x4f GetInversePose() const;
    Rectf GetPart(int targetWidth, int targetHeight) const;
    /// Half the height of the picture at a distance, in the world.
    float GetHalfHeightAt(float distance) const;
    /// Null when it shows none.
    Material* GetSkyboxMaterial() const;

    bool Cull(const RenderingScope& scope);
    void DrawScene(RenderTexture* canvas);
    bool NeedsOwnTarget() const;
    void SendToGameObject(MessageIdentifier message);
    void PrepareDevice(RenderTexture* canvas = nullptr);
    void SetCameraShaderValues() const;
    void Clear(bool hasSkybox) const;
    void UpgradeClearFlags();

    CameraClearFlags m_ClearFlags = kClearToSkybox;
    ColorRGBAf m_BackGroundColor = ColorRGBAf::FromRGBA32({49, 77, 121, 5});
    Rectf m_NormalizedViewPortRect = {0, 0, 1, 1};
    float m_Near = 0.3f;
    float m_Far = 1000;
    float m_FieldOfView = 60;
    bool m_Orthographic = false;
    float m_OrthographicSize = 100;
    float m_Depth = 0;
    BitField m_CullingMask;
    RenderingPath m_RenderingPath = kRenderingPathOfProject;
    PPtr<RenderTexture> m_TargetTexture;

    std::array<float, 32> m_LayerCullDistances = {};
    Vector3f m_Velocity, m_LastPosition;
    bool m_IsRendering = false;
    Culler m_Culler;
    std::unique_ptr<RenderLoop> m_RenderLoop;
    List<CameraOverlay> m_Overlays;
};

} // namespace Nuvak
