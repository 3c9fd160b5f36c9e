#include "Game/Online/WebRequestHelper.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelFileList.h"
#include "Runtime/Scripting/ImplementScript.h"

#include <algorithm>

void WebRequestHelper::Request() {
    if (LevelServer::IsSet() && !m_IsListPending) StartCoroutine(DownloadRoutine());
}

Coroutine WebRequestHelper::DownloadRoutine() {
    m_IsListPending = true;
    const WWW request = LevelServer::RequestList();
    co_yield request;
    m_IsListPending = false;
    const std::optional<std::string_view> text = LevelServer::ReadText(request);
    Failed = !text;
    if (Failed) LevelServer::LogFailure("The list of levels", request);
    Lines = LevelServer::ParseList(text.value_or(""));
    UpdateLevelNames();
}

void WebRequestHelper::UpdateLevelNames() const {
    ScriptArray<std::string> names;
    for (const LevelServer::ListedLevel& level : Lines) names.Push(ToShownLevelName(level.name));
    for (const std::string& stored : LevelFileList::List(LevelStore::kOnline))
        if (std::ranges::find(names, stored) == names.end()) names.Push(stored);
    GameState::GetLevelNames(LevelStore::kOnline) = std::move(names);
    if (GameState::ChosenLevelKind == LevelStore::kOnline) LevelFileList::SelectLevelFile();
}

std::string WebRequestHelper::FindAuthor(std::string_view name) const {
    const auto level = std::ranges::find(Lines, name, &LevelServer::ListedLevel::name);
    return level == Lines.end() ? "" : level->author;
}

void WebRequestHelper::RequestItem(std::string name, Receiver receiver) {
    CancelItem();
    m_PendingItem = std::move(name);
    StartCoroutine(ItemRoutine(std::move(receiver)));
}

Coroutine WebRequestHelper::ItemRoutine(Receiver receiver) {
    const WWW request = m_ItemRequest.emplace(LevelServer::RequestLevel(m_PendingItem));
    co_yield request;
    if (m_ItemRequest != request) co_return;
    LevelStore level(std::exchange(m_PendingItem, {}));
    m_ItemRequest.reset();

    const std::optional<std::string_view> bytes = LevelServer::ReadFile(request);
    if (!bytes) LevelServer::LogFailure("The level '" + level.LevelName + "'", request);
    const LevelReading reading = bytes ? level.ReadFromData(*bytes) : LevelReading::Unreadable;
    // A level that can't be stored is in the log, and can be ridden all the same.
    if (reading == LevelReading::Done) static_cast<void>(level.Write(LevelStore::kOnline));
    receiver(reading, level);
}

void WebRequestHelper::CancelItem() {
    if (m_ItemRequest) m_ItemRequest->Cancel();
    m_ItemRequest.reset();
    m_PendingItem.clear();
}

IMPLEMENT_SCRIPT(WebRequestHelper)
