#include "game/characters/breath_sounds.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"

namespace Kovra
{
static constexpr f32 kShortRun = 3; // seconds; it doesn't leave him out of breath

void BreathSounds::Stop()
{
    StopSound(&mVoice);
    mState = Silent;
}

void BreathSounds::Play(const char *event, bool loops, f32 volume)
{
    PlaySound({.mEvent = FindSoundEvent(HashName(event)), .mOutHandle = loops ? &mVoice : nullptr, .mVolume = volume});
}

void BreathSounds::Request(u32 state)
{
    if (state == mState)
    {
        return;
    }
    StopSound(&mVoice);
    const bool isOutOfBreath = mRunTime >= kShortRun;
    mRunTime = 0;
    mState = state;
    switch (state)
    {
    case HoldsBreath:
        Play("Breath.In", false);
        break;
    case BreathesOut:
        Play("Breath.Out", false);
        break;
    case Rests:
        if (isOutOfBreath)
        {
            Play("Breath.Rest", false);
        }
        mState = Silent;
        break;
    case StrainsHard:
    case Strains:
        Play("Breath.Strain", false, state == Strains ? 0.6f : 1);
        mState = Silent;
        break;
    default: // his clothes and gear have sounds of their own
        break;
    }
}

void BreathSounds::Update(f32 time)
{
    if (mState != Runs)
    {
        return;
    }
    const bool wasFresh = mRunTime < kShortRun;
    mRunTime += time;
    if (wasFresh && mRunTime >= kShortRun)
    {
        Play("Breath.Run", true);
    }
}
}
