#include "NuvakEngine/WWW.h"

#include "Runtime/Utilities/WebAddress.h"
#include "Runtime/Web/Download.h"

namespace Nuvak {

namespace {

/// While its size isn't known, none of it counts as there.
class DownloadedSoundData final : public SoundData {
public:
    explicit DownloadedSoundData(std::shared_ptr<const Download> download) : m_Download(std::move(download)) {}

    size_t GetSize() const override { return std::max<size_t>(m_Download->GetState().expectedSize, 1); }
    size_t GetArrivedSize() const override {
        const Download::State state = m_Download->GetState();
        return std::min(state.size, state.expectedSize);
    }
    size_t Read(size_t position, void* buffer, size_t size) const override {
        return m_Download->Read(position, buffer, size);
    }

private:
    std::shared_ptr<const Download> m_Download;
};

} // namespace

Ref<AudioClip> GetAudioClip(const WWW& request, bool is3D, bool stream) {
    const auto download = request.GetDownload();
    if (!download) return nullptr;
    std::string name = GetFileNameOfAddress(request.GetUrl());
    if (AudioClip::GetTypeOfFile(name) == AudioClip::kUnknown) name = request.GetUrl(); // as in "/get?file=song.mp3"
    auto* clip = CreateObject<AudioClip>();
    clip->Set3D(is3D);
    if (clip->InitStream(name, std::make_shared<DownloadedSoundData>(download), stream)) return clip;
    Object::DeleteObject(clip);
    return nullptr;
}

} // namespace Nuvak
