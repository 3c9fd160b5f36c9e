#include "Runtime/Scripting/SendMessageQueue.h"

#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Scripting/ScriptComponents.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <deque>
#include <mutex>
#include <optional>

namespace Nuvak {

namespace {

/// Messages that keep queuing others don't hold up the frame for ever.
constexpr int kMostMessagesInAFrame = 10'000;

struct QueuedMessage {
    std::string objectName;
    std::string methodName;
    QueuedArgument argument;
};

struct SendMessageQueue {
    std::mutex mutex;
    std::deque<QueuedMessage> messages;

    std::optional<QueuedMessage> Pop() {
        std::scoped_lock lock(mutex);
        if (messages.empty()) return {};
        QueuedMessage message = std::move(messages.front());
        messages.pop_front();
        return message;
    }
};

SendMessageQueue& GetSendMessageQueue() {
    static SendMessageQueue queue;
    return queue;
}

void Deliver(const QueuedMessage& message) {
    const Transform* transform = FindTransformByAbsolutePath(message.objectName);
    const auto send = [&](const auto& argument) {
        return SendMessageToGameObject(*transform->GetGameObject(), message.methodName, argument);
    };
    if (!transform)
        ConsolePrintf("SendMessage: object %s not found!\n", message.objectName.c_str());
    else if (!std::visit(send, message.argument))
        ConsolePrintf("SendMessage: object %s does not have receiver for function %s!\n", message.objectName.c_str(),
                      message.methodName.c_str());
}

} // namespace

void QueueSendMessage(std::string_view objectName, std::string_view methodName, QueuedArgument argument) {
    const std::string* text = std::get_if<std::string>(&argument);
    if (std::vector<uint16_t> units; text && !UTF8ToUTF16String(*text, units)) argument = {};
    SendMessageQueue& queue = GetSendMessageQueue();
    std::scoped_lock lock(queue.mutex);
    queue.messages.push_back({std::string(objectName), std::string(methodName), std::move(argument)});
}

void DeliverQueuedMessages() {
    // One by one, so that other threads can go on queuing while a script runs.
    for (int i = 0; i < kMostMessagesInAFrame; ++i) {
        const std::optional<QueuedMessage> message = GetSendMessageQueue().Pop();
        if (!message) return;
        Deliver(*message);
    }
}

} // namespace Nuvak
