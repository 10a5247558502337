#pragma once

#include "audio/sounds/play_sound.h"

namespace Kovra
{
class VehicleClient;

/// An engine that idles, one that works, and wheels or tracks on the ground. All follow speed and load.
class VehicleSounds
{
public:
    /// Once a frame, in seconds of the game.
    void Update(const VehicleClient &owner, f32 time);
    void Stop();

private:
    void Play(const VehicleClient &owner, SoundHandle &sound, NameHash attribute, f32 volume, f32 pitch);

    SoundHandle mIdle = kNoSound, mEngine = kNoSound, mWheels = kNoSound, mTurret = kNoSound;
    f32 mSpeed = 0; // of the last frame
    f32 mLoad = 0;  // 0 to 1
    f32 mRevs = 0;  // 0 to 1
    f32 mRider = 0; // 0 to 1: the local player stands on it
};
}
