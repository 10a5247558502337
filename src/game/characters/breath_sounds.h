#pragma once

#include "core/types.h"

namespace Kovra
{
/// The breath of a player's character, heard by himself only. He pants after running for a while, and for some breaths
/// after he has stopped.
class BreathSounds
{
public:
    /// Indices for ActorClient::RequestCharacterLoopSound.
    enum State : u32
    {
        LowersScope = 8,
        RaisesScope = 9,
        BreathesOut = 10,
        HoldsBreath = 11,
        Runs = 12,
        Rests = 13,
        StrainsHard = 16, // against the recoil of his weapon
        Strains = 17,
        Silent = 18,
    };

    ~BreathSounds() { Stop(); }

    void Request(u32 state);
    /// Each frame.
    void Update(f32 time);
    void Stop();
    u32 GetState() const { return mState; }

private:
    void Play(const char *event, bool loops, f32 volume = 1);

    u32 mState = Silent;
    f32 mRunTime = 0; // seconds
    i32 mVoice = -1;  // a SoundHandle
};
}
