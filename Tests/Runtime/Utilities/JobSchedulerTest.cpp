#include "Runtime/Utilities/JobScheduler.h"

#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

TEST(JobScheduler, AGroupIsDoneWhenTheWaitEnds) {
    const auto increment = [](void* number) -> void* { return &++*static_cast<int*>(number); };
    for (const int workers : {0, 1, 4}) {
        JobScheduler scheduler(workers);
        std::vector<int> numbers(200);
        for (int round = 1; round <= 20; ++round) {
            const int group = scheduler.CreateJobGroup();
            void* last = nullptr;
            for (int& number : numbers)
                scheduler.SubmitOrRunJob(group, increment, &number, &number == &numbers.back() ? &last : nullptr);
            scheduler.WaitForGroup(group);
            ASSERT_THAT(numbers, testing::Each(round));
            ASSERT_EQ(last, &numbers.back());
        }
    }
}

TEST(JobScheduler, HasFourGroups) {
    JobScheduler scheduler(0);
    const ReportedMessages reported;
    for (const int expected : {0, 1, 2, 3, -1}) EXPECT_EQ(scheduler.CreateJobGroup(), expected);
    EXPECT_FALSE(scheduler.SubmitOrRunJob(-1, nullptr, nullptr));
    scheduler.WaitForGroup(2);
    EXPECT_EQ(scheduler.CreateJobGroup(), 2);
    EXPECT_THAT(reported.messages, testing::ElementsAre("JobScheduler: too many job groups", "Invalid job group ID"));
}

TEST(ThreadSafeQueue, KeepsItsOrderWhenItGrowsAndWhenItIsFull) {
    ThreadSafeQueue<int> growing;
    for (int i = 0; i < 200; ++i) {
        growing.Push(2 * i);
        growing.Push(2 * i + 1);
        ASSERT_EQ(growing.TryPop(), i);
    }

    ThreadSafeQueue<int> narrow(1);
    EXPECT_FALSE(narrow.TryPop());
    EXPECT_TRUE(narrow.TryPush(0));
    EXPECT_FALSE(narrow.TryPush(0));
    Thread writer;
    writer.Run([&] {
        for (int i = 1; i < 100; ++i) narrow.Push(i);
    });
    for (int i = 0; i < 100; ++i) EXPECT_EQ(narrow.PopBlocking(), i);
    writer.Join();
}
