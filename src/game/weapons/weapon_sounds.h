#pragma once

// Sounds of a weapon. Its owner hears other ones than those around him. Each event has one voice: the next shot ends
// the last one. Main thread.

#include "audio/sounds/play_sound.h"

namespace Kovra
{
struct Blueprint;

/// Stored numbers. Those up to AfterShot have clips too, under the same numbers (WeaponAction).
enum class WeaponEvent : u32
{
    FireStart = 7,
    FireLoop = 8, // until it stops
    Shot = 9,
    LastShot = 10, // the clip is empty; else as Shot
    ZoomIn = 13,
    ZoomOut = 14,
    Count = 19,
};

class WeaponSounds
{
public:
    WeaponSounds();
    ~WeaponSounds() { StopWeaponEvents(); }
    WeaponSounds(const WeaponSounds &) = delete;
    WeaponSounds &operator=(const WeaponSounds &) = delete;

    void Load(const Blueprint &weapon);
    /// isOwn: this machine's player has the weapon.
    void PlayWeaponEventSound(WeaponEvent event, const Vector3 &position, EntityId owner, bool isOwn, f32 volume = 1);
    bool IsWeaponEventActive(WeaponEvent event) const;
    void StopWeaponEvent(WeaponEvent event);
    void StopWeaponEvents();

private:
    static constexpr u32 kCount = static_cast<u32>(WeaponEvent::Count);

    NameHash mOthers[kCount] = {}, mOwn[kCount] = {};
    SoundHandle mPlaying[kCount];
};
}
