// A coroutine is a method of a script that waits in between:
//
//     Coroutine Door::Open(float seconds) {        // parameters by value: they outlive the call
//         while (m_Angle < 90) {
//             Turn(90 * Time::GetDeltaTime() / seconds);
//             co_yield nullptr;                    // the next frame
//         }
//         co_yield WaitForSeconds(3);
//         Close();
//     }
//
// StartCoroutine(Open(0.5f)) runs it up to its first wait. It belongs to the script's component and ends with it.
#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <utility>

namespace Nuvak {

class AsyncOperation;
class Coroutine;
class MonoBehaviour;

/// Game time. The next step comes after an update, not in the same frame.
struct WaitForSeconds {
    explicit WaitForSeconds(float seconds) : seconds(seconds) {}
    float seconds;
};
/// The next step comes when the frame has been drawn.
struct WaitForEndOfFrame {};

/// The inner state of a coroutine: whose it is and what it waits for. Other rooms make their operations something to
/// wait for with an overload of WaitFor that arranges for the next step.
class RunningCoroutine {
public:
    RunningCoroutine() = default;
    ~RunningCoroutine() { CancelWait(); }
    RunningCoroutine(const RunningCoroutine&) = delete;
    RunningCoroutine& operator=(const RunningCoroutine&) = delete;

    /// Runs the next step.
    void Continue();

    // What WaitFor chooses from.
    void ContinueInPass(int passes, float delay = 0); ///< DelayedCallPasses
    /// Asks after each update, from the next frame on.
    void ContinueWhen(std::function<bool()> isDone);
    /// Somebody else calls Continue, unless `cancel` was called first: the coroutine has ended.
    void ContinueByCaller(std::function<void()> cancel) { m_CancelWait = std::move(cancel); }

    // What the compiler asks of a coroutine.
    Coroutine get_return_object();
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    template <class Operation> std::suspend_always yield_value(Operation&& operation) {
        WaitFor(*this, std::forward<Operation>(operation));
        return {};
    }
    void return_void() {}
    void unhandled_exception() { throw; }

private:
    friend MonoBehaviour;
    void CancelWait();

    MonoBehaviour* m_Component = nullptr;
    std::function<void()> m_CancelWait;
};

void WaitFor(RunningCoroutine& coroutine, std::nullptr_t);
void WaitFor(RunningCoroutine& coroutine, WaitForSeconds wait);
void WaitFor(RunningCoroutine& coroutine, WaitForEndOfFrame);
/// The next step comes when the operation is done; in the next frame when it is that already, or null.
void WaitFor(RunningCoroutine& coroutine, const std::shared_ptr<AsyncOperation>& operation);

/// What such a method returns: its frame, until it is started or dropped.
class [[nodiscard]] Coroutine {
public:
    using promise_type = RunningCoroutine;

    Coroutine() = default;
    explicit Coroutine(std::coroutine_handle<RunningCoroutine> frame) : m_Frame(frame) {}
    Coroutine(Coroutine&& other) noexcept : m_Frame(std::exchange(other.m_Frame, nullptr)) {}
    Coroutine& operator=(Coroutine&& other) noexcept {
        std::swap(m_Frame, other.m_Frame);
        return *this;
    }
    ~Coroutine() {
        if (m_Frame) m_Frame.destroy();
    }

    explicit operator bool() const { return static_cast<bool>(m_Frame); }
    RunningCoroutine& operator*() const { return m_Frame.promise(); }

private:
    std::coroutine_handle<RunningCoroutine> m_Frame;
};

} // namespace Nuvak
