#include "animation/template_player.h"

#include "animation/clip_tags.h"
#include "animation/facial_animation.h"
#include "core/maths/random.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kNodeFlags =
    AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand | AnimationNode::Overlay;
static constexpr u32 kRootFlags =
    AnimationNode::RootTranslation | AnimationNode::RootRotation | AnimationNode::RootTransform;
static constexpr f32 kFadeOut = 0.2f; // seconds, where an entry has none

void TemplateLayerPlayer::Schedule(u32 animTemplate, f32 startTime)
{
    if (animTemplate != mScheduledId || startTime != mScheduledTime)
    {
        mIsScheduled = true;
        mScheduledId = animTemplate;
        mScheduledTime = startTime;
    }
}

/// Leaves the node to its fade.
void TemplateLayerPlayer::FadeOut(u32 &node, const AnimTemplateEntry *entry, f32 time)
{
    AnimationClipPlayer *player = node ? FindAnimationNode(mTree, node) : nullptr;
    node = 0;
    if (!player)
    {
        return;
    }
    time = time >= 0 ? time : entry ? entry->GetFadeOutTime() : kFadeOut;
    const u32 kept = player->mFlags & ~u32(AnimationNode::Loop | AnimationNode::RemoveWhenFinished);
    if (time > 0 && player->mOwnLink)
    {
        ReplaceAnimationNodeLink(*player, new TimedFadeOutModifier(time, player->mOwnLink->GetFullWeight()));
        player->mFlags = kept | AnimationNode::RemoveOnCommand;
        return;
    }
    player->mFlags = kept | AnimationNode::RemoveWhenFinished;
    player->RequestFinish();
}

void TemplateLayerPlayer::FadeOutAllLayers(f32 time)
{
    FadeOut(mMainNode, mMainEntry, time);
    FadeOut(mOldNode, mMainEntry, time);
    for (Layer &layer : mLayers)
    {
        FadeOut(layer.mNode, layer.mEntry, time);
    }
}

void TemplateLayerPlayer::ApplySchedule(const TagList &tags)
{
    const AnimTemplate *next = FindAnimationTemplate(mScheduledId);
    const bool mayEnd = !mEndsByTag || CollectActiveChildFlags(mTree) & ClipTag::TemplateMayEnd;
    const AnimTemplateEntry *exit = mTemplate && !next && mayEnd ? mTemplate->mExitEntry : nullptr;
    if (next && GetTemplateDuration(*next, tags) > 0) // else it has no clip that could be played
    {
        // Its clip fades in over that of the last one, which goes when it is covered.
        for (Layer &layer : mLayers)
        {
            FadeOut(layer.mNode, layer.mEntry, -1);
        }
    }
    else
    {
        FadeOutAllLayers(-1);
    }
    if (exit)
    {
        PlayEntry(*exit,
                  ResolveEntryClip(*exit, tags),
                  MakeTransitionLink(*exit, exit->GetFadeOutTime()),
                  AnimationNode::RemoveWhenFinished,
                  0);
    }
    mIsScheduled = false;
    mTemplateId = next ? mScheduledId : kNoTemplate;
    mTemplate = next;
    mStartTime = mScheduledTime;
    mMainEntry = nullptr;
    mLayers.TruncateArray(0);
    for (u32 i = 0; next && i < next->mLayers.GetCount(); ++i)
    {
        (void)mLayers.GrowAndAppend({});
    }
}

u32 TemplateLayerPlayer::PlayEntry(const AnimTemplateEntry &entry, NameHash clip, EnvelopeWeightModifier *link,
                                   u32 flags, f32 position, bool isPick)
{
    flags |= kNodeFlags;
    flags |= entry.mFlags & AnimTemplateEntry::Loops ? u32(AnimationNode::Loop) : 0;
    flags |= entry.mFlags & AnimTemplateEntry::Reversed ? u32(AnimationNode::Reversed) : 0;
    flags |= entry.mFlags & AnimTemplateEntry::Mirrored ? u32(AnimationNode::Mirrored) : 0;
    flags |= entry.mFlags & AnimTemplateEntry::MovesRoot ? kRootFlags : 0;
    const u32 priority = mPriority - isPick; // picks stay on top when the sequence goes on
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(mTree, flags, priority, clip, link);
    if (!player || !player->GetClip())
    {
        RemoveAnimationNode(player);
        return 0;
    }
    PlayFaceWithClip(mTree, clip);
    SetAnimationNodePosition(*player, std::fmod(position, 1.0f), true);
    if (!player->mOwnLink)
    {
        player->RequestPlay(); // nobody else does
    }
    return player->mId;
}

u32 TemplateLayerPlayer::GetEventTags() const
{
    const auto get = [this](u32 node)
    {
        const AnimationClipPlayer *player = node ? FindAnimationNode(mTree, node) : nullptr;
        return player ? player->GetEventTags() : 0;
    };
    u32 tags = get(mMainNode);
    for (const Layer &layer : mLayers)
    {
        tags |= get(layer.mNode);
    }
    return tags;
}

void TemplateLayerPlayer::UpdateSequence(const TagList &tags, f32 time)
{
    const AnimationClipPlayer *main = mMainNode ? FindAnimationNode(mTree, mMainNode) : nullptr;
    if (mOldNode && (!main || !main->mOwnLink || main->mOwnLink->GetFullWeight() >= 1))
    {
        FadeOut(mOldNode, nullptr, main ? 0 : kFadeOut);
    }
    f32 timeInEntry;
    const AnimTemplateEntry *entry = TemplateEntryAt(*mTemplate, time, tags, timeInEntry);
    if (!entry || entry == mMainEntry)
    {
        return;
    }
    const NameHash clipId = ResolveEntryClip(*entry, tags);
    const AnimationClip *clip = FindAnimationClip(clipId);
    mMainEntry = entry;
    FadeOut(mOldNode, entry, 0);
    mOldNode = mMainNode;
    mMainNode = PlayEntry(*entry,
                          clipId,
                          MakeTransitionLink(*entry, 0),
                          0,
                          clip && clip->mDuration > 0 ? timeInEntry / clip->mDuration : 0);
    // Only the newest one moves the root.
    AnimationClipPlayer *player = mMainNode ? FindAnimationNode(mTree, mMainNode) : nullptr;
    if (AnimationNode *previous = player ? GetPreviousSibling(*player) : nullptr)
    {
        previous->mFlags &= ~kRootFlags;
    }
}

static f32 GetViewDistance(const AnimationTree &tree)
{
    return tree.mPlace ? Length3(*tree.mPlace - gAnimationView.mPosition) * 2 * gAnimationView.mHalfFieldOfView : 0;
}

void TemplateLayerPlayer::PlayPick(Layer &layer, const TagList &tags)
{
    const AnimTemplate &pool = *layer.mPool;
    layer.mDelay = RandomFloatInRange(pool.mDelayMin, pool.mDelayMax);
    layer.mEntry = PickPoolEntry(pool, layer.mPickState);
    const NameHash clipId = layer.mEntry ? ResolveEntryClip(*layer.mEntry, tags) : 0;
    const AnimationClip *clip = FindAnimationClip(clipId);
    if (!clip)
    {
        layer.mEntry = nullptr;
        return;
    }
    EnvelopeWeightModifier *link = MakeTransitionLink(*layer.mEntry, layer.mEntry->GetFadeOutTime());
    if (pool.mIsDistanceLimited)
    {
        SetWeightModifierDistanceFade(*link, pool.mFadeNear, pool.mFadeFar);
    }
    layer.mNode = PlayEntry(*layer.mEntry, clipId, link, 0, 0, true);
    layer.mRemaining = clip->mDuration; // also of a loop: then another one is picked
}

void TemplateLayerPlayer::UpdateLayer(u32 index, const TagList &tags, f32 dt)
{
    Layer &layer = mLayers[index];
    if (layer.mRemaining > 0)
    {
        layer.mRemaining -= dt;
        if (layer.mRemaining > 0)
        {
            return;
        }
        FadeOut(layer.mNode, layer.mEntry, -1);
        layer.mEntry = nullptr;
    }
    const AnimTemplate *pool = FindAnimationTemplate(ResolveLayerTemplate(*mTemplate, index, tags));
    pool = pool && pool->mIsPool ? pool : nullptr;
    if (pool != layer.mPool)
    {
        layer = {};
        layer.mPool = pool;
        if (pool)
        {
            layer.mPickState = MakePoolPickState(*pool);
            layer.mDelay = RandomFloatInRange(pool->mDelayMin, pool->mDelayMax);
        }
    }
    if (!pool || (pool->mIsDistanceLimited && GetViewDistance(mTree) > pool->mFadeFar))
    {
        return;
    }
    layer.mDelay -= dt;
    if (layer.mDelay < 0)
    {
        PlayPick(layer, tags);
    }
}

void TemplateLayerPlayer::Update(const TagList &tags, f32 clock, f32 dt)
{
    if (mIsScheduled && clock >= mScheduledTime)
    {
        ApplySchedule(tags);
    }
    if (!mTemplate)
    {
        return;
    }
    UpdateSequence(tags, clock - mStartTime);
    for (u32 i = 0; i < mLayers.GetCount(); ++i)
    {
        UpdateLayer(i, tags, dt);
    }
}
}
