#include "Runtime/Particles/LineRenderer.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

Vector3f LineRenderer::GetWorldPoint(size_t index) const {
    return m_UseWorldSpace ? m_Positions[index] : GetComponent<Transform>()->TransformPoint(m_Positions[index]);
}

AABB LineRenderer::GetWorldAABB() const {
    if (m_Positions.empty()) return {GetComponent<Transform>()->GetPosition(), {}};
    MinMaxAABB bounds;
    for (size_t i = 0; i < m_Positions.size(); ++i) bounds.Encapsulate(GetWorldPoint(i));
    return m_Parameters.widths.Widen(bounds.ToAABB());
}

AABB LineRenderer::GetLocalAABB() const {
    if (m_Positions.empty()) return {};
    const Matrix4x4f toLocal = m_UseWorldSpace ? GetComponent<Transform>()->GetWorldToLocalMatrix() : Matrix4x4f{};
    MinMaxAABB bounds;
    for (const Vector3f& position : m_Positions) bounds.Encapsulate(TransformPoint3x4(toLocal, position));
    return bounds.ToAABB();
}

void LineRenderer::Render(int, const VertexChannelBindings& channels) {
    const auto start = ColorRGBAf::FromRGBA32(m_Parameters.startColor);
    const auto end = ColorRGBAf::FromRGBA32(m_Parameters.endColor);
    const auto getColor = [&](float t) { return ColorRGBA32::FromColorRGBAf(Lerp(start, end, t)); };
    const auto getPoint = [&](size_t index) { return GetWorldPoint(index); };
    DrawCameraFacingStrip(m_Positions.size(), getPoint, m_Parameters.widths, getColor, channels);
}

void LineRenderer::Awake(AwakeMode mode) {
    Super::Awake(mode);
    SetVisible(m_Positions.size() > 1);
}

template <class TransferFunction> void LineRenderer::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Positions, "m_Positions");
    transfer.Transfer(m_Parameters, "m_Parameters");
    transfer.Transfer(m_UseWorldSpace, "m_UseWorldSpace");
}

IMPLEMENT_CLASS(LineRenderer)

} // namespace Nuvak
