#include "Tests/Runtime/Engine/Actor.h"

#include "Tests/TestScripts.h"

static Stage* stage = nullptr;

void Actor::Hear(const std::string& message) {
    if (!stage) return; // in a test that takes every script there is
    const std::string line = std::string(GetName()) + "." + message;
    if (stage->notesUpdates || message != "Update") stage->m_Trace += (stage->m_Trace.empty() ? "" : ", ") + line;
    if (const auto part = stage->parts.find(line); part != stage->parts.end()) part->second(*this);
}

IMPLEMENT_SCRIPT(Actor, CalledByName<&Actor::Hear>)

Stage::Stage() {
    RegisterTestScripts<Actor>();
    stage = this;
}

Stage::~Stage() { stage = nullptr; }
