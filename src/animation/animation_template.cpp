#include "animation/animation_template.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kEndless = 1e30f;
static constexpr u32 kMostTries = 11;

/// Combines the data's own tags with those tags of the character that are unrelated to the compared ones.
static TagQuery BuildQuery(const DynamicArray<Tag> &own, const DynamicArray<Tag> &compared, const TagList &tags)
{
    TagQuery query;
    for (const Tag tag : own)
    {
        query.Add(tag, TagMode::Exactly);
    }
    for (u32 i = 0; i < tags.mCount; ++i)
    {
        const Tag tag = tags.mPairs[i].mTag;
        bool isFree = IsTagKnown(tag);
        for (const Tag other : compared)
        {
            isFree &= IsTagKnown(other) && !TagIsWithin(tag, other) && !TagIsWithin(other, tag);
        }
        if (isFree)
        {
            query.Add(tag, tags.mPairs[i].mMode);
        }
    }
    return query;
}

NameHash ResolveEntryClip(const AnimTemplateEntry &entry, const TagList &tags)
{
    if (entry.mFlags & AnimTemplateEntry::NamesClip)
    {
        return entry.mClip;
    }
    DynamicArray<u32> ids;
    (void)GetClipTagIndex().FindTagged(BuildQuery(entry.mTags, entry.mTags, tags), ids);
    NameHash clip = 0;
    u32 count = 0;
    for (const u32 id : ids)
    {
        const bool isLoaded = FindAnimationClip(id); // data may name clips of files that aren't there
        clip = isLoaded ? id : clip;
        count += isLoaded;
    }
    return count == 1 ? clip : 0;
}

u32 ResolveLayerTemplate(const AnimTemplate &animTemplate, u32 layer, const TagList &tags)
{
    const AnimTemplateLink &link = animTemplate.mLayers[layer];
    if (link.mTags.IsEmpty())
    {
        return link.mTemplate;
    }
    DynamicArray<u32> ids;
    return GetTemplateTagIndex().FindTagged(BuildQuery(link.mTags, animTemplate.mTags, tags), ids) ? ids[0]
                                                                                                   : kNoTemplate;
}

/// next: the following entry, or null.
static f32 GetEntryLength(const AnimTemplateEntry &entry, const AnimTemplateEntry *next, const AnimationClip *clip)
{
    if (!clip)
    {
        return 0;
    }
    if (entry.IsEndless())
    {
        return kEndless;
    }
    f32 length = clip->mDuration;
    if (entry.mFlags & AnimTemplateEntry::Loops)
    {
        length = entry.mFlags & AnimTemplateEntry::LastsSeconds ? entry.mRepeat : length * entry.mRepeat;
    }
    using Transition = AnimTemplateEntry::Transition;
    length += entry.mTransition == Transition::Waits ? entry.mTransitionTime : 0;
    return length - (next && next->mTransition == Transition::CrossFade ? next->mTransitionTime : 0);
}

static const AnimTemplateEntry *GetNextEntry(const AnimTemplate &animTemplate, u32 index)
{
    return index + 1 < animTemplate.mEntries.GetCount() ? &animTemplate.mEntries[index + 1] : nullptr;
}

f32 GetTemplateDuration(const AnimTemplate &animTemplate, const TagList &tags)
{
    f32 duration = 0;
    for (u32 i = 0; i < animTemplate.mEntries.GetCount(); ++i)
    {
        const AnimTemplateEntry &entry = animTemplate.mEntries[i];
        const f32 length =
            GetEntryLength(entry, GetNextEntry(animTemplate, i), FindAnimationClip(ResolveEntryClip(entry, tags)));
        if (length == kEndless)
        {
            return kEndless;
        }
        duration += std::max(length, 0.0f);
    }
    return duration;
}

const AnimTemplateEntry *TemplateEntryAt(const AnimTemplate &animTemplate, f32 time, const TagList &tags,
                                         f32 &outTimeInEntry)
{
    outTimeInEntry = 0;
    const AnimTemplateEntry *last = nullptr;
    f32 lastLength = 0;
    for (u32 i = 0; i < animTemplate.mEntries.GetCount(); ++i)
    {
        const AnimTemplateEntry &entry = animTemplate.mEntries[i];
        const AnimationClip *clip = FindAnimationClip(ResolveEntryClip(entry, tags));
        const f32 length = GetEntryLength(entry, GetNextEntry(animTemplate, i), clip);
        if (!clip || clip->mDuration <= 0 || length <= 0)
        {
            continue;
        }
        if (time <= length)
        {
            const bool hasWaited = last && entry.mTransition == AnimTemplateEntry::Transition::Waits;
            time -= hasWaited ? entry.mTransitionTime : 0;
            outTimeInEntry = time > 0 && time < kEndless ? std::fmod(time, clip->mDuration) : 0;
            return &entry;
        }
        time -= length;
        last = &entry;
        lastLength = length;
    }
    outTimeInEntry = lastLength; // it holds at its end
    return last;
}

static void AddRootWay(const AnimationClip &clip, f32 position, BoneTransform &place)
{
    BoneTransform way;
    if (SampleRootTrack(clip, nullptr, ClampToUnit(position), false, way))
    {
        place = place * way;
    }
}

bool TemplateRootTransformAt(const AnimTemplate &animTemplate, f32 time, const TagList &tags, BoneTransform &outPlace)
{
    outPlace = {};
    for (u32 i = 0; i < animTemplate.mEntries.GetCount() && time > 0; ++i)
    {
        const AnimTemplateEntry &entry = animTemplate.mEntries[i];
        const AnimationClip *clip = FindAnimationClip(ResolveEntryClip(entry, tags));
        f32 length = GetEntryLength(entry, GetNextEntry(animTemplate, i), clip);
        if (!clip || clip->mDuration <= 0 || length <= 0)
        {
            continue;
        }
        const f32 duration = clip->mDuration;
        const f32 wait = i > 0 && entry.mTransition == AnimTemplateEntry::Transition::Waits ? entry.mTransitionTime : 0;
        if (!(entry.mFlags & AnimTemplateEntry::Loops))
        {
            AddRootWay(*clip, (time - wait) / duration, outPlace);
            time -= length;
            continue;
        }
        if (entry.IsEndless() && time >= kEndless)
        {
            return false;
        }
        time -= wait;
        length -= wait;
        constexpr f32 kMostRounds = 4096; // farther on it stays where it is
        const f32 rounds = std::clamp(std::floor(std::min(time, length) / duration), 0.0f, kMostRounds);
        for (u32 round = 0; round < static_cast<u32>(rounds); ++round)
        {
            AddRootWay(*clip, 1, outPlace);
        }
        time -= rounds * duration;
        length -= rounds * duration;
        const f32 rest = std::min(time, length);
        AddRootWay(*clip, rest / duration, outPlace);
        time -= std::max(rest, 0.0f);
    }
    return true;
}

PoolPickState MakePoolPickState(const AnimTemplate &pool)
{
    PoolPickState state;
    if (pool.mPickMode == AnimTemplate::PickMode::Shuffled)
    {
        InitShuffledSequence(state.mSequence, pool.mEntries.GetCount());
    }
    return state;
}

static i32 PickByWeight(const AnimTemplate &pool, i32 last)
{
    const DynamicArray<AnimTemplateEntry> &entries = pool.mEntries;
    f32 total = 0;
    for (const AnimTemplateEntry &entry : entries)
    {
        total += entry.mPickWeight;
    }
    if (!(total > 0))
    {
        return -1;
    }
    i32 pick = 0;
    for (u32 i = 0; i < kMostTries; ++i)
    {
        f32 draw = RandomFloatInRange(0, total);
        pick = 0;
        while (pick + 1 < i32(entries.GetCount()) && draw >= entries[u32(pick)].mPickWeight)
        {
            draw -= entries[u32(pick++)].mPickWeight;
        }
        if (entries.GetCount() < 2 || pick != last)
        {
            break;
        }
    }
    return pick;
}

const AnimTemplateEntry *PickPoolEntry(const AnimTemplate &pool, PoolPickState &state)
{
    const i32 count = i32(pool.mEntries.GetCount());
    i32 pick = -1;
    switch (pool.mPickMode)
    {
    case AnimTemplate::PickMode::Shuffled:
        pick = NextShuffledIndex(state.mSequence);
        if (pick < 0 && count > 0)
        {
            ReseedShuffledSequence(state.mSequence);
            pick = NextShuffledIndex(state.mSequence);
        }
        break;
    case AnimTemplate::PickMode::InOrder:
        pick = count > 0 ? (state.mLast + 1) % count : -1;
        break;
    default:
        pick = PickByWeight(pool, state.mLast);
        break;
    }
    if (pick < 0 || pick >= count)
    {
        return nullptr;
    }
    state.mLast = pick;
    return &pool.mEntries[u32(pick)];
}

EnvelopeWeightModifier *MakeTransitionLink(const AnimTemplateEntry &entry, f32 fadeOutTime)
{
    const f32 time = entry.GetTransitionTime();
    EnvelopeWeightModifier *link;
    f32 weight = 1;
    switch (entry.mTransition)
    {
    case AnimTemplateEntry::Transition::CrossFade:
        link = new CrossFadeEnvelopeModifier(time, fadeOutTime);
        break;
    case AnimTemplateEntry::Transition::Scaled:
        weight = RandomFloatInRange(entry.mScaleMin, entry.mScaleMax);
        link = new ScaledEnvelopeModifier(weight, time, fadeOutTime);
        break;
    default:
        link = new EnvelopeWeightModifier(time, fadeOutTime);
        link->mPlayOnHold = true;
        break;
    }
    link->mWeight = time > 0 ? 0 : weight;
    link->mFadeInCurve = entry.mFadeInCurve;
    link->mFadeOutCurve = entry.mFadeOutCurve;
    return link;
}
}
