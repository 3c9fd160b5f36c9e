#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace Nuvak {
class Mesh;
}

/// A soft dark spot on whatever lies straight below its game object. It tells how high a bike flies and where it will
/// land. The spot is a strip along x whose columns each feel for the ground, so it bends over crests and through dips.
class DropShadow : public Script {
public:
    Vector2 Radii = {44, 24}; ///< along x and z
    float Opacity = 0.55f;
    float FadeHeight = 400; ///< from where on nothing is left of it
    SCRIPT_FIELDS(Radii, Opacity, FadeHeight)

    void Start();
    void LateUpdate();
    void OnDestroy();

private:
    static constexpr uint32_t kColumns = 9, kRows = 5;
    using Heights = std::array<std::optional<float>, kColumns>;

    Heights FeelForGround() const;
    float GetStrength(const Heights& heights, uint32_t column) const;

    Ref<Mesh> m_Mesh;
};
