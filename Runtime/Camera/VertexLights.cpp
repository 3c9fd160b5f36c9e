#include "Runtime/Camera/VertexLights.h"

#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Math/Plane.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

namespace {

float GetBrightness(const Light& light) {
    const ColorRGBAf& color = light.GetColor();
    const float brightness = (0.3f * color.r + 0.59f * color.g + 0.11f * color.b) * light.GetIntensity();
    return light.GetType() == kLightDirectional && light.GetShadows() != kShadowsNone ? brightness * 16 : brightness;
}

float GetRankBias(LightRenderMode mode) { return mode == kLightPreferred ? 1000 : mode == kLightLast ? -1000 : 0; }

AABB GetBounds(const Light& light, const Vector4f& position) {
    if (light.GetType() == kLightDirectional) return {Vector3f::kZero, Vector3f::kInfinite};
    return {{position.x, position.y, position.z}, Vector3f::kOne * light.GetRange()};
}

Matrix4x4f GetWorldToCone(const Light& light) {
    if (light.GetType() != kLightSpot) return {};
    const float cotangent = 1 / std::tan(DegreesToRadians(light.GetSpotAngle() * 0.5f));
    return Matrix4x4f().SetPerspectiveCotan(cotangent, 0.0001f, light.GetRange()).Scale({1, 1, -1}) *
           light.GetComponent<Transform>()->GetWorldTRInverseMatrix();
}

} // namespace

/// Drivers compile a program for every new sequence of kinds in the slots, which holds up a frame. With the lights in
/// order of their kinds there are far fewer sequences.
void VertexLights::Gather() {
    m_Lights.clear();
    for (const LightType type : {kLightDirectional, kLightPoint, kLightSpot}) GatherOfType(type);
    ForgetDeviceLights();
}

void VertexLights::GatherOfType(LightType type) {
    for (const Light* light : GetLightList()) {
        if (!light || light->GetType() != type) continue;
        if (!light->IsValid() || light->GetLightmappingMode() == kLightsNothing) continue;
        const VertexLightData data = light->ComputeVertexLightData();
        m_Lights.push_back({.bounds = GetBounds(*light, data.position),
                            .cullingMask = light->GetCullingMask(),
                            .skipsLightmapped = light->GetLightmappingMode() == kLightsObjectsWithoutLightmap,
                            .type = type,
                            .range = light->GetRange(),
                            .brightness = GetBrightness(*light),
                            .rankBias = GetRankBias(light->GetRenderMode()),
                            .data = data,
                            .worldToCone = GetWorldToCone(*light)});
    }
}

/// Tests in the object's own space, where its box is tight.
bool VertexLights::Reaches(const ShiningLight& light, const VisibilityNode& object) {
    const Matrix4x4f& world = object.worldMatrix;
    if (light.type == kLightSpot)
        return AABBInsideFrustum(object.localBounds, ExtractProjectionPlanes(light.worldToCone * world));
    if (light.type != kLightPoint) return true;
    const Vector3f offset = (light.bounds.center - world.GetTranslation()) * object.inverseScale * object.inverseScale;
    const Vector3f center = {Dot(offset, world.GetColumn(0)), Dot(offset, world.GetColumn(1)),
                             Dot(offset, world.GetColumn(2))};
    return AABBIntersectsSphere(object.localBounds, {center, light.range * object.inverseScale});
}

float VertexLights::GetRank(const ShiningLight& light, const VisibilityNode& object) {
    const float sqrDistance = (object.worldBounds.center - light.bounds.center).LengthSquared();
    return light.brightness / (1 + light.data.quadraticAttenuation * sqrDistance) + light.rankBias;
}

LightSet VertexLights::SelectVertexLights(const VisibilityNode& object, bool usesLightmap) const {
    LightSet set;
    const auto rankOf = [&](int index) { return GetRank(m_Lights[static_cast<size_t>(index)], object); };
    for (int index = 0; index < std::ssize(m_Lights); ++index) {
        const ShiningLight& light = m_Lights[static_cast<size_t>(index)];
        if (!AABBsOverlap(light.bounds, object.worldBounds) || !(light.cullingMask & object.layerMask) ||
            (usesLightmap && light.skipsLightmapped) || !Reaches(light, object))
            continue;
        if (set.count == kMaxVertexLights) {
            // Of equal lights the later ones give way.
            const auto weakest = std::ranges::min_element(set.lights.rbegin(), set.lights.rend(), {}, rankOf);
            if (rankOf(index) <= rankOf(*weakest)) continue;
            std::shift_left(weakest.base() - 1, set.lights.end(), 1);
            --set.count;
        }
        set.lights[static_cast<size_t>(set.count++)] = index;
    }
    return set;
}

void VertexLights::SetupVertexLights(const LightSet& set) {
    GfxDevice& device = GetGfxDevice();
    bool isInWorldSpace = false;
    for (int slot = 0; slot < set.count; ++slot) {
        const int index = set.lights[static_cast<size_t>(slot)];
        if (slot < m_OnDevice.count && m_OnDevice.lights[static_cast<size_t>(slot)] == index) continue;
        if (!std::exchange(isInWorldSpace, true)) device.SetWorldMatrix({});
        device.SetLight(slot, m_Lights[static_cast<size_t>(index)].data);
    }
    if (set.count != m_OnDevice.count) device.DisableLights(set.count);
    m_OnDevice = set;
}

} // namespace Nuvak
