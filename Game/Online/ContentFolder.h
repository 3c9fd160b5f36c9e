// A folder for what the game has downloaded and could download again. Files are read and written beside the frames:
//
//     std::future<std::string> reading = folder.Read("Tune.mp3");
//     co_yield reading;
//     Use(reading.get());
#pragma once

#include "Runtime/Scripting/Coroutine.h"
#include "Runtime/Web/WWW.h"

#include <future>
#include <vector>

using namespace Nuvak;

class ContentFolder {
public:
    enum Form { kAsItCame, kInverted };

    /// The oldest file of a kind goes when there are more bytes of it.
    static constexpr int64_t kMostBytes = 256 << 20;

    /// Below the user's documents. It is made with its first file.
    explicit ContentFolder(std::string_view name) : m_Name(name) {}

    bool Has(std::string_view fileName) const;
    /// The names that end so.
    std::vector<std::string> List(std::string_view ending) const;
    void Remove(std::string_view fileName) const;

    /// Empty when it can't be read.
    std::future<std::string> Read(std::string_view fileName, Form form = kAsItCame) const;
    /// The answer to a request that is done. A failure is in the log.
    std::future<void> Write(std::string_view fileName, const WWW& request, Form form = kAsItCame) const;

private:
    std::string GetPath(std::string_view fileName) const;

    std::string m_Name;
};

namespace Nuvak {
/// Lets a coroutine wait for a future.
template <class Result> void WaitFor(RunningCoroutine& coroutine, const std::future<Result>& work) {
    coroutine.ContinueWhen([&work] { return work.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
}
} // namespace Nuvak
