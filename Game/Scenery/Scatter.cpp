#include "Game/Scenery/Scatter.h"

#include "Runtime/Math/Random.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Scripting/ImplementScript.h"

void Scatter::Start() {
    const Ref<Mesh> mesh = GetComponent<MeshFilter>()->GetSharedMesh();
    const ScriptArray<Facet> facets = ListFacets(*mesh);
    RandomGenerator random(Seed);
    for (int clump = 0; clump < Clumps; ++clump) {
        // Each clump keeps to its own stretch, so that none stands in another and no stretch is bare.
        const int index =
            random.RangeInt(facets.GetLength() * clump / Clumps, facets.GetLength() * (clump + 1) / Clumps);
        const auto& [a, b, c] = facets[index];
        for (int left = random.RangeInt(0, MaxPerClump); left >= 0; --left) {
            const Vector3 weights = random.BarycentricWeights();
            const Quaternion turn = EulerDegreesToQuaternion({0, random.Range(0, 360), 0});
            const Ref<Transform> copy = Instantiate(Prefab);
            copy->SetParent(&GetTransform(), false);
            copy->SetLocalTRS(a * weights.x + b * weights.y + c * weights.z, turn,
                              Vector3::kOne * random.Range(MinSize, MaxSize));
        }
    }
}

/// From left to right.
std::vector<Scatter::Facet> Scatter::ListFacets(const Mesh& mesh) const {
    const std::vector<Vector3>& vertices = mesh.GetVertices();
    const std::vector<uint32_t> triangles = mesh.GetTriangles();
    std::vector<Facet> facets;
    for (size_t i = 0; i < triangles.size(); i += 3) {
        const Facet facet = {vertices[triangles[i]], vertices[triangles[i + 1]], vertices[triangles[i + 2]]};
        const float z = (facet[0].z + facet[1].z + facet[2].z) / 3;
        if (z >= Front && z <= Back) facets.push_back(facet);
    }
    std::ranges::stable_sort(facets, {}, [](const Facet& facet) { return facet[0].x; });
    return facets;
}

IMPLEMENT_SCRIPT(Scatter, RequiresComponent<MeshFilter>)
