#include "Runtime/Terrain/TreeDatabase.h"

#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/Renderer.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

void Complain(const GameObject& prefab, const char* problem) {
    ReportMessage("The tree " + std::string(prefab.GetName()) + problem, kLogMessage, prefab.GetInstanceID());
}

TreeMaterial CopyMaterial(Material& source, const GameObject& prefab) {
    TreeMaterial material;
    if (source.HasProperty("_Color")) material.color = source.GetColor();
    if (const float cutoff = source.GetFloat("_Cutoff"); cutoff != 0) material.inverseAlphaCutoff = 0.5f / cutoff;
    material.plain = OwnedObject(Material::CreateCopy(source));
    material.billboard = OwnedObject(Material::CreateCopy(source));

    const std::string* shaderName = source.GetShaderDependency("BillboardShader");
    if (shaderName && !shaderName->empty())
        material.billboard.Get()->SetShader(Shader::Find(*shaderName));
    else
        Complain(prefab, " must use the Nature/Soft Occlusion shader. Otherwise billboarding/lighting will not work "
                         "correctly.");
    return material;
}

void Measure(TreeRecord& record, const AABB& bounds) {
    constexpr float kWidthOfReach = 1.9f;
    const Vector3f reach = Abs(bounds.center) + Abs(bounds.extent);
    record.bounds = bounds;
    record.height = bounds.GetMax().y;
    record.visibleHeight = 2 * bounds.extent.y;
    record.width = kWidthOfReach * std::max(reach.x, reach.z);
    record.aspectRatio = record.width / std::max(record.visibleHeight, kMathEpsilon);
}

void InitPrototype(TreeRecord& record, const TreePrototype& prototype) {
    record.prefab = prototype.prefab;
    const GameObject* prefab = prototype.prefab;
    if (!prefab) return ReportMessage("A tree couldn't be loaded because the prefab is missing", kLogMessage);

    const MeshFilter* filter = prefab->GetComponent<MeshFilter>();
    const Renderer* renderer = prefab->GetComponent<Renderer>();
    if (!filter || !filter->GetSharedMesh() || !renderer)
        return Complain(*prefab, " couldn't be instanced because the prefab contains no valid mesh renderer");
    record.mesh = filter->GetSharedMesh();

    for (int i = 0; i < renderer->GetMaterialCount(); ++i)
        if (!renderer->GetSharedMaterial(i))
            return Complain(*prefab, " couldn't be instanced because one of the materials is missing");
    for (int i = 0; i < renderer->GetMaterialCount(); ++i)
        record.materials.push_back(CopyMaterial(*renderer->GetSharedMaterial(i), *prefab));
    Measure(record, record.mesh->GetBounds());
    record.bendFactor = prototype.bendFactor;
}

} // namespace

void TreeDatabase::RefreshPrototypes() {
    m_Records.clear();
    for (const TreePrototype& prototype : m_TreePrototypes) InitPrototype(m_Records.emplace_back(), prototype);
}

} // namespace Nuvak
