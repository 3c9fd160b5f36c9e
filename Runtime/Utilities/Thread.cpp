#include "Runtime/Utilities/Thread.h"

#include "Runtime/Utilities/Assert.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <thread>

namespace Nuvak {

static std::atomic<std::thread::id> mainThread;

void RecordMainThread() { mainThread = std::this_thread::get_id(); }

bool CurrentThreadIsMainThread() { return mainThread.load() == std::this_thread::get_id(); }

bool MayBeMainThread() { return CurrentThreadIsMainThread() || mainThread.load() == std::thread::id(); }

Thread::~Thread() {
    if (!m_IsJoinable) return;
    ReportMessage("***Thread was not cleaned up!***");
    Join(true);
}

bool Thread::Run(std::function<void()> function, size_t stackSize) {
    Join();
    m_Function = std::move(function);
    m_IsQuitRequested = false;
    m_IsRunning = true;

    const auto runFunction = [](void* argument) -> void* {
        Thread& thread = *static_cast<Thread*>(argument);
        thread.m_Function();
        thread.m_IsRunning = false;
        return nullptr;
    };
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    if (stackSize != 0) pthread_attr_setstacksize(&attributes, stackSize);
    const int result = pthread_create(&m_Handle, &attributes, runFunction, this);
    pthread_attr_destroy(&attributes);

    m_IsJoinable = result == 0;
    if (!m_IsJoinable) {
        m_IsRunning = false;
        ReportMessage(FormatString("Error creating a thread: %d", result));
    }
    return m_IsJoinable;
}

void Thread::Join(bool requestQuit) {
    if (!m_IsJoinable) return;
    if (requestQuit) RequestQuit();
    m_IsJoinable = false;
    if (const int result = pthread_join(m_Handle, nullptr); result != 0)
        ReportMessage(FormatString("Error joining threads: %d", result));
}

} // namespace Nuvak
