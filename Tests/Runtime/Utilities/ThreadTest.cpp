// Also runs under the thread sanitiser.

#include "Runtime/Utilities/Thread.h"

#include "Runtime/Utilities/Mutex.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <thread>

TEST(Thread, RunsUntilItIsAskedToQuit) {
    Thread thread;
    thread.Join();
    bool sawMainThread = true;
    ASSERT_TRUE(thread.Run(
        [&] {
            sawMainThread = CurrentThreadIsMainThread();
            while (!thread.IsQuitRequested()) std::this_thread::yield();
        },
        512 * 1024));
    EXPECT_TRUE(thread.IsRunning());
    thread.Join(true);
    EXPECT_FALSE(thread.IsRunning());
    EXPECT_FALSE(sawMainThread);
    EXPECT_TRUE(CurrentThreadIsMainThread());

    ASSERT_TRUE(thread.Run([&] { EXPECT_FALSE(thread.IsQuitRequested()); })) << "it can run again";
    thread.Join();
}

TEST(Thread, ForgottenThreadIsReportedAndEnded) {
    const ReportedMessages reported;
    bool hasEnded = false;
    {
        Thread thread;
        ASSERT_TRUE(thread.Run([&] {
            while (!thread.IsQuitRequested()) std::this_thread::yield();
            hasEnded = true;
        }));
    }
    EXPECT_TRUE(hasEnded);
    EXPECT_THAT(reported.messages, testing::ElementsAre("***Thread was not cleaned up!***"));
}

TEST(Thread, MutexIsLockedForOtherThreadsOnly) {
    Mutex mutex;
    const std::scoped_lock outer(mutex), inner(mutex);
    EXPECT_FALSE(mutex.IsLocked());
    std::thread([&] { EXPECT_TRUE(mutex.IsLocked()); }).join();
}
