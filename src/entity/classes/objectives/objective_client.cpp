#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/classes/objectives/objective_state.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"

#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<ObjectiveClient> sClients{64};
static DynamicArray<ObjectiveClient *> sList;

const ClassInstanceTable<ObjectiveClient> &GetObjectiveClients()
{
    return sClients;
}

Span<ObjectiveClient *const> GetObjectiveList()
{
    return sList;
}

static void LeaveList(const ObjectiveClient &objective)
{
    for (u32 i = 0; i < sList.GetCount(); ++i)
    {
        if (sList[i] == &objective)
        {
            sList.RemoveArrayElements(i);
            return;
        }
    }
}

static void EnterList(ObjectiveClient &objective)
{
    u32 place = 0;
    while (place < sList.GetCount() && sList[place]->GetContent().mNumber < objective.GetContent().mNumber)
    {
        ++place;
    }
    if (sList.GrowArray())
    {
        sList.InsertArrayElement(place, &objective);
    }
}

ObjectiveClient::ObjectiveClient(EntityId id) : ClientObject(Objective::kClass, id)
{
    mContent.mState = ObjectiveState::NotReady;
    sClients.AddClassInstance(*this);
}

ObjectiveClient::~ObjectiveClient()
{
    LeaveList(*this);
    sClients.RemoveClassInstance(*this);
}

/// It is in the list while it is active, and among the updated ones while it has to choose a marker.
void ObjectiveClient::RefreshLists()
{
    LeaveList(*this);
    if (IsActive() && !mContent.mIsUnlisted)
    {
        EnterList(*this);
    }
    if (IsActive() && mContent.mState == ObjectiveState::Ready && mHasMarkerVolume)
    {
        JoinClientUpdateList();
    }
    else
    {
        LeaveClientUpdateList();
    }
}

void ObjectiveClient::Show()
{
    mIsMade = true;
    if (gObjectiveHooks.mChanged)
    {
        gObjectiveHooks.mChanged(*this, true, mContent.mState, mContent.mCount);
    }
}

void ObjectiveClient::Activate()
{
    ClientObject::Activate();
    RefreshLists();
    if (gObjectiveHooks.mChanged)
    {
        gObjectiveHooks.mChanged(*this, false, mContent.mState, mContent.mCount);
    }
}

void ObjectiveClient::Deactivate()
{
    ClientObject::Deactivate();
    RefreshLists();
}

f32 ObjectiveClient::GetTimeLeft() const
{
    const f32 left = mEffectiveRate != 0 ? (mEndTime - gFrameTimer.mGameClock) * mEffectiveRate : mEndTime;
    return left > 0 ? left : 0;
}

void ObjectiveClient::ReadCreationData(Stream &stream)
{
    const NameHash name = ReadStreamU32(stream);
    const NameHash category = ReadStreamU32(stream);
    ObjectiveContent content;
    ReadRecord(stream, content);
    const bool hasMarkerVolume = ReadStreamBool(stream);
    if (stream.HasFailed())
    {
        return;
    }
    mBlueprintName = name;
    mBlueprintCategory = category;
    mContent = std::move(content);
    mHasMarkerVolume = hasMarkerVolume;
    RefreshLists();
}

void ObjectiveClient::ApplyState(const EntityMessage &message)
{
    const auto *state = message.GetPayload<ObjectiveStatePayload>();
    if (!state)
    {
        return;
    }
    const ObjectiveState before = mContent.mState;
    const u32 countBefore = mContent.mCount;
    const bool wasRunning = mIsTimerRunning;
    mContent.mState = static_cast<ObjectiveState>(state->mState);
    mContent.mCount = state->mCount;
    mContent.mTimeLimit = state->mTimeLimit;
    mIsTimerRunning = state->mIsTimerRunning != 0;
    mEndTime = state->mEndTime;
    mEffectiveRate = state->mEffectiveRate;
    const bool hasChanged = before != mContent.mState || countBefore != mContent.mCount;
    if (hasChanged)
    {
        RefreshLists();
    }
    if (wasRunning != mIsTimerRunning && gObjectiveHooks.mTimerSwitched)
    {
        gObjectiveHooks.mTimerSwitched(*this, mIsTimerRunning);
    }
    if (mIsMade && hasChanged && gObjectiveHooks.mChanged)
    {
        gObjectiveHooks.mChanged(*this, false, before, countBefore);
    }
}

bool ObjectiveClient::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ClassState:
        ApplyState(message);
        return true;
    case MessageId::CreateClient:
    {
        MemoryStream stream(message.mPayload, message.mPayloadSize);
        ReadCreationData(stream);
        return true;
    }
    default:
        return ClientObject::HandleMessage(message);
    }
}

/// The farthest marker whose volume the player is in: so each volume of a way may reach on to the next ones.
void ObjectiveClient::Update()
{
    mChosenMarker = kNoEntity;
    Vector3 player;
    if (!gObjectiveHooks.mGetPlayerPosition || !gObjectiveHooks.mGetPlayerPosition(player))
    {
        return;
    }
    f32 farthest = 0;
    for (u32 i = 0; i < mContent.mMarkers.GetCount(); ++i)
    {
        const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(mContent.mMarkers[i]);
        if (!marker || !marker->IsActive() || !marker->mVolume.ContainsPoint(player))
        {
            continue;
        }
        const f32 distance = Length3(marker->GetPosition() - player);
        if (distance > farthest)
        {
            farthest = distance;
            mChosenMarker = marker->GetId();
        }
    }
}
}
