#pragma once

#include "Runtime/Utilities/LogReporter.h"

#include <string>
#include <vector>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// Collects what the engine reports while it lives: `EXPECT_THAT(reported.messages, ElementsAre(...))`.
class ReportedMessages {
public:
    ReportedMessages() {
        SetLogCallback([this](std::string_view message, std::string_view, LogType) { messages.emplace_back(message); });
    }
    ~ReportedMessages() { SetLogCallback(nullptr); }
    ReportedMessages(const ReportedMessages&) = delete;
    ReportedMessages& operator=(const ReportedMessages&) = delete;

    std::vector<std::string> messages;
};

} // namespace Tests
} // namespace Nuvak
