#include "Runtime/PhysicsKit/HeightField.h"

#include "Runtime/PhysicsKit/CollisionMeshData.h"
#include "Runtime/PhysicsKit/MemoryStream.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

bool IsCount(int count) { return count >= 2 && count <= 16385; }
/// Beyond these, floats can't hold the normal of a triangle.
bool IsSpacing(float spacing) { return spacing >= 1e-4f && spacing <= 1e6f; }
bool IsHeightStep(float step) { return std::abs(step) <= 1e3f; }

} // namespace

bool CookHeightField(const HeightFieldDescription& field, MemoryStream& stream) {
    if (!IsCount(field.countX) || !IsCount(field.countZ) || !IsSpacing(field.scale.x) || !IsSpacing(field.scale.z) ||
        !IsHeightStep(field.scale.y)) {
        ReportMessage("The size or the scale of a height field is outside of its range.");
        return false;
    }
    stream.Store(CookedKind::HeightField);
    stream.Store(field.countX);
    stream.Store(field.countZ);
    stream.Store(field.scale);
    stream.StoreArray(std::vector(field.samples.begin(), field.samples.end()));
    return true;
}

} // namespace Nuvak
