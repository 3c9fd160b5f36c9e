// Native code that is called from outside of the frame must not call scripts. It queues a message instead, which the
// next frame delivers after its late updates.
#pragma once

#include <string>
#include <string_view>
#include <variant>

namespace Nuvak {

using QueuedArgument = std::variant<std::string, int, float>;

/// Any thread may queue. The method is called on every script of the first active game object with that name or path.
void QueueSendMessage(std::string_view objectName, std::string_view methodName, QueuedArgument argument = {});

/// Calls the methods, in the order of queuing, and those that are queued meanwhile.
void DeliverQueuedMessages();

} // namespace Nuvak
