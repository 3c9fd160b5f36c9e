#pragma once

#include "Runtime/AudioKit/Sound.h"
#include "Runtime/BaseClasses/NamedObject.h"

namespace Nuvak {

/// A sound file as an asset. One that can't be decoded is reported once, and is silent from then on.
class AudioClip : public NamedObject {
    DECLARE_CLASS(AudioClip, NamedObject)
public:
    enum LoadType : int32_t { kDecodeOnLoad, kCompressedInMemory, kStreamFromDisk };
    /// Only stored: the bytes themselves say how they are decoded, but for an MPEG download.
    enum SoundType : int32_t {
        kUnknown = 0,
        kAIFF = 2,
        kIT = 10,
        kMOD = 12,
        kMPEG = 13,
        kOgg = 14,
        kS3M = 17,
        kWAV = 20,
        kXM = 21
    };

    /// What plays it stops.
    ~AudioClip() override { ReleaseSound(); }

    // 0 without a sound.

    /// In seconds.
    float GetLength() const;
    /// Samples a second, for each channel.
    int GetFrequency() const { return m_Sound ? m_Sound->format.sampleRate : 0; }
    int GetChannels() const { return m_Sound ? m_Sound->format.channels : 0; }
    /// Of a sample as it is played.
    int GetBits() const { return m_Sound ? 8 * sizeof(float) : 0; }
    /// The bytes of its file, when it keeps them in memory to decode them while it plays; else 0.
    size_t GetMemorySize() const;
    /// False only while a download isn't far enough, or has brought no sound.
    bool GetIsReadyToPlay();
    /// Whether it is heard from where its source is.
    bool Is3D() const { return m_3D; }
    void Set3D(bool is3D) { m_3D = is3D; }

    /// Null when there is nothing to play.
    const std::shared_ptr<const Sound>& GetSound() const { return m_Sound; }

    /// By the extension of a path or an address.
    static SoundType GetTypeOfFile(const std::string& path);
    /// The bytes of a sound file. They are stored with the clip, or loaded when it awakes.
    void SetAudioData(std::vector<uint8_t> bytes, SoundType type, LoadType loadType);
    /// Makes it play what a download brings: once that is complete, or else as soon as its beginning is there. False,
    /// with a report, when the address names no format that can be streamed.
    bool InitStream(const std::string& url, std::shared_ptr<SoundData> download, bool streamWhileDownloading);

    void Awake(AwakeMode mode) override;
    void AwakeOnLoadingThread() override { Load(); }
    void CopyReleasedData(const Object& original) override;

private:
    void Load();
    /// Null when there is nothing new to be loaded.
    std::shared_ptr<const SoundData> TakeData();
    void ReleaseSound();

    int32_t m_Format = 0; // only stored, like the next two
    SoundType m_Type = kUnknown;
    bool m_UseHardware = false;
    bool m_3D = true;
    LoadType m_Stream = kDecodeOnLoad;
    std::vector<uint8_t> m_AudioData; // until it is loaded

    // Where the data lie instead, when they are streamed from disk.
    std::optional<KeptBytes> m_Resource;
    uint32_t m_ResourceSize = 0, m_ResourceOffset = 0;

    std::shared_ptr<const SoundData> m_Download; // until it is loaded
    bool m_IsFromDownload = false, m_StreamWhileDownloading = false;

    std::shared_ptr<const Sound> m_Sound;
};

} // namespace Nuvak
