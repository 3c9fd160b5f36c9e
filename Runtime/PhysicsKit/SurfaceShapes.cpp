#include "Runtime/PhysicsKit/SurfaceShapes.h"

#include "Runtime/PhysicsKit/CollisionMeshData.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <LinearMath/btAabbUtil2.h>

namespace Nuvak {

namespace {

class TriangleMeshShape : public btBvhTriangleMeshShape {
public:
    explicit TriangleMeshShape(std::shared_ptr<const CollisionMesh> source)
        : btBvhTriangleMeshShape(const_cast<btTriangleIndexVertexArray*>(&source->GetData().meshInterface), true,
                                 false),
          mesh(std::move(source)) {
        setMargin(0);
        setOptimizedBvh(const_cast<btOptimizedBvh*>(&mesh->GetData().tree));
    }

    const std::shared_ptr<const CollisionMesh> mesh;
};

/// Bullet's own has its origin in its middle, and its triangles don't know their neighbours.
class HeightFieldShape : public btConcaveShape {
public:
    explicit HeightFieldShape(std::shared_ptr<const CollisionMesh> source) : mesh(std::move(source)) {
        m_shapeType = CUSTOM_CONCAVE_SHAPE_TYPE;
    }

    void processAllTriangles(btTriangleCallback* callback, const btVector3& min, const btVector3& max) const override {
        const HeightGrid& grid = *mesh->GetData().grid;
        grid.ForEachTriangle(min, max, [&](uint32_t triangle) {
            callback->processTriangle(grid.GetCorners(triangle).data(), 0, static_cast<int>(triangle));
        });
    }
    void getAabb(const btTransform& pose, btVector3& min, btVector3& max) const override {
        btTransformAabb(mesh->GetData().boundsMin, mesh->GetData().boundsMax, 0, pose, min, max);
    }

    void setLocalScaling(const btVector3&) override {}
    const btVector3& getLocalScaling() const override { return m_NoScaling; }
    void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setZero(); }
    const char* getName() const override { return "HeightField"; }

    const std::shared_ptr<const CollisionMesh> mesh;

private:
    const btVector3 m_NoScaling{1, 1, 1};
};

} // namespace

std::unique_ptr<btCollisionShape> MakeSurfaceShape(std::shared_ptr<const CollisionMesh> mesh) {
    if (mesh->GetData().grid) return std::make_unique<HeightFieldShape>(std::move(mesh));
    return std::make_unique<TriangleMeshShape>(std::move(mesh));
}

const CollisionMeshData& GetSurface(const btCollisionShape& shape) {
    if (shape.getShapeType() == CUSTOM_CONCAVE_SHAPE_TYPE)
        return static_cast<const HeightFieldShape&>(shape).mesh->GetData();
    return static_cast<const TriangleMeshShape&>(shape).mesh->GetData();
}

} // namespace Nuvak
