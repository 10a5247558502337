#include "effects/particles/birth_sounds.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/threads/semaphore_ring.h"

namespace Kovra
{
static SemaphoreRing<BirthSound> sSounds(32);

void QueueBirthSound(const BirthSound &sound)
{
    (void)sSounds.TryPush(sound);
}

void PlayBirthSounds()
{
    for (BirthSound sound; sSounds.TryPop(sound);)
    {
        PlaySound({.mEvent = FindSoundEvent(sound.mEvent), .mPosition = &sound.mPosition});
    }
}

void DropBirthSounds()
{
    for (BirthSound sound; sSounds.TryPop(sound);)
    {
    }
}
}
