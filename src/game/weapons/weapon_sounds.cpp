#include "game/weapons/weapon_sounds.h"

#include "audio/sounds/sound_events.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
WeaponSounds::WeaponSounds()
{
    std::fill(std::begin(mPlaying), std::end(mPlaying), kNoSound);
}

void WeaponSounds::Load(const Blueprint &weapon)
{
    for (const WeaponSound::Channel &channel : WeaponSound::kChannels)
    {
        mOthers[channel.mEvent] = channel.mOthers ? GetBlueprintInt(&weapon, channel.mOthers, 0) : 0;
        mOwn[channel.mEvent] = GetBlueprintInt(&weapon, channel.mOwn, 0);
    }
}

void WeaponSounds::PlayWeaponEventSound(WeaponEvent event, const Vector3 &position, EntityId owner, bool isOwn,
                                        f32 volume)
{
    u32 index = static_cast<u32>(event);
    const auto find = [&] { return isOwn && mOwn[index] ? mOwn[index] : mOthers[index]; };
    index = event == WeaponEvent::LastShot && !find() ? static_cast<u32>(WeaponEvent::Shot) : index;
    SoundHandle &playing = mPlaying[index];
    if (event == WeaponEvent::FireLoop && IsSoundPlaying(playing))
    {
        SetSoundPosition(playing, position);
        return;
    }
    StopSound(&playing);
    PlaySound({.mEvent = FindSoundEvent(find()),
               .mOutHandle = &playing,
               .mPosition = &position,
               .mVolume = volume,
               .mOwner = owner});
}

bool WeaponSounds::IsWeaponEventActive(WeaponEvent event) const
{
    return IsSoundPlaying(mPlaying[static_cast<u32>(event)]);
}

void WeaponSounds::StopWeaponEvent(WeaponEvent event)
{
    StopSound(&mPlaying[static_cast<u32>(event)]);
}

void WeaponSounds::StopWeaponEvents()
{
    for (SoundHandle &sound : mPlaying)
    {
        StopSound(&sound);
    }
}
}
