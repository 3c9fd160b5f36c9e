#include "Platform/SoundOutput.h"

#include "Runtime/Utilities/LogReporter.h"

#include <SDL.h>

#include <dlfcn.h>

#include <utility>

namespace Nuvak {

static void IgnoreMessage(const char* /*file*/, int /*line*/, const char* /*function*/, int /*error*/,
                          const char* /*format*/, ...) {}

/// ALSA, below SDL, tells the terminal of every device that it looks for in vain. What SDL says afterwards is enough.
static void SilenceALSA() {
    using SetHandler = int (*)(decltype(&IgnoreMessage));
    if (void* const function = dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler"))
        reinterpret_cast<SetHandler>(function)(IgnoreMessage);
}

std::unique_ptr<SoundOutput> SoundOutput::Open(int sampleRate, int bufferFrames, Source source) {
    std::unique_ptr<SoundOutput> output(new SoundOutput(std::move(source)));
    SDL_AudioSpec format = {};
    format.freq = sampleRate;
    format.format = AUDIO_F32SYS;
    format.channels = 2;
    format.samples = static_cast<Uint16>(bufferFrames);
    format.userdata = output.get();
    format.callback = [](void* self, Uint8* bytes, int size) {
        const std::span samples(reinterpret_cast<float*>(bytes), static_cast<size_t>(size) / sizeof(float));
        static_cast<SoundOutput*>(self)->m_Source(samples);
    };
    SilenceALSA();
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) output->m_Device = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
    static bool isSilent = false;
    const bool wasSilent = std::exchange(isSilent, !output->m_Device);
    if (isSilent) {
        if (!wasSilent) ConsolePrintf("The game runs without sound: %s\n", SDL_GetError());
        return nullptr;
    }
    SDL_PauseAudioDevice(output->m_Device, 0);
    return output;
}

std::future<std::unique_ptr<SoundOutput>> SoundOutput::OpenOnThread(int sampleRate, int bufferFrames, Source source) {
    return std::async(std::launch::async, [sampleRate, bufferFrames, source = std::move(source)] {
        std::unique_ptr<SoundOutput> output = Open(sampleRate, bufferFrames, source);
        SDL_TLSCleanup(); // SDL keeps its last error for each thread, and doesn't see this one end
        return output;
    });
}

bool SoundOutput::IsLost() const { return SDL_GetAudioDeviceStatus(m_Device) == SDL_AUDIO_STOPPED; }

SoundOutput::~SoundOutput() {
    if (m_Device) SDL_CloseAudioDevice(m_Device);
    if (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

} // namespace Nuvak
