#pragma once

#include "Game/Online/ContentFolder.h"
#include "Game/Online/LevelServer.h"
#include "NuvakEngine/NuvakEngine.h"

/// Puts one of the server's pictures on a billboard, as the texture of its second material. Each is downloaded once.
/// When the server fails it takes any stored one; without those, or without a server, the billboard stays as it is.
class RemoteContentDownloader : public Script {
public:
    std::string LinkUrl; ///< what the picture is about
    SCRIPT_FIELDS(LinkUrl)

    void Start();
    void OpenLink();

private:
    Coroutine DownloadContent();
    Coroutine DownloadPicture(LevelServer::Picture picture);
    void ShowCachedContent();
    Coroutine ShowStoredPicture(std::string fileName);
    /// False when the bytes are no picture.
    bool Show(std::string_view bytes);

    const ContentFolder m_Folder{"Pictures"};
    std::future<void> m_StoringList, m_StoringPicture;
};
