#include "Runtime/Dynamics/MeshCollider.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

constexpr int kAnyScale = ScaleTypeUniform | ScaleTypeNonUniform;

/// But for the rounding that turning a transform brings.
bool IsSameScale(const Matrix3x3f& a, const Matrix3x3f& b) {
    for (int i = 0; i < 3; ++i)
        if (!(Distance(a.GetColumn(i), b.GetColumn(i)) <= kMathEpsilon * a.GetColumn(i).Length())) return false;
    return true;
}

} // namespace

void MeshCollider::InitializeClass() {
    RegisterMessage<MeshCollider, "OnDidModifyMeshDelete", &MeshCollider::MeshDeleted>();
}

Checked<Mesh> MeshCollider::GetSharedMesh() const { return m_Mesh; }

void MeshCollider::SetSharedMesh(Mesh* mesh) {
    if (m_Cooked && m_Mesh == PPtr<Mesh>(mesh)) return;
    m_Mesh = mesh;
    ForgetCookedMesh();
    UpdateGeometry();
}

void MeshCollider::SetConvex(bool convex) {
    m_Convex = convex;
    RecreateShape();
}

void MeshCollider::SetSmoothSphereCollisions(bool smooth) {
    m_SmoothSphereCollisions = smooth;
    RecreateShape();
}

void MeshCollider::ResetToDefaults() {
    Super::ResetToDefaults();
    if (const MeshFilter* filter = GetComponent<MeshFilter>(); filter && !GetSharedMesh())
        m_Mesh = filter->GetSharedMesh();
}

void MeshCollider::CheckConsistency() {
    Super::CheckConsistency();
    if (m_Mesh.GetInstanceID() != 0) return;
    const MeshFilter* filter = GetComponent<MeshFilter>();
    if ((filter && filter->GetSharedMesh()) || GetComponent<Rigidbody>())
        ReportWarning("This MeshCollider has no m_Mesh. Until a script gives it one, nothing can touch it.",
                      GetInstanceID());
}

void MeshCollider::Deactivate(DeactivateMode mode) {
    Super::Deactivate(mode);
    ForgetCookedMesh();
}

std::optional<ShapeGeometry> MeshCollider::MakeGeometry(const Transform& transform) {
    Mesh* mesh = m_Mesh;
    const Vector3f size = transform.GetLossyScale();
    if (!mesh || size.x == 0 || size.y == 0 || size.z == 0) return std::nullopt; // it may grow from nothing
    const Matrix4x4f scale = transform.GetWorldScaleMatrix(kAnyScale);
    if (CanKeepCookedMesh(*mesh, Matrix3x3f::FromMatrix4x4(scale))) return MeshGeometry{m_Cooked};

    const int scaleType = transform.GetWorldScaleType();
    if (scaleType & kAnyScale)
        m_Cooked = mesh->CookPhysicsMesh(m_Convex, scale, scaleType & ScaleTypeNegative);
    else
        m_Cooked = m_Convex ? mesh->GetPhysicsConvexMesh() : mesh->GetPhysicsTriangleMesh();
    m_CookedFrom = {mesh->GetInstanceID(), mesh->GetGeometryRevision(), m_Convex, Matrix3x3f::FromMatrix4x4(scale)};
    mesh->AddUser(m_MeshNode);
    if (m_Cooked) return MeshGeometry{m_Cooked};
    ReportMessage("The mesh '" + std::string(mesh->GetName()) + "' has nothing to collide with.", kLogError,
                  GetInstanceID());
    return std::nullopt;
}

/// A shape that stands doesn't follow the changes of its mesh; a new one does.
bool MeshCollider::CanKeepCookedMesh(const Mesh& mesh, const Matrix3x3f& scale) const {
    return m_Cooked && m_CookedFrom.meshID == mesh.GetInstanceID() && m_CookedFrom.convex == m_Convex &&
           IsSameScale(scale, m_CookedFrom.scale) &&
           (GetGeometry() || m_CookedFrom.revision == mesh.GetGeometryRevision());
}

void MeshCollider::ForgetCookedMesh() {
    m_Cooked = nullptr;
    m_MeshNode.RemoveFromList();
}

void MeshCollider::MeshDeleted() {
    ForgetCookedMesh();
    ReleaseShape();
}

template <class TransferFunction> void MeshCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_SmoothSphereCollisions, "m_SmoothSphereCollisions");
    transfer.Transfer(m_Convex, "m_Convex");
    transfer.Align();
    transfer.Transfer(m_Mesh, "m_Mesh");
}

IMPLEMENT_CLASS(MeshCollider)

} // namespace Nuvak
