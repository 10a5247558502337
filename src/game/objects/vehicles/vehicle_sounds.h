#pragma once

#include "audio/sounds/play_sound.h"

namespace Kovra
{
class VehicleClient;

/// Sounds of the idling engine, the working engine, and wheels or tracks on the ground, which follow speed and load,
/// and of the turret.
class VehicleSounds
{
public:
    /// Call it once a frame. time: game time in seconds.
    void Update(const VehicleClient &owner, f32 time);
    void Stop();

private:
    void Play(const VehicleClient &owner, SoundHandle &sound, NameHash attribute, f32 volume, f32 pitch);

    SoundHandle mIdle = kNoSound, mEngine = kNoSound, mWheels = kNoSound, mTurret = kNoSound;
    f32 mSpeed = 0; // of the last frame
    f32 mLoad = 0;  // 0 to 1
    f32 mRevs = 0;  // 0 to 1
    f32 mRider = 0; // 0 to 1, smoothed: whether the local player stands on it
};
}
