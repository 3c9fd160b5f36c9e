#include "Platform/SoundOutput.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/LogReporter.h"

#include <SDL.h>

#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>

namespace Nuvak {

namespace {

constexpr double kLongestOpening = 1; // in seconds, for a server that answers
constexpr std::chrono::seconds kLongestClosing(1), kTimeBetweenSearches(2);

void IgnoreMessage(const char* /*file*/, int /*line*/, const char* /*function*/, int /*error*/, const char* /*format*/,
                   ...) {}

/// ALSA, below SDL, tells the terminal of every device that it looks for in vain. What SDL says afterwards is enough.
void SilenceALSA() {
    using SetHandler = int (*)(decltype(&IgnoreMessage));
    if (void* const function = dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler"))
        reinterpret_cast<SetHandler>(function)(IgnoreMessage);
}

} // namespace

/// What an output and its thread share.
struct SoundOutput::Line {
    enum State { kOpening, kPlaying, kLost, kSilent };

    void Play(std::span<float> samples);
    void Run();
    SDL_AudioDeviceID Open();

    SDL_AudioSpec format = {};
    std::mutex sourceMutex;
    Source source; // none once the output is gone

    std::mutex mutex; // for all below
    std::condition_variable changed;
    State state = kOpening;
    SDL_AudioDeviceID device = 0;
    bool isWanted = true, hasEnded = false;
};

SoundOutput::SoundOutput(int sampleRate, int bufferFrames, Source source)
    : m_Line(std::make_shared<Line>()), m_StartTime(MonotonicSeconds()) {
    m_Line->source = std::move(source);
    SDL_AudioSpec& format = m_Line->format;
    format.freq = sampleRate;
    format.format = AUDIO_F32SYS;
    format.channels = 2;
    format.samples = static_cast<Uint16>(bufferFrames);
    format.userdata = m_Line.get();
    format.callback = [](void* line, Uint8* bytes, int size) {
        static_cast<Line*>(line)->Play({reinterpret_cast<float*>(bytes), static_cast<size_t>(size) / sizeof(float)});
    };
    SDL_InitSubSystem(SDL_INIT_EVENTS); // the thread's sound and the window need them, and would both start them now
    m_Thread = std::thread([line = m_Line] { line->Run(); });
}

SoundOutput::~SoundOutput() {
    {
        const std::scoped_lock lock(m_Line->sourceMutex);
        m_Line->source = nullptr;
    }
    std::unique_lock lock(m_Line->mutex);
    m_Line->isWanted = false;
    m_Line->changed.notify_all();
    const bool hasEnded = m_Line->changed.wait_for(lock, kLongestClosing, [this] { return m_Line->hasEnded; });
    lock.unlock();
    if (!hasEnded) {
        m_Thread.detach();
        return;
    }
    m_Thread.join();
    SDL_QuitSubSystem(SDL_INIT_EVENTS);
}

bool SoundOutput::IsSilent() {
    const std::scoped_lock lock(m_Line->mutex);
    if (m_Line->state == Line::kPlaying && SDL_GetAudioDeviceStatus(m_Line->device) == SDL_AUDIO_STOPPED) {
        m_Line->state = Line::kLost; // unplugged, or it has failed
        m_Line->changed.notify_all();
    }
    if (m_Line->state == Line::kOpening) return MonotonicSeconds() > m_StartTime + kLongestOpening;
    return m_Line->state != Line::kPlaying;
}

void SoundOutput::Line::Run() {
    static std::mutex kitMutex; // SDL's sound is for one thread at a time, and one that was given up may still be there
    const std::scoped_lock kitLock(kitMutex);
    std::unique_lock lock(mutex);
    while (isWanted) {
        lock.unlock();
        const SDL_AudioDeviceID opened = Open();
        lock.lock();
        device = opened;
        const State before = std::exchange(state, opened ? kPlaying : kSilent);
        if (opened)
            changed.wait(lock, [this] { return !isWanted || state == kLost; });
        else {
            if (isWanted && before != kSilent) ConsolePrintf("The game runs without sound: %s\n", SDL_GetError());
            changed.wait_for(lock, kTimeBetweenSearches, [this] { return !isWanted; });
        }
        lock.unlock();
        if (opened) SDL_CloseAudioDevice(opened);
        if (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
        lock.lock();
    }
    hasEnded = true;
    changed.notify_all();
    SDL_TLSCleanup(); // SDL keeps its last error for each thread, and doesn't see this one end
}

/// 0 while the machine has no sound.
SDL_AudioDeviceID SoundOutput::Line::Open() {
    SilenceALSA();
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return 0;
    const SDL_AudioDeviceID opened = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
    if (opened) SDL_PauseAudioDevice(opened, 0);
    return opened;
}

void SoundOutput::Line::Play(std::span<float> samples) {
    const std::scoped_lock lock(sourceMutex);
    if (source)
        source(samples);
    else
        std::ranges::fill(samples, 0.0f);
}

} // namespace Nuvak
