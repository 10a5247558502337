#include "flow/checkpoint.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "flow/flow_hooks.h"
#include "flow/flow_steps.h"
#include "flow/level_states.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/game_statistics.h"
#include "game/characters/players.h"
#include "gui/core/message_box.h"
#include "play/game_settings.h"
#include "play/save_requests.h"
#include "play/selected_level.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"
#include "world/rules/delayed_responses.h"

namespace Kovra
{
namespace
{
constexpr u32 kHeadType = ChunkCode("cpnf");

/// From what the level that runs was made.
enum class LevelOrigin : u8
{
    Files,
    LevelStart,
    Checkpoint,
};

struct Checkpoints
{
    GrowableBufferStream mBuffers[2]; // the next one is written beside the last: it may fail
    u32 mLast = 0;
    GrowableBufferStream mLevelStart;

    LevelOrigin mOrigin = LevelOrigin::Files;
    bool mIsRequested = false;
    f32 mRequestTime = 0; // of gFrameTimer.mUnscaledTime
    bool mIsRestartRequested = false;
    bool mIsContinuing = false;
    bool mExists = false; // console variable
    f32 mNoteTime = 0;    // seconds that the player is still told of the last one
};

Checkpoints sCheckpoints;
}

FixedBufferStream &GetCheckpointBuffer()
{
    return sCheckpoints.mBuffers[sCheckpoints.mLast];
}

bool HasCheckpoint()
{
    return GetCheckpointBuffer().GetWrittenSize() != 0;
}

bool IsLevelRestored()
{
    return sCheckpoints.mOrigin != LevelOrigin::Files;
}

bool IsLevelFromCheckpoint()
{
    return sCheckpoints.mOrigin == LevelOrigin::Checkpoint;
}

void RequestCheckpointSave()
{
    sCheckpoints.mRequestTime = sCheckpoints.mIsRequested ? sCheckpoints.mRequestTime : gFrameTimer.mUnscaledTime;
    sCheckpoints.mIsRequested = true;
}

void ForgetCheckpointRequest()
{
    sCheckpoints.mIsRequested = false;
}

// Saving

static void WriteHead(Stream &stream)
{
    // Version 0 has no more. Later ones go on with the player's progress, account and statistics.
    BeginChunk(stream, kHeadType, 0, 0);
    WriteStreamU32(stream, GetCurrentLevelName());
    EndChunk(stream);
}

/// The oldest first, so that they come to stand in the same order again.
static void WriteEntities(Stream &stream)
{
    DynamicArray<const BaseEntity *> entities;
    if (!entities.ReserveArray(GetEntityCount()))
    {
        stream.Fail("no memory for the list of entities");
        return;
    }
    for (const BaseEntity *entity : WalkEntities())
    {
        entities.AppendToArray(entity);
    }
    for (u32 i = entities.GetCount(); i-- != 0;)
    {
        WriteEntitySaveChunk(*entities[i], stream);
    }
    WriteClientRecords(stream);
}

static bool SaveCheckpoint()
{
    const u32 next = 1 - sCheckpoints.mLast;
    GrowableBufferStream &buffer = sCheckpoints.mBuffers[next];
    const bool isWritten = WriteState(buffer);
    if (!isWritten || buffer.GetWrittenSize() > kLargestCheckpoint)
    {
        ConsolePrint(u"The checkpoint can't be saved, the last one stays: %s", isWritten ? "too large" : "damaged");
        return false;
    }
    constexpr f32 kNoteTime = 3;
    sCheckpoints.mLast = next;
    sCheckpoints.mNoteTime = kNoteTime;
    KeepGameStats();
    return true;
}

/// What is about to happen isn't saved, so it had better happen first. It may go on for ever, though.
static bool IsSomethingPending()
{
    constexpr f32 kLongestWait = 3; // seconds
    return AreResponsesPending() && gFrameTimer.mUnscaledTime < sCheckpoints.mRequestTime + kLongestWait;
}

static bool CanSaveCheckpoint()
{
    const bool isPaused = gFrameTimer.mPaused || IsGamePaused();
    return !IsSomethingPending() && !IsLevelComplete() && !isPaused && !CallHook(gFlowHooks.mIsPlayerBusy);
}

// Going back

static bool ReadHead(const ChunkHeader &, Stream &stream)
{
    const NameHash level = ReadStreamU32(stream);
    SkipStreamBytes(stream, stream.GetReadableBytes());
    if (level != GetCurrentLevelName())
    {
        sCheckpoints.mIsContinuing = false;
    }
    return !stream.HasFailed();
}

static void ReadCheckpointHead()
{
    static_cast<void>(ReadFirstStateChunk(GetCheckpointBuffer(), kHeadType));
}

static bool RestoreLevel(bool fromCheckpoint)
{
    const bool isCheckpoint = fromCheckpoint && HasCheckpoint();
    FixedBufferStream &state = isCheckpoint ? GetCheckpointBuffer() : sCheckpoints.mLevelStart;
    if (!IsStateWhole(state))
    {
        ConsolePrint(u"The saved state of the level is damaged");
        return false;
    }
    ResetLevelWorld();
    sCheckpoints.mOrigin = isCheckpoint ? LevelOrigin::Checkpoint : LevelOrigin::LevelStart;
    SetReadingSavedState(true);
    const bool isRead = ReadState(state);
    SetReadingSavedState(false);
    return isRead;
}

bool HasStateToRestore(bool fromCheckpoint)
{
    return (fromCheckpoint && HasCheckpoint()) || sCheckpoints.mLevelStart.GetWrittenSize() != 0;
}

bool RestartFromCheckpoint(bool restore)
{
    const LevelState state = GetLevelState();
    if (state != LevelState::Play && state != LevelState::Results)
    {
        return false;
    }
    CloseAllMessageBoxes();
    // A guest only asks for it.
    const bool isAllowed = !IsHost() || !gFlowHooks.mArePlayersReady || gFlowHooks.mArePlayersReady();
    if (IsMultiplayerGame())
    {
        CallHook(gFlowHooks.mShowRestart, isAllowed);
    }
    EntityMessage *message =
        isAllowed ? CreateEntityMessage(MessageId::AskRestart, FlagPayload{static_cast<u8>(restore)}) : nullptr;
    if (message)
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = FindLocalCharacter();
        message->mReliable = true;
        PostEntityMessage(message);
    }
    return message != nullptr;
}

// The way of a level

void ContinueFromCheckpoint()
{
    sCheckpoints.mIsContinuing = true;
}

bool IsContinuingFromCheckpoint()
{
    return sCheckpoints.mIsContinuing;
}

void StopContinuing()
{
    sCheckpoints.mIsContinuing = false;
}

void CheckContinuedLevel()
{
    FixedBufferStream &checkpoint = GetCheckpointBuffer();
    if (sCheckpoints.mIsContinuing && !(IsStateWhole(checkpoint) && ReadFirstStateChunk(checkpoint, kHeadType)))
    {
        sCheckpoints.mIsContinuing = false;
    }
}

void KeepLevelStart()
{
    if (sCheckpoints.mOrigin == LevelOrigin::Files)
    {
        gFlowHooks.mRestoreLevel = RestoreLevel;
        if (!WriteState(sCheckpoints.mLevelStart))
        {
            ConsolePrint(u"The beginning of the level can't be kept: a restart loads it again");
            sCheckpoints.mLevelStart.Reset(false);
        }
    }
    if (sCheckpoints.mOrigin != LevelOrigin::Checkpoint && !sCheckpoints.mIsContinuing)
    {
        GetCheckpointBuffer().Reset(false);
    }
    sCheckpoints.mIsRestartRequested = sCheckpoints.mIsContinuing;
    sCheckpoints.mIsContinuing = false;
}

void UpdateCheckpoints()
{
    sCheckpoints.mNoteTime -= gFrameTimer.mScaledFrameTime;
    if (sCheckpoints.mIsRestartRequested)
    {
        sCheckpoints.mIsRestartRequested = false;
        RestartFromCheckpoint(true);
    }
    else if (sCheckpoints.mIsRequested && CanSaveCheckpoint())
    {
        sCheckpoints.mIsRequested = false;
        if (SaveCheckpoint() && !IsMultiplayerGame())
        {
            PostSaveRequest(SaveRequest::StoreCheckpoint);
        }
    }
    sCheckpoints.mExists = HasCheckpoint();
}

void LeaveCheckpoints()
{
    // The campaign can be continued from the menus.
    if (IsMultiplayerGame() || gGameSettings.mMode != GameMode::Solo)
    {
        GetCheckpointBuffer().Reset(false);
    }
    sCheckpoints.mLevelStart.Reset(false);
    gFlowHooks.mRestoreLevel = nullptr;
    sCheckpoints.mOrigin = LevelOrigin::Files;
    sCheckpoints.mIsRequested = false;
    sCheckpoints.mIsRestartRequested = false;
    sCheckpoints.mNoteTime = 0;
}

static bool PrintIsSaving(bool showHelp)
{
    return showHelp || ConsolePrint(u"%d", sCheckpoints.mNoteTime > 0);
}

void StartCheckpoints()
{
    LeaveCheckpoints();
    GetCheckpointBuffer().Reset(false);
    sCheckpoints.mIsContinuing = false;
    sCheckpoints.mExists = false;
    SetStateChunkWriter(kHeadType, WriteHead);
    SetStateChunkWriter(ChunkCode("SMGM"), WriteSavedMessages);
    SetStateChunkWriter(ChunkCode("ENTI"), WriteEntities);
    SetStateChunkReader(kHeadType, ReadHead);
    SetSaveRequestHandler(SaveRequest::ReadCheckpoint, ReadCheckpointHead);
    RegisterBoolVariable(u"FrontEnd.InGame.Pause.DoesCheckpointSaveExist", &sCheckpoints.mExists);
    RegisterCommand(u"Profile.CMD.IsSaving", PrintIsSaving);
}
}
