#include "Runtime/Dynamics/PhysicsManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/CharacterController.h"
#include "Runtime/Dynamics/PhysicMaterial.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <cmath>

namespace Nuvak {

void PhysicsManager::Awake(AwakeMode mode) {
    Super::Awake(mode);
    for (int row = 0; row < kLayerCount; ++row)
        for (int column = row; column < kLayerCount; ++column)
            m_Scene.SetLayersCollide(row, column, m_LayerCollisionMatrix.Has(row, column));
    LoadDefaultMaterial();
}

void PhysicsManager::CheckConsistency() {
    Super::CheckConsistency();
    PhysicsSettings& settings = m_Scene.settings;
    for (float* value : {&settings.gravity.x, &settings.gravity.y, &settings.gravity.z, &settings.bounceThreshold,
                         &settings.sleepVelocity, &settings.sleepAngularVelocity, &settings.touchDistance})
        if (!std::isfinite(*value)) *value = 0;
    settings.solverIterations = std::clamp(settings.solverIterations, 1, 100);
    m_LayerCollisionMatrix.m_Rows.resize(kLayerCount, ~0u);
}

void PhysicsManager::LoadDefaultMaterial() {
    const PhysicMaterial* material = m_DefaultMaterial;
    m_Scene.SetMaterial(MaterialId(), material ? material->GetSurface() : SurfaceMaterial());
}

void PhysicsManager::IgnoreLayerCollision(int layer1, int layer2, bool ignore) {
    if (std::min(layer1, layer2) < 0 || std::max(layer1, layer2) >= kLayerCount) {
        ReportMessage(FormatString("layer numbers must be between 0 and %d", kLayerCount));
        return;
    }
    m_Scene.SetLayersCollide(layer1, layer2, !ignore);
    m_LayerCollisionMatrix.Set(layer1, layer2, !ignore);
}

// The frame

void PhysicsManager::AddToDepthBucket(int depth, ListNode<Rigidbody>& body) {
    const int deepest = static_cast<int>(m_DepthBuckets.size()) - 1;
    if (depth >= deepest)
        ReportMessage("Too deep hierarchy to perform rigidbody ordering. Nested rigidbodies might look strange");
    m_DepthBuckets[static_cast<size_t>(std::min(depth, deepest))].push_back(body);
}

/// `write` says whether it moved a body's transform. The change is told when all are in place: then the parts of a
/// ragdoll hear of it once, not once for each part above them.
template <class Write> void PhysicsManager::WritePoses(Write write) {
    m_WrittenBodies.clear();
    for (List<Rigidbody>& bucket : m_DepthBuckets)
        for (Rigidbody& body : bucket)
            if (write(body)) m_WrittenBodies.push_back(&body);

    m_IsWritingPoses = true;
    for (Rigidbody* body : m_WrittenBodies) body->TellWrittenPose();
    m_IsWritingPoses = false;
}

void PhysicsManager::BeforeFixedSteps() {
    WritePoses([](Rigidbody& body) { return body.IsShownBetweenSteps() && body.WriteSimulatedPose(); });
}

void PhysicsManager::FixedStep() {
    m_Scene.Step(GetTimeManager().GetFixedDeltaTime());
    WritePoses([](Rigidbody& body) { return body.WriteSteppedPose(); });
    m_Messages.Deliver();
}

void PhysicsManager::AfterFixedSteps() {
    const TimeManager& time = GetTimeManager();
    const auto sinceStep = static_cast<float>(time.GetFrameTime() - time.GetFixedTime());
    WritePoses([&](Rigidbody& body) {
        return body.IsShownBetweenSteps() && body.WritePoseBetweenSteps(sinceStep, time.GetFixedDeltaTime());
    });
}

void PhysicsManager::AfterUpdate() {
    m_IsWritingPoses = true;
    for (CharacterController& controller : m_Controllers) controller.SyncTransform();
    m_IsWritingPoses = false;
}

void PhysicsManager::BeforeRendering() {
    m_SmoothedDeltaTime = Lerp(m_SmoothedDeltaTime, GetTimeManager().GetDeltaTime(), 0.01f);
}

void PhysicsManager::ResetScene() {
    if (m_Scene.Restart()) m_Messages.EndAllTouches();
}

// Queries

bool PhysicsManager::RaycastTest(const Vector3f& origin, const Vector3f& direction, float distance,
                                 uint32_t layers) const {
    return m_Scene.RaycastAny(origin, direction, distance, layers);
}

bool PhysicsManager::Raycast(const Vector3f& origin, const Vector3f& direction, float distance, RaycastHit& hit,
                             uint32_t layers) const {
    ShapeHit found;
    if (!m_Scene.Raycast(origin, direction, distance, found, layers)) return false;
    hit = {found.position, found.normal, found.triangle, found.distance, found.u, found.v, Collider::Of(found.shape)};
    return true;
}

std::span<Collider* const> PhysicsManager::OverlapSphere(const Vector3f& center, float radius, uint32_t layers) {
    m_Scene.OverlapSphere(center, radius, m_OverlappedShapes, layers);
    m_OverlappedColliders.clear();
    for (const ShapeId shape : m_OverlappedShapes) m_OverlappedColliders.push_back(Collider::Of(shape));
    return m_OverlappedColliders;
}

template <class TransferFunction> void PhysicsManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    PhysicsSettings& settings = m_Scene.settings;
    transfer.Transfer(settings.gravity, "m_Gravity");
    transfer.Transfer(m_DefaultMaterial, "m_DefaultMaterial");
    transfer.Transfer(settings.bounceThreshold, "m_BounceThreshold");
    transfer.Transfer(settings.sleepVelocity, "m_SleepVelocity");
    transfer.Transfer(settings.sleepAngularVelocity, "m_SleepAngularVelocity");
    transfer.Transfer(m_MaxAngularVelocity, "m_MaxAngularVelocity");
    transfer.Transfer(settings.touchDistance, "m_MinPenetrationForPenalty");
    transfer.Transfer(settings.solverIterations, "m_SolverIterationCount");
    transfer.Transfer(m_RaycastsHitTriggers, "m_RaycastsHitTriggers");
    transfer.Align();
    transfer.Transfer(m_LayerCollisionMatrix, "m_LayerCollisionMatrix");
}

IMPLEMENT_CLASS(PhysicsManager)

} // namespace Nuvak
