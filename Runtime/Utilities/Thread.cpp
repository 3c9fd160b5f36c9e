#include "Runtime/Utilities/Thread.h"

#include <atomic>
#include <thread>

static std::atomic<std::thread::id> mainThread;

void RecordMainThread() { mainThread = std::this_thread::get_id(); }

bool CurrentThreadIsMainThread() { return mainThread.load() == std::this_thread::get_id(); }
