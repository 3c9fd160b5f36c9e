#include "Runtime/Audio/AudioClip.h"

#include "Runtime/Audio/AudioManager.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <utility>

namespace Nuvak {

float AudioClip::GetLength() const {
    return m_Sound ? static_cast<float>(m_Sound->format.frames) / static_cast<float>(m_Sound->format.sampleRate) : 0;
}

size_t AudioClip::GetMemorySize() const {
    if (m_Stream != kCompressedInMemory) return 0;
    return m_Sound && m_Sound->streamedData ? m_Sound->streamedData->GetArrivedSize() : m_AudioData.size();
}

bool AudioClip::GetIsReadyToPlay() {
    if (m_Download) Load();
    return m_Sound || !m_IsFromDownload;
}

void AudioClip::SetAudioData(std::vector<uint8_t> bytes, SoundType type, LoadType loadType) {
    m_AudioData = std::move(bytes);
    m_Type = type;
    m_Stream = loadType;
}

AudioClip::SoundType AudioClip::GetTypeOfFile(const std::string& path) {
    using Entry = std::pair<std::string_view, SoundType>;
    static constexpr Entry kTypes[] = {{"aiff", kAIFF}, {"it", kIT},   {"mod", kMOD}, {"mp2", kMPEG}, {"mp3", kMPEG},
                                       {"ogg", kOgg},   {"s3m", kS3M}, {"wav", kWAV}, {"xm", kXM}};
    const Entry* const entry = std::ranges::find(kTypes, ToLowerCopy(GetExtension(path)), &Entry::first);
    return entry == std::end(kTypes) ? kUnknown : entry->second;
}

bool AudioClip::InitStream(const std::string& url, std::shared_ptr<SoundData> download, bool streamWhileDownloading) {
    m_Type = GetTypeOfFile(url);
    if (m_Type == kUnknown || m_Type == kAIFF || m_Type == kOgg) {
        ReportMessage("Streaming of '" + ToLowerCopy(GetExtension(url)) + "' on this platform is not supported");
        return false;
    }
    m_Stream = kCompressedInMemory;
    download->isMPEG = m_Type == kMPEG; // else an Ogg file of that name would do, and a bad one takes a minute to open
    m_Download = std::move(download);
    m_IsFromDownload = true;
    m_StreamWhileDownloading = streamWhileDownloading && (m_Type == kMPEG || m_Type == kWAV); // a tracker needs it all
    Load();
    return true;
}

void AudioClip::Awake(AwakeMode mode) {
    Super::Awake(mode);
    Load();
}

void AudioClip::CopyReleasedData(const Object& original) {
    const auto& clip = static_cast<const AudioClip&>(original);
    if (clip.m_Sound) m_Sound = std::make_shared<const Sound>(*clip.m_Sound); // its own: a clip's end stops its sound
    m_Download = clip.m_Download;
    m_IsFromDownload = clip.m_IsFromDownload;
    m_StreamWhileDownloading = clip.m_StreamWhileDownloading;
}

void AudioClip::Load() try {
    const std::shared_ptr<const SoundData> data = TakeData();
    if (!data) return;
    ReleaseSound();
    const bool isComplete = data->IsComplete();
    try {
        m_Sound = m_Stream == kDecodeOnLoad ? DecodeSound(data) : OpenStreamedSound(data);
    } catch (const SoundError&) {
        if (isComplete) throw;
        m_Download = data; // a picture may stand in front of the sound
    }
} catch (const SoundError& error) {
    ReportMessage("The audio clip '" + std::string(GetName()) + "' can't be played. " + error.what(), kLogError,
                  GetInstanceID());
}

std::shared_ptr<const SoundData> AudioClip::TakeData() {
    if (m_Download) {
        const bool isFarEnough = m_StreamWhileDownloading && m_Download->GetArrivedSize() >= 2 * kDownloadLead;
        return isFarEnough || m_Download->IsComplete() ? std::move(m_Download) : nullptr;
    }
    if (std::optional<KeptBytes> resource = std::exchange(m_Resource, {})) {
        if (size_t{m_ResourceOffset} + m_ResourceSize > resource->bytes.size())
            throw SoundError("Its data are missing from the file beside it.");
        resource->bytes = resource->bytes.subspan(m_ResourceOffset, m_ResourceSize);
        return MakeMemorySoundData(std::move(*resource));
    }
    return m_AudioData.empty() ? nullptr : MakeMemorySoundData(std::move(m_AudioData));
}

void AudioClip::ReleaseSound() {
    if (m_Sound.use_count() > 1 && GetManager<AudioManager>()) GetMixer().StopChannelsOf(*m_Sound);
    m_Sound = nullptr;
}

template <class TransferFunction> void AudioClip::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Format, "m_Format");
    transfer.Transfer(m_Type, "m_Type");
    transfer.Transfer(m_3D, "m_3D");
    transfer.Transfer(m_UseHardware, "m_UseHardware");
    transfer.Align();
    transfer.Transfer(m_Stream, "m_Stream");
    if constexpr (TransferFunction::kIsReading) {
        constexpr size_t kPlaceSize = sizeof m_ResourceSize + sizeof m_ResourceOffset;
        const KeptBytes* streamedData = transfer.GetStreamedData();
        const bool hasPlaceOnly = streamedData || transfer.GetBytesLeft() == kPlaceSize; // the file beside may be gone
        if (m_Stream == kStreamFromDisk && hasPlaceOnly) {
            m_Resource = streamedData ? *streamedData : KeptBytes();
            transfer.Transfer(m_ResourceSize, "ri_size");
            transfer.Transfer(m_ResourceOffset, "ri_offset");
            return;
        }
    }
    transfer.Transfer(m_AudioData, "m_AudioData");
}

IMPLEMENT_CLASS(AudioClip)

} // namespace Nuvak
