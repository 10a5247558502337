#include "core/streams/packed_values.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "net/replication/batch_format.h"
#include "net/replication/descriptor.h"
#include "net/replication/replication.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <new>

namespace Kovra
{
static constexpr u32 kBatchSize = 1024;        // bytes
static constexpr u32 kMostEntries = 250;       // their number is sent as a byte
static constexpr u32 kFullSendInterval = 5000; // milliseconds
static constexpr u32 kSendings = 4;            // how often each change is sent to each player
static constexpr u8 kFullSendings = 2;         // how often a full state is sent to players who are new to it
static constexpr u32 kMostPlayers = 32;
static constexpr u32 kLongestEntryHeader = 10; // bytes, with a time

/// Squared distances in metres. Beyond each of them an entity skips one more update in a row.
static constexpr f32 kDistanceBands[] = {25 * 25, 200 * 200, 400 * 400, 500 * 500};

struct ReplicationSender::ReplicatedState
{
    ReplicatedState(const ReplicationDescriptor &descriptor, EntityId entity)
        : mDescriptor(descriptor), mEntity(entity), mState(new (std::nothrow) u8[descriptor.mStateSize * 2u]()),
          mSent(mState + descriptor.mStateSize)
    {
        memset(mChangeAges, kOld, sizeof(mChangeAges));
        memset(mFullSendings, kFullSendings, sizeof(mFullSendings));
    }
    ~ReplicatedState() { delete[] mState; }
    ReplicatedState(const ReplicatedState &) = delete;
    ReplicatedState &operator=(const ReplicatedState &) = delete;

    const ReplicationDescriptor &mDescriptor;
    const EntityId mEntity;
    ReplicatedState *mNext = nullptr; // of the same entity
    u8 *const mState;
    u8 *const mSent;
    f32 mTime = 0;         // of the state, game clock
    u32 mNextFullSend = 0; // milliseconds
    u32 mLastChange = 0;   // tick
    u32 mLastUpdate = 0;   // tick
    bool mIsPosted = false;
    static constexpr u8 kOld = 0xFF;
    u8 mChangeAges[ReplicationDescriptor::kMostFields]; // updates since a field changed, at most kOld
    u8 mSkipped[kMostPlayers] = {};                     // updates skipped in a row, by player
    u8 mFullSendings[kMostPlayers];                     // full states still to be sent, by player
};

struct ReplicationSender::Slot
{
    ReplicationPlayer mPlayer;
    bool mIsSelected = false;
    bool mGetsAll = false; // all fields of the current state
    u32 mBand = 0;         // updates in a row that he skips of the current state
    u32 mEntries = 0;
    u32 mElapsed = 0; // milliseconds since the batch's time
    u8 mBuffer[kBatchSize];
    BitWriter mWriter{mBuffer};
};

bool ReplicationSender::ReplicateMessage(const EntityMessage &message)
{
    if (message.mReliable)
    {
        return false;
    }
    const ReplicationDescriptor *descriptor = FindReplicationDescriptor(message.mId, message.mSenderClass);
    assert((!descriptor || descriptor->mStateSize == message.mPayloadSize) &&
           "class_descriptors.cpp describes another layout of this state");
    if (!descriptor || descriptor->mStateSize != message.mPayloadSize)
    {
        return false;
    }
    ReplicatedState *state = FindOrCreate(*descriptor, message.mSecondId);
    if (!state || (!state->mIsPosted && !mPosted.GrowAndAppend(state)))
    {
        return false;
    }
    state->mIsPosted = true;
    state->mTime = message.mTimeStamp;
    memcpy(state->mState, message.mPayload, message.mPayloadSize);
    if (state->mLastUpdate == 0) // no changes yet, as the full state goes first
    {
        memcpy(state->mSent, message.mPayload, message.mPayloadSize);
    }
    return true;
}

/// Sends the full state with the next update, and then regularly. Staggers the times, so that entities created
/// together, as with a level, aren't always sent in full at the same time.
void ReplicationSender::BeginFullSends(ReplicatedState &state)
{
    constexpr u32 kBitsOfGroup = 199;
    constexpr u32 kStep = 100;
    constexpr u32 kLongest = 2000;
    mStaggerBits += state.mDescriptor.GetFields().mCount * 8;
    if (mStaggerBits > kBitsOfGroup)
    {
        mStaggerBits = 0;
        mStagger = mStagger == kLongest ? 0 : mStagger + kStep;
    }
    state.mNextFullSend = gFrameTimer.mMilliseconds - mStagger;
    state.mLastChange = mTick;
}

ReplicationSender::ReplicatedState *ReplicationSender::FindOrCreate(const ReplicationDescriptor &descriptor,
                                                                    EntityId entity)
{
    ReplicatedState **first = mStates.FindHashEntry(entity);
    for (ReplicatedState *state = first ? *first : nullptr; state; state = state->mNext)
    {
        if (&state->mDescriptor == &descriptor)
        {
            return state;
        }
    }
    auto *state = new (std::nothrow) ReplicatedState(descriptor, entity);
    if (!state || !state->mState || (!first && !mStates.InsertHashEntry(entity, state)))
    {
        delete state;
        return nullptr;
    }
    if (first)
    {
        state->mNext = *first;
        *first = state;
    }
    BeginFullSends(*state);
    return state;
}

// Writing

static u32 GetDistanceBand(f32 squaredDistance)
{
    u32 band = 0;
    for (const f32 limit : kDistanceBands)
    {
        band += squaredDistance >= limit;
    }
    return band;
}

void ReplicationSender::SelectSlots(ReplicatedState &state, bool isFull)
{
    Vector3 position;
    // Breakable objects report different pieces each time: a player who skipped every second update would never get
    // some of them.
    const bool mayMissSome = state.mDescriptor.mMessage == MessageId::ClassState;
    const bool hasPosition = mayMissSome && mGame.FindPosition(state.mEntity, position);
    // Some objects post only a few updates after a change. After a pause these are sent at once.
    const u32 pause = mTick - state.mLastUpdate - 1;
    state.mLastUpdate = mTick;
    for (Slot *slot : mSlots)
    {
        u8 &fullSendings = state.mFullSendings[slot->mPlayer.mPlayer % kMostPlayers];
        slot->mGetsAll = isFull || fullSendings != 0;
        fullSendings -= fullSendings != 0;
        slot->mIsSelected = true;
        slot->mBand = 0;
        if (hasPosition && slot->mPlayer.mHasPosition && !slot->mGetsAll)
        {
            const Vector3 way = position - slot->mPlayer.mPosition;
            slot->mBand = GetDistanceBand(Dot3(way, way));
            u8 &skipped = state.mSkipped[slot->mPlayer.mPlayer % kMostPlayers];
            slot->mIsSelected = skipped + pause >= slot->mBand;
            skipped = slot->mIsSelected ? 0 : u8(skipped + pause + 1);
        }
    }
}

/// Upper limit in bytes: all fields, each with its number.
static u32 GetLargestUpdate(const ReplicationDescriptor &descriptor)
{
    return kLongestEntryHeader + descriptor.mStateSize + descriptor.GetFields().mCount + 2;
}

void ReplicationSender::MakeRoom(const ReplicationDescriptor &descriptor)
{
    for (Slot *slot : mSlots)
    {
        const u32 used = slot->mWriter.GetBytesUsed();
        if (slot->mIsSelected && (used + GetLargestUpdate(descriptor) > kBatchSize || slot->mEntries >= kMostEntries))
        {
            SendSlot(*slot);
        }
    }
}

void ReplicationSender::WriteHeader(Slot &slot, const ReplicatedState &state) const
{
    BitWriter &writer = slot.mWriter;
    const f32 elapsed = (state.mTime - mBatchTime) * 1000;
    const u32 milliseconds = elapsed <= 0 ? 0 : elapsed >= 1023 ? 1023 : u32(elapsed);
    if (milliseconds != slot.mElapsed)
    {
        slot.mElapsed = milliseconds;
        writer.WriteBool(true);
        WriteMessageIdCode(writer, 0);
        writer.PackBits(milliseconds, kTimeBits);
        ++slot.mEntries;
    }
    const ReplicationDescriptor &descriptor = state.mDescriptor;
    writer.WriteBool(descriptor.mMessage != MessageId::ClassState);
    if (descriptor.mMessage != MessageId::ClassState)
    {
        WriteMessageIdCode(writer, u16(descriptor.mMessage));
    }
    writer.WriteBool(descriptor.mClass != kDefaultClass);
    if (descriptor.mClass != kDefaultClass)
    {
        WriteClassIdCode(writer, descriptor.mClass);
    }
    const bool isLong = state.mEntity - kFirstShortId >= 1u << kShortIdBits;
    writer.WriteBool(isLong);
    if (isLong)
    {
        WriteVarUInt(writer, state.mEntity);
    }
    else
    {
        writer.PackBits(state.mEntity - kFirstShortId, kShortIdBits);
    }
    ++slot.mEntries;
}

/// Full updates contain all fields in order, without their numbers.
void ReplicationSender::WriteFields(Slot &slot, const ReplicatedState &state, u32 ticksWithoutChange) const
{
    const bool isFull = slot.mGetsAll;
    const Span<const ReplicationField> fields = state.mDescriptor.GetFields();
    // Players who get fewer updates are sent changes for longer, so that everybody gets each change equally often.
    const u32 oldest = kSendings * (slot.mBand + 1);
    bool hasBegun = false;
    for (u32 i = 0; i < fields.mCount; ++i)
    {
        if (isFull ? fields[i].mMode == SendMode::Never : state.mChangeAges[i] >= oldest)
        {
            continue;
        }
        if (!hasBegun)
        {
            WriteHeader(slot, state);
        }
        if (!isFull || !hasBegun)
        {
            slot.mWriter.PackBits(isFull ? kAllFields : i, kFieldCodeBits);
        }
        hasBegun = true;
        WriteReplicatedField(slot.mWriter, fields[i], state.mState);
    }
    if (hasBegun && !isFull)
    {
        slot.mWriter.PackBits(kEndOfChanges, kFieldCodeBits);
    }
    if (hasBegun)
    {
        slot.mWriter.WriteBool(ticksWithoutChange > oldest);
    }
}

void ReplicationSender::WriteChanges(ReplicatedState &state, bool isFull)
{
    const Span<const ReplicationField> fields = state.mDescriptor.GetFields();
    const u32 ticksWithoutChange = mTick - state.mLastChange;
    for (u32 i = 0; i < fields.mCount; ++i)
    {
        u8 &age = state.mChangeAges[i];
        const bool isChanged = IsFieldChanged(fields[i], state.mState, state.mSent);
        if (isChanged || isFull)
        {
            CopyField(fields[i], state.mSent, state.mState);
        }
        age = isChanged ? u8(0) : u8(age + (age < ReplicatedState::kOld));
        state.mLastChange = isChanged ? mTick : state.mLastChange;
    }
    for (Slot *slot : mSlots)
    {
        if (slot->mIsSelected)
        {
            WriteFields(*slot, state, ticksWithoutChange);
        }
    }
}

void ReplicationSender::WriteState(ReplicatedState &state)
{
    const u32 late = gFrameTimer.mMilliseconds - state.mNextFullSend;
    const bool isFull = i32(late) >= 0;
    if (isFull)
    {
        state.mNextFullSend += kFullSendInterval * (late / kFullSendInterval + 1);
    }
    SelectSlots(state, isFull);
    MakeRoom(state.mDescriptor);
    WriteChanges(state, isFull);
}

void ReplicationSender::SendSlot(Slot &slot)
{
    if (slot.mEntries != 0)
    {
        slot.mWriter.StoreByteAt(0, u8(slot.mEntries));
        EntityMessage batch;
        batch.mId = MessageId::ReplicatedState;
        batch.mAddress = ToEngineSystem;
        batch.mTimeStamp = mBatchTime;
        batch.mPayload = slot.mBuffer;
        batch.mPayloadSize = slot.mWriter.GetBytesUsed();
        mGame.SendToPlayer(slot.mPlayer.mPlayer, batch);
    }
    slot.mEntries = 0;
    slot.mElapsed = 0;
    slot.mWriter.ResetBitWriter();
    slot.mWriter.ReserveHeaderBytes(1);
}

bool ReplicationSender::OpenSlots()
{
    DynamicArray<ReplicationPlayer> players;
    mGame.ListPlayers(players);
    for (const ReplicationPlayer &player : players)
    {
        if (std::ranges::none_of(mSlots, [&](const Slot *slot) { return slot->mPlayer.mPlayer == player.mPlayer; }))
        {
            SendAllAnew(player.mPlayer);
        }
    }
    while (mSlots.GetCount() < players.GetCount())
    {
        auto *slot = new (std::nothrow) Slot;
        if (!slot || !mSlots.GrowAndAppend(slot))
        {
            delete slot;
            return false;
        }
    }
    while (mSlots.GetCount() > players.GetCount())
    {
        delete mSlots[mSlots.GetCount() - 1];
        mSlots.TruncateArray(mSlots.GetCount() - 1);
    }
    for (u32 i = 0; i < players.GetCount(); ++i)
    {
        mSlots[i]->mPlayer = players[i];
        mSlots[i]->mEntries = 0;
        SendSlot(*mSlots[i]); // resets its batch
    }
    return !mSlots.IsEmpty();
}

void ReplicationSender::SendAllAnew(EntityId player)
{
    for (auto &entry : mStates)
    {
        for (ReplicatedState *state = entry.mValue; state; state = state->mNext)
        {
            state->mFullSendings[player % kMostPlayers] = kFullSendings;
        }
    }
}

void ReplicationSender::SendChanges()
{
    ++mTick;
    const bool isHeard = OpenSlots();
    mBatchTime = 1e30f;
    for (const ReplicatedState *state : mPosted)
    {
        mBatchTime = state->mTime < mBatchTime ? state->mTime : mBatchTime;
    }
    for (ReplicatedState *state : mPosted)
    {
        state->mIsPosted = false;
        if (isHeard)
        {
            WriteState(*state);
        }
    }
    mPosted.TruncateArray(0);
    for (Slot *slot : mSlots)
    {
        SendSlot(*slot);
    }
}

void ReplicationSender::ForgetEntityReplicationState(EntityId entity)
{
    ReplicatedState **first = mStates.FindHashEntry(entity);
    ReplicatedState *state = first ? *first : nullptr;
    mStates.RemoveHashEntry(entity);
    while (state)
    {
        for (u32 i = mPosted.GetCount(); state->mIsPosted && i-- != 0;)
        {
            if (mPosted[i] == state)
            {
                mPosted.RemoveArrayElements(i);
                break;
            }
        }
        ReplicatedState *next = state->mNext;
        delete state;
        state = next;
    }
}

void ReplicationSender::Clear()
{
    for (auto &entry : mStates)
    {
        for (ReplicatedState *state = entry.mValue; state;)
        {
            ReplicatedState *next = state->mNext;
            delete state;
            state = next;
        }
    }
    mStates.DestroyHashTable();
    mPosted.ClearBuffer();
    for (Slot *slot : mSlots)
    {
        delete slot;
    }
    mSlots.ClearBuffer();
}
}
