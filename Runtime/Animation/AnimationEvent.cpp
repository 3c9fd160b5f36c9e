#include "Runtime/Animation/AnimationEvent.h"

#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Scripting/ScriptClass.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

namespace {

/// False when an event has nothing for such a parameter.
bool CallWithParameter(MonoBehaviour& script, const ScriptParameter& parameter, const AnimationEvent& event,
                       AnimationState& state) {
    const auto call = [&](const ScriptArgument& argument) {
        script.CallMethodByName(event.functionName, argument);
        return true;
    };
    switch (parameter.kind) {
    case ScriptArgumentKind::None: return call({});
    case ScriptArgumentKind::Float: return call(event.floatParameter);
    case ScriptArgumentKind::Int:
    case ScriptArgumentKind::Enum: return call(event.intParameter);
    case ScriptArgumentKind::Text: return call(event.data);
    case ScriptArgumentKind::Object: {
        Object* object = event.objectReferenceParameter;
        if (object && !IsDerivedFromClassID(object->GetClassID(), parameter.classID)) object = nullptr;
        return call(object);
    }
    default:
        if (*parameter.type != typeid(AnimationEvent)) return false;
        AnimationEvent sent = event;
        sent.m_StateSender = &state;
        return call(sent);
    }
}

} // namespace

void FireAnimationEvent(const AnimationEvent& event, AnimationState& state, const Component& player) {
    if (!player.IsActive()) return;
    const KeepDeletedObjects keep;

    // Listed beforehand, since a script may add and remove components.
    const GameObject& gameObject = *player.GetGameObject();
    SmallVector<MonoBehaviour*, 16> scripts;
    for (int i = 0; i < gameObject.GetComponentCount(); ++i)
        if (auto* script = DynamicCast<MonoBehaviour>(gameObject.GetComponentAtIndex(i))) scripts.push_back(script);

    for (MonoBehaviour* script : scripts) {
        if (!script->GetScript()) continue;
        const NamedScriptMethod* method = script->GetScriptClass().LookUpMethodByName(event.functionName);
        if (!method || CallWithParameter(*script, method->parameter, event, state)) continue;
        ReportMessage(FormatString("Failed to call AnimationEvent %s of class %s.\nThe function must have either 0 or "
                                   "1 parameters and the parameter can only be: string, float, int, enum, Object and "
                                   "AnimationEvent.",
                                   event.functionName.c_str(), script->GetScriptClassName().c_str()),
                      kLogError, script->GetInstanceID());
    }
}

} // namespace Nuvak
