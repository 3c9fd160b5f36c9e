#include "Game/Objects/MergedMeshes.h"

#include "Runtime/Meshes/MeshCombiner.h"

void MergedMeshes::Add(const ScriptArray<Ref<MeshFilter>>& pieces, Material& material) {
    for (auto first = pieces.begin(), last = first; first != pieces.end(); first = last) {
        for (int vertices = 0; last != pieces.end(); ++last) {
            vertices += (*last)->GetSharedMesh()->GetVertexCount();
            if (vertices > Mesh::kMaxVertexCount) break;
        }
        AddHost({first, last}, material);
    }
}

void MergedMeshes::AddHost(std::span<const Ref<MeshFilter>> pieces, Material& material) {
    std::vector<CombineInstance> instances;
    for (const Ref<MeshFilter>& piece : pieces) {
        instances.push_back(
            {.mesh = piece->GetSharedMesh(), .transform = Script::GetTransform(piece).GetLocalToWorldMatrix()});
        Script::GetComponent<Renderer>(piece)->SetEnabled(false);
    }
    const Ref<GameObject> host = Script::CreateGameObject("Merged meshes");
    m_Hosts.Push(Script::AddComponent<MeshFilter>(host));
    Script::AddComponent<MeshRenderer>(host)->SetMaterial(&material);
    CombineMeshes(instances, *m_Hosts.back()->GetMesh());
}

void MergedMeshes::Clear() {
    for (const Ref<MeshFilter>& host : std::exchange(m_Hosts, {})) {
        Script::Destroy(host->GetSharedMesh());
        Script::Destroy(Script::GetGameObject(host));
    }
}
