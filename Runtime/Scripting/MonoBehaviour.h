// The component that owns a script and passes on to it what happens. Its life, for an enabled script on an active game
// object: "Awake", "OnEnable", "Start", any number of updates and other messages, "OnDisable", "OnDestroy". Disabling
// and enabling repeats "OnDisable" and "OnEnable" only. Scripts on prefabs never run; their copies do.
#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Scripting/Coroutine.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Utilities/LogReporter.h"

#include <memory>

namespace Nuvak {

class RenderTexture;
class Script;
class ScriptArgument;
struct ScriptClass;

class MonoBehaviour : public Behaviour {
    DECLARE_CLASS(MonoBehaviour, Behaviour)
public:
    MonoBehaviour();
    ~MonoBehaviour() override;
    static void InitializeClass();

    /// Null when the class that the file names doesn't exist.
    Script* GetScript() const { return m_Script.get(); }
    /// Not to be asked without a script.
    const ScriptClass& GetScriptClass() const { return *m_Class; }
    /// Gives the component a script with its defaults. One whose constructor fails leaves it without.
    void AssignScript(const ScriptClass& scriptClass);

    /// The stored name of the script class, also of a missing one.
    const std::string& GetScriptClassName() const { return m_ClassName; }
    /// An asset has a name of its own, a component that of its game object.
    std::string_view GetName() const override;
    void SetName(std::string_view name) override;
    std::string GetDisplayName() const override;
    bool DependsOn(const Component& other) const override;
    bool IsSameKindAs(const Component& other) const override;

    void Awake(AwakeMode mode) override;
    void WillDestroy() override;
    bool IsBeingDestroyed() const override { return m_Life >= kBeingDestroyed; }

    /// Whether the script wants an engine message.
    bool HandlesMessage(MessageIdentifier message) const;
    void HandleEngineMessage(MessageIdentifier message, const MessageData& data);
    int GetSupportedMessages() override;

    /// For those in the list of that message.
    void CallOnRenderObject();
    /// For the camera beside a registered script that has the method.
    void CallOnRenderImage(RenderTexture* source, RenderTexture* destination);
    /// Calls a method that the script class lists as called by name. False when it lists none of that name.
    bool CallMethodByName(std::string_view name, const ScriptArgument& argument);

    /// Sends "Start", unless it was sent or the script isn't registered. Whoever is about to send a message after
    /// "OnEnable" calls this first; a delayed call does when nobody else did.
    void PayStart();
    // The same for the update lists.
    static bool OwesStart(const Script& script);
    static void PayStartBeforeUpdate(Script& script, void (*update)(void* script));

    /// Runs a coroutine up to its first wait. It ends with the component at the latest.
    void StartCoroutine(Coroutine coroutine);
    void EndCoroutine(RunningCoroutine& coroutine);

protected:
    void RefreshRegistration(bool isActive) override;
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override;

private:
    enum Life : uint8_t { kAsleep, kAwake, kBeingDestroyed, kDestroyed };

    std::unique_ptr<Script> m_Script;
    const ScriptClass* m_Class = nullptr;
    std::string m_ClassName;
    std::string m_Name;
    Life m_Life = kAsleep;
    DelayedCall m_StartCall; // pays "Start"
    std::vector<Coroutine> m_Coroutines;
    ListPlace m_FixedUpdatePlace, m_UpdatePlace, m_LateUpdatePlace, m_OnGUIPlace, m_OnRenderObjectPlace;
};

/// The scripts that want "OnGUI" and "OnRenderObject", in the order in which they joined. The GUI and cameras call
/// them.
WalkedList<MonoBehaviour*>& GetGUIScripts();
WalkedList<MonoBehaviour*>& GetRenderObjectScripts();

/// Logs the error that is being handled, with the script that it ended. Null is one that has no component yet.
void ReportScriptException(const MonoBehaviour* component, std::string_view method);
void ReportScriptException(const Script* script, std::string_view method);

ReportedObject DescribeForReport(const Script* script);

/// Runs script code. The engine enters scripts here and nowhere else, so an error ends what runs and nothing more.
/// `source` is the component or the script. Somebody up the stack keeps deleted objects.
template <class Source, class Call> void GuardScriptCall(const Source* source, std::string_view method, Call call) {
    const ReportOwner owner(source);
    try {
        call();
    } catch (...) {
        ReportScriptException(source, method);
    }
}

} // namespace Nuvak
