#include "entity/classes/triggers/look_at_trigger.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/core/volume_base.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "entity/values/typed_value.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr f32 kSampleTime = 0.2f; // seconds

/// Returns half of the field of view for which the data's distances are meant.
static f32 GetUsualHalfAngle()
{
    return std::atan2(9.0f, 16.0f);
}

static bool IsOnScreen(const LookAtSettings &point, const RenderView &view)
{
    const Vector3 place = ToLocal(view.mOrientation, point.mPosition - view.mPosition);
    if (place.z <= 0)
    {
        return false;
    }
    // Parts of the picture, from its middle.
    const f32 x = std::fabs(place.x * view.mHorizontal.mScale / place.z) / 2;
    const f32 y = std::fabs(place.y * view.mVertical.mScale / place.z) / 2;
    const f32 outer = (1 - point.mLeast) / 2, inner = point.mMost / 2;
    return x <= outer && y <= outer && (x >= inner || y >= inner);
}

bool IsLookedAt(const LookAtSettings &point, const RenderView &view)
{
    const f32 zoom = point.mFlags & LookAtSettings::Zooms ? GetUsualHalfAngle() / view.mVertical.mAngle : 1;
    const Vector3 way = point.mPosition - view.mPosition;
    const f32 distance = Length3(way);
    if (distance > point.mFar * zoom || distance < point.mNear * zoom)
    {
        return false;
    }
    const Vector3 direction = Normalised(way);
    if (point.mFacing < 1 && Dot3(point.mDirection, -direction) < point.mFacing)
    {
        return false;
    }
    const f32 cosine = Dot3(direction, view.mOrientation.GetForward());
    return point.mFlags & LookAtSettings::TestsScreen ? IsOnScreen(point, view)
                                                      : cosine >= point.mLeast && cosine <= point.mMost;
}

/// Seconds to the first sample, so that they don't all take theirs in the same frame. Not by chance, on which nothing
/// in a game should depend that only looks at it.
static f32 SpreadFirstSample(EntityId id)
{
    constexpr u32 kGoldenRatio = 0x9E3779B9; // of 2^32
    return f32(id * kGoldenRatio >> 8) * 0x1p-24f * kSampleTime;
}

LookAtTrigger::LookAtTrigger(EntityId id) : TriggerBase(kClass, id), mNextSample(SpreadFirstSample(GetId())) {}

LookAtSettings LookAtTrigger::GetSettings() const
{
    const bool byScreen = mFlags & TestsScreen;
    return {.mFar = mFar,
            .mNear = mNear,
            .mLeast = byScreen ? mScreenMargin : mLeastCosine,
            .mMost = byScreen ? mScreenMiddle : mMostCosine,
            .mFacing = mFacing,
            .mPlayers = mPlayers,
            .mPlayer = mPlayer,
            .mPosition = mPosition,
            .mDirection = mDirection,
            .mFlags = (mFlags & (TestsScreen | TestsSight | Zooms)) |
                      (mFlags & CountsOthers ? u32(LookAtSettings::CountsOthers) : 0)};
}

bool LookAtTrigger::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::LookerCountChanged)
    {
        return TriggerBase::HandleMessage(message);
    }
    const auto *count = message.GetPayload<LookerCountPayload>();
    const MachineRecord &machine = GetMachine(message.mSenderMachine);
    if (!count)
    {
        return true;
    }
    const i32 lookers = std::clamp(count->mNow, 0, static_cast<i32>(machine.mPlayerCapacity));
    for (Report &report : mReports)
    {
        if (report.mPlayer == machine.mPlayers[0])
        {
            report.mLookers = lookers;
            return true;
        }
    }
    mReports.GrowAndAppend({machine.mPlayers[0], lookers});
    return true;
}

/// Counts only machines that still take part.
i32 LookAtTrigger::CountLookers() const
{
    i32 count = 0;
    for (const i32 slot : GetMachineSlots())
    {
        for (const Report &report : mReports)
        {
            const bool isMeant = (mPlayers & 1) || GetPlayerNumber(report.mPlayer) == mPlayer;
            count += isMeant && report.mPlayer == GetMachine(slot).mPlayers[0] ? report.mLookers : 0;
        }
    }
    return count;
}

void LookAtTrigger::Update()
{
    mNextSample -= gFrameTimer.mScaledFrameTime;
    if (mNextSample < 0)
    {
        mNextSample += kSampleTime;
        mViews = static_cast<u32>(CountLookers());
    }
    if (mViews >= mWantedViews)
    {
        mTimeLeft -= gFrameTimer.mScaledFrameTime;
    }
    else if (mFlags & RestartsLook)
    {
        mTimeLeft = mLookTime;
    }
    TriggerBase::Update();
}

bool LookAtTrigger::ShouldTrigger()
{
    const bool isNew = !IsTriggered() && IsLookedAtLongEnough();
    mFlags |= isNew ? u32(Triggered) : 0;
    return isNew;
}

bool LookAtTrigger::ShouldUntrigger()
{
    const bool isOver = IsTriggered() && !IsLookedAtLongEnough();
    mFlags &= isOver ? ~u32(Triggered) : ~0u;
    return isOver;
}

void LookAtTrigger::OnUntrigger()
{
    TriggerBase::OnUntrigger();
    if (mFlags & DisabledWhenUntriggered)
    {
        SetEntityEnabled(false);
    }
}

void LookAtTrigger::ReplicateState(EntityId player, bool reliable)
{
    if (IsEntityLive(*this))
    {
        const LookAtSettings settings = GetSettings();
        SendCreationData(*this, MemoryStream(&settings, sizeof(settings)), player, reliable);
    }
}

void LookAtTrigger::OnActivateTrigger()
{
    if (GetSettings().IsWatched())
    {
        ReplicateState(kNoEntity, true);
    }
}

void LookAtTrigger::OnDeactivate()
{
    mReports.TruncateArray(0);
}

bool LookAtTrigger::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key != PositionProperty)
    {
        return TriggerBase::GetProperty(key, outValue, query);
    }
    outValue.AssignVector3Value(mPosition);
    return true;
}

void LookAtTrigger::TransferFields(RecordFields &fields) const
{
    TriggerBase::TransferFields(fields);
    fields.Unused(4); // its version, of which there is one
    fields.Set(mFar, fields.Value(std::max(mFar, mNear)));
    fields.Set(mNear, fields.Value(std::min(mFar, mNear)));
    fields.Set(mLeastCosine, fields.Value(std::min(mLeastCosine, mMostCosine)));
    fields.Set(mMostCosine, fields.Value(std::max(mLeastCosine, mMostCosine)));
    fields(mScreenMargin, mScreenMiddle, mLookTime, mFacing, mPlayers, mPlayer, mWantedViews);
    fields(mPosition, mDirection, mFlags);
    if (fields.IsReading() && IsTriggered()) // in a checkpoint
    {
        constexpr f32 kReportTime = 1; // seconds until all machines have said again who is looking
        fields.Set(mViews, mWantedViews);
        fields.Set(mNextSample, kReportTime);
    }
}

// On each machine

LookAtTriggerClient::LookAtTriggerClient(EntityId id) : ClientObject(LookAtTrigger::kClass, id)
{
    JoinClientUpdateList();
}

bool LookAtTriggerClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    if (const auto *settings = message.GetPayload<LookAtSettings>())
    {
        mSettings = *settings;
    }
    mHasSettings = true;
    mNextTest = SpreadFirstSample(GetId());
    return true;
}

/// The views belong to this machine's players, in the same order.
i32 LookAtTriggerClient::CountLookers() const
{
    i32 count = 0;
    for (u32 index = 0; index < std::min(GetPlayerObjects().GetCount(), GetViewCount()); ++index)
    {
        const RenderView &view = GetView(index);
        bool looks = IsLookedAt(mSettings, view);
        if (looks && (mSettings.mFlags & LookAtSettings::TestsSight))
        {
            const Vector3 way = mSettings.mPosition - view.mPosition;
            RayHit hit(1);
            looks = !RayTestStaticWorld({.mStart = view.mPosition, .mDirection = way, .mLength = 1}, hit);
        }
        count += looks != ((mSettings.mFlags & LookAtSettings::CountsOthers) != 0);
    }
    return count;
}

void LookAtTriggerClient::Update()
{
    constexpr f32 kRequestTime = 1; // seconds
    if (mHasSettings && !(IsEntityLive(*this) && mSettings.IsWatched()))
    {
        return;
    }
    mNextTest -= gFrameTimer.mScaledFrameTime;
    if (mNextTest > 0)
    {
        return;
    }
    if (!mHasSettings)
    {
        mNextTest = kRequestTime;
        SendEntityMessage(*this, CreateEntityMessage(MessageId::RequestState, 0, GetClassId()));
        return;
    }
    mNextTest += kSampleTime;
    const i32 before = std::exchange(mLookers, CountLookers());
    if (mLookers != before)
    {
        const LookerCountPayload change = {before, mLookers};
        SendReliably(*this, CreateEntityMessage(MessageId::LookerCountChanged, change, GetClassId()));
    }
}

extern const EntityClass KovraEntityClass_LookAtTrigger = {
    .mId = LookAtTrigger::kClass,
    .mName = "KovraEntityClass_LookAtTrigger",
    .mCreate = CreateEntity<LookAtTrigger>,
    .mOnCreate = CreateClientFromMessage<LookAtTriggerClient, EntityMessage>,
};
}
