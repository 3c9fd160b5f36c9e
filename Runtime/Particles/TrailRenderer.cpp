#include "Runtime/Particles/TrailRenderer.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

namespace {

WalkedList<TrailRenderer*>& GetActiveTrails() {
    static auto* trails = new WalkedList<TrailRenderer*>; // outlives every trail with static storage
    return *trails;
}

} // namespace

TrailRenderer::~TrailRenderer() { GetActiveTrails().Leave(m_UpdatePlace); }

void TrailRenderer::UpdateAllTrails() {
    const auto now = static_cast<float>(GetTimeManager().GetTime());
    const KeepDeletedObjects keep;
    GetActiveTrails().Walk([&](TrailRenderer* trail) { trail->Update(now); });
}

void TrailRenderer::Update(float now) {
    std::erase_if(m_Points, [&](const Point& point) { return !(point.time + m_Time >= now); });
    const Vector3f position = GetComponent<Transform>()->GetPosition();
    if (m_Points.empty() || Distance(m_Points.back().position, position) > m_MinVertexDistance)
        m_Points.push_back({position, now});

    const bool isLongEnough = m_Points.size() > 2;
    if (isLongEnough)
        m_Autodestruct.Begin();
    else if (m_Autodestruct.IsOnAndHasBegun())
        Autodestruct::DestroySoon(*GetGameObject());
    BoundsChanged();
    SetVisible(isLongEnough);
}

AABB TrailRenderer::GetWorldAABB() const {
    MinMaxAABB bounds;
    bounds.Encapsulate(GetComponent<Transform>()->GetPosition());
    for (const Point& point : m_Points) bounds.Encapsulate(point.position);
    return m_Widths.Widen(bounds.ToAABB());
}

AABB TrailRenderer::GetLocalAABB() const {
    return TransformAABBByMatrix4x4(GetWorldAABB(), GetComponent<Transform>()->GetWorldToLocalMatrix());
}

void TrailRenderer::Render(int, const VertexChannelBindings& channels) {
    // The band starts at the object, also when that has come too short a way for a new point.
    const auto getPoint = [&](size_t index) {
        return index == 0 ? GetComponent<Transform>()->GetPosition() : m_Points[m_Points.size() - 1 - index].position;
    };
    const auto getColor = [&](float t) { return m_Colors.Evaluate(t); };
    DrawCameraFacingStrip(m_Points.size(), getPoint, m_Widths, getColor, channels);
}

void TrailRenderer::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (IsActive()) GetActiveTrails().Join(m_UpdatePlace, this);
}

void TrailRenderer::Deactivate(DeactivateMode mode) {
    GetActiveTrails().Leave(m_UpdatePlace);
    Super::Deactivate(mode);
}

template <class TransferFunction> void TrailRenderer::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Time, "m_Time");
    transfer.Transfer(m_Widths.start, "m_StartWidth");
    transfer.Transfer(m_Widths.end, "m_EndWidth");
    transfer.Transfer(m_Colors, "m_Colors");
    transfer.Transfer(m_MinVertexDistance, "m_MinVertexDistance");
    m_Autodestruct.TransferAs(transfer, "m_Autodestruct");
}

IMPLEMENT_CLASS(TrailRenderer)

} // namespace Nuvak
