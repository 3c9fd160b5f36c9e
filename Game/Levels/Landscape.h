#pragma once

#include "Game/Levels/FacetPainter.h"
#include "Game/Levels/LandSheet.h"
#include "Game/Levels/SkyGradient.h"
#include "NuvakEngine/Rendering.h"

/// A model that belongs to the ground. No corner of it rises above a row of the grid.
struct PlacedModel {
    const Mesh* model;
    Matrix4x4 matrix;
    float ceilingRow;
};

/// A model at a place of its own in the distance.
struct Landmark {
    Ref<Mesh> Model;
    Vector3 Position;
    float Size = 1;
    float Haze = 0;
    SCRIPT_FIELDS(Model, Position, Size, Haze)
};

/// How one kind of land looks: the ground's skin, what stands around it as far as the eye reaches, the sky and the
/// light. It keeps a child for each chunk of facets that it has ever needed.
class Landscape : public Script {
public:
    Atmosphere Air;
    SkyGradient Sky;
    Ref<Renderer> Sun;
    LandSheet Ground; ///< drawn with the ground's own material
    ScriptArray<LandSheet> Backdrop;
    ScriptArray<Landmark> Landmarks;
    Ref<Material> BackdropMaterial;
    Ref<Light> Sunlight; ///< gets its colour from here, and gives its direction
    SCRIPT_FIELDS(Air, Sky, Sun, Ground, Backdrop, Landmarks, BackdropMaterial, Sunlight)

    void Show(const GroundGrid& grid, Material& groundMaterial, std::span<const PlacedModel> parts,
              RandomGenerator& random);
    /// The light stays.
    void Hide();

private:
    void LightScene() const;
    void ShowChunks(FacetPainter& painter, Material& material);

    std::vector<Ref<MeshFilter>> m_Chunks;
    size_t m_ShownChunks = 0;
};
