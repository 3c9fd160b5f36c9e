#include "Runtime/Utilities/JobScheduler.h"

#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

JobScheduler::~JobScheduler() {
    for (size_t i = 0; i < m_Workers.size(); ++i) m_Queue.Push({});
    for (Thread& worker : m_Workers) worker.Join();
}

void JobScheduler::StartWorkers() {
    const auto work = [this] {
        for (Job job = m_Queue.PopBlocking(); job.function; job = m_Queue.PopBlocking()) ProcessJob(job);
    };
    while (std::ssize(m_Workers) < m_WorkerCount) {
        if (m_Workers.emplace_back().Run(work)) continue;
        m_Workers.pop_back();
        m_WorkerCount = static_cast<int>(m_Workers.size());
    }
}

int JobScheduler::CreateJobGroup() {
    const auto group = std::ranges::find_if(m_Groups, &Group::isFree);
    if (group == m_Groups.end()) {
        ReportMessage("JobScheduler: too many job groups");
        return -1;
    }
    group->isFree = false;
    return static_cast<int>(group - m_Groups.begin());
}

JobScheduler::Group* JobScheduler::FindGroup(int group) {
    if (group >= 0 && group < std::ssize(m_Groups)) return &m_Groups[group];
    ReportMessage("Invalid job group ID");
    return nullptr;
}

bool JobScheduler::SubmitOrRunJob(int group, JobFunction function, void* userData, void** result) {
    const Job job = {function, userData, result, FindGroup(group)};
    if (!job.group) return false;
    StartWorkers();
    {
        const std::lock_guard lock(m_Mutex);
        ++job.group->unfinishedJobs;
    }
    m_Workers.empty() ? ProcessJob(job) : m_Queue.Push(job);
    return true;
}

void JobScheduler::ProcessJob(const Job& job) {
    void* result = job.function(job.userData);
    if (job.result) *job.result = result;
    const std::lock_guard lock(m_Mutex);
    if (--job.group->unfinishedJobs == 0) m_GroupFinished.notify_one();
}

void JobScheduler::WaitForGroup(int index) {
    Group* group = FindGroup(index);
    if (!group) return;
    while (const std::optional<Job> job = m_Queue.TryPop()) ProcessJob(*job);
    std::unique_lock lock(m_Mutex);
    m_GroupFinished.wait(lock, [&] { return group->unfinishedJobs == 0; });
    group->isFree = true;
}

} // namespace Nuvak
