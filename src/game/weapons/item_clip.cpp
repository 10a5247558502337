#include "game/weapons/item_clip.h"

#include "animation/animation_clip.h"
#include "animation/character/animation_controller.h"
#include "game/characters/actor_client.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item.h"

namespace Kovra
{
static CharacterAnimationController *GetController(const Item &item)
{
    const ActorClient *owner = item.GetHolder().GetActorClient();
    return owner && !item.GetHolder().IsMirror() ? owner->GetAnimationController() : nullptr;
}

void ItemClip::Play(const Item &item, NameHash key, End end)
{
    mClip = 0;
    mLength = 0;
    CharacterAnimationController *controller = GetController(item);
    const NameHash name = controller ? controller->FindStanceClip(item.GetDataRecord(), key) : 0;
    const AnimationClip *clip = name != 0 ? FindAnimationClip(name) : nullptr;
    if (!clip)
    {
        return;
    }
    ActionClip action{.mClip = name, .mPlaysAtOnce = true, .mFadesAtEnd = end == End::FadesOut};
    action.mFlags |= end == End::Never ? u32(AnimationNode::Loop) : 0u;
    if (end == End::KeepsPose)
    {
        constexpr f32 kSlowFade = 0.4f; // seconds: barely begun when the next clip starts
        action.mKeepsPose = true;
        action.mFadeOut = kSlowFade;
    }
    if (controller->PlayAction(action) != 0)
    {
        mClip = name;
        mLength = clip->mDuration;
    }
}

void ItemClip::Stop(const Item &item)
{
    if (CharacterAnimationController *controller = mClip != 0 ? GetController(item) : nullptr)
    {
        controller->StopActionGroup();
    }
    mClip = 0;
    mLength = 0;
}

bool ItemClip::HasPassed(u32 tag, f32 time) const
{
    const AnimationClip *clip = mClip != 0 ? FindAnimationClip(mClip) : nullptr;
    if (clip)
    {
        for (const TagRange &range : clip->mTagRanges)
        {
            if (range.mTags & tag)
            {
                return time >= range.mStart * mLength;
            }
        }
    }
    return time >= mLength;
}
}
