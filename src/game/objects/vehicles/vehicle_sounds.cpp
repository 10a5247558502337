#include "game/objects/vehicles/vehicle_sounds.h"

#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/characters/actor_state.h"
#include "game/characters/characters.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Returns the revs of the engine, 0 to 1, at a speed in metres a second. The driver shifts up when they are high.
static f32 FindRevs(f32 speed)
{
    constexpr f32 kGears[] = {3, 6.5f, 11, 18}; // metres a second at the end of each
    f32 from = 0;
    for (const f32 to : kGears)
    {
        if (speed < to)
        {
            return BlendValue(from == 0 ? 0.1f : 0.45f, 0.95f, (speed - from) / (to - from));
        }
        from = to;
    }
    return 1;
}

static bool IsLocalPlayerOn(const VehicleClient &vehicle)
{
    const ActorClient *player = FindLocalPlayerActor();
    return player && FindVehicleBelow(*player) == &vehicle;
}

void VehicleSounds::Play(const VehicleClient &owner, SoundHandle &sound, NameHash attribute, f32 volume, f32 pitch,
                         f32 aside)
{
    constexpr f32 kSilent = 0.01f;
    if (volume < kSilent)
    {
        StopSound(&sound, 0.3f);
        return;
    }
    constexpr f32 kForRider = 0.5f; // riders hear it for minutes, and must hear others
    volume *= 1 - (1 - kForRider) * mRider;
    const Vector3 position = owner.GetPosition() + kWorldUp + owner.GetOrientation().GetRight() * aside;
    if (sound == kNoSound)
    {
        PlaySoundAtEntity(owner, GetBlueprintInt(FindObjectBlueprint(owner), attribute, 0), volume, &sound, &position);
    }
    SetSoundPosition(sound, position);
    SetSoundVolume(sound, volume);
    SetSoundPitch(sound, pitch);
}

void VehicleSounds::PlayGears(const VehicleClient &owner, Gears &gears, NameHash attribute, f32 speed, f32 time)
{
    gears.mSpeed += (speed - gears.mSpeed) * (1 - std::exp(-time / 0.2f));
    const f32 turning = ClampToUnit(gears.mSpeed * 4);
    Play(owner, gears.mSound, attribute, turning, 0.8f + 0.4f * turning);
}

void VehicleSounds::Update(const VehicleClient &owner, f32 time)
{
    if (time <= 0)
    {
        return;
    }
    const f32 speed = owner.GetSpeed();
    const f32 slope = owner.GetOrientation().GetForward().y; // downhill
    const bool isRunning = owner.GetDriveState() != DriveState::Stopped;
    const f32 load = ClampToUnit(0.35f + (speed - mSpeed) / time * 0.3f - slope * 3);
    mSpeed = speed;
    mLoad += (load - mLoad) * (1 - std::exp(-time / 0.25f));
    mRevs += (FindRevs(speed) - mRevs) * (1 - std::exp(-time / 0.18f));
    mRider += (f32(IsLocalPlayerOn(owner)) - mRider) * (1 - std::exp(-time / 0.4f));
    const f32 work = isRunning ? ClampToUnit(speed / 2.5f) : 0;
    Play(owner, mIdle, VehicleAttribute::kIdleSound, isRunning ? 1 - 0.7f * work : 0, 0.9f + 0.5f * mRevs);
    Play(owner, mEngine, VehicleAttribute::kEngineSound, work * (0.45f + 0.55f * mLoad), 0.6f + 0.9f * mRevs);
    const f32 rolling = std::max(speed, 3 * std::fabs(owner.GetTurn())); // tracks also turn on the spot
    constexpr f32 kEach = 0.6f, kAside = 1.2f;                           // volume, metres
    const bool hasTracks = owner.GetClassId() == Tank::kClass;
    for (u32 side = 0; side < 2; ++side)
    {
        Play(owner,
             mWheels[side],
             hasTracks ? VehicleAttribute::kTrackSound : VehicleAttribute::kWheelSound,
             kEach * ClampToUnit(rolling / (0.8f * owner.GetTopSpeed())),
             0.75f + 0.35f * rolling / owner.GetTopSpeed(),
             side == 0 ? -kAside : kAside);
    }
    const GunMotion first = owner.GetGunMotion(0), second = owner.GetGunMotion(1);
    PlayGears(owner, mTurret, VehicleAttribute::kTurretSound, first.mTurn, time);
    PlayGears(owner, mGuns[0], VehicleAttribute::kGunSounds[0], first.mRise, time);
    PlayGears(owner, mGuns[1], VehicleAttribute::kGunSounds[1], std::max(second.mTurn, second.mRise), time);
}

void VehicleSounds::Stop()
{
    for (SoundHandle *sound :
         {&mIdle, &mEngine, &mWheels[0], &mWheels[1], &mTurret.mSound, &mGuns[0].mSound, &mGuns[1].mSound})
    {
        StopSound(sound);
    }
}
}
