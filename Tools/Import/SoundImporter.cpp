// Sounds: files that the player can decode are stored as they are, recipes (SoundRecipe.h) as WAV. The text beside a
// file can say `AudioClip: {m_3D: false, m_Stream: StreamFromDisk}`.

#include "Runtime/Audio/AudioClip.h"
#include "Runtime/AudioKit/AudioTypes.h"
#include "Runtime/AudioKit/Encoder.h"
#include "Tools/Import/Importers.h"
#include "Tools/Import/RecipeValues.h"
#include "Tools/Import/SoundRecipe.h"

namespace Nuvak {

std::vector<Object*> ImportSoundFile(const ImportedFile& file) try {
    std::vector<uint8_t> bytes(file.bytes.begin(), file.bytes.end());
    Decoder::Open(MakeMemorySoundData(bytes));
    auto* const clip = CreateObject<AudioClip>();
    clip->SetAudioData(std::move(bytes), AudioClip::GetTypeOfFile(file.path), AudioClip::kDecodeOnLoad);
    return {clip};
} catch (const SoundError& error) {
    throw ImportError(std::string("This sound can't be read: ") + error.what());
}

std::vector<Object*> ImportSoundRecipe(const ImportedFile& file) {
    const size_t errorsBefore = file.errors.GetMessages().size();
    const TextNode recipe = ParseText(file.bytes, file.path, file.errors);
    if (file.errors.GetMessages().size() > errorsBefore) return {};

    const SynthesizedSound sound = FollowSoundRecipe(recipe, file);
    auto* const clip = CreateObject<AudioClip>();
    clip->SetAudioData(EncodeWave(sound.samples, sound.channels, sound.sampleRate), AudioClip::kWAV,
                       sound.isMusic ? AudioClip::kStreamFromDisk : AudioClip::kDecodeOnLoad);
    clip->Set3D(sound.isInSpace);
    return {clip};
}

} // namespace Nuvak
