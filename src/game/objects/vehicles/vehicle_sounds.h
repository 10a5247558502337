#pragma once

#include "audio/sounds/play_sound.h"

namespace Kovra
{
class VehicleClient;

/// Sounds of the idling engine, the working engine, and the wheels or tracks of both sides on the ground, which follow
/// speed and load, and of turret and guns that move.
class VehicleSounds
{
public:
    /// Call it once a frame. time: game time in seconds.
    void Update(const VehicleClient &owner, f32 time);
    void Stop();

private:
    /// Of a turret or gun.
    struct Gears
    {
        SoundHandle mSound = kNoSound;
        f32 mSpeed = 0; // radians a second, averaged: a gun that is aimed from a bumpy road keeps turning back
    };

    /// aside: metres to the right of the vehicle's middle.
    void Play(const VehicleClient &owner, SoundHandle &sound, NameHash attribute, f32 volume, f32 pitch, f32 aside = 0);
    /// speed: radians a second.
    void PlayGears(const VehicleClient &owner, Gears &gears, NameHash attribute, f32 speed, f32 time);

    SoundHandle mIdle = kNoSound, mEngine = kNoSound;
    SoundHandle mWheels[2] = {kNoSound, kNoSound};
    Gears mTurret, mGuns[2];
    f32 mSpeed = 0; // of the last frame
    f32 mLoad = 0;  // 0 to 1
    f32 mRevs = 0;  // 0 to 1
    f32 mRider = 0; // 0 to 1, smoothed: whether the local player stands on it
};
}
