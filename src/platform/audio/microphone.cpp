#include "platform/audio/microphone.h"

#include "core/threads/semaphore.h"
#include "core/time/clock.h"
#include "platform/audio/drivers.h"
#include "platform/audio/speech_codec.h"

#include <SDL.h>

namespace Kovra
{
static constexpr u64 kLookAgain = 5 * kTicksPerSecond;
static constexpr u64 kServerPatience = kTicksPerSecond / 10; // the game stands still meanwhile

static SDL_AudioDeviceID sMicrophone;
static u64 sLastFailure;

static bool OpenMicrophone()
{
    if (IsCardHanging() || (sLastFailure != 0 && ReadPerformanceCounter() - sLastFailure < kLookAgain))
    {
        return false;
    }
    SDL_AudioSpec wanted = {};
    wanted.freq = i32(kSpeechRate);
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    const SoundServer server = CheckSoundServer(kServerPatience);
    if (server == SoundServer::Hangs)
    {
        return false;
    }
    gSdlSound.WaitSemaphore();
    const bool isReady = IsSoundUsable(server) && SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    sMicrophone = isReady ? SDL_OpenAudioDevice(nullptr, 1, &wanted, nullptr, 0) : 0;
    if (isReady && sMicrophone == 0)
    {
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    gSdlSound.SignalSemaphore();
    sLastFailure = sMicrophone == 0 ? ReadPerformanceCounter() : 0;
    return sMicrophone != 0;
}

bool HasMicrophone()
{
    static bool sIsFound;
    if (gSdlSound.TryAcquireSemaphore()) // otherwise the last answer is good enough
    {
        sIsFound = SDL_WasInit(SDL_INIT_AUDIO) != 0 && SDL_GetNumAudioDevices(1) > 0;
        gSdlSound.SignalSemaphore();
    }
    return sMicrophone != 0 || sIsFound;
}

/// Closes a microphone that was unplugged or has lost its sound server: it would only give silence.
static void CloseLostMicrophone()
{
    if (sMicrophone != 0 && SDL_GetAudioDeviceStatus(sMicrophone) == SDL_AUDIO_STOPPED)
    {
        CloseMicrophone();
    }
}

bool StartMicrophone()
{
    CloseLostMicrophone();
    if (sMicrophone == 0 && !OpenMicrophone())
    {
        return false;
    }
    SDL_ClearQueuedAudio(sMicrophone);
    SDL_PauseAudioDevice(sMicrophone, 0);
    return true;
}

void StopMicrophone()
{
    if (sMicrophone != 0)
    {
        SDL_PauseAudioDevice(sMicrophone, 1);
    }
}

void CloseMicrophone()
{
    StopMicrophone(); // it would record for ever if it can't be closed
    if (sMicrophone != 0 && !IsCardHanging() && CheckSoundServer() != SoundServer::Hangs)
    {
        SDL_CloseAudioDevice(sMicrophone);
        gSdlSound.WaitSemaphore();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        gSdlSound.SignalSemaphore();
    }
    sMicrophone = 0;
}

u32 ReadMicrophone(Span<i16> samples)
{
    CloseLostMicrophone();
    return sMicrophone != 0 ? SDL_DequeueAudio(sMicrophone, samples.mData, samples.mCount * 2) / 2 : 0;
}
}
