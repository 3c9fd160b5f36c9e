#include "Game/Online/WebRequestHelper.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelFileList.h"
#include "Runtime/Scripting/ImplementScript.h"

#include <algorithm>

static void LogFailure(const std::string& what, const WWW& request) {
    const std::string error = request.GetError();
    if (LevelServer::IsSet())
        Debug::Log(what + " couldn't be downloaded: " + (error.empty() ? "The server sent a web page" : error));
}

void WebRequestHelper::Request() {
    if (LevelServer::IsSet() && !IsListPending()) StartCoroutine(DownloadRoutine());
}

Coroutine WebRequestHelper::DownloadRoutine() {
    ListDone = false;
    const WWW request = m_ListRequest.emplace(LevelServer::RequestList());
    co_yield request;
    m_ListRequest.reset();
    const std::optional<std::string_view> text = LevelServer::ReadText(request);
    if (!text) LogFailure("The list of levels", request);
    Lines = LevelServer::ParseList(text.value_or(""));
    ListDone = text.has_value();
    UpdateLevelNames();
}

void WebRequestHelper::UpdateLevelNames() const {
    ScriptArray<std::string> names;
    for (const LevelServer::ListedLevel& level : Lines) names.Push(ToShownLevelName(level.name));
    for (const std::string& stored : LevelFileList::List(LevelStore::kOnline))
        if (std::ranges::find(names, stored) == names.end()) names.Push(stored);
    GameState::GetLevelNames(LevelStore::kOnline) = std::move(names);
    if (GameState::LevelStoreKind == LevelStore::kOnline) LevelFileList::SelectLevelFile();
}

std::string WebRequestHelper::FindAuthor(std::string_view name) const {
    const auto level = std::ranges::find(Lines, name, &LevelServer::ListedLevel::name);
    return level == Lines.end() ? "" : level->author;
}

Coroutine WebRequestHelper::ItemRoutine(std::string name) {
    CancelItem();
    const WWW request = m_ItemRequest.emplace(LevelServer::RequestLevel(name));
    co_yield request;
    if (m_ItemRequest != request) co_return;
    m_ItemRequest.reset();
    const std::optional<std::string_view> bytes = LevelServer::ReadFile(request);
    if (!bytes) LogFailure("The level '" + name + "'", request);
    Bytes = bytes.value_or("");
    ItemDone = bytes.has_value();
}

void WebRequestHelper::CancelItem() {
    if (m_ItemRequest) m_ItemRequest->Cancel();
    m_ItemRequest.reset();
    ItemDone = false;
}

LevelReading WebRequestHelper::KeepItem(LevelStore& level) const {
    const LevelReading reading = ItemDone ? level.ReadFromData(Bytes) : LevelReading::Unreadable;
    // A level that can't be stored is in the log, and can be ridden all the same.
    if (reading == LevelReading::Done) static_cast<void>(level.Write(LevelStore::kOnline));
    return reading;
}

IMPLEMENT_SCRIPT(WebRequestHelper)
