#include "Runtime/Scripting/MonoBehaviour.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/ScriptAdder.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Scripting/Script.h"
#include "Runtime/Scripting/ScriptComponents.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Thread.h"

#include <algorithm>

namespace Nuvak {

WalkedList<MonoBehaviour*>& GetGUIScripts() {
    static auto* scripts = new WalkedList<MonoBehaviour*>; // outlives every script with static storage
    return *scripts;
}

WalkedList<MonoBehaviour*>& GetRenderObjectScripts() {
    static auto* scripts = new WalkedList<MonoBehaviour*>;
    return *scripts;
}

/// Scripts are made and filled on the loading thread, where nothing may be loaded for a report.
static std::string GetOwnerName(const MonoBehaviour& component) {
    if (CurrentThreadIsMainThread()) return std::string(component.GetName());
    const GameObject* gameObject = component.FindLoadedGameObject();
    return gameObject ? std::string(gameObject->GetName()) : "";
}

void ReportScriptException(const MonoBehaviour* component, std::string_view method) {
    std::string message = "Unknown error";
    SourceLine where;
    try {
        throw;
    } catch (const ScriptException& error) {
        message = error.what();
        where = error.FindScriptLine();
    } catch (const std::exception& error) {
        message = error.what();
    } catch (...) {
    }
    std::string place(method);
    if (component) place = component->GetScriptClassName() + "." + place + " (" + GetOwnerName(*component) + ")";
    ReportMessageImpl({.message = message,
                       .stackTrace = place,
                       .shortTrace = place.c_str(),
                       .file = where.file,
                       .line = where.line,
                       .mode = kLogException,
                       .instanceID = component ? component->GetInstanceID() : 0,
                       .isPrintedOnce = true});
}

ReportedObject DescribeForReport(const Script* script) { return DescribeForReport(&script->GetMonoBehaviour()); }

void ReportScriptException(const Script* script, std::string_view method) {
    ReportScriptException(&script->GetMonoBehaviour(), method);
}

MonoBehaviour::MonoBehaviour() = default;
MonoBehaviour::~MonoBehaviour() = default;

void MonoBehaviour::InitializeClass() {
    SetScriptAdder(AddScriptComponentByName);
    RegisterDefaultMessageCallback(
        kClassID,
        [](Object& receiver, MessageIdentifier message, const MessageData& data) {
            static_cast<MonoBehaviour&>(receiver).HandleEngineMessage(message, data);
        },
        [](Object& receiver, MessageIdentifier message) {
            return static_cast<MonoBehaviour&>(receiver).HandlesMessage(message);
        });
}

// The script

void MonoBehaviour::AssignScript(const ScriptClass& scriptClass) {
    RefreshRegistration(false);
    m_Coroutines.clear();
    m_Script = nullptr;
    m_Life = kAsleep;
    m_Class = &scriptClass;
    m_ClassName = scriptClass.name;
    GuardScriptCall(this, m_ClassName, [&] {
        m_Script = scriptClass.create();
        m_Script->m_Component = this;
        m_Script->m_OwesStart = scriptClass.Start != nullptr;
    });
}

std::string_view MonoBehaviour::GetName() const { return GetGameObject() ? Super::GetName() : m_Name; }

void MonoBehaviour::SetName(std::string_view name) {
    if (GetGameObject())
        Super::SetName(name);
    else
        m_Name = name;
}

std::string MonoBehaviour::GetDisplayName() const {
    return m_Script ? m_ClassName + " (Script)" : Super::GetDisplayName();
}

bool MonoBehaviour::DependsOn(const Component& other) const {
    return m_Script && std::ranges::any_of(m_Class->requiredComponents,
                                           [&](const auto& getType) { return IsComponentOfType(other, getType()); });
}

bool MonoBehaviour::IsSameKindAs(const Component& other) const {
    return other.GetClassID() == kClassID && static_cast<const MonoBehaviour&>(other).m_Class == m_Class;
}

template <class TransferFunction> void MonoBehaviour::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_ClassName, "m_Script");
    transfer.Transfer(m_Name, "m_Name");

    if constexpr (TransferFunction::kIsReading) {
        const ScriptClass* scriptClass = FindScriptClassByName(m_ClassName);
        if (scriptClass && scriptClass->create) {
            if (!m_Script || m_Class != scriptClass) AssignScript(*scriptClass);
        } else {
            m_Script = nullptr;
            ReportWarning("The referenced script on this Behaviour is missing!\nHere Game/Scripts.cpp lists no '" +
                              m_ClassName + "'.",
                          GetInstanceID());
        }
    }
    if (!m_Script) {
        if constexpr (TransferFunction::kIsReading) transfer.Skip(transfer.GetBytesLeft());
        return;
    }
    try {
        (m_Script.get()->*std::get<ScriptTransfer<TransferFunction>>(m_Class->transfers))(transfer);
    } catch (...) {
        ReportScriptException(this, "Transfer");
        m_Script = nullptr;
    }
}

// Life

void MonoBehaviour::Awake(AwakeMode mode) {
    const KeepDeletedObjects keep;
    if (m_Script && m_Life == kAsleep && IsActive()) {
        m_Life = kAwake;
        if (m_Class->Awake) GuardScriptCall(this, "Awake", [&] { m_Class->Awake(*m_Script); });
    }
    Super::Awake(mode);
}

void MonoBehaviour::RefreshRegistration(bool isActive) { Super::RefreshRegistration(isActive && m_Life == kAwake); }

void MonoBehaviour::RegisterWithManagers() {
    const KeepDeletedObjects keep;
    Script* script = m_Script.get();
    if (m_Class->updateFixed) GetFixedBehaviourManager().Join(m_FixedUpdatePlace, script, m_Class->updateFixed);
    if (m_Class->update) GetBehaviourManager().Join(m_UpdatePlace, script, m_Class->update);
    if (m_Class->updateLate) GetLateBehaviourManager().Join(m_LateUpdatePlace, script, m_Class->updateLate);
    if (m_Class->OnGUI) GetGUIScripts().Join(m_OnGUIPlace, this);
    if (m_Class->OnRenderObject) GetRenderObjectScripts().Join(m_OnRenderObjectPlace, this);
    if (script->m_OwesStart)
        m_StartCall =
            GetDelayedCallManager().ScheduleCall(this, -10, kFrameStart | kAfterUpdates, [this] { PayStart(); });
    if (m_Class->OnEnable) GuardScriptCall(this, "OnEnable", [&] { m_Class->OnEnable(*script); });
}

void MonoBehaviour::UnregisterFromManagers() {
    const KeepDeletedObjects keep;
    GetFixedBehaviourManager().Leave(m_FixedUpdatePlace);
    GetBehaviourManager().Leave(m_UpdatePlace);
    GetLateBehaviourManager().Leave(m_LateUpdatePlace);
    GetGUIScripts().Leave(m_OnGUIPlace);
    GetRenderObjectScripts().Leave(m_OnRenderObjectPlace);
    if (m_Script->m_OwesStart) GetDelayedCallManager().CancelCall(m_StartCall);
    if (m_Class->OnDisable) GuardScriptCall(this, "OnDisable", [&] { m_Class->OnDisable(*m_Script); });
}

void MonoBehaviour::PayStart() {
    if (!m_Script->m_OwesStart || !IsRegistered()) return;
    m_Script->m_OwesStart = false;
    GetDelayedCallManager().CancelCall(m_StartCall);
    GuardScriptCall(this, "Start", [&] { StartCoroutine(m_Class->Start(*m_Script)); });
}

void MonoBehaviour::PayStartBeforeUpdate(Script& script, void (*update)(void* script)) {
    script.m_Component->PayStart();
    if (script.m_Component->IsRegistered()) update(&script);
}

void MonoBehaviour::WillDestroy() {
    const KeepDeletedObjects keep;
    Super::WillDestroy();
    if (IsBeingDestroyed()) return;
    const bool wasAwake = std::exchange(m_Life, kBeingDestroyed) == kAwake;
    RefreshRegistration(false); // does nothing unless "OnDisable" enabled it again
    if (wasAwake && m_Class->OnDestroy) GuardScriptCall(this, "OnDestroy", [&] { m_Class->OnDestroy(*m_Script); });
    m_Life = kDestroyed;
}

// Messages and calls

bool MonoBehaviour::HandlesMessage(MessageIdentifier message) const {
    return m_Script && m_Class->engineMessages[static_cast<size_t>(message.id)];
}

void MonoBehaviour::HandleEngineMessage(MessageIdentifier message, const MessageData& data) {
    if (!HandlesMessage(message)) return;
    const KeepDeletedObjects keep;
    PayStart();
    const bool mustBeEnabled = (message.GetEntry().options & kSentToEnabledScripts) == kSentToEnabledScripts;
    if (m_Life != kAwake || (mustBeEnabled && !IsRegistered())) return;
    GuardScriptCall(this, message.GetEntry().name,
                    [&] { m_Class->engineMessages[static_cast<size_t>(message.id)](*m_Script, data); });
}

int MonoBehaviour::GetSupportedMessages() {
    return (HandlesMessage("OnCollisionStay") ? kWantsCollisionStay : 0) |
           (HandlesMessage("OnCollisionEnter") || HandlesMessage("OnCollisionExit") ? kWantsCollisionEnterExit : 0) |
           (HandlesMessage("OnWillRenderObject") ? kWantsWillRenderObject : 0);
}

void MonoBehaviour::CallOnRenderObject() {
    const KeepDeletedObjects keep;
    PayStart();
    if (IsRegistered()) GuardScriptCall(this, "OnRenderObject", [&] { m_Class->OnRenderObject(*m_Script); });
}

void MonoBehaviour::CallOnRenderImage(RenderTexture* source, RenderTexture* destination) {
    const KeepDeletedObjects keep;
    GuardScriptCall(this, "OnRenderImage", [&] { m_Class->OnRenderImage(*m_Script, source, destination); });
}

bool MonoBehaviour::CallMethodByName(std::string_view name, const ScriptArgument& argument) {
    const NamedScriptMethod* method = m_Life == kAwake ? m_Class->LookUpMethodByName(name) : nullptr;
    if (!method || !argument.Fits(method->parameter)) return false;
    const KeepDeletedObjects keep;
    GuardScriptCall(this, name, [&] { StartCoroutine(method->call(*m_Script, argument)); });
    return true;
}

void MonoBehaviour::StartCoroutine(Coroutine coroutine) {
    if (!coroutine) return;
    if (m_Life == kDestroyed) throw NullReferenceException();
    RunningCoroutine& running = *coroutine;
    running.m_Component = this;
    m_Coroutines.push_back(std::move(coroutine));
    running.Continue();
}

void MonoBehaviour::EndCoroutine(RunningCoroutine& coroutine) {
    std::erase_if(m_Coroutines, [&](const Coroutine& other) { return &*other == &coroutine; });
}

IMPLEMENT_CLASS(MonoBehaviour)

} // namespace Nuvak
