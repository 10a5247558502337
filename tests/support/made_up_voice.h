#pragma once

#include "net/voice/voice_chat.h"

#include <cmath>

namespace Kovra
{
/// A fake speaker at a fake microphone.
class MadeUpVoice
{
public:
    /// Speaks for `times` x 10 ms at this pitch. pitch 0: only background noise.
    void Speak(VoiceChat &chat, f32 pitch, u32 times = 1)
    {
        for (; times > 0; --times)
        {
            i16 samples[kSpeechRate / 100];
            for (i16 &sample : samples)
            {
                const f32 turns = f32(mSample++) / kSpeechRate * pitch;
                const f32 voice = pitch == 0 ? 0 : 1 - std::fmod(turns, 1.0f); // a sharp edge with every opening
                sample = i16(voice * 6000 + f32(mSample * 2654435761u >> 26));
            }
            chat.TakeSamples({samples, kSpeechRate / 100});
        }
    }

private:
    u32 mSample = 0;
};
}
