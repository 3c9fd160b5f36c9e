#include "Runtime/BaseClasses/Transform.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <cmath>

namespace {

/// 0 where the scale is as good as 0, so that nothing becomes infinite.
float InverseSafe(float scale) { return std::abs(scale) > kMathEpsilon ? 1 / scale : 0; }
Vector3f InverseSafe(const Vector3f& scale) {
    return {InverseSafe(scale.x), InverseSafe(scale.y), InverseSafe(scale.z)};
}

ScaleType ClassifyScale(const Vector3f& scale) {
    constexpr float tolerance = 1e-4f;
    if (std::abs(scale.x - scale.y) < tolerance && std::abs(scale.y - scale.z) < tolerance) {
        if (std::abs(scale.x - 1) < tolerance) return ScaleTypeUnit;
        if (scale.x > 0) return ScaleTypeUniform;
    }
    const bool isPositive = scale.x > 0 && scale.y > 0 && scale.z > 0;
    return static_cast<ScaleType>(isPositive ? ScaleTypeNonUniform : ScaleTypeNonUniform | ScaleTypeNegative);
}

bool Mirrors(const Matrix4x4f& matrix) {
    return Dot(Cross(matrix.GetColumn(0), matrix.GetColumn(1)), matrix.GetColumn(2)) < 0;
}

void ClearUnlessFinite(float& value) {
    if (!std::isfinite(value)) value = 0;
}

} // namespace

// Local pose

Vector3f Transform::GetLocalEulerAngles() const {
    const Vector3f radians = QuaternionToEuler(NormalizeSafe(m_LocalRotation));
    return {RadiansToDegrees(radians.x), RadiansToDegrees(radians.y), RadiansToDegrees(radians.z)};
}

void Transform::SetLocalPosition(const Vector3f& position) {
    m_LocalPosition = position;
    NotifyChanged(kPositionChanged);
}

void Transform::SetLocalRotation(const Quaternionf& rotation) {
    m_LocalRotation = NormalizeSafe(rotation);
    NotifyChanged(kRotationChanged);
}

void Transform::SetLocalScale(const Vector3f& scale) {
    m_LocalScale = scale;
    RecalculateScaleType();
    NotifyChanged(kPositionChanged | kRotationChanged | kScaleChanged);
}

void Transform::SetLocalTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale) {
    m_LocalPosition = position;
    m_LocalRotation = NormalizeSafe(rotation);
    SetLocalScale(scale);
}

void Transform::SetLocalEulerAngles(const Vector3f& degrees) {
    SetLocalRotation(
        EulerToQuaternion({DegreesToRadians(degrees.x), DegreesToRadians(degrees.y), DegreesToRadians(degrees.z)}));
}

void Transform::RecalculateScaleType() { m_ScaleType = ClassifyScale(m_LocalScale); }

// World pose

Vector3f Transform::GetPosition() const {
    const Transform* father = GetFather();
    return father ? father->TransformPoint(m_LocalPosition) : m_LocalPosition;
}

Quaternionf Transform::GetRotation() const {
    Quaternionf rotation = m_LocalRotation;
    for (const Transform* father = GetFather(); father; father = father->GetFather())
        rotation = father->m_LocalRotation * rotation;
    return rotation;
}

void Transform::GetPositionAndRotation(Vector3f& position, Quaternionf& rotation) const {
    position = GetPosition();
    rotation = GetRotation();
}

Vector3f Transform::TransformPoint(const Vector3f& localPoint) const {
    Vector3f point = localPoint;
    for (const Transform* transform = this; transform; transform = transform->GetFather())
        point = transform->m_LocalRotation * Scale(point, transform->m_LocalScale) + transform->m_LocalPosition;
    return point;
}

Vector3f Transform::InverseTransformPoint(const Vector3f& worldPoint) const {
    const Vector3f turned = Conjugate(m_LocalRotation) * (ToFatherSpace(worldPoint) - m_LocalPosition);
    return m_ScaleType == ScaleTypeUnit ? turned : Scale(turned, InverseSafe(m_LocalScale));
}

Vector3f Transform::ToFatherSpace(const Vector3f& worldPosition) const {
    const Transform* father = GetFather();
    return father ? father->InverseTransformPoint(worldPosition) : worldPosition;
}

Quaternionf Transform::ToFatherSpace(const Quaternionf& worldRotation) const {
    const Transform* father = GetFather();
    return NormalizeSafe(father ? Conjugate(father->GetRotation()) * worldRotation : worldRotation);
}

void Transform::SetPosition(const Vector3f& position) { SetLocalPosition(ToFatherSpace(position)); }

void Transform::SetRotation(const Quaternionf& rotation) {
    m_LocalRotation = ToFatherSpace(rotation);
    NotifyChanged(kRotationChanged);
}

void Transform::SetPositionAndRotation(const Vector3f& position, const Quaternionf& rotation) {
    SetPositionAndRotationQuiet(position, rotation);
    NotifyChanged(kPositionChanged | kRotationChanged);
}

void Transform::SetPositionAndRotationQuiet(const Vector3f& position, const Quaternionf& rotation) {
    m_LocalPosition = ToFatherSpace(position);
    m_LocalRotation = ToFatherSpace(rotation);
}

void Transform::RotateAround(const Vector3f& worldAxis, float radians) {
    const Vector3f axis = InverseTransformDirection(worldAxis);
    if (axis.LengthSquared() <= kMathEpsilon) return;
    m_LocalRotation = Normalize(m_LocalRotation * AxisAngleToQuaternion(Normalize(axis), radians));
    NotifyChanged(kRotationChanged);
}

void Transform::RotateAroundLocal(const Vector3f& axis, float radians) {
    if (axis.LengthSquared() <= kMathEpsilon) return;
    m_LocalRotation = Normalize(AxisAngleToQuaternion(Normalize(axis), radians) * m_LocalRotation);
    NotifyChanged(kRotationChanged);
}

Vector3f Transform::GetLossyScale() const {
    const Matrix3x3f scale = QuaternionToMatrix3x3(Conjugate(GetRotation())) * GetWorldRotationScale();
    return {scale(0, 0), scale(1, 1), scale(2, 2)};
}

Matrix3x3f Transform::GetWorldRotationScale() const { return Matrix3x3f::FromMatrix4x4(GetLocalToWorldMatrix()); }

void Transform::SetWorldRotationScale(const Matrix3x3f& rotationScale) {
    m_LocalScale = Vector3f::kOne;
    RecalculateScaleType();
    m_IsMatrixValid = false;
    Matrix3x3f inverse = GetWorldRotationScale();
    inverse.Invert();
    const Matrix3x3f scale = inverse * rotationScale;
    SetLocalScale({scale(0, 0), scale(1, 1), scale(2, 2)});
}

// Matrices

Matrix4x4f Transform::GetLocalMatrix() const {
    Matrix4x4f matrix;
    return m_ScaleType == ScaleTypeUnit ? matrix.SetTR(m_LocalPosition, m_LocalRotation)
                                        : matrix.SetTRS(m_LocalPosition, m_LocalRotation, m_LocalScale);
}

const Matrix4x4f& Transform::GetLocalToWorldMatrix() const {
    while (!m_IsMatrixValid) {
        // The topmost transforms without a matrix come first. Longer chains than this take more than one round.
        constexpr size_t kChainLength = 32;
        const Transform* chain[kChainLength];
        size_t count = 0;
        for (const Transform* transform = this; transform && !transform->m_IsMatrixValid;
             transform = transform->GetFather())
            chain[count++ % kChainLength] = transform;
        for (const size_t end = count - std::min(count, kChainLength); count > end; --count)
            chain[(count - 1) % kChainLength]->UpdateMatrix();
    }
    return m_LocalToWorld;
}

/// The father's matrix must be valid.
void Transform::UpdateMatrix() const {
    int scaleType = m_ScaleType;
    if (const Transform* father = GetFather()) {
        MultiplyMatrices4x4(father->m_LocalToWorld, GetLocalMatrix(), m_LocalToWorld);
        scaleType |= father->m_WorldScaleType;
    } else
        m_LocalToWorld = GetLocalMatrix();

    if (scaleType & ScaleTypeNonUniform) scaleType &= ~ScaleTypeUniform;
    if (scaleType & ScaleTypeNegative && !Mirrors(m_LocalToWorld)) scaleType &= ~ScaleTypeNegative;
    m_WorldScaleType = static_cast<uint8_t>(scaleType);
    m_IsMatrixValid = true;
    m_IsQuiet = false;
}

int Transform::GetWorldScaleType() const {
    GetLocalToWorldMatrix();
    return m_WorldScaleType;
}

Matrix4x4f Transform::GetWorldToLocalMatrix() const {
    Matrix4x4f matrix;
    matrix.SetTRInverse(m_LocalPosition, m_LocalRotation);
    if (m_ScaleType != ScaleTypeUnit) matrix = Matrix4x4f().SetScale(InverseSafe(m_LocalScale)) * matrix;
    const Transform* father = GetFather();
    return father ? matrix * father->GetWorldToLocalMatrix() : matrix;
}

Matrix4x4f Transform::GetWorldTRMatrix() const { return Matrix4x4f().SetTR(GetPosition(), GetRotation()); }
Matrix4x4f Transform::GetWorldTRInverseMatrix() const {
    return Matrix4x4f().SetTRInverse(GetPosition(), GetRotation());
}

Matrix4x4f Transform::GetWorldScaleMatrix(int scaleTypes) const {
    if (!(GetWorldScaleType() & scaleTypes)) return {};
    return (GetWorldTRInverseMatrix() * GetLocalToWorldMatrix()).SetPosition(Vector3f::kZero);
}

// Hierarchy

Transform& Transform::GetRoot() {
    Transform* root = this;
    while (Transform* father = root->GetFather()) root = father;
    return *root;
}

int Transform::GetDepth() const {
    int depth = 0;
    for (const Transform* father = GetFather(); father; father = father->GetFather()) ++depth;
    return depth;
}

bool Transform::IsChildOf(const Transform& other) const {
    const Transform* transform = this;
    while (transform && transform != &other) transform = transform->GetFather();
    return transform != nullptr;
}

bool Transform::SetParent(Transform* father, bool keepWorldPose) {
    if (father && father->IsChildOf(*this)) return false;

    const Vector3f position = GetPosition();
    const Quaternionf rotation = GetRotation();
    const Matrix3x3f rotationScale = GetWorldRotationScale();

    RemoveFromParent();
    m_Father = father;
    if (father) {
        father->m_Children.emplace_back(this);
        father->ListenersChanged();
    }

    if (keepWorldPose) {
        SetRotation(rotation);
        SetPosition(position);
        SetWorldRotationScale(rotationScale);
        NotifyChanged(kParentChanged);
    } else
        NotifyChanged(kPositionChanged | kRotationChanged | kScaleChanged | kParentChanged);
    return true;
}

void Transform::RemoveFromParent() {
    Transform* father = GetFather();
    if (!father) return;
    const auto entry = std::ranges::find(father->m_Children, this, &LazyObjectPtr<Transform>::Get);
    if (entry != father->m_Children.end()) father->m_Children.erase(entry);
}

Transform* Transform::Find(std::string_view path) {
    if (path.starts_with('/')) return FindTransformByAbsolutePath(path);
    const size_t slash = path.find('/');
    const std::string_view name = path.substr(0, slash);

    Transform* next = nullptr;
    if (name == "..")
        next = GetFather();
    else {
        // The first child of the name decides, also when only a later one has the rest of the path.
        const auto child = std::ranges::find(m_Children, name, [](const auto& entry) { return entry->GetName(); });
        if (child != m_Children.end()) next = *child;
    }
    return next && slash != path.npos ? next->Find(path.substr(slash + 1)) : next;
}

Transform* FindTransformByAbsolutePath(std::string_view path) {
    const bool onlyRoots = path.starts_with('/');
    if (onlyRoots) path.remove_prefix(1);
    if (path.empty()) return nullptr;
    const size_t slash = path.find('/');

    ActiveGameObjectLists& lists = GetActiveGameObjectLists();
    for (auto* list : {&lists.tagged, &lists.untagged})
        for (Nuvak::GameObject& gameObject : *list) {
            if (gameObject.GetName() != path.substr(0, slash)) continue;
            auto* transform = gameObject.GetComponent<Transform>();
            if (!transform || (onlyRoots && transform->GetFather())) continue;
            if (slash == path.npos) return transform;
            Transform* found = transform->Find(path.substr(slash + 1));
            if (found && found->IsActive()) return found;
        }
    return nullptr;
}

// Changes

void Transform::ListenersChanged() {
    for (Transform* transform = this; transform && transform->m_IsQuiet; transform = transform->GetFather())
        transform->m_IsQuiet = false;
}

void Transform::NotifyChanged(int change) {
    if (m_IsQuiet) return;
    m_IsMatrixValid = false;
    bool isQuiet = true;
    if (Nuvak::GameObject* gameObject = GetGameObject()) {
        int wanted = gameObject->GetSupportedMessages();
        if (wanted == kSupportedMessagesUnknown) wanted = gameObject->ComputeSupportedMessages();
        if (wanted & kWantsTransformChanged) {
            gameObject->DispatchMessage("OnTransformChanged", change);
            isQuiet = false;
        }
    }
    for (int i = 0; i < GetChildCount(); ++i) {
        Transform& child = *GetChild(i);
        child.NotifyChanged(change | kPositionChanged);
        isQuiet = isQuiet && child.m_IsQuiet;
    }
    m_IsQuiet = isQuiet;
}

void Transform::InvalidateMatrices() {
    if (!m_IsMatrixValid) return; // then none below is valid either
    m_IsMatrixValid = false;
    for (int i = 0; i < GetChildCount(); ++i) GetChild(i)->InvalidateMatrices();
}

void Transform::BroadcastMessageToHierarchy(MessageIdentifier message, const MessageData& data) {
    if (Nuvak::GameObject* gameObject = GetGameObject()) gameObject->DispatchMessage(message, data);
    for (int i = 0; i < GetChildCount(); ++i) GetChild(i)->BroadcastMessageToHierarchy(message, data);
}

int Transform::GetSupportedMessages() {
    const Nuvak::GameObject* gameObject = GetGameObject();
    return gameObject && gameObject->AnyComponentHandlesMessage("OnTransformChanged") ? kWantsTransformChanged : 0;
}

// Life

void Transform::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (mode & kAwakeLoaded)
        InvalidateMatrices();
    else
        NotifyChanged(kPositionChanged | kRotationChanged | kScaleChanged);
}

void Transform::Reset() {
    Super::Reset();
    m_LocalRotation = Quaternionf::kIdentity;
    m_LocalPosition = Vector3f::kZero;
    m_LocalScale = Vector3f::kOne;
    RecalculateScaleType();
}

/// Also ends when the fathers above run in a circle that this transform isn't part of.
bool Transform::IsOwnAncestor() const {
    const Transform* slow = GetFather();
    for (const Transform* father = GetFather(); father;) {
        if (father == this) return true;
        father = father->GetFather();
        if (father == this) return true;
        if (father) father = father->GetFather();
        slow = slow->GetFather();
        if (father == slow) return false;
    }
    return false;
}

void Transform::CheckConsistency() {
    Super::CheckConsistency();
    for (float* value :
         {&m_LocalRotation.x, &m_LocalRotation.y, &m_LocalRotation.z, &m_LocalRotation.w, &m_LocalPosition.x,
          &m_LocalPosition.y, &m_LocalPosition.z, &m_LocalScale.x, &m_LocalScale.y, &m_LocalScale.z})
        ClearUnlessFinite(*value);
    m_LocalRotation = NormalizeSafe(m_LocalRotation);
    RecalculateScaleType();

    if (IsOwnAncestor()) {
        ReportMessage("CheckConsistency: Transform is its own ancestor. Making it a root", kLogError, GetInstanceID());
        m_Father = nullptr;
    }
    if (Transform* father = GetFather()) {
        // Siblings are mostly checked in their order, so the search goes on behind the last one that was found.
        static size_t next = 0;
        auto& siblings = father->m_Children;
        const auto start = siblings.begin() + static_cast<ptrdiff_t>(next < siblings.size() ? next : 0);
        auto entry = std::find_if(start, siblings.end(), [&](const auto& child) { return child.Get() == this; });
        if (entry == siblings.end())
            entry = std::find_if(siblings.begin(), start, [&](const auto& child) { return child.Get() == this; });
        if (entry == siblings.end() || entry->Get() != this) entry = siblings.insert(siblings.end(), this);
        next = static_cast<size_t>(entry - siblings.begin()) + 1;
    }

    std::erase_if(m_Children, [&](const auto& entry) {
        Transform* child = entry;
        if (!child)
            ReportMessage("CheckConsistency: Transform child can't be loaded", kLogError, GetInstanceID());
        else if (child->GetFather() != this || child->m_IsListed)
            ReportMessage("CheckConsistency: Transform child has another parent", kLogError, child->GetInstanceID());
        else {
            child->m_IsListed = true;
            return false;
        }
        return true;
    });
    for (const auto& child : m_Children) child->m_IsListed = false;
}

template <class TransferFunction> void Transform::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_LocalRotation, "m_LocalRotation");
    transfer.Transfer(m_LocalPosition, "m_LocalPosition");
    transfer.Transfer(m_LocalScale, "m_LocalScale");
    transfer.Transfer(m_Children, "m_Children", kStrongReference);
    transfer.Transfer(m_Father, "m_Father", kClearWhenUnmapped);
    RecalculateScaleType();
}

IMPLEMENT_CLASS(Transform)
