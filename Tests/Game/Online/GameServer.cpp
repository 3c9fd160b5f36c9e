#include "Tests/Game/Online/GameServer.h"

#include "Game/Levels/LevelStore.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Web/Digests.h"

#include <numeric>

namespace {

std::string Get(const TestServer::Request& request, const std::string& name) {
    return request.values.contains(name) ? request.values.at(name) : "";
}

bool IsSigned(const TestServer::Request& request, const std::string& value) {
    return Get(request, "hash") == MD5HexString(Get(request, value) + "ridgeline-rider");
}

} // namespace

GameServer::GameServer() {
    Handle("/levels", [this](const Request&) { return List(); });
    Handle("/levels/", [this](const Request& request) {
        const auto file = m_Files.find(GetFileNamePart(request.path));
        return file == m_Files.end() ? Answer{.status = 404} : Answer{.body = file->second};
    });
    Handle("/upload", std::bind_front(&GameServer::Upload, this));
    Handle("/time", std::bind_front(&GameServer::NoteTime, this));
    Handle("/rating", std::bind_front(&GameServer::Rate, this));
    Handle("/rate", std::bind_front(&GameServer::Rate, this));
}

void GameServer::AddLevel(const std::string& name, const std::string& bytes) { m_Files[name + ".lvl"] = bytes; }

// A level's file ends with its author, behind a byte that counts his letters.
TestServer::Answer GameServer::List() const {
    std::string lines;
    for (const auto& [name, bytes] : m_Files) {
        size_t length = 0;
        while (length + 1 < bytes.size() && static_cast<uint8_t>(bytes[bytes.size() - 1 - length]) != length) ++length;
        lines += name + " ;" + bytes.substr(bytes.size() - length) + '\n';
    }
    return {.body = lines};
}

TestServer::Answer GameServer::Upload(const Request& request) {
    if (request.method != "POST" || !IsSigned(request, "name")) return {.body = "bad request"};
    if (Get(request, "file").size() > LevelStore::kLargestFile) return {.body = "file too big"};
    return {.body = m_Files.emplace(Get(request, "name"), Get(request, "file")).second ? "ok" : "name taken"};
}

TestServer::Answer GameServer::NoteTime(const Request& request) {
    if (!IsSigned(request, "time")) return {.status = 403};
    const float time = std::stof(Get(request, "time"));
    float& record = m_Records.emplace(Get(request, "level"), time).first->second;
    record = std::min(record, time);
    return {.body = Convert::ToText(record)};
}

TestServer::Answer GameServer::Rate(const Request& request) {
    if (!IsSigned(request, "level")) return {.status = 403};
    std::vector<int>& stars = m_Stars[Get(request, "level")];
    if (request.path == "/rate") stars.push_back(std::stoi(Get(request, "stars")));
    return {.body =
                Convert::ToText(std::accumulate(stars.begin(), stars.end(), 0.0f) / std::max<size_t>(stars.size(), 1))};
}
