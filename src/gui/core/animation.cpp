#include "gui/core/animation.h"

#include "core/containers/hash_table.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "gui/core/object_records.h"
#include "gui/gui_types.h"

namespace Kovra
{
static HashTable<GUIAnimation *> sAnimations(256);
static DynamicArray<GUIAnimation *> sReleasedAnimations;
static bool sLegacyMode;

u32 GUIAnimation::GetValueSize() const
{
    switch (mValueType)
    {
    case 1:
    case 2:
        return 1;
    case 3:
        return 2;
    case 4:
    case 5:
        return 4;
    default:
        return 0;
    }
}

const GUIAnimation *FindGUIAnimation(NameHash name)
{
    GUIAnimation *const *animation = sAnimations.FindHashEntry(name);
    return animation ? *animation : nullptr;
}

void ReleaseGUIAnimations()
{
    for (const auto &entry : sAnimations)
    {
        if (sReleasedAnimations.GrowArray())
        {
            sReleasedAnimations.AppendToArray(entry.mValue);
        }
    }
    sAnimations.ClearHashTable();
    sLegacyMode = false;
}

void DeleteReleasedAnimations()
{
    for (GUIAnimation *animation : sReleasedAnimations)
    {
        delete animation;
    }
    sReleasedAnimations.ClearBuffer();
}

bool RegisterGUIAnimation(GUIAnimation *animation)
{
    if (sAnimations.InsertHashEntry(animation->mNameHash, animation))
    {
        return true;
    }
    delete animation;
    return false;
}

bool IsLegacyAnimationMode()
{
    return sLegacyMode;
}

void SetLegacyAnimationMode(bool on)
{
    sLegacyMode = on;
}

static void TransferKeys(RecordFields &fields, const GUIAnimation &animation)
{
    const u32 valueSize = animation.GetValueSize();
    const u32 keys = fields.Count(animation.mKeyTimes.GetCount(), 4 + valueSize * 4);
    if (fields.IsReading() && valueSize == 0)
    {
        fields.Fail("keys of an unknown type");
    }
    fields.Elements(keys, animation.mKeyTimes);
    fields.Elements(keys * valueSize, animation.mKeyValues);
}

bool TransferGUIAnimation(RecordFields &fields, const GUIAnimation &animation)
{
    const u32 version = fields.Version(5);
    fields(animation.mStateMask, animation.mType, animation.mValueType);
    TransferKeys(fields, animation);
    fields(animation.mLength, animation.mFlags);
    fields.Set(animation.mFlags, version == 0 ? animation.mFlags & ~GUIAnimation::Hold : animation.mFlags);
    fields.If(version > 1, animation.mVariable, animation.mUseGlobalTime);
    fields.If(version > 2, animation.mSmoothing, animation.mSmoothingTime);
    fields.If(version > 3, animation.mEasing);
    fields.If(version >= 5, animation.mEvents);
    return version < 5 || fields.Value(false); // old ones have no events, and play in the states of their mask
}

void SetAnimation(GUIAnimationRef &ref, const char *name)
{
    ref.mName.AssignText(name);
    ref.mAnimation = FindGUIAnimation(HashName(name));
}

void CopyAnimationRef(GUIAnimationRef &ref, const GUIAnimationRef &source)
{
    if (&ref == &source)
    {
        return;
    }
    CopyConditionList(ref.mConditions, source.mConditions);
    ref.mName.AssignText(source.mName.GetText());
    ref.mAnimation = source.mAnimation;
    ref.mTime = 0;
    ref.mSpeed = source.mSpeed;
    ref.mLastFrame = ~0u;
    ref.mDelay = source.mDelay;
    ref.mDelayLeft = source.mDelay;
    ref.mFlags = source.mFlags;
}

void TransferFields(RecordFields &fields, const GUIAnimationRef &ref)
{
    const u32 version = fields.Version(4);
    bool rewinds = ref.mFlags & GUIAnimationRef::RewindOnReset, ends = ref.mFlags & GUIAnimationRef::EndOnReset;
    fields.Text(ref.mName.GetText(), [&](const char *name) { SetAnimation(fields.Edit(ref), name); });
    fields.If(version >= 2, ref.mConditions, rewinds);
    fields(ref.mSpeed);
    fields.Unused(version >= 1 ? 4 : 0);
    fields.If(version >= 3, ref.mDelay);
    fields.If(version >= 4, ends);
    fields.Set(ref.mDelayLeft, ref.mDelay);
    fields.Set(ref.mFlags, (rewinds ? GUIAnimationRef::RewindOnReset : 0u) | (ends ? GUIAnimationRef::EndOnReset : 0u));
}

void ResetAnimationRef(GUIAnimationRef &ref, bool restart)
{
    ref.mConditionMask = 0;
    if (sLegacyMode && restart && ref.mFlags & GUIAnimationRef::EndOnReset)
    {
        SetAnimationRefToEnd(ref);
        ref.mLastFrame = gFrameTimer.mFrameCounter;
    }
    else if (ref.mFlags & GUIAnimationRef::RewindOnReset)
    {
        RewindAnimationRef(ref);
    }
    else
    {
        SetAnimationRefToEnd(ref);
    }
}

/// For kEnterAllStates and kExitAllStates, combines the actions of all enter or exit events.
static u32 GetAnimationActions(const GUIAnimation &animation, u32 event)
{
    if (event != kEnterAllStates && event != kExitAllStates)
    {
        return GetActionsForEvent(animation.mEvents, event);
    }
    u32 actions = 0;
    for (u32 single = event == kEnterAllStates ? kEnterDisabled : kExitDisabled; single <= kExitEditing; single += 2)
    {
        actions |= GetActionsForEvent(animation.mEvents, single);
    }
    return actions;
}

static void SetPlaying(GUIAnimationRef &ref, u32 flags)
{
    ref.mFlags = (ref.mFlags & ~(GUIAnimationRef::Playing | GUIAnimationRef::Backwards)) | flags;
}

void TriggerAnimationRef(GUIAnimationRef &ref, u32 event)
{
    if (event == kNoEvent || !ref.mAnimation)
    {
        return;
    }
    const u32 actions = GetAnimationActions(*ref.mAnimation, event);
    if (actions & kActionReset)
    {
        SetPlaying(ref, 0);
        ResetAnimationRef(ref, true);
    }
    if (actions & kActionToFirstFrame)
    {
        RewindAnimationRef(ref);
    }
    if (actions & kActionToLastFrame)
    {
        ref.mTime = ref.mAnimation->mLength;
        ref.mLastFrame = gFrameTimer.mFrameCounter;
    }
    if (actions & kActionPlay)
    {
        SetPlaying(ref, GUIAnimationRef::Playing);
    }
    if (actions & kActionPlayInReverse)
    {
        SetPlaying(ref, GUIAnimationRef::Playing | GUIAnimationRef::Backwards);
    }
    if (actions & kActionPause)
    {
        ref.mFlags &= ~GUIAnimationRef::Playing;
    }
    RunSoundActions(FindEventAction(ref.mAnimation->mEvents, event), &ref);
}

void UpdateAnimationRef(GUIAnimationRef &ref)
{
    if (!ref.mConditions.mConditions.IsEmpty())
    {
        const bool holds = EvaluateConditionList(ref.mConditions);
        if (holds && !(ref.mFlags & GUIAnimationRef::ConditionsHeld))
        {
            RewindAnimationRef(ref);
        }
        ref.mFlags =
            holds ? ref.mFlags | GUIAnimationRef::ConditionsHeld : ref.mFlags & ~GUIAnimationRef::ConditionsHeld;
    }
    const u32 mask = ref.mAnimation ? GetConditionEventMask(ref.mAnimation->mEvents) : 0;
    const u32 started = mask & ~ref.mConditionMask;
    for (u32 i = 0; i < 4; ++i)
    {
        if (started & 1u << i)
        {
            TriggerAnimationRef(ref, kEventCondition1 + i);
        }
    }
    ref.mConditionMask = mask; // only now: a reset clears it
}
}
