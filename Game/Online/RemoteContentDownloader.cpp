#include "Game/Online/RemoteContentDownloader.h"

#include "Game/GameState.h"
#include "Game/Support/RideScene.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/WebAddress.h"

namespace {

constexpr int kPictureMaterial = 1;
constexpr int kLargestSide = 2048; ///< the frame waits for it

template <class T> const T& PickOne(const std::vector<T>& choices) {
    return choices[static_cast<size_t>(Random::Range(0, static_cast<int>(choices.size())))];
}

} // namespace

void RemoteContentDownloader::Start() {
    if (LevelServer::IsSet()) StartCoroutine(DownloadContent());
}

/// In a ride that is live, and in the editor, the pointer has other work.
void RemoteContentDownloader::Update() {
    if (LinkUrl.empty() || !IsRideSceneLoaded() || GameState::IsRideLive()) {
        m_IsPressed = false;
        return;
    }
    if (Input::GetKeyDown(kMouseButton0)) m_IsPressed = IsUnderPointer();
    if (Input::GetTouchCount() > 0 && Input::GetTouch(0).phase == kTouchCancelled) m_IsPressed = false;
    if (Input::GetMouseButtonUp(0) && std::exchange(m_IsPressed, false) && IsUnderPointer()) OpenLink();
}

/// Where its mesh begins and ends on the screen.
bool RemoteContentDownloader::IsUnderPointer() const {
    const Camera& camera = *Camera::GetMain();
    const AABB& bounds = GetComponent<MeshFilter>()->GetSharedMesh()->GetBounds();
    const Vector3 a = camera.WorldToScreenPoint(GetTransform().TransformPoint(bounds.GetMin()));
    const Vector3 b = camera.WorldToScreenPoint(GetTransform().TransformPoint(bounds.GetMax()));
    const Vector3 pointer = Input::GetMousePosition();
    const Rect place = {Mathf::Min(a.x, b.x), Mathf::Min(a.y, b.y), Mathf::Abs(a.x - b.x), Mathf::Abs(a.y - b.y)};
    return a.z > 0 && b.z > 0 && place.Contains(pointer.x, pointer.y);
}

void RemoteContentDownloader::OpenLink() {
    if (IsWebAddress(LinkUrl)) Application::OpenURL(LinkUrl);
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
    if (m_Folder.Has(picture.fileName))
        StartCoroutine(ShowStoredPicture(picture));
    else
        StartCoroutine(DownloadPicture(picture));
}

Coroutine RemoteContentDownloader::DownloadPicture(LevelServer::Picture picture) {
    const WWW request = LevelServer::RequestPicture(picture);
    co_yield request;
    const std::optional<std::string_view> bytes = LevelServer::ReadFile(request);
    if (!bytes) LevelServer::LogFailure("The picture " + picture.fileName, request);
    if (!bytes || !Show(picture, *bytes)) co_return ShowCachedContent();
    m_StoringPicture = m_Folder.Write(picture.fileName, request);
}

void RemoteContentDownloader::ShowCachedContent() {
    const std::vector<std::string> names = m_Folder.List(LevelServer::kPictureExtension);
    if (!names.empty()) StartCoroutine(ShowStoredPicture({.fileName = PickOne(names), .link = {}}));
}

Coroutine RemoteContentDownloader::ShowStoredPicture(LevelServer::Picture picture) {
    std::future<std::string> bytes = m_Folder.Read(picture.fileName);
    co_yield bytes;
    if (!Show(picture, bytes.get())) m_Folder.Remove(picture.fileName);
}

bool RemoteContentDownloader::Show(const LevelServer::Picture& picture, std::string_view bytes) {
    const Ref<Texture2D> texture = Texture2D::Create(1, 1);
    if (!texture->LoadImage({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, kLargestSide)) {
        Destroy(texture);
        return false;
    }
    GetComponent<Renderer>()->GetMaterial(kPictureMaterial)->SetMainTex(texture.Get());
    Destroy(std::exchange(m_Picture, texture));
    LinkUrl = picture.link;
    return true;
}

IMPLEMENT_SCRIPT(RemoteContentDownloader, CalledByName<&RemoteContentDownloader::OpenLink>)
