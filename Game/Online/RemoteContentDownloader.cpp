#include "Game/Online/RemoteContentDownloader.h"

#include "NuvakEngine/Rendering.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr int kPictureMaterial = 1;

template <class T> const T& PickOne(const std::vector<T>& choices) {
    return choices[static_cast<size_t>(Random::Range(0, static_cast<int>(choices.size())))];
}

} // namespace

void RemoteContentDownloader::Start() {
    if (LevelServer::IsSet()) StartCoroutine(DownloadContent());
}

void RemoteContentDownloader::OpenLink() {
    if (!LinkUrl.empty()) Application::OpenURL(LinkUrl);
}

Coroutine RemoteContentDownloader::DownloadContent() {
    const WWW placeRequest = LevelServer::RequestPicturePlace();
    co_yield placeRequest;
    const std::optional<std::string> place = LevelServer::ReadPlace(placeRequest);
    if (!place) co_return ShowCachedContent();

    const WWW list = LevelServer::RequestPictureList(*place);
    co_yield list;
    const auto pictures = LevelServer::ParsePictureList(LevelServer::ReadText(list).value_or(""));
    if (pictures.empty()) co_return ShowCachedContent();
    m_StoringList = m_Folder.Write(LevelServer::kPictureList, list);

    const LevelServer::Picture& picture = PickOne(pictures);
    LinkUrl = picture.link;
    if (m_Folder.Has(picture.fileName))
        StartCoroutine(ShowStoredPicture(picture.fileName));
    else
        StartCoroutine(DownloadPicture(picture));
}

Coroutine RemoteContentDownloader::DownloadPicture(LevelServer::Picture picture) {
    const WWW request = LevelServer::RequestPicture(picture);
    co_yield request;
    if (!Show(request.GetText())) co_return ShowCachedContent();
    m_StoringPicture = m_Folder.Write(picture.fileName, request);
}

void RemoteContentDownloader::ShowCachedContent() {
    const std::vector<std::string> names = m_Folder.List(LevelServer::kPictureExtension);
    if (!names.empty()) StartCoroutine(ShowStoredPicture(PickOne(names)));
}

Coroutine RemoteContentDownloader::ShowStoredPicture(std::string fileName) {
    std::future<std::string> bytes = m_Folder.Read(fileName);
    co_yield bytes;
    if (!Show(bytes.get())) m_Folder.Remove(fileName);
}

bool RemoteContentDownloader::Show(std::string_view bytes) {
    const Ref<Texture2D> texture = Texture2D::Create(1, 1);
    if (!texture->LoadImage({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()})) {
        Destroy(texture);
        return false;
    }
    GetComponent<Renderer>()->GetMaterial(kPictureMaterial)->SetMainTex(texture.Get());
    return true;
}

IMPLEMENT_SCRIPT(RemoteContentDownloader, CalledByName<&RemoteContentDownloader::OpenLink>)
