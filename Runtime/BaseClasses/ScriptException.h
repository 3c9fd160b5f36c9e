#pragma once

#include <source_location>
#include <stdexcept>
#include <string>

/// An error that a script meets: it ends the running message or coroutine step, the host logs it and the game goes on.
/// Members of engine classes that are there for scripts throw it too.
class ScriptException : public std::runtime_error {
public:
    explicit ScriptException(const std::string& message, std::source_location where = std::source_location::current())
        : std::runtime_error(message), m_Where(where) {}

    const std::source_location& GetWhere() const { return m_Where; }

private:
    std::source_location m_Where;
};
