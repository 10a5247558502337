#include "gui/core/animation.h"

#include "core/containers/hash_table.h"
#include "core/streams/primitives.h"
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

static void ReadKeys(Stream &stream, GUIAnimation &animation)
{
    const u32 valueSize = animation.GetValueSize();
    const u32 keys = ReadStreamCount(stream, 4 + valueSize * 4);
    if (valueSize == 0)
    {
        stream.Fail("keys of an unknown type");
    }
    if (!animation.mKeyTimes.ReserveArray(keys) || !animation.mKeyValues.ReserveArray(keys * valueSize))
    {
        return stream.Fail("no memory for an animation");
    }
    for (u32 i = 0; i < keys; ++i)
    {
        animation.mKeyTimes.AppendToArray(ReadStreamF32(stream));
    }
    for (u32 i = 0; i < keys * valueSize; ++i)
    {
        animation.mKeyValues.AppendToArray(ReadStreamF32(stream));
    }
}

bool ReadGUIAnimation(Stream &stream, GUIAnimation &animation)
{
    const u32 version = ReadRecordVersion(stream, 5);
    animation.mStateMask = ReadStreamU32(stream);
    animation.mType = static_cast<GUIPropertyType>(ReadStreamU32(stream));
    animation.mValueType = ReadStreamU32(stream);
    ReadKeys(stream, animation);
    animation.mLength = ReadStreamF32(stream);
    animation.mFlags = ReadStreamU32(stream);
    if (version == 0)
    {
        animation.mFlags &= ~GUIAnimation::Hold;
    }
    if (version > 1)
    {
        ReadRecord(stream, animation.mVariable);
        animation.mUseGlobalTime = ReadStreamBool(stream);
    }
    if (version > 2)
    {
        animation.mSmoothing = ReadStreamBool(stream);
        animation.mSmoothingTime = ReadStreamF32(stream);
    }
    if (version > 3)
    {
        animation.mEasing = ReadStreamU32(stream);
    }
    if (version >= 5)
    {
        ReadRecord(stream, animation.mEvents);
        return ReadStreamBool(stream);
    }
    return true; // it has no events, and plays in the states of its mask
}

void WriteGUIAnimation(Stream &stream, const GUIAnimation &animation)
{
    WriteStreamU32(stream, 5);
    WriteStreamU32(stream, animation.mStateMask);
    WriteStreamU32(stream, static_cast<u32>(animation.mType));
    WriteStreamU32(stream, animation.mValueType);
    WriteStreamU32(stream, animation.mKeyTimes.GetCount());
    WriteStreamBytes(stream, animation.mKeyTimes.GetCount() * 4, animation.mKeyTimes.GetData());
    WriteStreamBytes(stream, animation.mKeyValues.GetCount() * 4, animation.mKeyValues.GetData());
    WriteStreamF32(stream, animation.mLength);
    WriteStreamU32(stream, animation.mFlags);
    WriteRecord(stream, animation.mVariable);
    WriteStreamBool(stream, animation.mUseGlobalTime);
    WriteStreamBool(stream, animation.mSmoothing);
    WriteStreamF32(stream, animation.mSmoothingTime);
    WriteStreamU32(stream, animation.mEasing);
    WriteRecord(stream, animation.mEvents);
    WriteStreamBool(stream, false); // not the old mode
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
    ref.mConditionMask = mask;
    for (u32 i = 0; i < 4; ++i)
    {
        if (started & 1u << i)
        {
            TriggerAnimationRef(ref, kEventCondition1 + i);
        }
    }
}
}
