#pragma once

namespace Kovra
{
/// Task of each frame, after the physics step: things that fall or knock against each other are heard, each surface by
/// its "CollisionSound".
void PlayCollisionSounds();
}
