#include "game/objects/hit_reactor.h"

#include "animation/animation_clip.h"
#include "game/objects/animation_entries.h"
#include "resources/blueprints/blueprints.h"

#include <utility>

namespace Kovra
{
void HitReactor::React()
{
    RemoveHitReactionSet();
    const Blueprint *set = FindBlueprint(kAnimationSetCategory, mSet);
    const AnimationClip *clip = FindAnimationClip(GetBlueprintInt(set, AnimationSetAttribute::kClip, 0));
    if (clip)
    {
        mEntry = mEntries.Load(*set, mSet);
        mTimeLeft = clip->mDuration;
    }
}

void HitReactor::UpdateHitReactor(f32 time)
{
    mTimeLeft -= time;
    if (mEntry != 0 && mTimeLeft <= 0)
    {
        RemoveHitReactionSet();
    }
}

void HitReactor::RemoveHitReactionSet()
{
    if (mEntry != 0)
    {
        mEntries.Remove(std::exchange(mEntry, 0));
    }
}
}
