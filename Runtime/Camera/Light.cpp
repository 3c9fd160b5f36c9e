#include "Runtime/Camera/Light.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Camera/Flare.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

/// Not a level's: hidden lights stay on while levels change.
std::vector<Light*>& GetLights() {
    static auto* lights = new std::vector<Light*>; // outlives every light with static storage
    return *lights;
}

} // namespace

std::span<Light* const> GetLightList() { return GetLights(); }

Light::~Light() {
    if (IsRegistered()) Light::UnregisterFromManagers();
}

void Light::RegisterWithManagers() {
    std::vector<Light*>& lights = GetLights();
    if (const auto free = std::ranges::find(lights, nullptr); free != lights.end())
        *free = this;
    else
        lights.push_back(this);
}

void Light::UnregisterFromManagers() { *std::ranges::find(GetLights(), this) = nullptr; }

Checked<Flare> Light::GetFlare() const { return m_Flare; }

bool Light::IsValid() const {
    return m_Type == kLightSpot ? m_Range >= 0.001f : m_Type != kLightPoint || m_Range >= 1e-8f;
}

VertexLightData Light::ComputeVertexLightData() const {
    const Transform& transform = *GetComponent<Transform>();
    const Vector3f position = transform.GetPosition();
    const Vector3f forward = transform.TransformDirection(Vector3f::kForward);
    VertexLightData data = {.color = m_Color * m_Intensity};
    if (m_Type == kLightDirectional) {
        data.position = {forward.x, forward.y, forward.z, 0};
        return data;
    }
    data.position = {position.x, position.y, position.z, 1};
    data.quadraticAttenuation = 25 / (m_Range * m_Range);
    if (m_Type == kLightSpot) {
        data.spotDirection = {forward.x, forward.y, forward.z, 0};
        data.spotAngle = m_SpotAngle;
    }
    return data;
}

void Light::CheckCookie() {
    const Texture* cookie = m_Cookie;
    if (!cookie) return;
    if ((cookie->GetDimension() == kTextureDimensionCube) != (m_Type == kLightPoint)) {
        m_Cookie = nullptr;
    } else if (m_Type == kLightSpot && cookie->GetDataWidth() != cookie->GetDataHeight()) {
        ReportMessage("Spotlight cookies must be square (width and height must be equal)", kLogError, GetInstanceID());
        m_Cookie = nullptr;
    }
}

void Light::CheckConsistency() {
    Super::CheckConsistency();
    if (m_Type < kLightSpot || m_Type > kLightPoint) {
        ReportMessage("Unsupported light type", kLogError, GetInstanceID());
        m_Type = std::clamp(m_Type, kLightSpot, kLightPoint);
    }
    CheckCookie();
    SetRange(m_Range);
    m_SpotAngle = std::max(1.0f, std::min(179.0f, m_SpotAngle));
    m_CookieSize = std::max(0.0f, m_CookieSize);
    m_Shadows.m_Bias = std::clamp(m_Shadows.m_Bias, 0.0f, 10.0f);
    m_Shadows.m_Softness = std::clamp(m_Shadows.m_Softness, 1.0f, 8.0f);
    m_Shadows.m_SoftnessFade = std::clamp(m_Shadows.m_SoftnessFade, 0.1f, 5.0f);
}

template <class TransferFunction> void ShadowSettings::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_Type, "m_Type");
    transfer.Transfer(m_Resolution, "m_Resolution");
    transfer.Transfer(m_Strength, "m_Strength");
    transfer.Transfer(m_Bias, "m_Bias");
    transfer.Transfer(m_Softness, "m_Softness");
    transfer.Transfer(m_SoftnessFade, "m_SoftnessFade");
}

template <class TransferFunction> void Light::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Type, "m_Type");
    transfer.Transfer(m_Color, "m_Color");
    transfer.Transfer(m_Intensity, "m_Intensity");
    transfer.Transfer(m_Range, "m_Range");
    transfer.Transfer(m_SpotAngle, "m_SpotAngle");
    transfer.Transfer(m_CookieSize, "m_CookieSize");
    transfer.Transfer(m_Shadows, "m_Shadows");
    transfer.Transfer(m_Cookie, "m_Cookie");
    transfer.Transfer(m_DrawHalo, "m_DrawHalo");
    transfer.Transfer(m_ActuallyLightmapped, "m_ActuallyLightmapped");
    transfer.Align();
    transfer.Transfer(m_Flare, "m_Flare");
    transfer.Transfer(m_RenderMode, "m_RenderMode");
    transfer.Transfer(m_CullingMask, "m_CullingMask");
    transfer.Transfer(m_Lightmapping, "m_Lightmapping");
}

IMPLEMENT_CLASS(Light)

} // namespace Nuvak
