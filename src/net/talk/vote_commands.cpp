// Votes in the program's lobby: what a decision does, what players read about it, and how they vote.

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_router.h"
#include "game/moves/player/player_actions.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/button_signs.h"
#include "gui/draw2d/chat_display.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "net/talk/votes.h"
#include "play/disconnect_reason.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/program_state.h"
#include "resources/blueprints/input_bindings.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace Kovra
{
static Votes &GetVotes()
{
    static Votes sVotes(GetLobby());
    return sVotes;
}

static u32 sLastCall; // milliseconds; 0: never
static VoteState sToldState;
static char16_t sQuestion[128]; // of the current or the latest vote
static bool sEndsGame;          // voted by a majority

/// Ends the game after a vote: a match shows its result, and a mission returns to its lobby. Waits while a level loads
/// or restarts.
static void EndVotedGame()
{
    const LevelState state = GetLevelState();
    const bool isOver = GetLobby().GetPhase() != LobbyPhase::InGame || state >= LevelState::Results;
    if (!sEndsGame || (!isOver && state != LevelState::Play))
    {
        return;
    }
    sEndsGame = false;
    if (isOver || IsLevelComplete())
    {
        return;
    }
    EntityMessage *message = IsAdversarialGame() ? CreateEntityMessage(MessageId::EndGame, EndGamePayload()) : nullptr;
    if (message)
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
    }
    else
    {
        ReturnToFrontEnd();
    }
}

static void CarryOut()
{
    Lobby &lobby = GetLobby();
    LobbyMember *target = GetVotes().FindTarget();
    switch (GetVotes().GetType())
    {
    case VoteType::StartGame:
        if (CanLaunchMatch())
        {
            lobby.RequestStartGame();
        }
        break;
    case VoteType::EndGame:
        sEndsGame = true;
        break;
    case VoteType::Kick:
        if (target && !target->mIsLocal)
        {
            lobby.KickMember(*target);
        }
        else if (target && lobby.GetPhase() == LobbyPhase::Lobby)
        {
            lobby.LeaveLobby(DisconnectReason::Voted); // the others continue under a new host
        }
        break;
    case VoteType::None:
        break;
    }
}

static u32 GetVoteKey(bool isYes)
{
    return GetActionKey(u32(isYes ? PlayerAction::VoteYes : PlayerAction::VoteNo));
}

/// Returns a text such as "F1: yes, F2: no". Gamepads have no buttons for votes.
static const char16_t *DescribeKeys()
{
    if (IsPadInUse())
    {
        return GetMenuText("Vote.Pad");
    }
    static char16_t sText[64];
    char16_t characters[2][2];
    const char16_t *yes = GetInputName(GetVoteKey(true), characters[0]);
    const char16_t *no = GetInputName(GetVoteKey(false), characters[1]);
    FormatWideString(sText, std::size(sText), GetMenuText("Vote.Keys"), yes ? yes : u"-", no ? no : u"-");
    return sText;
}

/// Writes the question, with the target's name if there is one.
static void WriteQuestion(Span<char16_t> outText, VoteType type, const LobbyMember *target)
{
    constexpr const char *kQuestions[] = {"Vote.StartGame", "Vote.EndGame", "Vote.Kick"};
    char16_t name[kMostPlayerName + 1] = u"";
    if (target)
    {
        CopyForeignText(name, target->mName);
    }
    outText[0] = 0;
    if (static_cast<u32>(type) < std::size(kQuestions))
    {
        FormatWideString(outText.mData, outText.mCount, GetMenuText(kQuestions[static_cast<u32>(type)]), name);
    }
}

/// Keeps the last question if its target has left.
static void UpdateQuestion(bool isNew)
{
    const LobbyMember *target = GetVotes().FindTarget();
    if (isNew || target || GetVotes().GetType() != VoteType::Kick)
    {
        WriteQuestion(sQuestion, GetVotes().GetType(), target);
    }
}

/// Shows changes of the vote to the player, in menus and in the game.
static void TellState()
{
    const VoteState state = GetVotes().GetState();
    if (state == sToldState)
    {
        return;
    }
    sToldState = state;
    char16_t line[kMostChatLine];
    UpdateQuestion(state == VoteState::InProgress);
    if (state != VoteState::None)
    {
        const char16_t *news = state == VoteState::Passed   ? GetMenuText("Vote.Passed")
                               : state == VoteState::Failed ? GetMenuText("Vote.Failed")
                                                            : DescribeKeys();
        FormatWideString(line, std::size(line), u"%s %s", sQuestion, news);
        AddSystemLine(line);
        if (GetLobby().IsServer()) // its log
        {
            ConsolePrint(u"Vote: %s %s", sQuestion, state == VoteState::InProgress ? u"" : news);
        }
    }
}

/// True if the vote's keys are free. While a level loads they choose weapons, and the question isn't visible. In the
/// pause menu they belong to the page, where one of them resets its options.
static bool CanPressKeys()
{
    const LevelState state = GetLevelState();
    return GetApplicationState() == ApplicationState::FrontEnd || (state == LevelState::Play && !GetFocusedPage()) ||
           state == LevelState::Results;
}

/// True if what was voted on has already happened. A result would now end the next game.
static bool IsOutOfDate()
{
    const LobbyPhase phase = GetLobby().GetPhase();
    return GetVotes().GetState() == VoteState::InProgress &&
           ((GetVotes().GetType() == VoteType::StartGame && phase != LobbyPhase::Lobby) ||
            (GetVotes().GetType() == VoteType::EndGame && phase != LobbyPhase::InGame));
}

void UpdateVotes()
{
    if (IsOutOfDate())
    {
        GetVotes().ResetVote();
    }
    if (GetVotes().UpdateVote())
    {
        CarryOut();
    }
    EndVotedGame();
    TellState();
    if (GetVotes().GetState() == VoteState::InProgress && !GetVotes().HasVoted() && CanPressKeys())
    {
        const auto isPressed = [](u32 key) { return key != kNoInput && IsInputButtonDown(kKeyboardMouse, key); };
        const bool isYes = isPressed(GetVoteKey(true));
        if (isYes || isPressed(GetVoteKey(false)))
        {
            GetVotes().CastBallot(isYes);
        }
    }
}

void ResetVote()
{
    GetVotes().ResetVote();
    sToldState = VoteState::None;
}

void TakeVoteMessage(LobbyMessage type, Span<const u8> data, const LobbyMember *sender)
{
    GetVotes().HandleVoteMessage(type, data, sender);
}

// Console commands

static constexpr const char16_t *kTypes[] = {u"startgame", u"endgame", u"kick"}; // in the order of VoteType

static bool Refuse(const char16_t *reason)
{
    ConsolePrint(reason);
    return true;
}

static bool CallVote(VoteType type, const VoteTarget &target = {})
{
    if (GetVotes().RequestVote(type, target))
    {
        sLastCall = std::max(gFrameTimer.mMilliseconds, 1u);
    }
    return true;
}

/// Returns null if the player may call a vote.
static const char16_t *FindObstacle()
{
    const LobbyState state = GetLobby().GetState();
    const bool isIn = state == LobbyState::PreGame ||
                      (state >= LobbyState::MigratingAfterLoss && state <= LobbyState::ReturningToLobby);
    return !isIn ? u"Cannot call a vote at this time: you are not in a multiplayer game"
           : GetVotes().GetState() == VoteState::InProgress
               ? u"Cannot call a vote at this time: a vote is already in progress"
           : GetVotes().GetState() != VoteState::None ? u"Cannot call a vote at this time: a vote is finishing"
           : sLastCall != 0 && gFrameTimer.mMilliseconds - sLastCall < kTimeBetweenCalls * 1000
               ? u"Cannot call a vote at this time: you may only call one vote per minute"
               : nullptr;
}

/// The host can't be kicked during a game, as it would end.
static bool MayBeKicked(const LobbyMember &member)
{
    const bool isHost = &member == GetLobby().GetMembers()->GetHostMember();
    return !member.mIsLocal && !(isHost && GetLobby().GetPhase() == LobbyPhase::InGame);
}

static bool CallKickVote(const LobbyMember &member)
{
    if (!MayBeKicked(member))
    {
        char16_t line[kMostChatLine];
        FormatWideString(line,
                         std::size(line),
                         member.mIsLocal ? u"Matched %s to local player. You cannot vote to kick yourself."
                                         : u"Matched %s to the game host. You cannot vote to kick the host.",
                         member.mName);
        AddMessageLine(line);
        return ConsolePrintLine(line);
    }
    return CallVote(VoteType::Kick, MakeVoteTarget(member));
}

static bool KickVoteByName(const char16_t *text)
{
    constexpr u32 kShortest = 3;
    if (GetWideTextLength(text) < kShortest)
    {
        return Refuse(u"Player name is too short");
    }
    const LobbyMember *member = GetLobby().GetMembers()->FindLobbyMemberByName(text);
    return member ? CallKickVote(*member) : ConsolePrint(u"Failed to match %s with any player", text);
}

static bool CallVoteCommand(const char16_t *text, bool noArgument)
{
    if (const char16_t *obstacle = FindObstacle())
    {
        return Refuse(obstacle);
    }
    const std::u16string_view all = noArgument ? u"" : text;
    const size_t blank = std::min(all.find(u' '), all.size());
    char16_t word[128];
    CopyWideStringBounded(word, all.data(), static_cast<u32>(std::min(blank + 1, std::size(word))));
    const auto *type =
        std::ranges::find_if(kTypes, [&word](const char16_t *name) { return CompareWideNoCase(name, word) == 0; });
    switch (static_cast<VoteType>(type - kTypes))
    {
    case VoteType::StartGame:
        return CallVote(VoteType::StartGame);
    case VoteType::EndGame:
        return GetLobby().GetPhase() == LobbyPhase::InGame ? CallVote(VoteType::EndGame)
                                                           : Refuse(u"Vote is not valid at this time");
    case VoteType::Kick:
        return KickVoteByName(all.data() + std::min(blank + 1, all.size()));
    default:
        return Refuse(u"Unrecognised vote type");
    }
}

// Voting page

static bool CanVote()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members && members->GetCount() > 1;
}

namespace
{
enum class Choice : u8
{
    None,
    Yes,
    No,
    Game, // starts or ends the game
    Member,
};
struct ChoiceRow
{
    Choice mChoice = Choice::None;
    const LobbyMember *mMember = nullptr;
};
}

static ChoiceRow FindChoice(i32 row)
{
    const LobbyMemberList *members = CanVote() && row >= 0 ? GetLobby().GetMembers() : nullptr;
    if (members && GetVotes().GetState() == VoteState::InProgress)
    {
        return {GetVotes().HasVoted() || row > 1 ? Choice::None : row == 0 ? Choice::Yes : Choice::No};
    }
    if (!members || FindObstacle())
    {
        return {};
    }
    if (row == 0)
    {
        return {Choice::Game};
    }
    for (const LobbyMember *member : members->GetMembers())
    {
        if (MayBeKicked(*member) && --row == 0)
        {
            return {Choice::Member, member};
        }
    }
    return {};
}

static VoteType GetGameVote()
{
    return GetLobby().GetPhase() == LobbyPhase::InGame ? VoteType::EndGame : VoteType::StartGame;
}

static bool PrintChoice(i32 row, bool noArgument)
{
    const ChoiceRow choice = noArgument ? ChoiceRow() : FindChoice(row);
    char16_t text[128] = u"";
    switch (choice.mChoice)
    {
    case Choice::None:
        return false;
    case Choice::Yes:
    case Choice::No:
        return ConsolePrintLine(GetMenuText(choice.mChoice == Choice::Yes ? "Answer.Yes" : "Answer.No"));
    case Choice::Game:
    case Choice::Member:
        WriteQuestion(text, choice.mMember ? VoteType::Kick : GetGameVote(), choice.mMember);
    }
    return ConsolePrintLine(text);
}

static bool Choose(i32 row, bool noArgument)
{
    const ChoiceRow choice = noArgument ? ChoiceRow() : FindChoice(row);
    switch (choice.mChoice)
    {
    case Choice::None:
        return true;
    case Choice::Yes:
    case Choice::No:
        return GetVotes().CastBallot(choice.mChoice == Choice::Yes);
    case Choice::Game:
        return CallVote(GetGameVote());
    case Choice::Member:
        return CallKickVote(*choice.mMember);
    }
    return true;
}

static bool PrintState()
{
    const VoteState state = GetVotes().GetState();
    return ConsolePrintLine(state == VoteState::InProgress ? (GetVotes().HasVoted() ? GetMenuText("Vote.Wait")
                                                              : GetFocusedPage()    ? sQuestion // above the answers
                                                                                    : DescribeKeys())
                            : state == VoteState::Passed   ? GetMenuText("Vote.Passed")
                            : state == VoteState::Failed   ? GetMenuText("Vote.Failed")
                            : !CanVote()                   ? GetMenuText("Vote.Nobody")
                            : FindObstacle()               ? GetMenuText("Vote.TooSoon")
                                                           : u"");
}

template <bool kIsYes>
static bool CastVote()
{
    return GetVotes().GetState() != VoteState::InProgress ? Refuse(u"There is no vote in progress")
           : GetVotes().HasVoted()                        ? Refuse(u"You have already voted")
                                                          : GetVotes().CastBallot(kIsYes);
}

template <VoteState kState>
static bool PrintIsState()
{
    return ConsolePrint(u"%d", GetVotes().GetState() == kState);
}

void StartVotes()
{
    ResetVote();
    sLastCall = 0;
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterRawTextCommand(
        u"Vote.Call",
        CallVoteCommand,
        "Call a multiplayer vote. The following vote types are available:\n"
        "startgame - Start the game (only valid in the lobby)\n"
        "endgame - End the game (only valid in game)\n"
        "kick - Kick a player. Additionally provide the player name or any substring of the player name");
    RegisterCommand(u"Vote.PopType",
                    [] { return GetVotes().GetState() == VoteState::None || ConsolePrintLine(sQuestion); });
    RegisterCommand(u"Vote.HasVoted", [] { return ConsolePrint(u"%d", GetVotes().HasVoted()); });
    RegisterCommand(u"Vote.InProgress", PrintIsState<VoteState::InProgress>);
    RegisterCommand(u"Vote.Passed", PrintIsState<VoteState::Passed>);
    RegisterCommand(u"Vote.Failed", PrintIsState<VoteState::Failed>);
    RegisterCommand(u"Vote.CastYes", CastVote<true>, "Cast a 'Yes' vote if a multiplayer vote is in progress");
    RegisterCommand(u"Vote.CastNo", CastVote<false>, "Cast a 'No' vote if a multiplayer vote is in progress");
    RegisterCommand(u"Vote.IsPossible", [] { return ConsolePrint(u"%d", CanVote()); });
    RegisterCommand(u"Vote.Pop.State", PrintState);
    RegisterUnsignedCommand(u"Vote.Pop.Choice", PrintChoice);
    RegisterUnsignedCommand(u"Vote.Choose", Choose);
}
}
