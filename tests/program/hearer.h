#pragma once

#include "audio/engine/voice_stream.h"
#include "core/maths/scalar.h"
#include "data/sounds/synthesis.h"
#include "game/characters/player_hearing.h"
#include "render/core/view_drivers.h"
#include "tests/program/player.h"
#include "tests/support/sound_output.h"

namespace Kovra
{
inline constexpr f32 kSilence = -100; // decibels

/// Plays the game with sound, which is only mixed while he listens.
class Hearer : public Player
{
public:
    static constexpr f32 kStep = 0.1f; // seconds of a frame

    Hearer() : Player({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mIsHeard = true}) { SeedRandom(1); }

    /// Returns interleaved stereo samples.
    Samples Hear(f32 seconds)
    {
        constexpr u32 kPasses = 10;
        constexpr u32 kFrameSamples = kPasses * kAudioPassFrames * 2;
        Samples sound(std::lround(seconds / kStep) * kFrameSamples);
        ResetPlayerHearing(); // else the mix would change after half a minute without a fight
        for (size_t first = 0; first < sound.size(); first += kFrameSamples)
        {
            Frame(kStep);
            WaitForVoiceStreams();
            RenderAudio(kPasses, &sound[first]);
        }
        return sound;
    }

    /// Records sound while the caller runs the frames.
    void Record(f32 seconds, Samples &sound)
    {
        mUnheard += seconds * kAudioRate / kAudioPassFrames;
        const u32 passes = static_cast<u32>(mUnheard);
        mUnheard -= static_cast<f32>(passes);
        const size_t first = sound.size();
        sound.resize(first + size_t{passes} * kAudioPassFrames * 2);
        WaitForVoiceStreams();
        RenderAudio(passes, sound.data() + first);
    }

    /// Moves there, and waits until the sound has adapted.
    void Stand(const Vector3 &eye, Heading heading = Heading::North, f32 seconds = 4)
    {
        ApplyCamera({eye, MatrixFromDirection(GetDirection(heading))});
        Hear(seconds);
    }

private:
    f32 mUnheard = 0; // passes of the mixer
};

/// Returns the level in decibels of full scale.
inline f64 GetLevel(const Samples &sound)
{
    return std::max<f64>(EnergyToDecibels(MeasureEnergy(sound) / f64(sound.size())), kSilence);
}

/// Returns the perceived loudness in LU below full scale: low frequencies count less.
inline f64 MeasureLoudness(const Samples &sound)
{
    f64 energy = 0;
    for (const u32 side : {0u, 1u})
    {
        const Signal heard = Filtered(PickChannel(sound, side, 2), Pass::High, 60, 0.5f);
        const Signal bright = Filtered(heard, Pass::High, 1500);
        Signal weighted = heard;
        MixInto(weighted, bright, 0.58f);
        energy += MeasureEnergy(weighted) / f64(weighted.size());
    }
    return EnergyToDecibels(energy) - 0.7;
}
}
