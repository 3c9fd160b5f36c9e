// What a curve drives, found once and then written again and again.
//
// The attribute of a float curve is the path of a stored field, "m_Color.r". For the class Material it is a property
// of a renderer's material, after the material's place among the renderer's unless that is the first:
//
//     _Shine    _Color.a    [1]._Color.r    _MainTex.offset.x    _MainTex.scale.y    _MainTex.rotation
#pragma once

#include "Runtime/Animation/AnimationClip.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Shaders/FastPropertyName.h"

#include <optional>

namespace Nuvak {

struct AnimatedValue {
    enum class Kind : uint8_t {
        Rotation, ///< driven by a curve of quaternions
        Position, ///< these two by one of vectors
        Scale,
        Float, ///< the others by one of floats
        Bool,
        MaterialFloat,
        MaterialColor,
        TextureRotation,
        TextureScaleOffset,
    };

    Component* object = nullptr; ///< of a material: the renderer
    Kind kind = Kind::Float;
    uint8_t component = 0; ///< of a material's colour, or of a texture's scale and offset
    int materialIndex = 0;
    FastPropertyName property = {};
    void* field = nullptr;

    /// A component learns of new values in its fields by Awake.
    bool IsField() const { return kind == Kind::Float || kind == Kind::Bool; }

    // These tell nobody. What isn't a finite number isn't written.
    void Write(const Quaternionf& rotation) const {
        if (std::isfinite(Dot(rotation, rotation))) GetTransform().SetLocalRotationQuiet(NormalizeSafe(rotation));
    }
    void Write(const Vector3f& vector) const {
        if (!std::isfinite(vector.x + vector.y + vector.z)) return;
        kind == Kind::Position ? GetTransform().SetLocalPositionQuiet(vector)
                               : GetTransform().SetLocalScaleQuiet(vector);
    }
    void Write(float value) const;

    Transform& GetTransform() const { return *static_cast<Transform*>(object); }
};

/// Destroyed objects keep their memory while scripts run, but are no longer to be woken or told.
inline bool IsAlive(const Object& object) { return Object::LookUpInstanceID(object.GetInstanceID()) == &object; }

/// What an attribute means for a component, if it can be animated. `classID` is the curve's.
std::optional<AnimatedValue> ResolveBinding(int classID, Component& component, std::string_view attribute);

/// A curve of a clip with what it drives.
struct BoundCurve {
    AnimatedValue target;
    const void* curve; ///< an AnimationCurveOf the type that the target's kind takes
};

/// The curves of a clip that drive something at or below `root`. One with fewer than two keys drives nothing.
std::vector<BoundCurve> BindCurves(const AnimationClip& clip, Transform& root);

/// Poses a game object as one clip has it at a time, wrapped by the clip's own mode.
void SampleAnimation(GameObject& gameObject, const AnimationClip& clip, float time);

} // namespace Nuvak
