// Runs small independent jobs on worker threads. Jobs belong to groups; whoever waits for a group works too.
//
//     const int group = scheduler.CreateJobGroup();
//     for (Task& task : tasks) scheduler.SubmitOrRunJob(group, &Run, &task);
//     scheduler.WaitForGroup(group);
#pragma once

#include "Runtime/Utilities/Thread.h"
#include "Runtime/Utilities/ThreadSafeQueue.h"

#include <array>
#include <deque>

namespace Nuvak {

/// One thread submits and waits.
class JobScheduler {
public:
    using JobFunction = void* (*)(void* userData);

    /// The workers start with the first job. Without any, jobs run as they are submitted.
    explicit JobScheduler(int workerCount) : m_WorkerCount(workerCount) {}
    /// Jobs that are still queued run first.
    ~JobScheduler();

    /// -1, with a report, when all are in use.
    int CreateJobGroup();
    /// False, with a report, when there is no such group.
    bool SubmitOrRunJob(int group, JobFunction function, void* userData, void** result = nullptr);
    /// Returns when all its jobs are done, and frees the group.
    void WaitForGroup(int group);

private:
    struct Group {
        bool isFree = true;
        int unfinishedJobs = 0; // under m_Mutex
    };
    struct Job {
        JobFunction function = nullptr; // null ends a worker
        void* userData = nullptr;
        void** result = nullptr;
        Group* group = nullptr;
    };

    Group* FindGroup(int group);
    void StartWorkers();
    void ProcessJob(const Job& job);

    int m_WorkerCount;
    std::deque<Thread> m_Workers;
    ThreadSafeQueue<Job> m_Queue;
    std::array<Group, 4> m_Groups;
    std::mutex m_Mutex;
    std::condition_variable m_GroupFinished;
};

} // namespace Nuvak
