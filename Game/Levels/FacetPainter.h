// Collects flat triangles with light and haze worked into their colours, so that drawing them costs the least that it
// can: no lights, no fog, no normals. They are sorted into chunks by where they lie, which the camera culls one by one.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

#include <functional>
#include <map>

namespace Nuvak {
class Mesh;
}

/// The light and the air of a landscape.
struct Atmosphere {
    Color Ambient, Sunlight;
    Color Haze;
    Color Mist;          ///< gathers in the depth, as thick as it is opaque
    Vector2 MistHeights; ///< where it is thickest, and where it ends. Nothing below it is seen
    SCRIPT_FIELDS(Ambient, Sunlight, Haze, Mist, MistHeights)
};

struct FacetCorner {
    Vector3 position;
    Vector2 uv = {};
    float haze = 0;
};

/// Clockwise as seen from its front.
using Facet = std::array<FacetCorner, 3>;

Vector3 GetNormal(const Facet& facet);

class FacetPainter {
public:
    struct Chunk {
        std::vector<Vector3> vertices;
        std::vector<Color32> colors;
        std::vector<Vector2> uv;

        void FillMesh(Mesh& mesh) const;
    };

    FacetPainter(const Atmosphere& air, const Vector3& towardsSun) : m_Air(air), m_TowardsSun(towardsSun) {}

    /// The colour's opacity says how much of it is lit; the rest glows.
    void AddFacet(const Facet& facet, const Color& color);
    /// With the colours of its vertices. `makeCorner` gets each of them where the matrix puts it.
    void AddModel(const Mesh& model, const Matrix4x4& matrix,
                  const std::function<FacetCorner(const Vector3&)>& makeCorner);

    /// What was added since the last call.
    std::vector<Chunk> TakeChunks();

private:
    Color Shade(const Color& color, const Vector3& normal) const;
    Color Veil(const Color& color, const FacetCorner& corner) const;
    Chunk& GetChunk(const Vector3& point);

    Atmosphere m_Air;
    Vector3 m_TowardsSun;
    std::map<std::pair<int, int>, std::vector<Chunk>> m_Chunks; ///< a place has several when one mesh has no room
};
