#pragma once

#include "platform/audio/speech_codec.h"

namespace Kovra
{
/// Tells speech from background noise. Speech is at least three times as loud, and counts for another half second after
/// its last loud moment.
class SpeechGate
{
public:
    bool IsSpeech(const i16 (&samples)[kSpeechFrame])
    {
        f32 sum = 0;
        for (const i16 sample : samples)
        {
            sum += f32(sample) * f32(sample);
        }
        const f32 power = sum / kSpeechFrame;
        mQuietest = power < mQuietest ? power : mQuietest * kRise;
        mQuietest = mQuietest > kLeastPower ? mQuietest : kLeastPower;
        mFramesLeft = power > 9 * mQuietest ? kHold : mFramesLeft - (mFramesLeft > 0);
        return mFramesLeft > 0;
    }

private:
    static constexpr u32 kHold = 25;              // frames
    static constexpr f32 kRise = 1.004f;          // growth of the power per frame: 0.2% of the level
    static constexpr f32 kLeastPower = 30 * 30;   // a microphone that is switched off
    static constexpr f32 kFirstPower = 300 * 300; // until the background noise is known

    f32 mQuietest = kFirstPower;
    u32 mFramesLeft = 0;
};
}
