#include "Runtime/Scripting/Coroutine.h"

#include "Runtime/Loading/AsyncOperation.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

Coroutine RunningCoroutine::get_return_object() {
    return Coroutine(std::coroutine_handle<RunningCoroutine>::from_promise(*this));
}

void RunningCoroutine::Continue() {
    const KeepDeletedObjects keep; // the component, and with it this coroutine, may end in this step
    m_CancelWait = nullptr;
    const auto frame = std::coroutine_handle<RunningCoroutine>::from_promise(*this);
    GuardScriptCall(m_Component, "coroutine", [&] { frame.resume(); });
    if (frame.done()) m_Component->EndCoroutine(*this);
}

void RunningCoroutine::CancelWait() {
    if (m_CancelWait) std::exchange(m_CancelWait, nullptr)();
}

void RunningCoroutine::ContinueInPass(int passes, float delay) {
    const DelayedCall call = GetDelayedCallManager().ScheduleCall(m_Component, delay, passes, [this] { Continue(); });
    m_CancelWait = [call] { GetDelayedCallManager().CancelCall(call); };
}

void RunningCoroutine::ContinueWhen(std::function<bool()> isDone) {
    const DelayedCall call = GetDelayedCallManager().ScheduleRepeatedCall(m_Component, kAfterUpdates | kNotInThisFrame,
                                                                          [this, isDone = std::move(isDone)] {
                                                                              if (!isDone()) return;
                                                                              CancelWait();
                                                                              Continue();
                                                                          });
    m_CancelWait = [call] { GetDelayedCallManager().CancelCall(call); };
}

void WaitFor(RunningCoroutine& coroutine, std::nullptr_t) { coroutine.ContinueInPass(kAfterUpdates | kNotInThisFrame); }

void WaitFor(RunningCoroutine& coroutine, WaitForSeconds wait) {
    coroutine.ContinueInPass(kAfterUpdates | kNotInThisFrame, wait.seconds);
}

void WaitFor(RunningCoroutine& coroutine, WaitForEndOfFrame) { coroutine.ContinueInPass(kFrameEnd); }

void WaitFor(RunningCoroutine& coroutine, const std::shared_ptr<AsyncOperation>& operation) {
    if (!operation || operation->IsDone()) return WaitFor(coroutine, nullptr);
    if (operation->HasCompletionCallback()) {
        ReportMessage("This asynchronous operation is already being yielded from another coroutine. An asynchronous "
                      "operation can only be yielded once.");
        return WaitFor(coroutine, nullptr);
    }
    operation->SetCompletionCallback([&coroutine] { coroutine.Continue(); });
    coroutine.ContinueByCaller([operation] { operation->SetCompletionCallback(nullptr); });
}

} // namespace Nuvak
