#include "Benchmarks/Pairs.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/Web/Download.h"
#include "Runtime/Web/Packer.h"
#include "Runtime/Web/WWW.h"
#include "Tests/DataFolder.h"
#include "Tests/Runtime/Web/Filler.h"
#include "Tests/TestServer.h"

#include <curl/curl.h>
#include <lzma.h>

#include <future>
#include <thread>

using namespace Nuvak;

namespace {

constexpr size_t kDownloadSize = 50 << 20, kUnpackedSize = 16 << 20;

/// Into memory that is ready for all of it.
void DownloadAlone(const std::string& url) {
    std::string bytes;
    bytes.reserve(kDownloadSize);
    CURL* curl = curl_easy_init();
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &bytes);
    curl_easy_setopt(
        curl, CURLOPT_WRITEFUNCTION, +[](char* piece, size_t, size_t size, void* to) {
            static_cast<std::string*>(to)->append(piece, size);
            return size;
        });
    if (curl_easy_perform(curl) != CURLE_OK || bytes.size() != kDownloadSize) std::abort();
    curl_easy_cleanup(curl);
}

void UnpackAlone(const std::string& compressed, size_t size) {
    const auto bytes = std::make_unique_for_overwrite<uint8_t[]>(size);
    lzma_stream stream = LZMA_STREAM_INIT;
    if (lzma_alone_decoder(&stream, UINT64_MAX) != LZMA_OK) std::abort();
    stream.next_in = reinterpret_cast<const uint8_t*>(compressed.data());
    stream.avail_in = compressed.size();
    stream.next_out = bytes.get();
    stream.avail_out = size;
    if (lzma_code(&stream, LZMA_FINISH) != LZMA_STREAM_END) std::abort();
    lzma_end(&stream);
}

/// Looks far more often than frames would, so that the time is the work's own.
template <class Request> void WaitUntilDone(const Request& request) {
    while (!request.IsDone()) std::this_thread::sleep_for(std::chrono::microseconds(250));
}

void CompareDownloads() {
    const std::string body = MakeFiller(kDownloadSize);
    TestServer server;
    server.Serve("/file", {.stream = [&](const TestServer::Send& send) { send(body); }, .claimedSize = body.size()});
    ComparePairs(
        "Download of 50 MB", 1.2, 21,
        [&] {
            const WWW request(server / "file");
            WaitUntilDone(request);
            if (request.GetBytes().size() != kDownloadSize) std::abort();
        },
        [&] { DownloadAlone(server / "file"); });
}

void CompareUnpacking() {
    const std::string plain = JoinWithDirectory({{"file", MakeFiller(kUnpackedSize)}});
    const std::string compressed = Compress(plain), pack = MakePackHeader({}, 0) + compressed;
    ComparePairs(
        "Unpacking of 16 MB", 1.2, 11,
        [&] {
            constexpr size_t kPiece = 16 << 10;
            Download download("", SIZE_MAX);
            download.OnResponse(pack.size(), {});
            for (size_t i = 0; i < pack.size(); i += kPiece) download.OnData(std::string_view(pack).substr(i, kPiece));
            download.OnEnd("");
            WaitUntilDone(download);
            if (download.GetUnpackedFiles().size() != 1) std::abort();
        },
        [&] { UnpackAlone(compressed, plain.size()); });
}

} // namespace

// The pairs are timed on a thread of their own, while the main thread runs frames at their real pace.
void BenchmarkDownloads() {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    const DataFolder data(R"(
BuildSettings: {levels: [Levels/Empty]}
PlayerSettings: {defaultScreenWidth: 16, defaultScreenHeight: 16}
--- # Levels/Empty
objects: []
)");
    const auto player = Player::Start(data.GetPath());
    const auto pairs = std::async(std::launch::async, [] {
        CompareDownloads();
        CompareUnpacking();
    });
    std::vector<double> frames;
    while (pairs.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        frames.push_back(MillisecondsOf([&] { player->RunFrame(); }));
    ReportFigure("Frames meanwhile, median", Median(frames), "ms");
    ReportFigure("Frames meanwhile, longest", std::ranges::max(frames), "ms");
}
