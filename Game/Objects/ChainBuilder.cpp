#include "Game/Objects/ChainBuilder.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelBuilder.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kLongestLink = 51.5f;
constexpr int kMostLinks = 32; ///< wherever the ends may be

void ChainBuilder::Start() {
    if (AttachA) AttachA->SetParent(EndA->GetParent());
    if (AttachB) AttachB->SetParent(EndB->GetParent());
}

void ChainBuilder::Rebuild() { Span({EndA->GetPosition(), EndB->GetPosition(), Upward}); }

void ChainBuilder::Update() {
    if (GameState::IsReplayShown()) return;
    if (!GameState::AreThingsLive() || m_Links.empty()) {
        const Shape shape = {EndA->GetPosition(), EndB->GetPosition(), Upward};
        if (shape != m_HeldShape) Span(shape);
    } else if (const std::optional<Shape> shape = std::exchange(m_HeldShape, std::nullopt)) {
        LayOutLinks(*shape);
        for (const Ref<Rigidbody>& link : m_Links) link->SetIsKinematic(false);
    }
}

void ChainBuilder::Span(const Shape& shape) {
    m_HeldShape = shape;
    EndA->LookAt(*EndB);
    EndB->LookAt(*EndA);
    const int wholeLinks =
        std::min(Mathf::FloorToInteger(Distance(shape.from, shape.to) / kLongestLink), kMostLinks - 1);
    if (wholeLinks < 1) return DestroyLinks();
    if (wholeLinks + 1 != m_Links.GetLength()) BuildLinks(wholeLinks + 1);
    LayOutLinks(shape);
}

void ChainBuilder::BuildLinks(int count) {
    DestroyLinks();
    Ref<Rigidbody> previous = GetComponent<Rigidbody>(EndA->GetParent());
    for (int i = 0; i < count; ++i) {
        const Ref<GameObject> link = Instantiate(LinkPrefab);
        LevelBuilder::Get()->ApplyCurrentMaterial(*link);
        GetTransform(link).SetParent(&GetTransform());
        GetComponent<HingeJoint>(link)->SetConnectedBody(previous);
        previous = GetComponent<Rigidbody>(link);
        m_Links.Push(previous);
    }
    const Ref<HingeJoint> lastHinge = AddComponent<HingeJoint>(previous);
    lastHinge->SetAnchor(Vector3::kRight);
    lastHinge->SetAxis(Vector3::kForward);
    lastHinge->SetConnectedBody(GetComponent<Rigidbody>(EndB->GetParent()));
}

void ChainBuilder::DestroyLinks() {
    for (const Ref<Rigidbody>& link : std::exchange(m_Links, {})) DestroyImmediate(GetGameObject(link));
}

/// On a parabola, which is so nearly how they hang that they hardly stir when they are let go.
void ChainBuilder::LayOutLinks(const Shape& shape) const {
    const float depth = Sag * Distance(shape.from, shape.to) * (shape.opensUpwards ? 1 : -1);
    const auto getPoint = [&](int index) {
        const float t = static_cast<float>(index) / static_cast<float>(m_Links.GetLength());
        return Lerp(shape.from, shape.to, t) - Vector3::kUp * (4 * depth * t * (1 - t));
    };
    const float side = shape.to.x < shape.from.x ? -1 : 1; // a link that leads to the left is turned, not upside down
    for (int i = 0; i < m_Links.GetLength(); ++i) {
        const Vector3 start = getPoint(i), step = getPoint(i + 1) - start;
        const Vector3 angles = {0, side < 0 ? 180.0f : 0, RadiansToDegrees(std::atan2(step.y, side * step.x))};
        m_Links[i]->SetIsKinematic(true);
        Transform& link = GetTransform(m_Links[i]);
        link.SetPositionAndRotation(start, EulerDegreesToQuaternion(angles));
        // Now that it is turned: how its collider's size is rounded depends on that.
        link.SetLocalScale(Vector3::kOne * (step.Length() / GetTransform().GetLocalScale().x));
    }
    for (const Ref<Rigidbody>& link : m_Links)
        for (const Ref<HingeJoint>& hinge : GetComponents<HingeJoint>(link)) hinge->Create();
}

IMPLEMENT_SCRIPT(ChainBuilder)
