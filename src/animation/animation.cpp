#include "animation/animation.h"

#include "animation/animation_clip.h"
#include "animation/animation_template.h"
#include "animation/character/stance_table.h"
#include "animation/ik_chain_set.h"

namespace Kovra
{
void StartAnimation()
{
    RegisterTagTable();
    RegisterAnimationClips();
    RegisterAnimTemplates();
    RegisterPoseTables();
    RegisterIkChainSets();
}

void StopAnimation()
{
    DestroyAllIkChainSets();
    ClearPoseTables();
    ClearAnimTemplates();
    ClearAnimationClips();
    ClearTagTable();
}
}
