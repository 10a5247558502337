#include "platform/audio/microphone.h"

#include "core/threads/flag.h"
#include "core/threads/lock.h"
#include "platform/audio/drivers.h"
#include "platform/audio/speech_codec.h"

#include <SDL.h>

#include <utility>

namespace Kovra
{
// What the game wants. The sound card's thread does it.
static Flag sIsOpen;
static Flag sIsRecording;

static Flag sIsFound;
static ReentrantLock sLock;
static SDL_AudioDeviceID sMicrophone;

static void OpenMicrophone()
{
    SDL_AudioSpec wanted = {};
    wanted.freq = i32(kSpeechRate);
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    SDL_InitSubSystem(SDL_INIT_AUDIO); // it must not end while there is no card
    const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 1, &wanted, nullptr, 0);
    if (!device)
    {
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        sIsFound.Set(false); // until the next look
    }
    const ScopedLock lock(sLock);
    sMicrophone = device;
}

static void ReleaseMicrophone()
{
    sLock.Lock();
    const SDL_AudioDeviceID device = std::exchange(sMicrophone, 0);
    sLock.Unlock();
    SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void UpdateMicrophone(bool looks)
{
    // One that was unplugged or has lost its sound server would only give silence.
    if (sMicrophone && (!sIsOpen.IsSet() || SDL_GetAudioDeviceStatus(sMicrophone) == SDL_AUDIO_STOPPED))
    {
        ReleaseMicrophone();
    }
    if (looks)
    {
        sIsFound.Set(sMicrophone || SDL_GetNumAudioDevices(1) > 0);
    }
    if (!sMicrophone && sIsRecording.IsSet() && sIsFound.IsSet())
    {
        OpenMicrophone();
    }
    const bool isRecording = SDL_GetAudioDeviceStatus(sMicrophone) == SDL_AUDIO_PLAYING;
    if (sMicrophone && isRecording != sIsRecording.IsSet())
    {
        SDL_PauseAudioDevice(sMicrophone, isRecording);
        SDL_ClearQueuedAudio(sMicrophone);
    }
}

bool HasMicrophone()
{
    return sIsFound.IsSet();
}

void StartMicrophone()
{
    sIsOpen.Set(true);
    sIsRecording.Set(true);
}

void StopMicrophone()
{
    sIsRecording.Set(false);
}

void CloseMicrophone()
{
    StopMicrophone();
    sIsOpen.Set(false);
}

u32 ReadMicrophone(Span<i16> samples)
{
    const ScopedLock lock(sLock);
    return sMicrophone ? SDL_DequeueAudio(sMicrophone, samples.mData, samples.mCount * 2) / 2 : 0;
}
}
