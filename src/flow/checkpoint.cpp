#include "flow/checkpoint.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint_head.h"
#include "flow/flow_steps.h"
#include "flow/level_states.h"
#include "flow/restarts.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/difficulty.h"
#include "frontend/screens/missions.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/moves/player/player_object.h"
#include "gui/core/message_box.h"
#include "net/game/lasting_messages.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/save_requests.h"
#include "play/selected_level.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"
#include "resources/data_names.h"
#include "resources/files/data_id.h"
#include "resources/text/text_tables.h"
#include "saves/profile/checkpoint_files.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "saves/profile/statistics_table.h"
#include "saves/users/local_user.h"
#include "world/object_events.h"
#include "world/rules/delayed_responses.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kHeadType = ChunkCode("cpnf");
constexpr u32 kHeadVersion = 4;

struct Checkpoints
{
    CheckpointHead mHead; // the one read last
    GrowableBufferStream mLevelStart;
    bool mIsLevelKept = false; // the running level can be restarted from mLevelStart

    bool mIsRequested = false;
    f32 mRequestTime = 0; // of gFrameTimer.mScaledTime
    bool mIsRestartRequested = false;
    bool mIsContinuing = false; // the next restart brings back a game that was left in the menus
    bool mExists = false;       // console variable
    f32 mNoteTime = 0;          // seconds left of the saving notice
};

Checkpoints sCheckpoints;
}

void RequestCheckpointSave()
{
    sCheckpoints.mRequestTime = sCheckpoints.mIsRequested ? sCheckpoints.mRequestTime : gFrameTimer.mScaledTime;
    sCheckpoints.mIsRequested = true;
}

void ForgetCheckpointRequest()
{
    sCheckpoints.mIsRequested = false;
}

// Saving

static void WriteHead(Stream &stream)
{
    const u64 owner = GetUserId();
    BeginChunk(stream, kHeadType, kHeadVersion, ReadDataId());
    WriteStreamU32(stream, GetCurrentLevelName());
    WriteStreamU32(stream, static_cast<u32>(GetSelectedMission() + 1));
    WriteStreamU32(stream, 0); // unused: objectives store for themselves what is done
    WriteStreamBytes(stream, sizeof(owner), &owner);
    WriteStatsBlock(stream, GetGameStatsTable());
    WriteStreamU32(stream, 0); // respawn places, unused: each player has a character of his own
    EndChunk(stream);
}

/// Writes the oldest first, so that they are restored in the same order.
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

/// Tells guests to keep their progress so far. They return to it with the host.
static void TellOthersThatSaved()
{
    EntityMessage *message =
        IsNetworkGame() ? CreateEntityMessage(MessageId::RequestCheckpoint, FlagPayload{1}) : nullptr;
    if (message)
    {
        message->mAddress = ToOtherMachines;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static void NoteSaved()
{
    constexpr f32 kNoteTime = 3;
    sCheckpoints.mNoteTime = kNoteTime;
    KeepGameStats();
}

bool SaveCheckpoint()
{
    GrowableBufferStream &buffer = GetNextCheckpointBuffer();
    const bool isWritten = WriteState(buffer);
    if (!isWritten || buffer.GetWrittenSize() > kLargestCheckpoint)
    {
        ConsolePrint(u"The checkpoint can't be saved; the previous one is kept: %s",
                     isWritten ? "too large" : "damaged");
        return false;
    }
    KeepNextCheckpoint();
    NoteSaved();
    KeepLastingMessages();
    TellOthersThatSaved();
    return true;
}

/// Returns true while pending events should happen first, since they aren't saved. They may go on for ever, so the wait
/// is limited.
static bool IsSomethingPending()
{
    constexpr f32 kLongestWait = 3; // seconds
    const bool isWaiting = gFrameTimer.mScaledTime < sCheckpoints.mRequestTime + kLongestWait;
    return isWaiting && (AreResponsesPending() || AreBlastsPending());
}

/// Returns false if the level is about to end: a player who has lost would lose again after each restart. A benchmark
/// must not take the place of the player's game.
static bool CanSaveCheckpoint()
{
    const bool isPaused = gFrameTimer.mPaused || IsGamePaused();
    return !gGameSettings.mIsBenchmark && !IsSomethingPending() && !IsLevelComplete() &&
           !IsLinkDelayed(MessageId::EndGame) && !isPaused && !IsAnyPlayerBusy() && !IsBulletCamActive();
}

// Restoring

static bool ReadHead(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kFirstWithStatistics = 2, kFirstWithOwner = 4;
    sCheckpoints.mHead = {ReadStreamU32(stream), header.mFourth};
    if (header.mVersion >= 1)
    {
        sCheckpoints.mHead.mMission = ReadStreamU32(stream);
        SkipStreamBytes(stream, 4);
    }
    u64 owner = 0; // as in older ones, and in those saved while the player had no folder yet
    if (header.mVersion >= kFirstWithOwner)
    {
        ReadStreamBytes(stream, sizeof(owner), &owner);
    }
    StatisticsTable statistics;
    if (header.mVersion > kHeadVersion || (owner != 0 && owner != GetUserId()) ||
        (header.mVersion >= kFirstWithStatistics && !ReadStatsBlock(stream, statistics)))
    {
        return false;
    }
    if (!IsNetworkGame() || IsHost()) // guests have kept their own
    {
        KeepGameStats(statistics);
    }
    SkipStreamBytes(stream, stream.GetReadableBytes());
    if (sCheckpoints.mHead.mLevel != GetCurrentLevelName() || sCheckpoints.mHead.mDataId != ReadDataId())
    {
        StopContinuing();
    }
    return !stream.HasFailed();
}

bool ReadCheckpointHead(CheckpointHead &outHead)
{
    FixedBufferStream &checkpoint = GetCheckpointBuffer();
    const bool isRead = IsStateWhole(checkpoint) && ReadFirstStateChunk(checkpoint, kHeadType);
    outHead = isRead ? sCheckpoints.mHead : CheckpointHead();
    return isRead;
}

/// Drops a damaged checkpoint.
static void CheckLoadedCheckpoint()
{
    CheckpointHead head;
    if (!ReadCheckpointHead(head))
    {
        GetCheckpointBuffer().Reset(false);
    }
}

bool RestoreLevel(bool fromCheckpoint)
{
    const bool isCheckpoint = fromCheckpoint && HasCheckpoint();
    FixedBufferStream &state = isCheckpoint ? GetCheckpointBuffer() : sCheckpoints.mLevelStart;
    if (!IsStateWhole(state))
    {
        ConsolePrint(u"The saved state of the level is damaged");
        return false;
    }
    ForgetLevelPlay();
    // Guests start from the beginning of the level, and are told what has changed since.
    const bool isHosts = fromCheckpoint && !IsHost();
    gLevelProgress.mOrigin = isCheckpoint || isHosts ? LevelOrigin::Checkpoint : LevelOrigin::LevelStart;
    gLevelProgress.mIsContinued = std::exchange(sCheckpoints.mIsContinuing, false);
    if (isCheckpoint)
    {
        BringBackLastingMessages();
    }
    SetReadingSavedState(true);
    const bool isRead = ReadState(state);
    SetReadingSavedState(false);
    return isRead;
}

bool HasStateToRestore(bool fromCheckpoint)
{
    return sCheckpoints.mIsLevelKept &&
           ((fromCheckpoint && HasCheckpoint()) || sCheckpoints.mLevelStart.GetWrittenSize() != 0);
}

bool RestartFromCheckpoint(bool restore)
{
    const LevelState state = GetLevelState();
    if (state != LevelState::Play && state != LevelState::Results)
    {
        return false;
    }
    CloseAllMessageBoxes();
    if (HastenResults())
    {
        return false;
    }
    const DisconnectReason end = IsHost() ? DisconnectReason::None : CallHook(gFlowHooks.mGetSessionEnd);
    if (end != DisconnectReason::None)
    {
        EndLevel(end); // the host has left while the player read the results
        return false;
    }
    // Guests may always ask: the host decides.
    const bool isAllowed = !IsHost() || !gFlowHooks.mArePlayersReady || gFlowHooks.mArePlayersReady();
    if (!isAllowed || !IsHost()) // the host is told later, if others must be asked
    {
        ShowRestartNotice(isAllowed);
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

// The course of a level

void CheckContinuedLevel()
{
    CheckpointHead head;
    if (IsContinuingFromCheckpoint() && !ReadCheckpointHead(head))
    {
        StopContinuing();
    }
}

void KeepLevelStart()
{
    if (gLevelProgress.mOrigin == LevelOrigin::Files)
    {
        sCheckpoints.mIsLevelKept = true;
        if (!WriteState(sCheckpoints.mLevelStart))
        {
            ConsolePrint(u"Can't keep the level's start in memory: a restart will load it again");
            sCheckpoints.mLevelStart.Reset(false);
        }
    }
    if (gLevelProgress.mOrigin != LevelOrigin::Checkpoint && !IsContinuingFromCheckpoint())
    {
        GetCheckpointBuffer().Reset(false);
        KeepGameStats(); // also for a guest who has come after the last checkpoint
    }
    sCheckpoints.mIsRestartRequested = IsContinuingFromCheckpoint();
    StopContinuing();
}

bool CanGoBack()
{
    const PlayerInfoClient *guest =
        RunsEntities() ? nullptr : GetPlayerInfoClients().FindClassInstance(GetLocalMachineId());
    return guest ? (guest->mState.mFlags & PlayerInfoState::HasCheckpoint) != 0 : HasCheckpoint();
}

void UpdateCheckpoints()
{
    sCheckpoints.mNoteTime -= gFrameTimer.mScaledFrameTime;
    if (sCheckpoints.mIsRestartRequested)
    {
        sCheckpoints.mIsRestartRequested = false;
        sCheckpoints.mIsContinuing = true;
        RestartFromCheckpoint(true);
    }
    else if (sCheckpoints.mIsRequested && CanSaveCheckpoint())
    {
        sCheckpoints.mIsRequested = false;
        if (SaveCheckpoint() && !IsMultiplayerGame() && gGameSettings.mMode == GameMode::Solo)
        {
            UpdateCareer();
            KeepDifficulty(gPlayerProfile.mCheckpointDifficulty);
            SaveProfile(); // players who continue from it won't do again what it has counted
            PostSaveRequest(SaveRequest::StoreCheckpoint);
        }
    }
    sCheckpoints.mExists = CanGoBack();
}

void LeaveCheckpoints()
{
    // The campaign can be continued from the menus.
    if (IsMultiplayerGame() || gGameSettings.mMode != GameMode::Solo)
    {
        GetCheckpointBuffer().Reset(false);
    }
    sCheckpoints.mLevelStart.Reset(false);
    sCheckpoints.mIsLevelKept = false;
    gLevelProgress.mOrigin = LevelOrigin::Files;
    sCheckpoints.mIsRequested = false;
    sCheckpoints.mIsRestartRequested = false;
    sCheckpoints.mIsContinuing = false;
    sCheckpoints.mNoteTime = 0;
}

/// Prints whether the last checkpoint is on disk. The player can return to an unsaved one while the program runs.
static bool PrintSavingNote()
{
    const bool isLost = IsCheckpointUnsaved() && !IsMultiplayerGame() && gGameSettings.mMode == GameMode::Solo;
    const char16_t *text =
        FindText(HashName(Names::kMenuTexts), HashName(isLost ? "Checkpoint.Unsaved" : "Checkpoint.Saved"));
    return ConsolePrintLine(text ? text : u"");
}

/// Saves on the host. Guests have no entities to save, and are told again when the host has done so.
static bool TakeCheckpointRequest(const EntityMessage &message)
{
    if (RunsEntities())
    {
        RequestCheckpointSave();
    }
    else if (message.GetPayload<FlagPayload>())
    {
        NoteSaved();
    }
    return true;
}

/// Players of other machines ask for it with AskRestart.
static bool RestartFromLastCheckpoint(const EntityMessage &)
{
    RestartFromCheckpoint(true);
    return true;
}

static bool HandleRestartVote(const EntityMessage &message)
{
    enum Question : u8
    {
        FromStart,
        FromCheckpoint,
        OwnCharacter,
    };
    const auto *question = message.GetPayload<FlagPayload>();
    if (!question)
    {
        return false;
    }
    const bool isOwn = IsSentByHost(message);
    if (question->mValue >= OwnCharacter)
    {
        const PlayerObjectBase *player = isOwn ? GetLocalPlayerObject() : nullptr;
        return question->mValue == OwnCharacter && player && SpawnPlayer(player->GetId());
    }
    if (CanRestartLevel())
    {
        TakeRestartWish(isOwn ? GetLocalMachineId() : message.mSenderPlayer, question->mValue == FromCheckpoint);
    }
    return true;
}

void StartCheckpoints()
{
    SetGameNotice(MessageId::RequestCheckpoint, TakeCheckpointRequest);
    SetGameRule(MessageId::RestartFromCheckpoint, RestartFromLastCheckpoint);
    SetGameRule(MessageId::AskRestart, HandleRestartVote);
    LeaveCheckpoints();
    GetCheckpointBuffer().Reset(false);
    StopContinuing();
    sCheckpoints.mExists = false;
    SetStateChunkWriter(kHeadType, WriteHead);
    SetStateChunkWriter(ChunkCode("SMGM"), WriteSavedMessages);
    SetStateChunkWriter(ChunkCode("ENTI"), WriteEntities);
    SetStateChunkReader(kHeadType, ReadHead);
    SetSaveRequestHandler(SaveRequest::ReadCheckpoint, CheckLoadedCheckpoint);
    RegisterBoolVariable(u"FrontEnd.InGame.Pause.DoesCheckpointSaveExist", &sCheckpoints.mExists);
    RegisterCommand(u"Profile.CMD.IsSaving", [] { return ConsolePrint(u"%d", sCheckpoints.mNoteTime > 0); });
    RegisterCommand(u"Profile.CMD.SavingNote", PrintSavingNote);
}
}
