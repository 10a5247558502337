#include "platform/audio/microphone.h"

#include "platform/audio/speech_codec.h"

#include <SDL.h>

namespace Kovra
{
static SDL_AudioDeviceID sMicrophone;

bool StartMicrophone()
{
    if (sMicrophone != 0)
    {
        return true;
    }
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
    {
        return false;
    }
    SDL_AudioSpec wanted = {};
    wanted.freq = i32(kSpeechRate);
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    sMicrophone = SDL_OpenAudioDevice(nullptr, 1, &wanted, nullptr, 0);
    if (sMicrophone == 0)
    {
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        return false;
    }
    SDL_PauseAudioDevice(sMicrophone, 0);
    return true;
}

void StopMicrophone()
{
    if (sMicrophone != 0)
    {
        SDL_CloseAudioDevice(sMicrophone);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        sMicrophone = 0;
    }
}

u32 ReadMicrophone(Span<i16> samples)
{
    return sMicrophone != 0 ? SDL_DequeueAudio(sMicrophone, samples.mData, samples.mCount * 2) / 2 : 0;
}
}
