#include "Runtime/BaseClasses/Transform.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <cmath>

namespace Nuvak {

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

/// Sets those to zero that aren't finite. Their sum tells with one test whether there is any.
void ClearUnlessFinite(auto&... values) {
    if (!std::isfinite((values + ...))) ((values = std::isfinite(values) ? values : 0), ...);
}

} // namespace

// Local pose

Vector3f Transform::GetLocalEulerAngles() const { return QuaternionToEulerDegrees(m_LocalRotation); }

void Transform::SetLocalRotation(const Quaternionf& rotation) {
    m_LocalRotation = NormalizeSafe(rotation);
    NotifyChanged(kRotationChanged);
}

void Transform::SetLocalScaleQuiet(const Vector3f& scale) {
    m_LocalScale = scale;
    RecalculateScaleType();
}

void Transform::SetLocalScale(const Vector3f& scale) {
    SetLocalScaleQuiet(scale);
    NotifyChanged(kPositionChanged | kRotationChanged | kScaleChanged);
}

void Transform::SetLocalTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale) {
    m_LocalPosition = position;
    m_LocalRotation = NormalizeSafe(rotation);
    SetLocalScale(scale);
}

void Transform::SetLocalEulerAngles(const Vector3f& degrees) { SetLocalRotation(EulerDegreesToQuaternion(degrees)); }

void Transform::RecalculateScaleType() { m_ScaleType = ClassifyScale(m_LocalScale); }

// World pose

Quaternionf Transform::GetRotation() const {
    Quaternionf rotation = m_LocalRotation;
    for (const Transform* father = GetParent(); father; father = father->GetParent())
        rotation = father->m_LocalRotation * rotation;
    return rotation;
}

Vector3f Transform::GetEulerAngles() const { return QuaternionToEulerDegrees(GetRotation()); }

void Transform::GetPositionAndRotation(Vector3f& position, Quaternionf& rotation) const {
    position = GetPosition();
    rotation = GetRotation();
}

Vector3f Transform::TransformPoint(const Vector3f& localPoint) const {
    Vector3f point = localPoint;
    for (const Transform* transform = this; transform; transform = transform->GetParent())
        point = transform->m_LocalRotation * Scale(point, transform->m_LocalScale) + transform->m_LocalPosition;
    return point;
}

Vector3f Transform::InverseTransformPoint(const Vector3f& worldPoint) const {
    const Vector3f turned = Conjugate(m_LocalRotation) * (ToFatherSpace(worldPoint) - m_LocalPosition);
    return m_ScaleType == ScaleTypeUnit ? turned : Scale(turned, InverseSafe(m_LocalScale));
}

Vector3f Transform::ToFatherSpace(const Vector3f& worldPosition) const {
    const Transform* father = GetParent();
    return father ? father->InverseTransformPoint(worldPosition) : worldPosition;
}

Quaternionf Transform::ToFatherSpace(const Quaternionf& worldRotation) const {
    const Transform* father = GetParent();
    return NormalizeSafe(father ? Conjugate(father->GetRotation()) * worldRotation : worldRotation);
}

void Transform::SetPosition(const Vector3f& position) { SetLocalPosition(ToFatherSpace(position)); }

void Transform::SetRotation(const Quaternionf& rotation) {
    m_LocalRotation = ToFatherSpace(rotation);
    NotifyChanged(kRotationChanged);
}

void Transform::SetEulerAngles(const Vector3f& degrees) { SetRotation(EulerDegreesToQuaternion(degrees)); }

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

void Transform::Rotate(const Vector3f& eulerDegrees) {
    SetLocalRotation(m_LocalRotation * EulerDegreesToQuaternion(eulerDegrees));
}

void Transform::LookAt(const Transform& target) {
    Quaternionf rotation;
    if (LookRotation(target.GetPosition() - GetPosition(), Vector3f::kUp, rotation)) SetRotation(rotation);
}

Vector3f Transform::GetLossyScale() const {
    const Matrix3x3f scale = QuaternionToMatrix3x3(Conjugate(GetRotation())) * GetWorldRotationScale();
    return {scale(0, 0), scale(1, 1), scale(2, 2)};
}

/// Not from the kept matrix, which lags behind during the physics steps of a frame.
Matrix3x3f Transform::GetWorldRotationScale() const {
    Matrix3x3f product;
    for (const Transform* transform = this; transform; transform = transform->GetParent())
        product = QuaternionToMatrix3x3(transform->m_LocalRotation) * Matrix3x3f().SetScale(transform->m_LocalScale) *
                  product;
    return product;
}

void Transform::SetWorldRotationScale(const Matrix3x3f& rotationScale) {
    m_LocalScale = Vector3f::kOne;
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
             transform = transform->GetParent())
            chain[count++ % kChainLength] = transform;
        for (const size_t end = count - std::min(count, kChainLength); count > end; --count)
            chain[(count - 1) % kChainLength]->UpdateMatrix();
    }
    return m_LocalToWorld;
}

/// The father's matrix must be valid.
void Transform::UpdateMatrix() const {
    int scaleType = m_ScaleType;
    if (const Transform* father = GetParent()) {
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

int Transform::ComputeWorldMatrixAndUniformScale(Matrix4x4f& matrix, float& scale) const {
    const int scaleType = GetWorldScaleType();
    matrix = scaleType & ScaleTypeNonUniform ? GetWorldTRMatrix() : m_LocalToWorld;
    scale = scaleType & ScaleTypeUniform ? m_LocalToWorld.GetColumn(0).Length() : 1;
    return scaleType;
}

Matrix4x4f Transform::GetWorldToLocalMatrix() const {
    Matrix4x4f matrix;
    matrix.SetTRInverse(m_LocalPosition, m_LocalRotation);
    if (m_ScaleType != ScaleTypeUnit) matrix = Matrix4x4f().SetScale(InverseSafe(m_LocalScale)) * matrix;
    const Transform* father = GetParent();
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
    while (Transform* father = root->GetParent()) root = father;
    return *root;
}

int Transform::GetDepth() const {
    int depth = 0;
    for (const Transform* father = GetParent(); father; father = father->GetParent()) ++depth;
    return depth;
}

bool Transform::IsChildOf(const Transform& other) const {
    const Transform* transform = this;
    while (transform && transform != &other) transform = transform->GetParent();
    return transform != nullptr;
}

static bool IsGameObjectBeingDestroyed(const Transform& transform) {
    return transform.GetGameObject() && transform.GetGameObject()->IsBeingDestroyed();
}

bool Transform::SetParent(Transform* father, bool keepWorldPose) {
    if (father && father->IsChildOf(*this)) return false;
    // A hierarchy goes as it was told of its end: who left would stay half dead, who joined would go without a word.
    if (IsGameObjectBeingDestroyed(*this) || (father && IsGameObjectBeingDestroyed(*father))) return false;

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
    Transform* father = GetParent();
    if (!father) return;
    // From both ends: crowds mostly go in the order in which they came, or last one first.
    auto& siblings = father->m_Children;
    for (size_t i = 0; i < siblings.size(); ++i)
        for (const size_t place : {i, siblings.size() - 1 - i})
            if (siblings[place] == this) return void(siblings.erase(siblings.begin() + place));
}

void Transform::LeaveHierarchy() {
    // By ID, since following a pointer may load a sibling that changes the list.
    if (Transform* father = std::exchange(m_Father, nullptr))
        std::erase_if(father->m_Children, [&](const auto& child) { return child.GetInstanceID() == GetInstanceID(); });
    for (const auto& child : std::exchange(m_Children, {}))
        if (child && child->GetParent() == this) child->m_Father = nullptr;
}

/// The first child of the name decides, also when only a later one has the rest of a path.
static Transform* FindChild(const Transform& father, std::string_view name) {
    for (int i = 0; i < father.GetChildCount(); ++i)
        if (father.GetChild(i)->GetName() == name) return father.GetChild(i);
    return nullptr;
}

Checked<Transform> Transform::Find(std::string_view path) {
    for (Transform* transform = this;;) {
        if (path.starts_with('/')) return FindTransformByAbsolutePath(path);
        const size_t slash = path.find('/');
        const std::string_view name = path.substr(0, slash);
        transform = name == ".." ? transform->GetParent().Get() : FindChild(*transform, name);
        if (!transform || slash == path.npos) return transform;
        path.remove_prefix(slash + 1);
    }
}

Transform* FindTransformByAbsolutePath(std::string_view path) {
    const bool onlyRoots = path.starts_with('/');
    if (onlyRoots) path.remove_prefix(1);
    if (path.empty()) return nullptr;
    const size_t slash = path.find('/');

    ActiveGameObjectLists* named = FindActiveGameObjectsNamed(path.substr(0, slash));
    if (!named) return nullptr;
    for (auto* list : {&named->tagged, &named->untagged})
        for (GameObject& gameObject : *list) {
            Transform* transform = gameObject.GetComponent<Transform>();
            if (!transform || (onlyRoots && transform->GetParent())) continue;
            if (slash == path.npos) return transform;
            Transform* found = transform->Find(path.substr(slash + 1));
            if (found && found->IsActive()) return found;
        }
    return nullptr;
}

// Changes

void Transform::ListenersChanged() {
    for (Transform* transform = this; transform && transform->m_IsQuiet; transform = transform->GetParent())
        transform->m_IsQuiet = false;
}

void Transform::PassChangeDown(int change) {
    m_IsMatrixValid = false;
    bool isQuiet = true;
    if (GameObject* gameObject = GetGameObject()) {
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
    if (GameObject* gameObject = GetGameObject()) gameObject->DispatchMessage(message, data);
    for (int i = 0; i < GetChildCount(); ++i) GetChild(i)->BroadcastMessageToHierarchy(message, data);
}

int Transform::GetSupportedMessages() {
    const GameObject* gameObject = GetGameObject();
    return gameObject && gameObject->AnyComponentHandlesMessage("OnTransformChanged") ? kWantsTransformChanged : 0;
}

// Life

void Transform::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (mode & kAwakeLoaded) return InvalidateMatrices();
    RecalculateScaleType(); // an animation may have written one axis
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
    const Transform* slow = GetParent();
    for (const Transform* father = GetParent(); father;) {
        if (father == this) return true;
        father = father->GetParent();
        if (father == this) return true;
        if (father) father = father->GetParent();
        slow = slow->GetParent();
        if (father == slow) return false;
    }
    return false;
}

void Transform::CheckConsistency() {
    Super::CheckConsistency();
    ClearUnlessFinite(m_LocalRotation.x, m_LocalRotation.y, m_LocalRotation.z, m_LocalRotation.w, m_LocalPosition.x,
                      m_LocalPosition.y, m_LocalPosition.z, m_LocalScale.x, m_LocalScale.y, m_LocalScale.z);
    m_LocalRotation = NormalizeSafe(m_LocalRotation);
    RecalculateScaleType();

    // Hierarchies are walked from game object to game object.
    if (!GetGameObject()) return LeaveHierarchy();
    CheckFather();
    if (!m_Children.empty()) CheckChildren();
}

void Transform::CheckFather() {
    if (GetParent() && !GetParent()->GetGameObject()) m_Father = nullptr;
    if (IsOwnAncestor()) {
        ReportMessage("CheckConsistency: Transform is its own ancestor. Making it a root", kLogError, GetInstanceID());
        m_Father = nullptr;
    }
    Transform* father = GetParent();
    if (!father || m_IsListed) return; // files have fathers first, which spares the search
    auto& siblings = father->m_Children;
    if (std::ranges::find(siblings, GetInstanceID(), &LazyObjectPtr<Transform>::GetInstanceID) == siblings.end())
        siblings.emplace_back(this);
}

void Transform::CheckChildren() {
    // Beforehand and by index: a transform that is loaded now is checked too, and may change the list.
    for (size_t i = 0; i < m_Children.size(); ++i) {
        const LazyObjectPtr<Transform> child = m_Children[i];
        if (child && child->GetParent() == this) child->m_IsListed = false;
    }
    std::erase_if(m_Children, [&](Transform* child) {
        if (child && child->GetParent() == this && !std::exchange(child->m_IsListed, true)) return false;
        if (child)
            ReportMessage("CheckConsistency: Transform child has another parent", kLogError, child->GetInstanceID());
        else
            ReportMessage("CheckConsistency: Transform child can't be loaded", kLogError, GetInstanceID());
        return true;
    });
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

} // namespace Nuvak
