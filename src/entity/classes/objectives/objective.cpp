#include "entity/classes/objectives/objective.h"

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/classes/objectives/objective_state.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
ObjectiveHooks gObjectiveHooks;

namespace
{
constexpr u32 kRecordVersion = 8;
constexpr u32 kVersionWithClock = 9; // only of one whose clock runs

enum AttributeKey : NameHash
{
    TextAttribute = 0x0036452D,
    TextTableAttribute = 0xBF738AB0,
    NumberAttribute = 0xC258DB49,
    TargetAttribute = 0x84FB7280,
};
}

static constinit ClassInstanceTable<Objective> sObjectives{64};

const ClassInstanceTable<Objective> &GetObjectives()
{
    return sObjectives;
}

Objective::Objective(EntityId id) : BaseEntity(kClass, id)
{
    sObjectives.AddClassInstance(*this);
    AddToSyncTable(*this, false);
    SetUpdateListExcluded(true);
}

Objective::~Objective()
{
    sObjectives.RemoveClassInstance(*this);
}

void Objective::SetObjectiveState(ObjectiveState state)
{
    const ObjectiveState before = mContent.mState;
    const bool isOpen = before == ObjectiveState::NotReady || before == ObjectiveState::Ready;
    if (state == ObjectiveState::Ready ? before != ObjectiveState::NotReady
                                       : !isOpen || state < ObjectiveState::Ready || state > ObjectiveState::Skipped)
    {
        return;
    }
    mContent.mState = state;
    mIsTimerRunning = mIsTimerRunning && state == ObjectiveState::Ready;
    if (!mIsTimerRunning)
    {
        SetUpdateListExcluded(true);
    }
    if (IsEntityLive(*this))
    {
        MarkSyncEntryChanged(*this);
    }
    // Last: the links may lead back to this objective.
    if (state == ObjectiveState::Completed || state == ObjectiveState::Failed)
    {
        FireEvent(state == ObjectiveState::Completed ? EventCompleted : EventFailed);
    }
}

void Objective::IncrementCounter()
{
    ++mContent.mCount;
    if (mContent.mState == ObjectiveState::Ready && mContent.mCount >= mContent.mTarget)
    {
        SetObjectiveState(ObjectiveState::Completed);
        return;
    }
    MarkSyncEntryChanged(*this);
}

// Its clock

void Objective::ComputeEndTime()
{
    mEffectiveRate = mRate * GetGameTimeScale();
    mEndTime = mEffectiveRate != 0 ? gFrameTimer.mGameClock + mTimeLeft / mEffectiveRate : mTimeLeft;
}

void Objective::BeginTimer()
{
    if (mContent.mState > ObjectiveState::Ready)
    {
        return;
    }
    mTimeLeft = mContent.mTimeLimit;
    ComputeEndTime();
    mIsTimerRunning = true;
    SetUpdateListExcluded(false);
    if (mContent.mState == ObjectiveState::NotReady)
    {
        SetObjectiveState(ObjectiveState::Ready);
        return;
    }
    MarkSyncEntryChanged(*this);
}

void Objective::AddTime(f32 seconds)
{
    if (mIsTimerRunning)
    {
        mTimeLeft += seconds;
        ComputeEndTime();
        SendState();
    }
}

/// Fires the events whose time has come since the last frame. before: the seconds that were left then.
void Objective::FireTimerEvents(f32 before)
{
    const f32 now = mTimeLeft;
    for (u32 i = 0; i < mTimerEvents.GetCount() && IsEntityLive(*this); ++i)
    {
        const TimerEvent &event = mTimerEvents[i];
        const f32 time = event.mFlags & TimerEvent::AtRemainingTime ? event.mTime : mContent.mTimeLimit - event.mTime;
        if (now <= time && time < before)
        {
            FireLinkSetByIndex(event.mLinkSet, GetId());
        }
    }
}

void Objective::Update()
{
    if (!mIsTimerRunning)
    {
        return;
    }
    if (GetGameTimeScale() != 0)
    {
        const f32 before = mTimeLeft;
        mTimeLeft -= mRate * gFrameTimer.mScaledFrameTime;
        FireTimerEvents(before);
        if (!mIsTimerRunning)
        {
            return;
        }
        if (mTimeLeft <= 0)
        {
            SetObjectiveState(mCompletesOnExpiry ? ObjectiveState::Completed : ObjectiveState::Failed);
            return;
        }
        mTimeLeft = mTimeLeft < mContent.mTimeLimit ? mTimeLeft : mContent.mTimeLimit;
    }
    // The client halves reckon by a clock that counts long frames in full.
    constexpr f32 kMostAhead = 0.1f; // seconds
    const f32 clientsTime = mEffectiveRate != 0 ? (mEndTime - gFrameTimer.mGameClock) * mEffectiveRate : mTimeLeft;
    if (mRate * GetGameTimeScale() != mEffectiveRate || std::abs(clientsTime - mTimeLeft) > kMostAhead)
    {
        ComputeEndTime();
        SendState();
    }
}

bool Objective::HandleMessage(const EntityMessage &message)
{
    const auto *number = message.GetPayload<FloatPayload>();
    const f32 value = number ? number->mValue : 0;
    switch (message.mId)
    {
    case MessageId::ReadyObjective:
        SetObjectiveState(ObjectiveState::Ready);
        return true;
    case MessageId::CompleteObjective:
        SetObjectiveState(ObjectiveState::Completed);
        return true;
    case MessageId::FailObjective:
        SetObjectiveState(ObjectiveState::Failed);
        return true;
    case MessageId::SkipObjective:
        SetObjectiveState(ObjectiveState::Skipped);
        return true;
    case MessageId::IncrementObjective:
        IncrementCounter();
        return true;
    case MessageId::BeginObjectiveTimer:
        BeginTimer();
        return true;
    case MessageId::AddToObjectiveTime:
        AddTime(value);
        return true;
    case MessageId::SetObjectiveRate:
        mRate = number ? value : mRate;
        return true;
    case MessageId::AddToObjectiveLimit:
        mContent.mTimeLimit += value;
        AddTime(value);
        return true;
    case MessageId::RequestState:
        SendState();
        return BaseEntity::HandleMessage(message); // his machine may lack the client half
    default:
        return BaseEntity::HandleMessage(message);
    }
}

void Objective::OnActivated()
{
    MarkSyncEntryChanged(*this);
    BaseEntity::OnActivated();
}

void Objective::ApplyBlueprint(const Blueprint &blueprint)
{
    mContent.mText = GetBlueprintInt(&blueprint, TextAttribute, mContent.mText);
    mContent.mTextTable = GetBlueprintInt(&blueprint, TextTableAttribute, mContent.mTextTable);
    const i32 number = GetBlueprintInteger(&blueprint, NumberAttribute, -1);
    mContent.mNumber = number >= 0 ? static_cast<u32>(number) : mContent.mNumber;
    mContent.mTarget =
        static_cast<u32>(GetBlueprintInteger(&blueprint, TargetAttribute, static_cast<i32>(mContent.mTarget)));
}

// Its record

static void TransferFields(RecordFields &fields, const Objective::TimerEvent &event)
{
    fields(event.mUnused, event.mTime, event.mLinkSet, event.mFlags);
}

void Objective::TransferFields(RecordFields &fields) const
{
    const ObjectiveContent &content = mContent;
    const u32 version = fields.Value(mIsTimerRunning ? kVersionWithClock : kRecordVersion);
    if (version > kVersionWithClock)
    {
        return;
    }
    BaseEntity::TransferFields(fields);
    fields.UpTo(ObjectiveState::Skipped, content.mState);
    fields(content.mText);
    fields.If(version >= 2, content.mTextTable);
    fields(content.mNumber);
    fields.If(version >= 3, content.mCount, content.mTarget);
    fields.If(version >= 4, content.mTimeLimit, content.mStoredFlag);
    fields.If(version >= 6, mCompletesOnExpiry);
    if (version >= 1)
    {
        fields.Expect(1);
        fields(content.mMarkers);
    }
    fields.If(version >= 5, content.mIsSecondary, content.mIsShown);
    fields.If(version >= 8, content.mIsUnlisted);
    fields.If(version >= 6, mRate);
    fields.If(version >= 7, mTimerEvents);
    fields.Unused(version >= 7 ? 1 : 0);
    if (version == kVersionWithClock)
    {
        fields(mTimeLeft);
        fields.Set(mIsTimerRunning, true);
    }
    if (mIsTimerRunning && fields.IsReading())
    {
        fields.Edit(*this).ComputeEndTime();
        fields.Edit(*this).SetUpdateListExcluded(false);
    }
}

// State for the client halves

void Objective::SendState()
{
    const ObjectiveStatePayload state{.mState = u8(mContent.mState),
                                      .mCount = mContent.mCount,
                                      .mIsTimerRunning = mIsTimerRunning,
                                      .mEndTime = mEndTime,
                                      .mEffectiveRate = mEffectiveRate,
                                      .mTimeLimit = mContent.mTimeLimit};
    SendToClientObjects(*this, CreateEntityMessage(MessageId::ClassState, state, GetClassId()));
}

void ObjectiveContent::TransferFields(RecordFields &fields) const
{
    fields.Set(mState, static_cast<ObjectiveState>(fields.Value(u8(mState))));
    fields(mText, mTextTable, mNumber, mCount, mTarget, mTimeLimit, mStoredFlag);
    fields.Expect(1);
    fields(mMarkers, mIsSecondary, mIsShown, mIsUnlisted);
}

static bool HasMarkerWithVolume(const ObjectiveContent &content)
{
    for (u32 i = 0; i < content.mMarkers.GetCount(); ++i)
    {
        const ObjectiveMarker *marker = GetObjectiveMarkers().FindClassInstance(content.mMarkers[i]);
        if (marker && marker->mHasVolume)
        {
            return true;
        }
    }
    return false;
}

void Objective::ReplicateState(EntityId player, bool reliable)
{
    const ObjectiveContent &content = mContent;
    MemoryStream &stream = GetScratchStream();
    WriteStreamU32(stream, mBlueprintName);
    WriteStreamU32(stream, mBlueprintCategory);
    WriteRecord(stream, content);
    WriteStreamBool(stream, HasMarkerWithVolume(content));
    SendCreationData(*this, stream, player, reliable);
    if (mIsTimerRunning)
    {
        MarkSyncEntryChanged(*this); // the clock isn't among it
    }
}

static ClientObject *CreateObjectiveClient(const EntityMessage &message)
{
    ClientObject *object = CreateClientFromMessage<ObjectiveClient>(message);
    if (object)
    {
        static_cast<ObjectiveClient *>(object)->Show();
    }
    return object;
}

extern const EntityClass KovraEntityClass_Objective = {.mId = Objective::kClass,
                                                       .mName = "KovraEntityClass_Objective",
                                                       .mCreate = CreateEntity<Objective>,
                                                       .mOnCreate = CreateObjectiveClient};
}
