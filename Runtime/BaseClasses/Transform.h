// A transform places its game object: a pose relative to its father, and an ordered list of children. World positions
// and rotations are walked up on demand; the world matrix, which is read far more often than anything moves, is kept
// until something at or above the transform changes.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Math/Matrix3x3f.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Math/Quaternionf.h"

namespace Nuvak {

/// What kind of scale a transform, or a whole chain of them, applies. A chain can carry several bits.
enum ScaleType {
    ScaleTypeUnit = 1,
    ScaleTypeUniform = 2,
    ScaleTypeNonUniform = 4,
    ScaleTypeNegative = 8, ///< of a chain: its matrix mirrors
};

/// What "OnTransformChanged" tells.
enum TransformChange {
    kPositionChanged = 1,
    kRotationChanged = 2,
    kScaleChanged = 8,
    kAnimatedPhysicsChanged = 16,
    kParentChanged = 32,
};

class Transform : public Component {
    DECLARE_CLASS(Transform, Component)
public:
    // Relative to the father. Euler angles are in degrees.
    const Vector3f& GetLocalPosition() const { return m_LocalPosition; }
    const Quaternionf& GetLocalRotation() const { return m_LocalRotation; }
    const Vector3f& GetLocalScale() const { return m_LocalScale; }
    Vector3f GetLocalEulerAngles() const;
    void SetLocalPosition(const Vector3f& position) {
        m_LocalPosition = position;
        NotifyChanged(kPositionChanged);
    }
    void SetLocalRotation(const Quaternionf& rotation);
    void SetLocalScale(const Vector3f& scale);
    void SetLocalTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale);
    void SetLocalEulerAngles(const Vector3f& degrees);
    // These tell nobody, for posing a whole hierarchy. Notify afterwards.
    void SetLocalPositionQuiet(const Vector3f& position) { m_LocalPosition = position; }
    void SetLocalRotationQuiet(const Quaternionf& unitRotation) { m_LocalRotation = unitRotation; }
    void SetLocalScaleQuiet(const Vector3f& scale);

    // In the world.
    Vector3f GetPosition() const { return m_Father ? m_Father->TransformPoint(m_LocalPosition) : m_LocalPosition; }
    Quaternionf GetRotation() const;
    Vector3f GetEulerAngles() const;
    Vector3f GetRight() const { return TransformDirection(Vector3f::kRight); }
    Vector3f GetUp() const { return TransformDirection(Vector3f::kUp); }
    Vector3f GetForward() const { return TransformDirection(Vector3f::kForward); }
    void GetPositionAndRotation(Vector3f& position, Quaternionf& rotation) const;
    void SetPosition(const Vector3f& position);
    void SetRotation(const Quaternionf& rotation);
    void SetEulerAngles(const Vector3f& degrees);
    void SetPositionAndRotation(const Vector3f& position, const Quaternionf& rotation);
    /// Tells nobody and leaves the kept matrices as they are, for the many steps of one frame. Notify afterwards.
    void SetPositionAndRotationQuiet(const Vector3f& position, const Quaternionf& rotation);
    /// The scale as far as three numbers can say it: uneven scales of turned fathers also shear.
    Vector3f GetLossyScale() const;

    /// Turns about an axis through the transform's position, given in the world or in the father's space.
    void RotateAround(const Vector3f& worldAxis, float radians);
    void RotateAroundLocal(const Vector3f& axis, float radians);
    /// Turns about its own axes.
    void Rotate(const Vector3f& eulerDegrees);
    /// Turns its forward axis towards the target and its up axis upwards. Stays as it is when the target is at the same
    /// place, or straight above or below.
    void LookAt(const Transform& target);

    Vector3f TransformPoint(const Vector3f& localPoint) const;
    Vector3f InverseTransformPoint(const Vector3f& worldPoint) const;
    /// Directions are turned, never scaled.
    Vector3f TransformDirection(const Vector3f& localDirection) const { return GetRotation() * localDirection; }
    Vector3f InverseTransformDirection(const Vector3f& worldDirection) const {
        return Conjugate(GetRotation()) * worldDirection;
    }

    /// Valid until the transform changes.
    const Matrix4x4f& GetLocalToWorldMatrix() const;
    Matrix4x4f GetWorldToLocalMatrix() const;
    /// The ScaleType bits of the chain from here to the root.
    int GetWorldScaleType() const;
    /// The world matrix and the factor by which it scales. When it scales unevenly, the matrix without its scale and 1.
    /// Answers with the ScaleType bits.
    int ComputeWorldMatrixAndUniformScale(Matrix4x4f& matrix, float& scale) const;
    /// World position and rotation without any scale, and the inverse.
    Matrix4x4f GetWorldTRMatrix() const;
    Matrix4x4f GetWorldTRInverseMatrix() const;
    /// What the world matrix does beside moving and turning. The identity unless one of `scaleTypes` occurs.
    Matrix4x4f GetWorldScaleMatrix(int scaleTypes) const;

    Checked<Transform> GetParent() const { return m_Father; }
    int GetChildCount() const { return static_cast<int>(m_Children.size()); }
    /// Throws for an index that no child has.
    Checked<Transform> GetChild(int index) const {
        if (static_cast<size_t>(index) >= m_Children.size()) [[unlikely]]
            ThrowIndexOutOfRange();
        return m_Children[static_cast<size_t>(index)];
    }
    Transform& GetRoot();
    int GetDepth() const;
    /// Also true for the transform itself.
    bool IsChildOf(const Transform& other) const;
    /// Appends this transform to a father's children; null makes it a root. False when `father` is a descendant, or
    /// when one of the two is being destroyed.
    bool SetParent(Transform* father, bool keepWorldPose = true);
    void RemoveFromParent();
    /// Cuts off the father and all children.
    void LeaveHierarchy();

    /// The descendant at a path of names. ".." leads to the father, a leading '/' to the roots.
    Checked<Transform> Find(std::string_view path);

    /// Something at this transform changed: drops the kept matrices from here down and tells the components.
    void NotifyChanged(int change) {
        if (!m_IsQuiet) PassChangeDown(change);
    }
    /// Components of this game object may listen to changes from now on.
    void ListenersChanged();
    void BroadcastMessageToHierarchy(MessageIdentifier message, const MessageData& data = {});

    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;
    void Reset() override;
    int GetSupportedMessages() override;

private:
    void RecalculateScaleType();
    void PassChangeDown(int change);
    void InvalidateMatrices();
    void UpdateMatrix() const;
    Matrix4x4f GetLocalMatrix() const;
    Matrix3x3f GetWorldRotationScale() const;
    void SetWorldRotationScale(const Matrix3x3f& rotationScale);
    Vector3f ToFatherSpace(const Vector3f& worldPosition) const;
    Quaternionf ToFatherSpace(const Quaternionf& worldRotation) const;
    bool IsOwnAncestor() const;
    void CheckFather();
    void CheckChildren();

    Quaternionf m_LocalRotation;
    Vector3f m_LocalPosition;
    Vector3f m_LocalScale = Vector3f::kOne;
    uint8_t m_ScaleType = ScaleTypeUnit;
    mutable uint8_t m_WorldScaleType = ScaleTypeUnit;
    mutable bool m_IsMatrixValid = false;
    /// From here down nobody listens and no matrix is kept, so changes need no walk. A quiet transform has only quiet
    /// descendants.
    mutable bool m_IsQuiet = false;
    bool m_IsListed = false; // the father's CheckConsistency has found it among his children
    LazyObjectPtr<Transform> m_Father;
    std::vector<LazyObjectPtr<Transform>> m_Children;
    mutable Matrix4x4f m_LocalToWorld;
};

/// The transform of an active game object: "Name" anywhere or "/Name" among the roots, and its descendants behind '/'.
Transform* FindTransformByAbsolutePath(std::string_view path);

} // namespace Nuvak
