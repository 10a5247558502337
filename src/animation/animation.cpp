#include "animation/animation.h"

#include "animation/animation_clip.h"
#include "animation/character/stance_table.h"

namespace Kovra
{
void StartAnimation()
{
    RegisterAnimationClips();
    RegisterPoseTables();
}

void StopAnimation()
{
    ClearPoseTables();
    ClearAnimationClips();
}
}
