// A collider gives its game object a shape that others run into, or that notices them as a trigger. The shape belongs
// to the nearest active rigid body on the game object or above it. Without one it stands alone and never moves by
// itself.
//
// The scene knows no scale, so the transform's scale is built into the shape. A collider that can't have a shape says
// so once, and tries again when its scale or one of its settings changes.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Math/AABB.h"
#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <optional>

namespace Nuvak {

class PhysicMaterial;
class PhysicsScene;
class Rigidbody;
class Transform;

class Collider : public Component {
    DECLARE_CLASS(Collider, Component)
public:
    static void InitializeClass();
    /// Null for a shape that is gone.
    static Collider* Of(ShapeId shape);

    bool GetEnabled() const { return m_Enabled; }
    void SetEnabled(bool enabled);
    bool GetIsTrigger() const { return m_IsTrigger; }
    void SetIsTrigger(bool isTrigger);
    /// Null is the manager's default material.
    void SetMaterial(PhysicMaterial* material);

    /// The body that has the shape, or null.
    Checked<Rigidbody> GetRigidbody() const;
    /// Who hears of its touches: the body's game object, or its own without a body.
    GameObject& GetReceiver() const;
    /// In the world. Without a shape, only the transform's position.
    virtual AABB GetBounds() const;

    /// Makes the shape anew, on the body that it belongs to now.
    void RecreateShape();

    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;
    void WillDestroy() override;
    void SupportedMessagesDidChange(int) override;

protected:
    /// With the transform's scale. Nothing when there is nothing to make a shape of.
    virtual std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) = 0;
    /// Where the shape stands in the transform's space.
    virtual PhysicsPose GetLocalPose() const { return {}; }
    virtual Rigidbody* FindAttachedRigidbody() const;
    // For a shape without a body.
    virtual ActorId CreateOwnActor(PhysicsScene& scene, const PhysicsPose& pose);
    virtual PhysicsPose GetWorldPose() const;
    virtual MaterialId GetSceneMaterial() const;
    // An override calls these too.
    virtual void CreateShape();
    virtual void ReleaseShape();
    virtual void UpdatePose();

    ShapeId GetShape() const { return m_Shape; }
    ActorId GetOwnActor() const { return m_OwnActor; }
    /// Null without a shape.
    const ShapeGeometry* GetGeometry() const;
    // For setters: what the shape is made of has changed, or where it stands.
    void UpdateGeometry();
    void SetGeometry(const ShapeGeometry& geometry);

private:
    std::optional<ShapeGeometry> MakeValidGeometry();
    PhysicsPose GetPoseOn(const Rigidbody& body) const;
    bool IsHitByRays() const;
    void RefreshAttachedMass();

    void TransformChanged(int change);
    void LayerChanged();
    void BodyAppeared();

    PPtr<PhysicMaterial> m_Material;
    bool m_IsTrigger = false;
    bool m_Enabled = true;

    bool m_IsAwake = false; // from Awake on an active game object to Deactivate
    bool m_WasInScene = false;
    ShapeId m_Shape;
    ActorId m_OwnActor;
};

} // namespace Nuvak
