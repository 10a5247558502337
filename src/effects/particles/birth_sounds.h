#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// The sound of a particle that was born just now.
struct BirthSound
{
    NameHash mEvent = 0;
    Vector3 mPosition;
};

/// Thread-safe. Drops the sound if the queue is full.
void QueueBirthSound(const BirthSound &sound);
/// Main thread, once a frame.
void PlayBirthSounds();
void DropBirthSounds();
}
