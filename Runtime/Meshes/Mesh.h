// Geometry: one array for each thing that a vertex can carry, and one list of indices that the submeshes share, each a
// run of triangles or one strip. Triangles turn clockwise as seen from their front.
//
// What always holds, also for meshes from damaged files: an array is empty or as long as the vertices, submeshes stand
// back to back, and every index leads to a vertex.
//
// A script makes land of its own, on an object with a MeshFilter, a MeshRenderer and a MeshCollider:
//
//     Mesh* const land = Mesh::Create();
//     land->SetVertices(corners);
//     land->SetColors32(colors); // `Builtin/Materials/Facets` shows them
//     land->SetTriangles(triangles);
//     land->RecalculateNormals();
//     GetComponent<MeshFilter>()->SetMesh(land);
//     GetComponent<MeshCollider>()->SetSharedMesh(land);
//
// When the mesh has changed, the last line takes that up only after `SetSharedMesh(nullptr)`.
#pragma once

#include "Runtime/BaseClasses/Messages.h"
#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/GfxDevice/VBO.h"
#include "Runtime/Math/AABB.h"
#include "Runtime/Math/Color.h"
#include "Runtime/Math/Vector2f.h"
#include "Runtime/Math/Vector4f.h"
#include "Runtime/Meshes/MeshCooker.h"
#include "Runtime/Utilities/IntrusiveList.h"

#include <array>
#include <memory>
#include <span>

namespace Nuvak {

struct PackableArrays;

struct SubMesh {
    IndexRange range;
    AABB localAABB;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

/// Up to four bones that move a vertex, by index, and how much each does.
struct BoneInfluence {
    float weight[4] = {};
    int boneIndex[4] = {};

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

class Mesh : public NamedObject {
    DECLARE_CLASS(Mesh, NamedObject)
public:
    static constexpr int kMaxVertexCount = 65535;

    Mesh() = default;
    ~Mesh() override;

    /// Makes an empty mesh, as scripts do.
    static Mesh* Create();
    /// The owner's own copy of a mesh: the mesh itself when it is that already, and an empty one for null.
    static Mesh* InstantiateMesh(Mesh* mesh, const Object& owner);

    /// Reports more vertices than a mesh can have.
    static bool CheckVertexCount(size_t count);
    int GetVertexCount() const { return static_cast<int>(m_Vertices.size()); }
    const std::vector<Vector3f>& GetVertices() const { return m_Vertices; }
    const std::vector<Vector3f>& GetNormals() const { return m_Normals; }
    const std::vector<Vector4f>& GetTangents() const { return m_Tangents; }
    const std::vector<Vector2f>& GetUv() const { return m_UV; }
    const std::vector<Vector2f>& GetUv1() const { return m_UV1; }
    const std::vector<ColorRGBA32>& GetColors() const { return m_Colors; }
    const std::vector<BoneInfluence>& GetBoneWeights() const { return m_Skin; }
    const std::vector<Matrix4x4f>& GetBindPoses() const { return m_BindPose; }

    // Each reports what is wrong and changes nothing when the array doesn't fit. An empty array removes the channel.
    /// Another number of vertices cuts or fills the other arrays.
    bool SetVertices(std::span<const Vector3f> vertices);
    bool SetNormals(std::span<const Vector3f> normals);
    bool SetTangents(std::span<const Vector4f> tangents);
    bool SetUv(std::span<const Vector2f> uv);
    bool SetUv1(std::span<const Vector2f> uv);
    bool SetColors(std::span<const ColorRGBAf> colors);
    bool SetColors32(std::span<const ColorRGBA32> colors);
    bool SetBoneWeights(std::span<const BoneInfluence> weights);
    void SetBindPoses(std::span<const Matrix4x4f> poses) { m_BindPose.assign(poses.begin(), poses.end()); }

    int GetSubMeshCount() const { return static_cast<int>(m_SubMeshes.size()); }
    void SetSubMeshCount(int count);
    const SubMesh& GetSubMesh(int index) const {
        if (index < 0 || index >= GetSubMeshCount()) ThrowIndexOutOfRange();
        return m_SubMeshes[static_cast<size_t>(index)];
    }
    std::span<const uint16_t> GetIndices(const SubMesh& subMesh) const;

    enum IndexFlags { kIsStrip = 2, kRebuildCollisionTriangles = 4 };
    bool SetIndices(std::span<const uint32_t> indices, int subMesh, int flags);
    bool SetIndices(std::span<const uint16_t> indices, int subMesh, int flags);
    /// Makes them the only submesh.
    bool SetTriangles(std::span<const uint32_t> triangles);
    bool SetTriangles(std::span<const uint32_t> triangles, int subMesh, bool isStrip = false) {
        return SetIndices(triangles, subMesh, kRebuildCollisionTriangles | (isStrip ? kIsStrip : 0));
    }
    /// The triangles of all submeshes, with strips unrolled.
    std::vector<uint32_t> GetTriangles() const;
    std::vector<uint32_t> GetSubMeshTriangles(int subMesh) const;
    /// Empty for a submesh that is a list.
    std::vector<uint32_t> GetTriangleStrip(int subMesh) const;
    /// What colliders use. They follow the triangles, unless those are set without kRebuildCollisionTriangles.
    const std::vector<uint32_t>& GetCollisionTriangles() const { return m_CollisionTriangles; }
    bool SetCollisionTriangles(std::span<const uint32_t> triangles);

    void Clear();
    const AABB& GetBounds() const { return m_LocalAABB; }
    void SetBounds(const AABB& bounds);
    void RecalculateBounds();
    void RecalculateNormals();
    /// Tightens the bounds, and makes a strip of each list that has one.
    void Optimize();
    /// Stores the arrays packed, in about a third of the bytes and less exactly. That goes for copies too.
    void SetCompressed(bool compressed) { m_MeshCompression = compressed; }
    /// Becomes the source with all its vertices moved by a matrix.
    void CopyTransformed(const Mesh& source, const Matrix4x4f& matrix);

    /// Whoever draws or uses the mesh hears "OnDidModifyMesh", "OnDidModifyMeshBounds" and "OnDidModifyMeshDelete".
    void AddUser(ListNode<Object>& user) { m_Users.push_back(user); }

    /// The channels that the mesh has without adding any.
    uint32_t GetAvailableChannels() const;
    /// The mesh on the device with at least the requested channels, as far as it has them. Null without triangles.
    /// Requested colours are white where there are none, and the second texture coordinates the first.
    VBO* GetVertexBuffer(uint32_t requestedChannels);
    /// Fills any buffer in the same way, such as that of a renderer that moves the vertices. False without triangles.
    bool UploadToVBO(uint32_t channels, VBO& buffer);
    /// The arrays that these channels of the vertex buffer are filled from.
    VertexStreamData GetVertexStreams(uint32_t channels) const;

    // What the mesh is for the physics kit: its triangles, or the hull around them. Null when it has no area.
    // These two are made once and shared, until the geometry changes.
    std::shared_ptr<const CollisionMesh> GetPhysicsTriangleMesh() {
        return m_Cooker.GetShared(GetCollisionGeometry(), false);
    }
    std::shared_ptr<const CollisionMesh> GetPhysicsConvexMesh() {
        return m_Cooker.GetShared(GetCollisionGeometry(), true);
    }
    /// One of its own for a scaled object.
    std::shared_ptr<const CollisionMesh> CookPhysicsMesh(bool convex, const Matrix4x4f& scale, bool mirrors) const {
        return MeshCooker::Cook(GetCollisionGeometry(), convex, scale, mirrors);
    }
    uint32_t GetGeometryRevision() const { return m_Cooker.GetRevision(); }

    void Awake(AwakeMode mode) override;
    void AwakeOnLoadingThread() override;
    bool SkipReferencesWhenCollecting() const override { return true; }

private:
    enum MeshUsageFlags { kCookConvex = 2, kCookTriangles = 4 };

    template <class T> bool SetChannel(std::vector<T>& channel, std::span<const T> values, const char* name);
    bool CheckSubMeshIndex(int subMesh, const char* message) const;
    void UpdateSubMeshRange(SubMesh& subMesh);
    void RebuildCollisionTriangles();
    bool DropIncompleteChannels();
    bool ReadIndices(std::span<const uint8_t> bytes, size_t indexSize);
    bool CheckCollisionTriangles() const;
    void Validate(std::span<const uint8_t> indexBytes, size_t indexSize, bool isSound);
    void SwapArrays(PackableArrays& arrays);
    void GeometryChanged() { m_Cooker.GeometryChanged(); }
    MeshCooker::Geometry GetCollisionGeometry() const { return {m_Vertices, m_CollisionTriangles}; }
    void DidModify(bool vertices, bool indices);
    void NotifyUsers(MessageIdentifier message);

    std::vector<Vector3f> m_Vertices;
    std::vector<Vector3f> m_Normals;
    std::vector<Vector4f> m_Tangents;
    std::vector<Vector2f> m_UV, m_UV1;
    std::vector<ColorRGBA32> m_Colors;
    std::vector<BoneInfluence> m_Skin;
    std::vector<Matrix4x4f> m_BindPose;
    std::vector<uint16_t> m_Indices;
    std::vector<SubMesh> m_SubMeshes{1};
    AABB m_LocalAABB;
    uint8_t m_MeshCompression = 0;

    std::vector<uint32_t> m_CollisionTriangles;
    int m_MeshUsageFlags = 0; // MeshUsageFlags: what is cooked while loading
    MeshCooker m_Cooker;

    int m_OwnerID = 0; // the filter that it was copied for
    List<Object> m_Users;
    VBO m_VertexBuffer;
    uint32_t m_UploadedChannels = 0;
    bool m_VerticesDirty = true;
    bool m_IndicesDirty = true;
};

} // namespace Nuvak
