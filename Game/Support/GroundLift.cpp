#include "Game/Support/GroundLift.h"

#include "Game/Support/GroundHeight.h"
#include "NuvakEngine/Physics.h"

namespace {

constexpr float kLeastHeight = 0.1f;    ///< above the ground, of the body's middle
constexpr float kLiftedHeight = 20;     ///< of one that was lower: thin things slide back into the ground from less
constexpr float kLeastEndHeight = -150; ///< of its ends

float GetHeight(const Vector3& point) { return point.y - FindLandHeight(point.x); }

} // namespace

/// What begins with its middle below the surface falls out of the world. So does a long beam with an end so deep that
/// the side of the Volcano's track is nearer.
void LiftOutOfGround(Transform& body) {
    const Vector3 middle =
        body.GetPosition() + body.GetRotation() * Script::GetComponent<Rigidbody>(body)->GetCenterOfMass();
    const float height = GetHeight(middle);
    float lift = height < kLeastHeight ? kLiftedHeight - height : 0;
    if (const Ref<BoxCollider> box = Script::GetComponent<BoxCollider>(body))
        for (const float end : {-0.5f, 0.5f})
            lift = std::max(lift, kLeastEndHeight - GetHeight(body.TransformPoint({end * box->GetSize().x, 0, 0})));
    if (lift > 0) body.SetPosition(body.GetPosition() + Vector3::kUp * lift);
}
