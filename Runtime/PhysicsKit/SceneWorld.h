// What stands behind PhysicsScene: its records, and what keeps them and Bullet's objects in step. Its methods are in
// the files of what they change: PhysicsActors.cpp, PhysicsShapes.cpp and PhysicsJoints.cpp. Only these include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsScene.h"
#include "Runtime/PhysicsKit/PhysicsWorld.h"

#include <BulletCollision/CollisionDispatch/btDefaultCollisionConfiguration.h>
#include <BulletCollision/CollisionShapes/btEmptyShape.h>

namespace Nuvak {

struct PhysicsScene::World {
    btDefaultCollisionConfiguration configuration;
    std::unique_ptr<PhysicsWorld> simulation = std::make_unique<PhysicsWorld>(configuration);
    RecordTable<ActorRecord> actors;
    RecordTable<ShapeRecord> shapes;
    RecordTable<JointRecord> joints;
    RecordTable<MaterialRecord> materials;
    SurfaceMaterial defaultMaterial;
    List<JointRecord> holdingJoints;
    std::vector<JointBreakReport> jointBreaks;
    btEmptyShape noShape;

    SurfaceMaterial& FindMaterial(MaterialId id) {
        MaterialRecord* material = materials.Find(id);
        return material ? material->material : defaultMaterial;
    }
    void GiveMaterial(ShapeRecord& shape, MaterialId id) {
        shape.settings.material = id;
        shape.material = &FindMaterial(id);
        shape.materialNode.RemoveFromList();
        if (MaterialRecord* material = materials.Find(id)) material->shapes.push_back(shape.materialNode);
    }

    /// Null for an actor that never moves, too.
    ActorRecord* FindBody(ActorId id) {
        ActorRecord* actor = actors.Find(id);
        return actor && !actor->isStatic ? actor : nullptr;
    }

    // Actors.
    ActorId AddActor(const PhysicsPose& pose, const BodySettings& body, bool isStatic, void* userData);
    static PhysicsPose PoseOf(const ActorRecord& actor);
    /// Puts the actor there without any motion towards it.
    void Place(ActorRecord& actor, PhysicsPose pose);
    void UpdateLayers(ActorRecord& actor);
    /// Gives the body what its solid shapes make up together. A single one that stands in the mass frame is taken as it
    /// is, since Bullet is slower with a compound of one.
    void Assemble(ActorRecord& actor);
    void ApplyMass(ActorRecord& actor);
    void ApplyFreeze(ActorRecord& actor);
    void SetMassFrame(ActorRecord& actor, const PhysicsPose& frame);
    void EnterWorld(ActorRecord& actor);
    void LeaveWorld(ActorRecord& actor);

    // Shapes.
    /// False, with the shape as it was, when the shape can't be had.
    bool Build(ShapeRecord& shape);
    void MakeTrigger(ShapeRecord& shape);
    void DropTrigger(ShapeRecord& shape);
    void Remove(ShapeRecord& shape);

    // Joints.
    void UpdateFrames(JointRecord& joint);
    /// A joint holds while both of its actors are there.
    void Connect(JointRecord& joint);
    static void Wake(const JointRecord& joint);
    void Remove(JointRecord& joint);
    void BreakJoints(float seconds);
};

} // namespace Nuvak
