#include "Runtime/Animation/AnimatedValue.h"

#include "Runtime/Meshes/Renderer.h"
#include "Runtime/Scripting/Script.h"
#include "Runtime/Serialize/TypeTree.h"
#include "Runtime/Utilities/Text.h"

#include <map>

namespace Nuvak {

using Kind = AnimatedValue::Kind;

namespace {

/// A curve further from 0 than this says true.
constexpr float kLeastTrue = 0.001f;

std::optional<AnimatedValue> ResolveMaterialProperty(Component& renderer, std::string_view text) {
    AnimatedValue value = {.object = &renderer, .kind = Kind::MaterialFloat};
    if (text.starts_with('[')) {
        value.materialIndex = ParseInt(std::string(text.substr(1)));
        if (value.materialIndex < 0 || text.find('.') == text.npos) return {};
        text.remove_prefix(text.find('.') + 1);
    }
    const size_t dot = text.find('.');
    value.property.SetName(text.substr(0, dot));
    if (dot == text.npos) return value;

    const std::string_view part = text.substr(dot + 1);
    if (part.empty()) return {};
    if (part.front() == 'r' && part.size() > 1) {
        value.kind = Kind::TextureRotation;
    } else if (part.front() == 's' || part.front() == 'o') {
        value.kind = Kind::TextureScaleOffset;
        value.component = (part.front() == 's' ? 0 : 2) + (part.back() == 'x' ? 0 : 1);
    } else {
        const size_t letter = std::string_view("rgbaxyzw").find(part.front());
        if (letter == part.npos) return {};
        value.kind = Kind::MaterialColor;
        value.component = letter % 4;
    }
    return value;
}

/// The same for all objects of an engine class.
const TypeTree& GetLayoutOfClass(Component& component) {
    static std::map<int, TypeTree> layouts;
    const auto [entry, isNew] = layouts.try_emplace(component.GetClassID());
    if (isNew) GenerateTypeTree(component, entry->second);
    return entry->second;
}

/// Some stored fields exist only while they are transferred.
bool LiesInScript(const void* field, const MonoBehaviour& component) {
    if (!component.GetScript()) return false;
    const auto start = reinterpret_cast<uintptr_t>(dynamic_cast<const void*>(component.GetScript()));
    return reinterpret_cast<uintptr_t>(field) - start < component.GetScriptClass().instanceSize;
}

std::optional<AnimatedValue> ResolveField(Component& component, std::string_view path) {
    auto* script = DynamicCast<MonoBehaviour>(&component);
    TypeTree scriptLayout;
    if (script) GenerateTypeTree(*script, scriptLayout);
    const TypeTree* node = FindTypeTreeByPath(script ? scriptLayout : GetLayoutOfClass(component), path);
    if (!node || (node->type != "float" && node->type != "bool")) return {};

    AnimatedValue value = {.object = &component, .kind = node->type == "float" ? Kind::Float : Kind::Bool};
    if (node->bytePosition >= 0)
        value.field = reinterpret_cast<std::byte*>(&component) + node->bytePosition;
    else if (script && LiesInScript(node->fieldPointer, *script))
        value.field = node->fieldPointer;
    else
        return {};
    return value;
}

Transform* FindByPath(Transform& root, std::string_view path) {
    if (path.empty()) return &root;
    return root.Find(path);
}

Component* FindComponent(const FloatCurve& curve, Transform& root) {
    const Transform* transform = FindByPath(root, curve.path);
    if (!transform || !FindRegisteredClass(curve.classID)) return nullptr;
    ComponentType type = {curve.classID == Material::kClassID ? Renderer::kClassID : curve.classID};
    if (const MonoScript* script = curve.script; script && type.classID == MonoBehaviour::kClassID) {
        type.scriptClass = script->GetScriptClass();
        if (!type.scriptClass) return nullptr;
    }
    return GetComponentByScriptType(*transform->GetGameObject(), type);
}

template <class T> void WriteAt(const BoundCurve& bound, float time) {
    bound.target.Write(static_cast<const AnimationCurveOf<T>*>(bound.curve)->EvaluateClamp(time));
}

} // namespace

void AnimatedValue::Write(float value) const {
    if (!std::isfinite(value) || !IsAlive(*object)) return;
    if (kind == Kind::Float) return void(*static_cast<float*>(field) = value);
    if (kind == Kind::Bool) return void(*static_cast<bool*>(field) = std::abs(value) > kLeastTrue);

    auto& renderer = *static_cast<Renderer*>(object);
    if (materialIndex >= renderer.GetMaterialCount()) return;
    Material& material = *renderer.GetMaterial(materialIndex);
    switch (kind) {
    case Kind::MaterialColor: return material.SetColorComponent(property, component, value);
    case Kind::TextureRotation: return material.SetTextureRotation(property, value);
    case Kind::TextureScaleOffset: return material.SetTextureScaleOffsetComponent(property, component, value);
    default: return material.SetFloat(property, value);
    }
}

std::optional<AnimatedValue> ResolveBinding(int classID, Component& component, std::string_view attribute) {
    return classID == Material::kClassID ? ResolveMaterialProperty(component, attribute)
                                         : ResolveField(component, attribute);
}

std::vector<BoundCurve> BindCurves(const AnimationClip& clip, Transform& root) {
    std::vector<BoundCurve> bound;
    const auto bindToTransforms = [&](const auto& curves, Kind kind) {
        for (const auto& [path, curve] : curves)
            if (Transform* transform = FindByPath(root, path); transform && curve.GetKeyCount() > 1)
                bound.push_back({{.object = transform, .kind = kind}, &curve});
    };
    bindToTransforms(clip.GetCurves().rotations, Kind::Rotation);
    bindToTransforms(clip.GetCurves().positions, Kind::Position);
    bindToTransforms(clip.GetCurves().scales, Kind::Scale);
    for (const FloatCurve& curve : clip.GetCurves().floats)
        if (Component* component = FindComponent(curve, root); component && curve.curve.GetKeyCount() > 1)
            if (const std::optional<AnimatedValue> target = ResolveBinding(curve.classID, *component, curve.attribute))
                bound.push_back({*target, &curve.curve});
    return bound;
}

void SampleAnimation(GameObject& gameObject, const AnimationClip& clip, float time) {
    Transform* root = gameObject.GetComponent<Transform>();
    if (!root) return;
    const KeepDeletedObjects keep;
    time = WrapTime(time, clip.GetRange(), clip.GetWrapMode());
    for (const BoundCurve& bound : BindCurves(clip, *root)) {
        const Kind kind = bound.target.kind;
        if (kind == Kind::Rotation)
            WriteAt<Quaternionf>(bound, time);
        else if (kind == Kind::Position || kind == Kind::Scale)
            WriteAt<Vector3f>(bound, time);
        else
            WriteAt<float>(bound, time);
        if (kind < Kind::MaterialFloat && IsAlive(*bound.target.object)) bound.target.object->Awake(kAwakeCreated);
    }
}

} // namespace Nuvak
