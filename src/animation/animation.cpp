#include "animation/animation.h"

#include "animation/animation_clip.h"

namespace Kovra
{
void StartAnimation()
{
    RegisterAnimationClips();
}

void StopAnimation()
{
    ClearAnimationClips();
}
}
