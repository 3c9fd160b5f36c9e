#include "Runtime/Camera/Projector.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Camera/RenderLoop.h"
#include "Runtime/Math/Plane.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

namespace {

/// The three matrices, from the space of the world.
struct Slide {
    Matrix4x4f picture, distance, clip;
};

/// Gives as x where a point's z lies between two depths, from 0 to 1.
Matrix4x4f MeasureDepth(float from, float to) {
    Matrix4x4f depthAsX;
    depthAsX(0, 0) = 0;
    depthAsX(0, 2) = 1;
    return depthAsX.Scale(Vector3f::kOne / (to - from)).Translate(Vector3f::kOne * -from);
}

void Project(const Slide& slide, Material& material, Renderer& renderer) {
    static const FastPropertyName kPicture("_Projector"), kDistance("_ProjectorDistance"), kClip("_ProjectorClip");
    const VisibilityNode& node = renderer.GetVisibilityNode();
    Lumora::PropertySheet& sheet = Lumora::GetGlobalShaderValues().sheet;
    sheet.SetMatrix(kPicture, slide.picture * node.worldMatrix);
    sheet.SetMatrix(kDistance, slide.distance * node.worldMatrix);
    sheet.SetMatrix(kClip, slide.clip * node.worldMatrix);

    for (int pass = 0; pass < material.GetPassCount(); ++pass) {
        const VertexChannelBindings* channels = material.SetPass(pass);
        if (!channels) continue;
        for (int slot = 0; slot < renderer.GetMaterialCount(); ++slot) {
            if (GetMaterialToDraw(renderer, slot).GetShader().GetIntShader().ignoreProjector) continue;
            SetupObjectMatrix(node.worldMatrix, node.transformType);
            renderer.Render(renderer.GetSubsetIndex(slot), *channels);
        }
    }
}

} // namespace

Projector::~Projector() {
    if (IsRegistered()) Projector::UnregisterFromManagers();
}

Matrix4x4f Projector::GetProjectionMatrix() const {
    if (!m_Orthographic)
        return Matrix4x4f().SetPerspective(m_FieldOfView, m_AspectRatio, m_NearClipPlane, m_FarClipPlane);
    const float top = m_OrthographicSize, right = top * m_AspectRatio;
    return Matrix4x4f().SetOrtho(-right, right, -top, top, m_NearClipPlane, m_FarClipPlane);
}

void Projector::Render(const Camera& camera) {
    Material* material = m_Material;
    const Transform* transform = GetComponent<Transform>();
    if (!material || !transform || !(camera.GetCullingMask() >> GetGameObject()->GetLayer() & 1)) return;

    const Matrix4x4f fromWorld = transform->GetWorldTRInverseMatrix();
    const Matrix4x4f toClip = GetProjectionMatrix().Scale({1, 1, -1}) * fromWorld;
    const Matrix4x4f clipToPicture = Matrix4x4f().SetScale({0.5f, 0.5f, 1}).SetPosition({0.5f, 0.5f, 0});
    const Slide slide = {.picture = clipToPicture * toClip,
                         .distance = MeasureDepth(0, m_FarClipPlane) * fromWorld,
                         .clip = MeasureDepth(m_NearClipPlane, m_FarClipPlane) * fromWorld};
    const Frustum frustum = ExtractProjectionPlanes(toClip);

    // What the camera doesn't show has no surface to catch the picture.
    for (Renderer* renderer : camera.GetVisibleRenderers()) {
        const VisibilityNode& node = renderer->GetVisibilityNode();
        if (renderer->IsVisible() && !(node.layerMask & m_IgnoreLayers.m_Bits) &&
            AABBInsideFrustum(node.worldBounds, frustum))
            Project(slide, *material, *renderer);
    }
    SetupObjectMatrix({}, 0);
}

void Projector::RegisterWithManagers() {
    constexpr int kDefaultQueue = 2000;
    const Material* material = m_Material;
    const int queue = material ? material->GetRenderQueue() : kDefaultQueue;
    if (auto* manager = GetManager<RenderManager>())
        manager->AddRenderable(queue == kDefaultQueue ? kFirstTransparentQueue : queue, *this);
}

void Projector::UnregisterFromManagers() {
    if (auto* manager = GetManager<RenderManager>()) manager->RemoveRenderable(*this);
}

template <class TransferFunction> void Projector::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_NearClipPlane, "m_NearClipPlane");
    transfer.Transfer(m_FarClipPlane, "m_FarClipPlane");
    transfer.Transfer(m_FieldOfView, "m_FieldOfView");
    transfer.Transfer(m_AspectRatio, "m_AspectRatio");
    transfer.Transfer(m_Orthographic, "m_Orthographic");
    transfer.Align();
    transfer.Transfer(m_OrthographicSize, "m_OrthographicSize");
    transfer.Transfer(m_Material, "m_Material");
    transfer.Transfer(m_IgnoreLayers, "m_IgnoreLayers");
}

IMPLEMENT_CLASS(Projector)

} // namespace Nuvak
