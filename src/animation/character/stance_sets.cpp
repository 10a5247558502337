#include "animation/character/stance_sets.h"

#include "animation/character/animation_controller.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
// The first ids of the nodes; each new one takes the next free.
constexpr u32 kSetNodeId = 0x05F2CCE0;
constexpr u32 kSlotNodeId = 0xB20DB1BC;
constexpr u32 kItemNodeId = 0x15C053F4;

constexpr u32 kPriority = 0x30000;
constexpr u32 kFirstSlotPriority = 0x30001;
constexpr u32 kLeanPriority = 0x2C000;

constexpr u32 kNodeFlags = AnimationNode::Active | AnimationNode::RemoveWhenFinished | AnimationNode::AutomaticId;
constexpr u32 kLeanFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand |
                           AnimationNode::Overlay | AnimationNode::Loop;
constexpr u32 kClipFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand |
                           AnimationNode::Loop | AnimationNode::RootTranslation | AnimationNode::RootRotation |
                           AnimationNode::RootTransform;

constexpr f32 kSwitchTime = 0.4f; // seconds, from one group of directions to another
constexpr f32 kLeanNear = 18.5f, kLeanFar = 27.75f;
}

static AnimationWeightModifier *MakeLink(f32 weight)
{
    AnimationWeightModifier *link = new AnimationWeightModifier(weight);
    link->mFlags |= AnimationWeightModifier::Layering;
    return link;
}

/// Returns how far the angle is along the arc, 0 to 1. Returns a negative number if it is outside.
static f32 GetArcFraction(f32 angle, f32 start, f32 end)
{
    const auto normalise = [](f32 value)
    {
        value = std::fmod(value, 2 * kPi);
        return value < 0 ? value + 2 * kPi : value;
    };
    angle = normalise(angle);
    start = normalise(start);
    end = normalise(end);
    if (start >= end)
    {
        end += 2 * kPi;
        angle += angle < start ? 2 * kPi : 0;
    }
    return start <= angle && angle <= end ? (angle - start) / (end - start) : -1;
}

u32 StanceSets::FindPlaces(const PoseTableEntry &entry, f32 angle, Place (&outPlaces)[2])
{
    u32 count = 0;
    for (u32 i = 0; i < entry.mGroupCount && count < 2; ++i)
    {
        const PoseEntryGroup &group = *entry.mGroups[i];
        Place place;
        for (u32 item = 1; item < group.mItemCount; ++item)
        {
            const f32 fraction = GetArcFraction(angle, group.mItems[item - 1].mAngle, group.mItems[item].mAngle);
            if (fraction >= 0)
            {
                place = {i32(i), i32(item) - 1, fraction, GetArcFraction(angle, group.mStart, group.mEnd) >= 0};
            }
        }
        if (place.mGroup >= 0)
        {
            outPlaces[count++] = place;
        }
    }
    return count;
}

AnimationClipPlayer *StanceSets::FindPlayer(u32 id) const
{
    return id != 0 ? FindAnimationNode(mController.mTree, id) : nullptr;
}

AnimationClipPlayer *StanceSets::GetCurrentPlayer() const
{
    return FindPlayer(mCurrentClip);
}

f32 StanceSets::GetPhase() const
{
    const AnimationClipPlayer *player = GetCurrentPlayer();
    return player ? player->GetPosition() : 0;
}

void StanceSets::SetParent(u32 node)
{
    mParent = node;
}

void StanceSets::ForgetSets()
{
    mSetNode = 0;
    mEntries[0] = mEntries[1] = nullptr;
}

void StanceSets::Reset()
{
    const f32 turnLeft = mTurnLeft, turnRight = mTurnRight;
    ForgetSets();
    mSlots[0] = mSlots[1] = {};
    mCurrentClip = 0;
    mPreferredGroup = -1;
    mParent = 0;
    mTurnLeft = turnLeft;
    mTurnRight = turnRight;
}

const PoseClips *StanceSets::GetCurrentClips() const
{
    const u32 index = mBlend < 0.5f ? 0 : 1;
    const PoseTableEntry *entry = mEntries[index];
    if (!entry)
    {
        return nullptr;
    }
    const Slot &slot = mSlots[index];
    if (slot.mGroup >= 0 && u32(slot.mGroup) < entry->mGroupCount && slot.mItem >= 0)
    {
        const PoseEntryGroup &group = *entry->mGroups[slot.mGroup];
        const u32 item = u32(slot.mItem) + (slot.mFraction >= 0.5f ? 1 : 0);
        if (item < group.mItemCount)
        {
            return &group.mItems[item].mClips;
        }
    }
    return &entry->mClips;
}

void StanceSets::PlayStanceSets(Request request)
{
    if (request.mBlend < 1e-4f)
    {
        request.mBlend = 0;
        request.mHigh = nullptr;
    }
    else if (std::fabs(request.mBlend - 1) < 1e-4f)
    {
        request.mBlend = 1;
        request.mLow = nullptr;
    }
    mBlend = request.mBlend;
    if (request.mLow != mEntries[0] || request.mHigh != mEntries[1])
    {
        const bool isShared = (request.mLow && (request.mLow == mEntries[0] || request.mLow == mEntries[1])) ||
                              (request.mHigh && (request.mHigh == mEntries[0] || request.mHigh == mEntries[1]));
        if (request.mFade > 0.001f || !FindBlendNode(mController.mTree, mSetNode) || !isShared)
        {
            Rebuild(request);
        }
        else
        {
            Reuse(request);
        }
        mEntries[0] = request.mLow;
        mEntries[1] = request.mHigh;
        FillSlots(request);
    }
    else if (request.mHoldsPose)
    {
        VisitPlayers([](AnimationClipPlayer &player) { SetAnimationNodePosition(player, 0, true); });
    }
    SelectDirectionalClips(request);
    UpdateLeans();
}

static bool HasClips(const PoseTableEntry *entry)
{
    return entry && (entry->mClips.mClip != 0 || entry->mGroupCount > 0);
}

/// The old set stays until the new one has faded in over it.
void StanceSets::Rebuild(const Request &request)
{
    VisitPlayers([](AnimationClipPlayer &player) { player.mHasEvents = false; });
    mSlots[0] = mSlots[1] = {};
    mSetNode = 0;
    if (!HasClips(request.mLow) && !HasClips(request.mHigh))
    {
        return;
    }
    AnimationWeightModifier *link = new CrossFadeEnvelopeModifier(request.mFade);
    link->mFlags |= AnimationWeightModifier::Layering;
    const AnimationBlendNode *node = AddAnimationBlendNode(
        mController.mTree, kSetNodeId, kNodeFlags, kPriority, link, FindBlendNode(mController.mTree, mParent));
    mSetNode = node ? node->mId : 0;
}

void StanceSets::RemoveSlot(Slot &slot)
{
    if (AnimationBlendNode *node = slot.mNode ? FindBlendNode(mController.mTree, slot.mNode) : nullptr)
    {
        RemoveAnimationNode(node);
    }
    slot = {};
}

/// Moves a set to the other slot if both speeds have changed by one step: the faster one is then the slower one, or the
/// other way round.
void StanceSets::Reuse(const Request &request)
{
    const auto move = [&](u32 from, u32 to, u32 priority)
    {
        RemoveSlot(mSlots[to]);
        mSlots[to] = mSlots[from];
        mSlots[from] = {};
        FindBlendNode(mController.mTree, mSlots[to].mNode)->mPriority = priority;
    };
    if (request.mLow && request.mLow == mEntries[1] && FindBlendNode(mController.mTree, mSlots[1].mNode))
    {
        move(1, 0, kFirstSlotPriority);
        return;
    }
    if (request.mHigh && request.mHigh == mEntries[0] && FindBlendNode(mController.mTree, mSlots[0].mNode))
    {
        move(0, 1, kPriority);
        return;
    }
    if (request.mLow != mEntries[0])
    {
        RemoveSlot(mSlots[0]);
    }
    if (request.mHigh != mEntries[1])
    {
        RemoveSlot(mSlots[1]);
    }
}

void StanceSets::FillSlots(const Request &request)
{
    constexpr f32 kLatestStart = 0.2f; // of the cycle
    const f32 start = mController.mState.mIsAiDriven ? kLatestStart * mController.GetVariationPlace() : 0;
    const f32 phase = request.mHoldsPose ? 0 : request.mSync ? GetPhase() : start;
    for (u32 i = 0; i < 2; ++i)
    {
        if (mEntries[i] && mSlots[i].mNode == 0 && mSetNode != 0)
        {
            BuildSlot(i, *mEntries[i], phase);
        }
    }
}

void StanceSets::BuildSlot(u32 index, const PoseTableEntry &entry, f32 phase)
{
    Slot &slot = mSlots[index];
    AnimationBlendNode *node = AddAnimationBlendNode(mController.mTree,
                                                     kSlotNodeId,
                                                     kNodeFlags,
                                                     index == 0 ? kFirstSlotPriority : kPriority,
                                                     new AnimationWeightModifier,
                                                     FindBlendNode(mController.mTree, mSetNode));
    if (!node)
    {
        return;
    }
    slot.mNode = node->mId;
    if (entry.mClips.mClip != 0)
    {
        slot.mClips[0] = PlayMainClip(entry.mClips, new AnimationWeightModifier, node, phase);
        slot.mFactors[0] = entry.mClips.mRateFactor;
        mController.PlayIdlePose(entry.mClips, node);
        PlayLeans(slot, entry.mClips, node, false);
    }
}

u32 StanceSets::PlayMainClip(const PoseClips &clips, AnimationWeightModifier *link, AnimationBlendNode *parent,
                             f32 phase)
{
    const u32 id = mController.PlayClip(kClipFlags, kPriority, clips.mClip, link, parent);
    if (AnimationClipPlayer *player = FindPlayer(id))
    {
        SetAnimationNodePosition(*player, phase);
    }
    return id;
}

void StanceSets::PlayLeans(Slot &slot, const PoseClips &clips, AnimationBlendNode *parent, bool fadesWithDistance)
{
    const NameHash leans[2] = {clips.mLeanLeftClip, clips.mLeanRightClip};
    const f32 weights[2] = {mTurnLeft, mTurnRight};
    for (u32 i = 0; i < 2; ++i)
    {
        slot.mLeans[i] = 0;
        if (leans[i] == 0)
        {
            continue;
        }
        AnimationWeightModifier *link = MakeLink(weights[i] > 0 ? 1 : 0);
        if (fadesWithDistance)
        {
            SetWeightModifierDistanceFade(*link, kLeanNear, kLeanFar);
        }
        slot.mLeans[i] = mController.PlayClip(kLeanFlags, kLeanPriority, leans[i], link, parent, weights[i]);
        if (AnimationClipPlayer *player = FindPlayer(slot.mLeans[i]))
        {
            SetAnimationNodeStopPosition(*player, weights[i]);
        }
    }
}

void StanceSets::UpdateLeans()
{
    const f32 weights[2] = {mTurnLeft, mTurnRight};
    for (const Slot &slot : mSlots)
    {
        for (u32 i = 0; i < 2; ++i)
        {
            AnimationClipPlayer *player = FindPlayer(slot.mLeans[i]);
            if (!player)
            {
                continue;
            }
            SetAnimationNodeStopPosition(*player, weights[i]);
            SetAnimationNodePosition(*player, weights[i], true);
            if (player->mOwnLink)
            {
                player->mOwnLink->mWeight = weights[i] > 0 ? 1 : 0;
            }
        }
    }
}

void StanceSets::SelectDirectionalClips(const Request &request)
{
    AnimationBlendNode *faster = mSlots[1].mNode ? FindBlendNode(mController.mTree, mSlots[1].mNode) : nullptr;
    if (faster && faster->mOwnLink)
    {
        faster->mOwnLink->mWeight = mBlend;
    }
    for (u32 i = 0; i < 2; ++i)
    {
        if (!mEntries[i])
        {
            mSlots[i] = {};
        }
        else if (mEntries[i]->mGroupCount > 0)
        {
            ChooseDirection(i, request);
        }
    }
    const Slot &slot = mSlots[mBlend > 0.5f ? 1 : 0];
    mCurrentClip = slot.mClips[slot.mFraction > 0.5f ? 1 : 0];
    MarkDominantClip();
    MatchCycles();
}

/// Stays in the group of directions that plays for as long as that can show the angle: another one would be a clip
/// with the legs the other way round.
void StanceSets::ChooseDirection(u32 index, const Request &request)
{
    Slot &slot = mSlots[index];
    const PoseTableEntry &entry = *mEntries[index];
    Place places[2];
    const u32 count = FindPlaces(entry, request.mAngle, places);
    if (count == 0)
    {
        return; // no clip for this direction: what plays goes on
    }
    i32 current = -1, preferred = -1;
    for (u32 i = 0; i < count; ++i)
    {
        current = places[i].mGroup == slot.mGroup ? i32(i) : current;
        preferred = places[i].mGroup == mPreferredGroup ? i32(i) : preferred;
    }
    f32 switchTime = kSwitchTime;
    u32 chosen = 0;
    bool changes = true;
    if (preferred >= 0 && index == (mBlend > 0.5f ? 1u : 0u))
    {
        chosen = u32(preferred);
    }
    else if (current < 0)
    {
        chosen = count == 2 && (places[0].mGroup == slot.mPreviousGroup || places[1].mIsInside) ? 1 : 0;
    }
    else if (count == 2 && places[1 - current].mIsInside && !places[current].mIsInside)
    {
        chosen = u32(1 - current);
    }
    else
    {
        chosen = u32(current);
        changes = places[current].mItem != slot.mItem;
        switchTime = 0;
    }
    if (slot.mItem < 0)
    {
        changes = true;
        switchTime = 0;
        mCurrentClip = request.mSync ? mCurrentClip : 0;
    }
    const Place &place = places[chosen];
    if (changes)
    {
        SwitchDirectionalItems(index, entry, place, switchTime);
        return;
    }
    slot.mFraction = place.mFraction;
    const AnimationClipPlayer *second = FindPlayer(slot.mClips[1]);
    if (second && second->mOwnLink)
    {
        second->mOwnLink->mWeight = place.mFraction;
    }
}

/// Returns the seconds that the running change still takes. A new clip must fade in for at least as long, or it would
/// end that change with a jump.
f32 StanceSets::GetSwitchTimeLeft(const Slot &slot) const
{
    const AnimationBlendNode *node = slot.mItemNode ? FindBlendNode(mController.mTree, slot.mItemNode) : nullptr;
    if (!node || !node->mOwnLink || !node->mOwnLink->IsEnvelope())
    {
        return 0;
    }
    return (1 - node->mOwnLink->mWeight) * static_cast<const EnvelopeWeightModifier *>(node->mOwnLink)->mFadeInTime;
}

void StanceSets::SwitchDirectionalItems(u32 index, const PoseTableEntry &entry, const Place &place, f32 switchTime)
{
    Slot &slot = mSlots[index];
    const PoseEntryGroup &group = *entry.mGroups[place.mGroup];
    const PoseClips &lower = group.mItems[place.mItem].mClips;
    const PoseClips &upper = group.mItems[place.mItem + 1].mClips;
    slot.mFraction = place.mFraction;
    slot.mPreviousGroup = slot.mGroup;
    slot.mGroup = place.mGroup;
    slot.mItem = place.mItem;
    if (lower.mClip == 0 || upper.mClip == 0)
    {
        return;
    }
    const f32 phase = GetPhase();
    for (const u32 id : slot.mClips)
    {
        if (AnimationClipPlayer *player = FindPlayer(id))
        {
            player->mHasEvents = false;
        }
    }
    switchTime = std::max(switchTime, GetSwitchTimeLeft(slot));
    for (u32 i = 0; i < 2; ++i)
    {
        slot.mClips[i] = 0;
        slot.mFactors[i] = 1;
        slot.mLeans[i] = 0;
    }
    AnimationBlendNode *node = AddAnimationBlendNode(mController.mTree,
                                                     kItemNodeId,
                                                     kNodeFlags,
                                                     kPriority,
                                                     new CrossFadeEnvelopeModifier(switchTime),
                                                     FindBlendNode(mController.mTree, slot.mNode));
    if (!node)
    {
        return;
    }
    slot.mItemNode = node->mId;
    const PoseClips *items[2] = {&lower, &upper};
    for (u32 i = 0; i < 2; ++i)
    {
        AnimationWeightModifier *link = new AnimationWeightModifier(i == 0 ? 1 : place.mFraction);
        link->mFlags |= AnimationWeightModifier::SeparateSpeed;
        slot.mClips[i] = PlayMainClip(*items[i], link, node, phase);
        slot.mFactors[i] = items[i]->mRateFactor;
    }
    mController.PlayIdlePose(lower, node);
    PlayLeans(slot, lower, node, true);
}

/// Takes the hips from one clip alone, because a mixture would dampen their swing. Only the steps of that clip are
/// heard.
void StanceSets::MarkDominantClip()
{
    VisitPlayers(
        [this](AnimationClipPlayer &player)
        {
            const u32 rest = player.mFlags & ~AnimationNode::FullBonePosition;
            player.mFlags = player.mId == mCurrentClip ? rest | AnimationNode::FullBonePosition : rest;
            player.mHasEvents = player.mId == mCurrentClip;
        });
}

static f32 BlendCycles(f32 first, f32 second, f32 t)
{
    if (first < 0 || second < 0)
    {
        return std::max(first, second);
    }
    return first + (second - first) * std::clamp(t, 0.0f, 1.0f);
}

/// Returns the seconds of a cycle, or a negative number if nothing plays.
f32 StanceSets::GetCycle(u32 index) const
{
    const Slot &slot = mSlots[index];
    f32 lengths[2] = {-1, -1};
    for (u32 i = 0; i < 2; ++i)
    {
        const AnimationClipPlayer *player = FindPlayer(slot.mClips[i]);
        lengths[i] = player && player->GetClip() ? slot.mFactors[i] * player->GetClip()->mDuration : -1;
    }
    return BlendCycles(lengths[0], lengths[1], slot.mFraction);
}

/// Varies the cycle slightly, so that characters who set off together don't march in step.
void StanceSets::MatchCycles()
{
    constexpr f32 kVariation = 0.1f;
    const f32 own = mController.mState.mIsAiDriven ? kVariation * (mController.GetVariationPlace() - 0.5f) : 0;
    const f32 cycle = BlendCycles(GetCycle(0), GetCycle(1), mBlend) * (1 + own);
    if (cycle > 0)
    {
        VisitPlayers([cycle](AnimationClipPlayer &player) { SetPlayerDuration(player, cycle); });
    }
}
}
