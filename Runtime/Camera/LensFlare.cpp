#include "Runtime/Camera/LensFlare.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Camera/InternalMaterial.h"
#include "Runtime/Camera/Light.h"
#include "Runtime/Camera/RenderSettings.h"
#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

namespace {

// Of the full brightness, in a second.
constexpr float kFadeInSpeed = 3, kFadeOutSpeed = 1.5f;
/// How far towards a directional source things can hide it.
constexpr float kDirectionalReach = 10000;

FlareLayer::OcclusionTest s_IsOccluded = nullptr;

List<FlareRecord>& GetComponentFlares() {
    static auto* flares = new List<FlareRecord>; // outlives every flare with static storage
    return *flares;
}

/// Completes a record with who its source is and where it stands.
FlareRecord PlaceAt(const Component& source, FlareRecord record) {
    const Transform* transform = source.GetComponent<Transform>();
    if (!transform) return {};
    record.sourceID = source.GetInstanceID();
    record.position =
        record.isDirectional ? transform->TransformDirection(Vector3f::kForward) : transform->GetPosition();
    record.layerMask = 1u << source.GetGameObject()->GetLayer();
    return record;
}

FlareRecord MakeRecord(const Light& light) {
    FlareRecord record;
    record.flare = light.GetFlare();
    record.isDirectional = light.GetType() == kLightDirectional;
    record.brightness = GetRenderSettings().GetFlareStrength();
    record.color = light.GetColor() * light.GetIntensity();
    record.ignoredLayers = FlareRecord::kDefaultIgnoredLayers;
    return PlaceAt(light, record);
}

/// A directional source stands just behind the near plane.
Vector3f ToViewSpace(const FlareRecord& flare, const Camera& camera) {
    return flare.isDirectional ? TransformDirection3x3(camera.GetViewMatrix(), flare.position * (-2 * camera.GetNear()))
                               : TransformPoint3x4(camera.GetViewMatrix(), flare.position);
}

bool IsInPicture(const FlareRecord& flare, const Camera& camera) {
    const Vector3f point = ToViewSpace(flare, camera);
    Vector3f clip;
    return point.z < 0 && (flare.isDirectional || -point.z < camera.GetFar()) &&
           camera.GetProjectionMatrix().ProjectPoint(point, clip) && std::abs(clip.x) < 1 && std::abs(clip.y) < 1;
}

bool IsHidden(const FlareRecord& flare, const Camera& camera) {
    const Vector3f eye = camera.GetPosition();
    const Vector3f way = flare.isDirectional ? flare.position * -kDirectionalReach : flare.position - eye;
    return s_IsOccluded && s_IsOccluded(eye, NormalizeSafe(way), way.Length(), ~flare.ignoredLayers);
}

} // namespace

void LensFlare::RegisterWithManagers() {
    GetComponentFlares().push_back(m_Node);
    UpdateFlare();
}

void LensFlare::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (IsRegistered()) UpdateFlare();
}

void LensFlare::UpdateFlare() {
    m_Record.flare = m_Flare;
    m_Record.isDirectional = m_Directional;
    m_Record.brightness = m_Brightness;
    m_Record.color = m_Color;
    m_Record.ignoredLayers = m_IgnoreLayers.m_Bits;
    m_Record = PlaceAt(*this, m_Record);
}

void FlareLayer::SetOcclusionTest(OcclusionTest test) { s_IsOccluded = test; }

void FlareLayer::UpdateVisibility(const Camera& camera) {
    std::swap(m_Shown, m_ShownBefore);
    m_Shown.clear();
    const auto update = [&](const FlareRecord& flare) {
        if (!(flare.layerMask & ~flare.ignoredLayers)) return;
        const auto before = std::ranges::find(m_ShownBefore, flare.sourceID,
                                              [](const ShownFlare& shown) { return shown.record.sourceID; });
        const float speed = IsInPicture(flare, camera) && !IsHidden(flare, camera) ? kFadeInSpeed : -kFadeOutSpeed;
        const float visibility =
            (before == m_ShownBefore.end() ? 0 : before->visibility) + speed * GetTimeManager().GetDeltaTime();
        if (visibility > 0) m_Shown.push_back({flare, std::min(visibility, 1.0f)});
    };
    for (const Light* light : GetLightList())
        if (light && light->GetFlare()) update(MakeRecord(*light));
    for (const FlareRecord& flare : GetComponentFlares()) update(flare);
}

void FlareLayer::RenderFlares(const Camera& camera) {
    static constinit InternalMaterial flareMaterial("Internal-Flare.shader");
    static const FastPropertyName kFlareTexture("_FlareTexture");
    UpdateVisibility(camera);
    if (m_Shown.empty()) return;

    const VertexChannelBindings* channels = nullptr;
    const Texture* texture = nullptr;
    for (const auto& [record, visibility] : m_Shown) {
        const Flare* flare = record.flare;
        if (!flare) continue;
        if (!channels || flare->GetTexture().Get() != texture) {
            texture = flare->GetTexture();
            Lumora::SetGlobalTexture(texture, kFlareTexture);
            channels = flareMaterial.SetPass();
            if (!channels) return;
        }
        flare->Draw(ToViewSpace(record, camera), visibility * record.brightness, record.color, *channels);
    }
}

template <class TransferFunction> void LensFlare::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Flare, "m_Flare");
    transfer.Transfer(m_Color, "m_Color");
    transfer.Transfer(m_Brightness, "m_Brightness");
    transfer.Transfer(m_IgnoreLayers, "m_IgnoreLayers");
    transfer.Transfer(m_Directional, "m_Directional");
}
template <class TransferFunction> void FlareLayer::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(LensFlare)
IMPLEMENT_CLASS(FlareLayer)

} // namespace Nuvak
