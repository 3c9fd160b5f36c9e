// Bullet's shapes for what isn't convex: triangles and height fields. Only sources of this room include it.
#pragma once

#include <memory>

class btCollisionShape;

namespace Nuvak {

class CollisionMesh;
struct CollisionMeshData;

/// The shape keeps the mesh alive, and shares it with others.
std::unique_ptr<btCollisionShape> MakeSurfaceShape(std::shared_ptr<const CollisionMesh> mesh);
/// Of a shape that was made so.
const CollisionMeshData& GetSurface(const btCollisionShape& shape);

} // namespace Nuvak
