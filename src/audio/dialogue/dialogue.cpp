#include "audio/dialogue/dialogue.h"

#include "audio/dialogue/dialogue_data.h"
#include "audio/dialogue/event_player.h"
#include "audio/dialogue/subtitles.h"
#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/system_messages.h"
#include "gui/core/gui_sounds.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

#include <algorithm>
#include <iterator>
#include <limits>

namespace Kovra
{
using Result = DialogueLinePlayer::Result;

static constexpr u32 kMostLines = 6, kMostEvents = 4;
static constexpr DialogueHandle kFirstEventHandle = 50; // those below it are lines

static std::unique_ptr<DialogueLinePlayer> sLines[kMostLines];
static std::unique_ptr<DialogueEventPlayer> sEvents[kMostEvents];
static DynamicArray<EntityMessage *> sResults; // told with the next update

// Results

/// Every machine says the line, but only the host's word counts.
static void Report(EntityId owner, u32 token, Result result)
{
    if (owner == kNoEntity || !RunsEntities())
    {
        return;
    }
    const DialogueResultPayload payload = {.mToken = token, .mResult = static_cast<u32>(result)};
    EntityMessage *message = CreateEntityMessage(MessageId::DialogueResult, payload);
    if (!message)
    {
        return;
    }
    message->mAddress = owner;
    if (!sResults.GrowAndAppend(message))
    {
        ReleaseEntityMessage(message);
    }
}

static void EndLine(std::unique_ptr<DialogueLinePlayer> &player, Result result)
{
    Report(player->mOwner, player->mToken, result);
    player.reset();
}

// Finding

template <class Player>
static Player *FindPlayer(Span<std::unique_ptr<Player>> players, DialogueHandle handle)
{
    for (const std::unique_ptr<Player> &player : players)
    {
        if (player && player->mHandle == handle)
        {
            return player.get();
        }
    }
    return nullptr;
}

static DialogueLinePlayer *FindLinePlayer(DialogueHandle handle)
{
    return handle >= 0 && handle < kFirstEventHandle ? FindPlayer(Span(sLines), handle) : nullptr;
}

static DialogueEventPlayer *FindEventPlayer(DialogueHandle handle)
{
    return handle >= kFirstEventHandle ? FindPlayer(Span(sEvents), handle) : nullptr;
}

/// Returns null if all are in use. Handles go up to `endHandle` before they start again, so a line that was broken off
/// doesn't share its handle with the next one.
template <class Player>
static Player *TakePlayer(Span<std::unique_ptr<Player>> players, DialogueHandle firstHandle, DialogueHandle endHandle,
                          DialogueHandle &lastHandle)
{
    const auto slot = std::find(players.begin(), players.end(), nullptr);
    if (slot == players.end())
    {
        return nullptr;
    }
    do
    {
        lastHandle = lastHandle + 1 < endHandle ? std::max(lastHandle + 1, firstHandle) : firstHandle;
    } while (FindPlayer(players, lastHandle));
    slot->reset(new (std::nothrow) Player);
    if (*slot)
    {
        (*slot)->mHandle = lastHandle;
    }
    return slot->get();
}

static DialogueLinePlayer *TakeLinePlayer()
{
    static DialogueHandle sLast = kNoDialogue;
    return TakePlayer(Span(sLines), 0, kFirstEventHandle, sLast);
}

static DialogueEventPlayer *TakeEventPlayer()
{
    static DialogueHandle sLast = kNoDialogue;
    return TakePlayer(Span(sEvents), kFirstEventHandle, std::numeric_limits<DialogueHandle>::max(), sLast);
}

/// Stops what the speakers are saying, because nobody can say two things at once. Returns false if that has a higher
/// priority.
static bool BreakOffSpeakers(EntityId speaker, Span<const DialogueSettings::Speaker> speakers, u8 priority,
                             bool isSingleLine = false)
{
    // A single line that nobody says leaves the mission's talks alone.
    const auto isInTalk = [&](const DialogueEventPlayer &player)
    { return !(isSingleLine && speaker == kNoEntity) && player.SharesSpeakers(speaker, speakers); };
    const auto isOne = [&](EntityId entity)
    {
        return speakers.IsEmpty() ? entity == speaker
                                  : std::any_of(speakers.begin(),
                                                speakers.end(),
                                                [&](const auto &other) { return other.mEntity == entity; });
    };
    for (const std::unique_ptr<DialogueEventPlayer> &player : sEvents)
    {
        const DialogueEvent *event = player && isInTalk(*player) ? player->GetEvent() : nullptr;
        if (event && !player->IsFinished() && event->mPriority > priority)
        {
            return false;
        }
    }
    for (const std::unique_ptr<DialogueLinePlayer> &player : sLines)
    {
        if (player && player->IsLinePlayerActive() && isOne(player->GetSpeaker()) && player->mPriority > priority)
        {
            return false;
        }
    }
    for (std::unique_ptr<DialogueEventPlayer> &player : sEvents)
    {
        if (player && !player->IsFinished() && isInTalk(*player))
        {
            player.reset();
        }
    }
    for (std::unique_ptr<DialogueLinePlayer> &player : sLines)
    {
        if (player && player->IsLinePlayerActive() && isOne(player->GetSpeaker()))
        {
            EndLine(player, Result::Interrupted);
        }
    }
    return true;
}

// Starting

static bool MayStart(const DialogueEvent *event)
{
    if (!event)
    {
        return false;
    }
    const f32 since = gFrameTimer.mScaledTime - event->mLastStart;
    const bool isRested = since >= event->mLeastInterval || since < 0; // the clock restarts with each level
    return isRested && (event->mChance >= 100 || RandomIntInRange(GetThreadRandom(), 1, 100) <= event->mChance);
}

void StartDialogueEvent(const DialogueRequest &request, DialogueHandle *outHandle)
{
    DialogueHandle handle = kNoDialogue;
    Result refusal = Result::Finished;
    if (MayStart(request.mEvent))
    {
        if (request.mEvent->mEntries.IsEmpty())
        {
            refusal = Result::Impossible;
        }
        else if (!BreakOffSpeakers(request.mSpeaker, request.mSpeakers, request.mEvent->mPriority))
        {
            refusal = Result::Refused;
        }
        else if (DialogueEventPlayer *player = TakeEventPlayer())
        {
            player->mFreesItself = !outHandle;
            player->StartEventPlayer(request);
            handle = player->mHandle;
        }
        else
        {
            refusal = Result::Impossible;
        }
    }
    if (handle == kNoDialogue)
    {
        Report(request.mReportTo, 0, refusal);
    }
    if (outHandle)
    {
        *outHandle = handle;
    }
}

void PlayDialogueLine(const DialogueLineRequest &request, DialogueHandle *outHandle)
{
    DialogueHandle handle = kNoDialogue;
    if (!request.mLine)
    {
        Report(request.mOwner, request.mToken, Result::Impossible);
    }
    else if (!BreakOffSpeakers(request.mSpeaker, {}, request.mPriority, true))
    {
        Report(request.mOwner, request.mToken, Result::Refused);
    }
    else if (DialogueLinePlayer *player = TakeLinePlayer())
    {
        player->mOwner = request.mOwner;
        player->mToken = request.mToken;
        player->mPriority = request.mPriority;
        player->mFreesItself = !outHandle;
        player->StartLinePlayer(
            request.mLine->mName, request.mSpeaker, request.mType != 0 ? request.mType : kDefaultDialogueType);
        handle = player->mHandle;
    }
    else
    {
        Report(request.mOwner, request.mToken, Result::Impossible);
    }
    if (outHandle)
    {
        *outHandle = handle;
    }
}

// By handle

bool IsDialoguePlaying(DialogueHandle handle)
{
    if (const DialogueLinePlayer *line = FindLinePlayer(handle))
    {
        return line->IsLinePlayerActive();
    }
    const DialogueEventPlayer *event = FindEventPlayer(handle);
    return event && !event->IsFinished();
}

template <class Player>
static std::unique_ptr<Player> &FindSlot(Span<std::unique_ptr<Player>> players, const Player *player)
{
    return *std::find_if(players.begin(), players.end(), [&](const auto &slot) { return slot.get() == player; });
}

void StopDialogue(DialogueHandle *handle)
{
    if (const DialogueLinePlayer *line = FindLinePlayer(*handle))
    {
        EndLine(FindSlot(Span(sLines), line), Result::Finished);
    }
    else if (const DialogueEventPlayer *event = FindEventPlayer(*handle))
    {
        FindSlot(Span(sEvents), event).reset();
    }
    *handle = kNoDialogue;
}

void ReleaseDialogueHandle(DialogueHandle *handle)
{
    if (DialogueLinePlayer *line = FindLinePlayer(*handle))
    {
        line->mFreesItself = true;
    }
    else if (DialogueEventPlayer *event = FindEventPlayer(*handle))
    {
        event->mFreesItself = true;
    }
    *handle = kNoDialogue;
}

void SetDialoguePosition(DialogueHandle handle, const Vector3 &position)
{
    if (DialogueLinePlayer *line = FindLinePlayer(handle))
    {
        line->SetLinePlayerPosition(position);
    }
    else if (DialogueEventPlayer *event = FindEventPlayer(handle))
    {
        event->SetEventPlayerPosition(position);
    }
}

// By speaker

static bool IsSaidBy(const std::unique_ptr<DialogueLinePlayer> &player, EntityId speaker)
{
    return player && player->IsLinePlayerActive() && player->GetSpeaker() == speaker;
}

bool IsSpeakerTalking(EntityId speaker)
{
    return std::any_of(std::begin(sEvents),
                       std::end(sEvents),
                       [&](const auto &player) { return player && player->IsSaidBy(speaker); }) ||
           std::any_of(
               std::begin(sLines), std::end(sLines), [&](const auto &player) { return IsSaidBy(player, speaker); });
}

void StopSpeakerDialogue(EntityId speaker)
{
    for (std::unique_ptr<DialogueEventPlayer> &player : sEvents)
    {
        if (player && player->IsSaidBy(speaker))
        {
            player.reset();
        }
    }
    for (std::unique_ptr<DialogueLinePlayer> &player : sLines)
    {
        if (IsSaidBy(player, speaker))
        {
            EndLine(player, Result::Finished);
        }
    }
}

void StopDialogueLine(NameHash line)
{
    const auto slot = std::find_if(
        std::begin(sLines), std::end(sLines), [&](const auto &player) { return player && player->GetLine() == line; });
    if (slot != std::end(sLines))
    {
        EndLine(*slot, Result::Finished);
    }
}

void StopAllDialogue()
{
    for (std::unique_ptr<DialogueEventPlayer> &player : sEvents)
    {
        player.reset();
    }
    for (std::unique_ptr<DialogueLinePlayer> &player : sLines)
    {
        if (player)
        {
            EndLine(player, Result::Finished);
        }
    }
    for (EntityMessage *message : sResults)
    {
        ReleaseEntityMessage(message);
    }
    sResults.ClearBuffer();
    ResetSubtitle();
}

// Each frame

void UpdateDialogue()
{
    for (std::unique_ptr<DialogueEventPlayer> &player : sEvents)
    {
        if (player)
        {
            player->UpdateEventPlayer();
        }
        if (player && player->IsFinished() && player->mFreesItself)
        {
            player.reset();
        }
    }
    for (std::unique_ptr<DialogueLinePlayer> &player : sLines)
    {
        if (player)
        {
            player->UpdateLinePlayer();
        }
        if (player && !player->IsLinePlayerActive() && player->mFreesItself)
        {
            EndLine(player, Result::Finished);
        }
    }
    UpdateSubtitle();
    // A receiver of these messages may ask for the next line at once.
    const DynamicArray<EntityMessage *> results = std::exchange(sResults, DynamicArray<EntityMessage *>());
    for (EntityMessage *message : results)
    {
        PostEntityMessage(message);
    }
}

// Messages

static bool SayRequested(const EntityMessage &message)
{
    const bool isOfGame = message.mId == MessageId::StartGameLine;
    const auto *line = message.GetPayload<StartLinePayload>();
    const auto *gameLine = message.GetPayload<StartGameLinePayload>();
    if (isOfGame && gameLine)
    {
        PlayDialogueLine({FindDialogueLine(gameLine->mLine),
                          gameLine->mSpeaker,
                          static_cast<u8>(gameLine->mPriority),
                          gameLine->mType,
                          message.mSecondId,
                          gameLine->mToken});
    }
    else if (!isOfGame && line)
    {
        PlayDialogueLine({FindDialogueLine(line->mLine),
                          line->mSpeaker,
                          static_cast<u8>(line->mPriority),
                          line->mType,
                          message.mSecondId,
                          line->mToken});
    }
    return true;
}

static bool StopRequested(const EntityMessage &message)
{
    if (const auto *line = message.GetPayload<WordPayload>())
    {
        StopDialogueLine(line->mValue);
    }
    return true;
}

static bool FindLineSpeaker(NameHash name, u32 &outSpeakerKey)
{
    const DialogueLine *line = FindDialogueLine(name);
    if (line)
    {
        outSpeakerKey = line->mSpeakerKey;
    }
    return line != nullptr;
}

void StartDialogue()
{
    StopAllDialogue();
    gFlowGraphHooks.mFindLineSpeaker = FindLineSpeaker;
    gGUISoundHooks.mPlayDialogue = [](NameHash event) { StartDialogueEvent({.mEvent = FindDialogueEvent(event)}); };
    SetEngineMessageHandler(MessageId::StartLine, SayRequested);
    SetEngineMessageHandler(MessageId::StartGameLine, SayRequested);
    SetEngineMessageHandler(MessageId::StopLine, StopRequested);
    SetEngineMessageHandler(MessageId::StopGameLine, StopRequested);
}

// Saved states

template <class Player>
static void SavePlayers(Stream &stream, Span<std::unique_ptr<Player>> players)
{
    const auto isSaved = [](const std::unique_ptr<Player> &player) { return player && player->mFreesItself; };
    WriteStreamU32(stream, static_cast<u32>(std::count_if(players.begin(), players.end(), isSaved)));
    for (const std::unique_ptr<Player> &player : players)
    {
        if (isSaved(player))
        {
            WriteRecord(stream, *player);
        }
    }
}

void SaveDialoguePlayers(Stream &stream)
{
    BeginChunk(stream, ChunkCode("DLIG"), 2, 0);
    SavePlayers(stream, Span(sLines));
    SavePlayers(stream, Span(sEvents));
    EndChunk(stream);
}

/// Restores the last player first, as they were saved.
template <class Player>
static bool RestorePlayers(Stream &stream, Span<std::unique_ptr<Player>> players)
{
    const u32 count = ReadStreamU32(stream);
    if (count > players.mCount)
    {
        return false;
    }
    for (u32 i = count; i-- > 0;)
    {
        players.mData[i].reset(new (std::nothrow) Player);
        if (!players.mData[i])
        {
            return false;
        }
        ReadRecord(stream, *players.mData[i]);
    }
    return !stream.HasFailed();
}

bool RestoreDialoguePlayers(const ChunkHeader &header, Stream &stream)
{
    StopAllDialogue();
    if (header.mVersion == 2 && RestorePlayers(stream, Span(sLines)) && RestorePlayers(stream, Span(sEvents)))
    {
        return true;
    }
    StopAllDialogue();
    return false;
}

void RegisterDialogueStates()
{
    SetStateChunkReader(ChunkCode("DLIG"), RestoreDialoguePlayers);
    SetStateChunkWriter(ChunkCode("DLIG"), SaveDialoguePlayers);
}
}
