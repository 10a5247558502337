#pragma once

namespace Kovra
{
/// Frame task, after the physics step: plays the sounds of falling and colliding objects, chosen by the
/// "CollisionSound" of each surface.
void PlayCollisionSounds();
}
