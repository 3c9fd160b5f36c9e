// What makes the drawn parts of a bike follow the simulated ones, and gives them their paint.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"

/// The sliding legs of a fork: they keep the height of a wheel, on a slanted line.
class LocalOffsetFollower : public Script {
public:
    Ref<Transform> Source;
    Ref<Transform> Follower; ///< is kept at the same place
    float SlantFactor = 0;   ///< the way along x for each unit upwards
    SCRIPT_FIELDS(Source, Follower, SlantFactor)

    void Start();
    void Update();

private:
    Vector3 m_RestPosition;
};

/// A swingarm or damper: its z axis points at a target, and it doesn't roll.
class LevelRotationSetter : public Script {
public:
    Ref<Transform> LookTarget;
    SCRIPT_FIELDS(LookTarget)

    void Update();
};

/// Takes the local rotation and height of another object.
class LevelPoseSetter : public Script {
public:
    Ref<GameObject> PoseSource;
    SCRIPT_FIELDS(PoseSource)

    void Update();
};

/// Gives its renderer the paint that the player has chosen.
class TextureAssigner : public Script {
public:
    ScriptArray<Ref<Texture>> BikeTextures;
    SCRIPT_FIELDS(BikeTextures)

    void Start();
    void OnDestroy() { Destroy(m_Material); }

private:
    Ref<Material> m_Material; ///< the renderer's own, which would outlive it
};
