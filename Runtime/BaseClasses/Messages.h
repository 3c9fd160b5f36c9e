// Engine messages: events that engine code tells to the components of a game object by name, such as a changed
// transform or a collision. Classes register a callback for each message that they handle; scripts get those marked for
// them. Whether a class handles a message is one bit, so a sender asks every component and calls only those that care.
#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <array>
#include <bitset>
#include <concepts>
#include <string_view>
#include <type_traits>

namespace Nuvak {

struct Collision;

/// What a message carries. Values below 100000 are class IDs: a pointer to an object of that class.
enum MessageParameterType {
    kNoParameter = 0,
    kIntParameter = 100000,
    kBoolParameter = 100001,
    kFloatParameter = 100002,
    kScriptObjectParameter = 100003,
    kCollisionParameter = 100004,
};

enum MessageOptions {
    kEngineOnly = 0,
    kSentToScripts = 1,
    kSentToEnabledScripts = 5, ///< disabled scripts don't get it
};

struct MessageTableEntry {
    std::string_view name;
    MessageOptions options;
    int parameterType = kNoParameter;
};

/// All messages in the byte order of their names. A message's ID is its place here.
inline constexpr std::array<MessageTableEntry, 39> kMessageTable = {{
    {"ForceRecreateCollider", kEngineOnly},
    {"OnApplicationFocus", kSentToScripts, kBoolParameter},
    {"OnApplicationPause", kSentToScripts, kBoolParameter},
    {"OnApplicationQuit", kSentToScripts},
    {"OnBecameInvisible", kSentToScripts},
    {"OnBecameVisible", kSentToScripts},
    {"OnCollisionEnter", kSentToScripts, kCollisionParameter},
    {"OnCollisionExit", kSentToScripts, kCollisionParameter},
    {"OnCollisionStay", kSentToScripts, kCollisionParameter},
    {"OnConnectedToServer", kSentToScripts},
    {"OnControllerColliderHit", kSentToScripts, kScriptObjectParameter},
    {"OnDidAddComponent", kEngineOnly, GetClassTableEntry("Component").id},
    {"OnDidModifyMesh", kEngineOnly},
    {"OnDidModifyMeshBounds", kEngineOnly},
    {"OnDidModifyMeshDelete", kEngineOnly},
    {"OnDidModifyMeshValidity", kEngineOnly},
    {"OnDisconnectedFromMasterServer", kSentToScripts, kIntParameter},
    {"OnDisconnectedFromServer", kSentToScripts, kIntParameter},
    {"OnFailedToConnect", kSentToScripts, kIntParameter},
    {"OnFailedToConnectToMasterServer", kSentToScripts, kIntParameter},
    {"OnJointBreak", kSentToScripts, kFloatParameter},
    {"OnLayersChanged", kEngineOnly},
    {"OnLevelWasLoaded", kSentToScripts, kIntParameter},
    {"OnMasterServerEvent", kSentToScripts, kIntParameter},
    {"OnParticleCollision", kSentToScripts, GetClassTableEntry("GameObject").id},
    {"OnPlayerConnected", kSentToScripts, kIntParameter},
    {"OnPlayerDisconnected", kSentToScripts, kIntParameter},
    {"OnPostRender", kSentToEnabledScripts},
    {"OnPreCull", kSentToEnabledScripts},
    {"OnPreRender", kSentToEnabledScripts},
    {"OnServerInitialized", kSentToScripts, kIntParameter},
    {"OnTerrainChanged", kSentToScripts, kIntParameter},
    {"OnTransformChanged", kEngineOnly, kIntParameter},
    {"OnTriggerEnter", kSentToScripts, GetClassTableEntry("Collider").id},
    {"OnTriggerExit", kSentToScripts, GetClassTableEntry("Collider").id},
    {"OnTriggerStay", kSentToScripts, GetClassTableEntry("Collider").id},
    {"OnWillRenderObject", kSentToEnabledScripts},
    {"SetLightmapIndex", kSentToScripts, kIntParameter},
    {"ShiftLightmapIndex", kSentToScripts, kIntParameter},
}};

/// A message, written as its name. A name that isn't in the table doesn't compile.
struct MessageIdentifier {
    int id;

    consteval MessageIdentifier(const char* name) : id(0) {
        while (kMessageTable[static_cast<size_t>(id)].name != name) ++id; // past the end: no constant, an error
    }
    constexpr explicit MessageIdentifier(int messageID) : id(messageID) {}

    constexpr const MessageTableEntry& GetEntry() const { return kMessageTable[static_cast<size_t>(id)]; }
};

/// What a type is called as a message's parameter.
template <class T> constexpr int GetMessageParameterType() {
    if constexpr (std::is_same_v<T, int>)
        return kIntParameter;
    else if constexpr (std::is_same_v<T, bool>)
        return kBoolParameter;
    else if constexpr (std::is_same_v<T, float>)
        return kFloatParameter;
    else if constexpr (std::is_same_v<std::remove_cvref_t<T>, Collision>)
        return kCollisionParameter;
    else
        return std::remove_cvref_t<T>::kClassID;
}

/// The value that comes with a message.
class MessageData {
public:
    MessageData() : m_Int(0) {}
    MessageData(int value) : m_Type(kIntParameter), m_Int(value) {}
    MessageData(bool value) : m_Type(kBoolParameter), m_Bool(value) {}
    MessageData(float value) : m_Type(kFloatParameter), m_Float(value) {}
    MessageData(Collision& collision) : m_Type(kCollisionParameter), m_Collision(&collision) {}
    template <std::derived_from<Object> T> MessageData(T& object) : m_Type(T::kClassID), m_Object(&object) {}

    int GetType() const { return m_Type; }

    template <class T> T Get() const {
        if constexpr (std::is_same_v<T, int>)
            return m_Int;
        else if constexpr (std::is_same_v<T, bool>)
            return m_Bool;
        else if constexpr (std::is_same_v<T, float>)
            return m_Float;
        else if constexpr (std::is_same_v<std::remove_cvref_t<T>, Collision>)
            return *m_Collision;
        else
            return static_cast<T>(*m_Object);
    }

private:
    int m_Type = kNoParameter;
    union {
        int m_Int;
        bool m_Bool;
        float m_Float;
        Collision* m_Collision;
        Object* m_Object;
    };
};

using MessageCallback = void (*)(Object& receiver, MessageIdentifier message, const MessageData& data);
using MessageTest = bool (*)(Object& receiver, MessageIdentifier message);

void RegisterMessageCallback(int classID, MessageIdentifier message, MessageCallback callback);
/// For messages that are sent to scripts and have no callback of their own in the class. `test` says whether an object
/// wants one.
void RegisterDefaultMessageCallback(int classID, MessageCallback callback, MessageTest test);

/// Passes the registered callbacks on to derived classes. No message reaches anybody before.
void FinishMessageRegistration();

/// By class ID and message ID.
inline std::array<std::bitset<kMessageTable.size()>, kClassIDBound> handledMessages;

/// Whether objects of the class handle the message.
inline bool HasMessageCallback(int classID, MessageIdentifier message) {
    return handledMessages[static_cast<size_t>(classID)][static_cast<size_t>(message.id)];
}
/// Switches a message off and on again for one class.
void SetHandlesMessage(int classID, MessageIdentifier message, bool handles);
/// Whether this very object wants it.
bool CanHandleMessage(Object& receiver, MessageIdentifier message);
/// Sends the message to one object, if its class handles it.
void DispatchMessageToObject(Object& receiver, MessageIdentifier message, const MessageData& data = {});

template <class Member> struct MessageMethod;
template <class Class> struct MessageMethod<void (Class::*)()> { static constexpr int kParameterType = kNoParameter; };
template <class Class, class Parameter> struct MessageMethod<void (Class::*)(Parameter)> {
    using ParameterType = Parameter;
    static constexpr int kParameterType = GetMessageParameterType<Parameter>();
};

/// Registers a member function as the callback of a class, from its InitializeClass:
/// `RegisterMessage<Camera, "OnTransformChanged", &Camera::TransformChanged>();`
template <class Class, MessageIdentifier kMessage, auto kMethod> void RegisterMessage() {
    using Method = MessageMethod<decltype(kMethod)>;
    static_assert(Method::kParameterType == kNoParameter || Method::kParameterType == kMessage.GetEntry().parameterType,
                  "The message carries another parameter");
    RegisterMessageCallback(Class::kClassID, kMessage,
                            [](Object& receiver, MessageIdentifier, [[maybe_unused]] const MessageData& data) {
                                auto& object = static_cast<Class&>(receiver);
                                if constexpr (Method::kParameterType == kNoParameter)
                                    (object.*kMethod)();
                                else
                                    (object.*kMethod)(data.Get<typename Method::ParameterType>());
                            });
}

} // namespace Nuvak
