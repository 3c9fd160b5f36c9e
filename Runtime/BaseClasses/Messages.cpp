#include "Runtime/BaseClasses/Messages.h"

#include <algorithm>

namespace Nuvak {

static_assert(std::ranges::is_sorted(kMessageTable, {}, &MessageTableEntry::name), "IDs follow the order of names");

namespace {

constexpr size_t kMessageCount = kMessageTable.size();

struct ClassMessages {
    std::array<MessageCallback, kMessageCount> callbacks = {};
    MessageCallback defaultCallback = nullptr;
    MessageTest test = nullptr;
};

ClassMessages& GetClassMessages(int classID) {
    static std::array<ClassMessages, kClassIDBound> classes;
    return classes[static_cast<size_t>(classID)];
}

bool IsSentToScripts(size_t messageID) { return kMessageTable[messageID].options & kSentToScripts; }

void InheritMessages(ClassMessages& derived, const ClassMessages& base) {
    for (size_t i = 0; i < kMessageCount; ++i)
        if (!derived.callbacks[i]) derived.callbacks[i] = base.callbacks[i];
    if (!derived.defaultCallback) {
        derived.defaultCallback = base.defaultCallback;
        derived.test = base.test;
    }
}

} // namespace

void RegisterMessageCallback(int classID, MessageIdentifier message, MessageCallback callback) {
    GetClassMessages(classID).callbacks[static_cast<size_t>(message.id)] = callback;
}

void RegisterDefaultMessageCallback(int classID, MessageCallback callback, MessageTest test) {
    GetClassMessages(classID).defaultCallback = callback;
    GetClassMessages(classID).test = test;
}

void FinishMessageRegistration() {
    for (const int classID : CollectDerivedClassIDs(Object::kClassID, false)) {
        ClassMessages& messages = GetClassMessages(classID);
        for (int base = FindRegisteredClass(classID)->baseID; base > 0; base = FindRegisteredClass(base)->baseID)
            InheritMessages(messages, GetClassMessages(base));
        for (size_t i = 0; i < kMessageCount; ++i)
            handledMessages[static_cast<size_t>(classID)][i] =
                messages.callbacks[i] || (messages.defaultCallback && IsSentToScripts(i));
    }
}

void SetHandlesMessage(int classID, MessageIdentifier message, bool handles) {
    handledMessages[static_cast<size_t>(classID)][static_cast<size_t>(message.id)] = handles;
}

bool CanHandleMessage(Object& receiver, MessageIdentifier message) {
    const ClassMessages& messages = GetClassMessages(receiver.GetClassID());
    const auto messageID = static_cast<size_t>(message.id);
    if (messages.callbacks[messageID]) return true;
    return messages.defaultCallback && IsSentToScripts(messageID) && messages.test(receiver, message);
}

void DispatchMessageToObject(Object& receiver, MessageIdentifier message, const MessageData& data) {
    if (!HasMessageCallback(receiver.GetClassID(), message)) return;
    const ClassMessages& messages = GetClassMessages(receiver.GetClassID());
    const MessageCallback own = messages.callbacks[static_cast<size_t>(message.id)];
    (own ? own : messages.defaultCallback)(receiver, message, data);
}

} // namespace Nuvak
