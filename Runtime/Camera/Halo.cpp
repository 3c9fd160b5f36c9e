#include "Runtime/Camera/Halo.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Camera/CameraSpace.h"
#include "Runtime/Camera/CameraUtility.h"
#include "Runtime/Camera/InternalMaterial.h"
#include "Runtime/Camera/Light.h"
#include "Runtime/Camera/RenderSettings.h"

namespace Nuvak {

namespace {

constexpr int kHaloQueue = 3000;
constexpr size_t kVerticesPerHalo = 21, kTrianglesPerHalo = 19;

/// Not a level's: hidden components stay while levels change.
List<HaloRecord>& GetComponentHalos() {
    static auto* halos = new List<HaloRecord>; // outlives every halo with static storage
    return *halos;
}

HaloRecord MakeRecord(const Component& owner, ColorRGBA32 color, float size) {
    return {owner.GetComponent<Transform>()->GetPosition(), color, size, 1u << owner.GetGameObject()->GetLayer()};
}

/// A halo fades away while the camera comes from two sizes' distance to one.
ColorRGBA32 FadeNearCamera(ColorRGBA32 color, float distance, float size) {
    if (distance >= 2 * size) return color;
    const auto share = static_cast<int>((distance / size - 1) * 255 + 0.5f);
    const auto fade = [&](uint8_t channel) { return static_cast<uint8_t>(channel * share >> 8); };
    return {fade(color.r), fade(color.g), fade(color.b), fade(color.a)};
}

/// A square fan whose tip leans towards the camera, so that a halo isn't cut in two by the surface that it lies on. The
/// tip stands twice at both ends, which joins one fan to the next.
ColoredVertex* WriteFan(ColoredVertex* next, const Vector3f& center, float size, ColorRGBA32 color) {
    constexpr Vector2f kRim[] = {{-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};
    const ColoredVertex tip = {center + Vector3f{0, 0, 0.333f * size}, color, {0.5f, 0.5f}};
    *next++ = tip;
    *next++ = tip;
    for (const Vector2f& point : kRim) {
        *next++ = {center + Vector3f{point.x, point.y, 0} * size, color, (point + Vector2f::kOne) * 0.5f};
        *next++ = tip;
    }
    *next++ = tip;
    return next;
}

} // namespace

void Halo::RegisterWithManagers() {
    GetComponentHalos().push_back(m_Node);
    UpdateHalo();
}

void Halo::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (IsRegistered()) UpdateHalo();
}

void Halo::UpdateHalo() { m_Record = GetComponent<Transform>() ? MakeRecord(*this, m_Color, m_Size) : HaloRecord(); }

HaloManager::~HaloManager() {
    if (auto* manager = GetManager<RenderManager>()) manager->RemoveRenderable(*this);
}

void HaloManager::Awake(AwakeMode mode) {
    Super::Awake(mode);
    auto* manager = GetManager<RenderManager>();
    if (!manager) return;
    manager->RemoveRenderable(*this);
    manager->AddRenderable(kHaloQueue, *this);
}

/// Those of lights are worked out anew, so they follow every change of theirs.
void HaloManager::GatherHalos(const Camera& camera) {
    m_Halos.clear();
    const float strength = GetRenderSettings().GetHaloStrength();
    for (const Light* light : GetLightList()) {
        if (!light || !light->DrawsHalo()) continue;
        const ColorRGBAf color = light->GetColor() * (strength * light->GetIntensity() * light->GetColor().a);
        m_Halos.push_back(MakeRecord(*light, ColorRGBA32::FromColorRGBAf(color), strength * light->GetRange()));
    }
    for (const HaloRecord& halo : GetComponentHalos()) m_Halos.push_back(halo);
    m_Halos.resize(std::min(m_Halos.size(), kMaxHalos));

    const Matrix4x4f view = camera.GetViewMatrix();
    for (HaloRecord& halo : m_Halos) halo.position = TransformPoint3x4(view, halo.position);
    std::erase_if(m_Halos, [&](const HaloRecord& halo) {
        return !(halo.size > 0 && -halo.position.z >= halo.size && halo.layerMask & camera.GetCullingMask());
    });
}

void HaloManager::Render(const Camera& camera) {
    static constinit InternalMaterial haloMaterial("Internal-Halo.shader");
    GatherHalos(camera);
    const VertexChannelBindings* channels = m_Halos.empty() ? nullptr : haloMaterial.SetPass();
    if (!channels) return;
    const auto write = [&](ColoredVertex* next) {
        for (const auto& [center, color, size, layerMask] : m_Halos)
            next = WriteFan(next, center, size, FadeNearCamera(color, -center.z, size));
    };
    DrawInCameraSpace<ColoredVertex>(kChunkTriangleStrip, kVerticesPerHalo * m_Halos.size(),
                                     kTrianglesPerHalo * m_Halos.size(), *channels, write);
}

template <class TransferFunction> void Halo::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Color, "m_Color");
    transfer.Transfer(m_Size, "m_Size");
}
template <class TransferFunction> void HaloLayer::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }
template <class TransferFunction> void HaloManager::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Halo)
IMPLEMENT_CLASS(HaloLayer)
IMPLEMENT_CLASS(HaloManager)

} // namespace Nuvak
