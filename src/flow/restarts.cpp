#include "flow/restarts.h"

#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "frontend/online/lobby_boxes.h"
#include "frontend/screens/confirm_box.h"
#include "game/characters/player_info.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/core/page_registry.h"
#include "gui/draw2d/chat_display.h"
#include "net/game/joining_players.h"
#include "net/lobby/lobby.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "scenes/cutscene_registry.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kAnswerTime = 20; // seconds
static constexpr u8 kIsWithdrawn = 2;  // in place of an answer: the player who asked has left

namespace
{
struct RestartAnswer
{
    u8 mQuestion = 0;
    u8 mIsYes = 0;
};

struct Voter
{
    EntityId mPlayer = kNoEntity;
    bool mHasAgreed = false;
};

/// A restart that players have asked for. Host only.
struct Wish
{
    static constexpr u32 kMostPlayers = 16;

    Voter *FindVoter(EntityId player)
    {
        Voter *voter = std::ranges::find(mVoters, mVoters + mCount, player, &Voter::mPlayer);
        return voter != mVoters + mCount ? voter : nullptr;
    }
    bool HasAgreed(EntityId player)
    {
        const Voter *voter = FindVoter(player);
        return voter && voter->mHasAgreed;
    }

    bool mIsOpen = false;
    bool mFromCheckpoint = false;
    EntityId mAsker = kNoEntity;
    f32 mSince = 0;              // seconds of real time
    Voter mVoters[kMostPlayers]; // players present when it was asked for: later ones aren't asked
    u32 mCount = 0;
};

Wish sWish;
f32 sRefusalTime; // of the last one, seconds of real time; 0: there was none
EntityId sRefusedAsker;
bool sAsked;      // this machine's question: true for the checkpoint, false for the level's start
bool sIsWaiting;  // guests: this player wants to restart, or is asked whether he does
bool sKnowsOfEnd; // guests: this player has read that the host is gone
bool sMustBegin;  // guests: the host's world has restarted
bool sMustGoBack; // guests: from a checkpoint
}

bool CanRestartLevel()
{
    const LevelState state = GetLevelState();
    return state == LevelState::Results || (state == LevelState::Play && !IsLevelComplete());
}

bool HastenResults()
{
    const bool isDecided = GetLevelState() == LevelState::Play && IsLevelComplete();
    if (isDecided)
    {
        SkipAllCutscenes();
    }
    return isDecided;
}

static void ShowNotice(const char *text)
{
    if (!FindMenuPage(kMessageBoxPage))
    {
        return; // nobody can read it
    }
    ShowMessageBox(*new MessageBox(MessageBox::Confirm, MessageBox::kUsualPriority, HashName(text)), true);
}

void ShowRestartNotice(bool isAsked)
{
    sIsWaiting = isAsked;
    ShowNotice(isAsked ? kRestartAsked : kRestartTooEarly);
}

// Asking everybody

static void Post(MessageId id, const RestartAnswer &payload, u32 address, EntityId player)
{
    if (EntityMessage *message = CreateEntityMessage(id, payload))
    {
        message->mAddress = address;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static void Answer(bool isYes)
{
    sIsWaiting = isYes;
    Post(
        MessageId::AnswerRestart, {static_cast<u8>(sAsked), static_cast<u8>(isYes)}, ToGameSystem, GetLocalMachineId());
}

static void AddLine(const char *text)
{
    if (const char16_t *line = FindText(HashName(Names::kMenuTexts), HashName(text)))
    {
        AddSystemLine(line);
    }
}

/// Asks this machine's player. No answer means that he wants to go on. In a match a question on the screen would cost
/// him his life, so he agrees through the menu there.
static void AskHere(bool fromCheckpoint)
{
    if (IsAdversarialGame() && GetLevelState() == LevelState::Play)
    {
        return AddLine(kMatchRestartWish);
    }
    sAsked = fromCheckpoint;
    sIsWaiting = true;
    if (!FindMenuPage(kMessageBoxPage))
    {
        return Answer(false); // nobody can answer
    }
    // When all have fallen, several choose "Try again" at once: another press must not turn their friend down.
    const bool isYesFirst = fromCheckpoint && GetLevelState() == LevelState::Results;
    ShowConfirmBoxOfOthers(
        fromCheckpoint ? kCheckpointWish : kRestartWish,
        [] { Answer(true); },
        [] { Answer(false); },
        kAnswerTime,
        isYesFirst);
}

static void NoteRefusal()
{
    sRefusalTime = gFrameTimer.mUnscaledTime;
    sRefusedAsker = sWish.mAsker;
}

static void OpenWish(EntityId asker, bool fromCheckpoint)
{
    if (sWish.mIsOpen)
    {
        NoteRefusal(); // or a player could go on asking for one restart after the other
    }
    sWish = {.mIsOpen = true, .mFromCheckpoint = fromCheckpoint, .mAsker = asker, .mSince = gFrameTimer.mUnscaledTime};
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (sWish.mCount < Wish::kMostPlayers)
        {
            sWish.mVoters[sWish.mCount++].mPlayer = player->GetId();
        }
    }
}

static void Agree(EntityId player)
{
    if (Voter *voter = sWish.FindVoter(player))
    {
        voter->mHasAgreed = true;
    }
}

/// Returns true if all players who are still there have agreed.
static bool HaveAllAgreed()
{
    bool isWanted = sWish.mCount == 0; // there is nobody to be asked
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const Voter *voter = sWish.FindVoter(player->GetId());
        if (voter && !voter->mHasAgreed)
        {
            return false;
        }
        isWanted |= voter != nullptr;
    }
    return isWanted;
}

static void TellRefusal(EntityId player, bool fromCheckpoint)
{
    Post(MessageId::AnswerRestart, {static_cast<u8>(fromCheckpoint), 0}, ToMachineOfPlayer, player);
}

/// Returns true for a while after a refusal, so that players aren't asked all the time. In missions only the refused
/// player has to wait.
static bool MustWait(EntityId asker)
{
    const bool isMatch = IsAdversarialGame();
    const f32 pause = isMatch ? 60 : 10; // seconds
    return sRefusalTime != 0 && gFrameTimer.mUnscaledTime - sRefusalTime < pause && (isMatch || asker == sRefusedAsker);
}

void TakeRestartWish(EntityId player, bool fromCheckpoint)
{
    const bool isSame = sWish.mIsOpen && sWish.mFromCheckpoint == fromCheckpoint;
    if (!isSame && MustWait(player))
    {
        return TellRefusal(player, fromCheckpoint);
    }
    if (!isSame)
    {
        OpenWish(player, fromCheckpoint);
    }
    Agree(player);
    if (HaveAllAgreed())
    {
        return UpdateRestartWish();
    }
    if (player == GetLocalMachineId())
    {
        ShowRestartNotice(true);
    }
    for (const PlayerInfo *other : GetPlayerInfos())
    {
        if (isSame || sWish.HasAgreed(other->GetId()))
        {
            continue;
        }
        if (other->GetId() == GetLocalMachineId())
        {
            AskHere(fromCheckpoint);
        }
        else
        {
            Post(MessageId::AskRestart, {static_cast<u8>(fromCheckpoint)}, ToMachineOfPlayer, other->GetId());
        }
    }
}

/// Withdraws the question and tells all others that it was refused.
static void Refuse(EntityId refuser)
{
    sWish.mIsOpen = false;
    NoteRefusal();
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (player->GetId() != refuser)
        {
            TellRefusal(player->GetId(), sWish.mFromCheckpoint);
        }
    }
}

/// Returns true if none of the players who wanted it are left.
static bool HaveAskersLeft()
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (sWish.HasAgreed(player->GetId()))
        {
            return false;
        }
    }
    return sWish.mCount > 0;
}

static void Withdraw()
{
    sWish.mIsOpen = false;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        Post(MessageId::AnswerRestart,
             {static_cast<u8>(sWish.mFromCheckpoint), kIsWithdrawn},
             ToMachineOfPlayer,
             player->GetId());
    }
}

void UpdateRestartWish()
{
    if (!sWish.mIsOpen)
    {
        return;
    }
    if (!CanRestartLevel())
    {
        sWish.mIsOpen = false;
    }
    else if (HaveAllAgreed())
    {
        sWish.mIsOpen = false;
        RequestLevelRestart(sWish.mFromCheckpoint);
    }
    else if (HaveAskersLeft())
    {
        Withdraw();
    }
    else if (gFrameTimer.mUnscaledTime - sWish.mSince > kAnswerTime + 2) // seconds, for the way of the answers
    {
        Refuse(kNoEntity);
    }
}

/// Counts a player's answer. Host only.
static bool TakeAnswer(const EntityMessage &message)
{
    const auto *answer = message.GetPayload<RestartAnswer>();
    const EntityId player = IsSentByHost(message) ? GetLocalMachineId() : message.mSenderPlayer;
    if (answer && sWish.mIsOpen && (answer->mQuestion != 0) == sWish.mFromCheckpoint)
    {
        answer->mIsYes ? Agree(player) : Refuse(player);
    }
    return answer != nullptr;
}

static bool TakeQuestion(const EntityMessage &message)
{
    if (const auto *question = message.GetPayload<RestartAnswer>(); question && !IsHost())
    {
        AskHere(question->mQuestion != 0);
    }
    return true;
}

static bool TakeRefusal(const EntityMessage &message)
{
    sIsWaiting = false;
    CloseAllMessageBoxes();
    if (const auto *answer = message.GetPayload<RestartAnswer>(); answer && answer->mIsYes == kIsWithdrawn)
    {
        return true;
    }
    IsAdversarialGame() ? AddLine(kRestartRefused) : ShowNotice(kRestartRefused);
    return true;
}

// Restarting together

void TellOthersToRestart()
{
    EntityMessage *message = IsNetworkGame() && IsHost() ? CreateEntityMessage(MessageId::RestartFromCheckpoint,
                                                                               FlagPayload{GoesBackToCheckpoint()})
                                                         : nullptr;
    if (message)
    {
        message->mAddress = ToOtherMachines;
        message->mReliable = true;
        PostEntityMessage(message);
        CountRestart(0);
    }
}

static bool TakeRestart(const EntityMessage &message)
{
    if (!IsHost())
    {
        const auto *fromCheckpoint = message.GetPayload<FlagPayload>();
        CountRestart(message.mTimeStamp);
        sIsWaiting = false;
        sMustBegin = true;
        sMustGoBack = fromCheckpoint && fromCheckpoint->mValue != 0;
    }
    return true;
}

void FollowHostsRestart()
{
    const LevelState state = GetLevelState();
    if (!sMustBegin || IsHost() || state == LevelState::StartWorld || state == LevelState::FadeIn)
    {
        return; // a world that is being created must be complete first
    }
    sMustBegin = false;
    if (state == LevelState::Play || state == LevelState::Results)
    {
        RequestLevelRestart(sMustGoBack);
    }
    else if (state == LevelState::WaitForLevel)
    {
        SetLevelTimer(0); // or the player would still enter the old world
        RequestLevelRestart(false);
    }
}

void WithdrawLostWish()
{
    // While the level is played, it ends together with the connection.
    const bool canLoseHost = !IsHost() && GetLevelState() == LevelState::Results;
    const DisconnectReason end =
        canLoseHost && sIsWaiting ? CallHook(gFlowHooks.mGetSessionEnd) : DisconnectReason::None;
    sKnowsOfEnd = canLoseHost && (sKnowsOfEnd || end != DisconnectReason::None);
    if (end != DisconnectReason::None)
    {
        sIsWaiting = false;
        CloseAllMessageBoxes();
        ShowLobbyFailure(end);
    }
    if (sKnowsOfEnd && GetLobby().GetError() != DisconnectReason::None) // the lobby may learn of it a little later
    {
        GetLobby().LeaveLobby(DisconnectReason::ClientQuit); // or the menus would tell the player once more
    }
}

void StartRestarts()
{
    sIsWaiting = false;
    sMustBegin = false;
    sWish = {};
    sRefusalTime = 0;
    SetGameNotice(MessageId::RestartFromCheckpoint, TakeRestart);
    SetGameNotice(MessageId::AskRestart, TakeQuestion);
    SetGameNotice(MessageId::AnswerRestart, TakeRefusal);
    SetGameRule(MessageId::AnswerRestart, TakeAnswer);
}
}
