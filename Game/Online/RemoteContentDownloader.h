#pragma once

#include "Game/Online/ContentFolder.h"
#include "Game/Online/LevelServer.h"
#include "NuvakEngine/NuvakEngine.h"

/// Puts one of the server's pictures on a billboard, as the texture of its second material. Each is downloaded once.
/// When the server fails it takes any stored one; without those, or without a server, the billboard stays as it is.
/// A click on it before the ride is live opens what the picture is about.
class RemoteContentDownloader : public Script {
public:
    std::string LinkUrl; ///< a web address that belongs to the shown picture, or empty
    SCRIPT_FIELDS(LinkUrl)

    void Start();
    void Update();
    void OnDestroy() { Destroy(m_Picture); }
    void OpenLink();

private:
    bool IsUnderPointer() const;
    Coroutine DownloadContent();
    Coroutine DownloadPicture(LevelServer::Picture picture);
    void ShowCachedContent();
    Coroutine ShowStoredPicture(LevelServer::Picture picture);
    /// False when the bytes are no picture.
    bool Show(const LevelServer::Picture& picture, std::string_view bytes);

    bool m_IsPressed = false;
    Ref<Texture2D> m_Picture; ///< the shown one
    const ContentFolder m_Folder{"Pictures"};
    std::future<void> m_StoringList, m_StoringPicture;
};
