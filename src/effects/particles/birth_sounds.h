#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Of a particle that was born just now.
struct BirthSound
{
    NameHash mEvent = 0;
    Vector3 mPosition;
};

/// Any thread. Those that find no room aren't heard.
void QueueBirthSound(const BirthSound &sound);
/// Main thread, once a frame.
void PlayBirthSounds();
void DropBirthSounds();
}
