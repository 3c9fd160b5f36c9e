#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"

/// Draws pieces that never move in as few calls as there must be: one for each mesh that their vertices fill.
class MergedMeshes {
public:
    /// The pieces' own renderers are switched off.
    void Add(const ScriptArray<Ref<MeshFilter>>& pieces, Material& material);
    void Clear();

private:
    void AddHost(std::span<const Ref<MeshFilter>> pieces, Material& material);

    ScriptArray<Ref<MeshFilter>> m_Hosts;
};
