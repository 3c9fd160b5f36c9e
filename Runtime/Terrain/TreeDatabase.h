// The kinds of trees of a terrain, where they stand, and what it takes to draw each kind near and as a billboard.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Terrain/OwnedObject.h"

namespace Nuvak {

struct TreePrototype {
    PPtr<GameObject> prefab;
    float bendFactor = 1;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(prefab, "prefab");
        transfer.Transfer(bendFactor, "bendFactor");
    }
};

struct TreeInstance {
    Vector3f position; ///< in parts of the terrain's size
    float widthScale = 1, heightScale = 1;
    ColorRGBA32 color, lightmapColor;
    int index = 0; ///< of its prototype

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(position, "position");
        transfer.Transfer(widthScale, "widthScale");
        transfer.Transfer(heightScale, "heightScale");
        transfer.Transfer(color, "color");
        transfer.Transfer(lightmapColor, "lightmapColor");
        transfer.Transfer(index, "index");
    }
};

struct TreeMaterial {
    ColorRGBAf color = ColorRGBAf::kWhite;
    float inverseAlphaCutoff = 1;
    OwnedObject<Material> plain, billboard;
};

/// What a prototype's prefab gives. One that lacks something gives what comes before that.
struct TreeRecord {
    PPtr<GameObject> prefab;
    PPtr<Mesh> mesh;
    std::vector<TreeMaterial> materials;
    AABB bounds;
    float height = 0; ///< above its foot
    float visibleHeight = 0, width = 0, aspectRatio = 0;
    float bendFactor = 0;
};

class TreeDatabase {
public:
    const std::vector<TreePrototype>& GetPrototypes() const { return m_TreePrototypes; }
    const std::vector<TreeInstance>& GetInstances() const { return m_TreeInstances; }
    /// One for each prototype.
    const std::vector<TreeRecord>& GetRecords() const { return m_Records; }
    void RefreshPrototypes();

    /// Its fields are stored among those of the details.
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_TreeInstances, "m_TreeInstances");
        transfer.Transfer(m_TreePrototypes, "m_TreePrototypes");
    }

private:
    std::vector<TreePrototype> m_TreePrototypes;
    std::vector<TreeInstance> m_TreeInstances;
    std::vector<TreeRecord> m_Records;
};

} // namespace Nuvak
