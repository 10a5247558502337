#include "game/moves/framework/move_manager.h"

#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
/// Managers to update in this frame. They run in the order of their owners' ids, which is the same on all machines.
static DynamicArray<MoveManager *> sQueue;

MoveManager::MoveManager(PlacedClientObject &owner) : mOwner(owner), mOwnerId(owner.GetId()) {}

MoveManager::~MoveManager()
{
    for (MoveManager *&queued : sQueue)
    {
        queued = queued == this ? nullptr : queued;
    }
    for (Move *move : mMoves)
    {
        delete move;
    }
    ReleaseEntityMessage(mParkedRequest);
}

void MoveManager::RegisterMove(Move &move)
{
    mMoves.GrowAndAppend(&move);
}

Move *MoveManager::FindMoveById(NameHash id) const
{
    for (Move *move : mMoves)
    {
        if (move->GetId() == id)
        {
            return move;
        }
    }
    return nullptr;
}

Move *MoveManager::FindAutoStartMove() const
{
    for (Move *move : mAutoStartMoves)
    {
        if (move->CanAutoStart())
        {
            return move;
        }
    }
    return nullptr;
}

void MoveManager::Abort(Move &move)
{
    const bool wasAborting = move.mIsAborting;
    move.mIsAborting = true;
    move.End();
    move.mIsAborting = wasAborting;
}

void MoveManager::AbortCurrentMove()
{
    if (Move *move = mCurrent)
    {
        mCurrent = nullptr;
        Abort(*move);
    }
}

bool MoveManager::StartMove(Move &move, const MoveRequestView &request)
{
    if (!move.CanStart(request) || !move.Begin(request))
    {
        Abort(move);
        mCurrent = nullptr;
        return false;
    }
    if (!request)
    {
        move.SendStartMessage();
    }
    mFirstMove = mCurrent ? mFirstMove : move.GetId();
    mCurrent = &move;
    mStallTime = 0;
    mMotion.mStepStart = mMotion.mPlace;
    return true;
}

void MoveManager::Update()
{
    if (!mIsQueued)
    {
        mIsQueued = true;
        sQueue.GrowAndAppend(this);
    }
}

void RunMoveManagerUpdates()
{
    // An update may delete other managers, and queue new ones.
    for (u32 done = 0; done < sQueue.GetCount(); ++done)
    {
        u32 next = done;
        for (u32 index = done + 1; index < sQueue.GetCount(); ++index)
        {
            if (sQueue[index] && (!sQueue[next] || sQueue[index]->GetOwnerId() < sQueue[next]->GetOwnerId()))
            {
                next = index;
            }
        }
        MoveManager *manager = sQueue[next];
        sQueue[next] = sQueue[done];
        sQueue[done] = nullptr;
        if (manager)
        {
            manager->mIsQueued = false;
            manager->RunUpdate();
        }
    }
    sQueue.TruncateArray(0);
}

void MoveManager::RunUpdate()
{
    const Move *before = mCurrent;
    const NameHash lastMove = before ? before->GetId() : 0;
    RunMoves();
    if (before && !mCurrent)
    {
        PostSequenceEnded(lastMove);
    }
}

/// Runs the current move. Moves that end immediately hand over within the frame, but not endlessly.
void MoveManager::RunMoves()
{
    constexpr u32 kMostInAFrame = 16;
    for (u32 count = 0; count < kMostInAFrame; ++count)
    {
        Move *ran = mCurrent;
        mIsUpdating = true;
        mCurrent = ran ? ran->Update() : nullptr;
        mIsUpdating = false;
        RunParkedRequest();
        if (mCurrent ? mCurrent == ran : !StartAutoMove(ran))
        {
            return;
        }
    }
}

void MoveManager::RunParkedRequest()
{
    if (EntityMessage *request = mParkedRequest)
    {
        mParkedRequest = nullptr;
        HandleMessage(*request);
        ReleaseEntityMessage(request);
    }
}

/// Starts a move that begins by itself, but not the one that has just run, or one that began in this frame.
bool MoveManager::StartAutoMove(const Move *ran)
{
    for (Move *move : mAutoStartMoves)
    {
        if (move != ran && move->GetBeginFrame() < gFrameTimer.mFrameCounter && move->CanAutoStart())
        {
            return StartMove(*move, {});
        }
    }
    return false;
}

/// Returns true for announcements to ignore: this player's own, which come back to him, and on the host those that
/// aren't from a player.
bool MoveManager::IsFromStranger(const EntityMessage &message) const
{
    const MoveRequestPayload *payload = message.GetPayload<MoveRequestPayload>();
    if (!payload || !(payload->mFlags & MoveAnnounced))
    {
        return false;
    }
    return IsPlayerControlled(message.mSecondId) || (RunsEntities() && !IsRecognisedSender(message.mSecondId));
}

bool MoveManager::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::RequestMove && message.mId != MessageId::EndMove)
    {
        return false;
    }
    if (IsFromStranger(message))
    {
        return true;
    }
    if (mIsUpdating)
    {
        ReleaseEntityMessage(mParkedRequest);
        mParkedRequest = CloneEntityMessage(message);
        return true;
    }
    const MoveRequestView request = {message.mPayload, message.mPayloadSize};
    const MoveRequestPayload head = ReadMoveRequest<MoveRequestPayload>(request);
    if (message.mId == MessageId::EndMove)
    {
        if (head.mMove == 0 || (mCurrent && mCurrent->GetId() == head.mMove))
        {
            AbortCurrentMove();
        }
        return true;
    }
    Move *move = FindMoveById(head.mMove);
    if (!move)
    {
        return false;
    }
    if (mCurrent)
    {
        const bool isForced = (head.mFlags & MoveForced) != 0;
        if (!isForced && (!mCurrent->CanBeInterruptedBy(request) || !move->CanStart(request)))
        {
            return true;
        }
        Abort(*mCurrent);
    }
    StartMove(*move, request);
    return true;
}

void MoveManager::PostSequenceEnded(NameHash lastMove) const
{
    EntityMessage *message =
        mReportsSequences ? CreateEntityMessage(MessageId::MoveSequenceEnded, MoveSequencePayload{mFirstMove, lastMove})
                          : nullptr;
    if (message)
    {
        message->mAddress = message->mSecondId = mOwnerId;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}
}
