#pragma once

#include <functional>
#include <utility>

namespace Nuvak {

/// Work that goes on over several frames, as the main thread sees it. Whoever lets go of it doesn't stop it.
class AsyncOperation {
public:
    bool IsDone() const { return m_Progress == 1; }
    /// From 0 to 1.
    float GetProgress() const { return m_Progress; }

    /// Of those that wait, the highest comes first.
    int GetPriority() const { return m_Priority; }
    void SetPriority(int priority) { m_Priority = priority; }

    /// The one function that is called when the work is done, or null.
    void SetCompletionCallback(std::function<void()> callback) { m_CompletionCallback = std::move(callback); }
    bool HasCompletionCallback() const { return static_cast<bool>(m_CompletionCallback); }
    void InvokeCompletionCallback() {
        if (m_CompletionCallback) std::exchange(m_CompletionCallback, nullptr)();
    }

protected:
    void SetProgress(float progress) { m_Progress = progress; }

private:
    float m_Progress = 0;
    int m_Priority = 0;
    std::function<void()> m_CompletionCallback;
};

} // namespace Nuvak
