// Soft discs of light around points: around the lights that ask for one, and around Halo components.
#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Camera/RenderManager.h"
#include "Runtime/Math/Color.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

struct HaloRecord {
    Vector3f position;
    ColorRGBA32 color;
    float size = 1; ///< the radius
    uint32_t layerMask = 1;
};

/// Stays where its game object stood when it awoke or was enabled.
class Halo : public Behaviour {
    DECLARE_CLASS(Halo, Behaviour)
public:
    void Awake(AwakeMode mode) override;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override { m_Node.RemoveFromList(); }

private:
    void UpdateHalo();

    ColorRGBA32 m_Color = {128, 128, 128, 255};
    float m_Size = 5;

    HaloRecord m_Record;
    ListNode<HaloRecord> m_Node{m_Record};
};

/// Only a mark: cameras show halos without it too.
class HaloLayer : public Behaviour {
    DECLARE_CLASS(HaloLayer, Behaviour)
};

/// Draws all halos for each camera, in one strip of triangles.
class HaloManager : public LevelGameManager, private Renderable {
    DECLARE_CLASS(HaloManager, LevelGameManager)
public:
    /// As many as 16-bit indices would reach. Further ones aren't drawn.
    static constexpr size_t kMaxHalos = 3120;

    ~HaloManager() override;
    void Awake(AwakeMode mode) override;

private:
    /// Those that the camera shows, with their positions in its space.
    void GatherHalos(const Camera& camera);
    void Render(const Camera& camera) override;

    std::vector<HaloRecord> m_Halos; // of the camera that is drawn
};

} // namespace Nuvak
