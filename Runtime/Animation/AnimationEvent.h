// A moment of a clip at which scripts are called.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"

namespace Nuvak {

class AnimationState;

/// Names a method that a script class lists as called by name. The type of the method's parameter decides which value
/// it gets; one that takes `const AnimationEvent&` gets them all.
struct AnimationEvent {
    float time = 0;
    std::string functionName;
    std::string data;
    PPtr<Object> objectReferenceParameter;
    float floatParameter = 0;
    int intParameter = 0;
    int messageOptions = 0;
    AnimationState* m_StateSender = nullptr; ///< for the length of the call

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(time, "time");
        transfer.Transfer(functionName, "functionName");
        transfer.Transfer(data, "data");
        transfer.Transfer(objectReferenceParameter, "objectReferenceParameter");
        transfer.Transfer(floatParameter, "floatParameter");
        transfer.Transfer(intParameter, "intParameter");
        transfer.Transfer(messageOptions, "messageOptions");
    }
};

/// Calls the scripts beside the player, enabled or not. Nothing happens while its game object isn't active.
void FireAnimationEvent(const AnimationEvent& event, AnimationState& state, const Component& player);

} // namespace Nuvak
