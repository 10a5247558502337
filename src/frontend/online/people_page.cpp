#include "frontend/online/people_page.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "frontend/screens/confirm_box.h"
#include "gui/core/open_pages.h"
#include "net/game/lobby_game.h"
#include "net/service/join_request.h"
#include "net/service/steam.h"
#include "online/boards/leaderboards.h"
#include "online/lobby/lobby.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kAskInterval = 2000; // milliseconds
static constexpr u32 kMostRows = 64;

namespace
{
struct PeopleView
{
    OnlinePerson mRows[kMostRows]; // friends first
    u32 mCount = 0;
    u32 mLastQuestion = 0; // milliseconds
    u64 mInvited[kMostRows] = {};
    u32 mInvitedCount = 0;
    u64 mInvitedTo = 0;  // the lobby
    u64 mAskedAbout = 0; // the lobby to which the player was invited last
};
PeopleView sView;

enum class Relation : u8
{
    None,
    IsInvited,
    InvitesPlayer,
    IsTogether,
    MayBeJoined,
};
}

static u64 GetOwnLobby()
{
    return GetOnlineService().GetCurrentLobbyId();
}

static const OnlineInvitation *FindInvitationOf(u64 user)
{
    for (const OnlineInvitation &invitation : GetInvitations())
    {
        if (invitation.mInviter == user)
        {
            return &invitation;
        }
    }
    return nullptr;
}

static Relation GetRelation(const OnlinePerson &person)
{
    if (GetOnlineNode().Lobbies().IsMember(GetOwnLobby(), person.mUser))
    {
        return Relation::IsTogether;
    }
    if (FindInvitationOf(person.mUser))
    {
        return Relation::InvitesPlayer;
    }
    u64 *end = sView.mInvited + sView.mInvitedCount;
    if (GetOwnLobby() != 0 && sView.mInvitedTo == GetOwnLobby() && std::find(sView.mInvited, end, person.mUser) != end)
    {
        return Relation::IsInvited;
    }
    return person.mLobby != 0 ? Relation::MayBeJoined : Relation::None;
}

static void UpdatePeople()
{
    if (gFrameTimer.mMilliseconds - sView.mLastQuestion >= kAskInterval)
    {
        sView.mLastQuestion = gFrameTimer.mMilliseconds;
        GetOnlineNode().AskAround();
    }
    const Span<const OnlinePerson> people = GetOnlineNode().GetPeople();
    sView.mCount = std::min(people.mCount, kMostRows);
    std::copy_n(people.mData, sView.mCount, sView.mRows);
    std::sort(sView.mRows,
              sView.mRows + sView.mCount,
              [](const OnlinePerson &a, const OnlinePerson &b)
              {
                  const bool isFriend = IsFriend(a.mUser);
                  return isFriend != IsFriend(b.mUser) ? isFriend : a.mUser < b.mUser;
              });
}

// What can be done with somebody

static void InvitePerson(u64 user)
{
    if (sView.mInvitedTo != GetOwnLobby())
    {
        sView.mInvitedTo = GetOwnLobby();
        sView.mInvitedCount = 0;
    }
    GetOnlineService().Invite(user);
    sView.mInvitedCount -= sView.mInvitedCount == kMostRows;
    sView.mInvited[sView.mInvitedCount++] = user;
}

static void AcceptInvitation(u64 lobby)
{
    ForgetInvitation(lobby);
    RequestLobbyJoin(lobby);
}

/// Whoever has invited the player is followed; the player in a lobby invites; else he joins.
static void ChoosePerson(const OnlinePerson &person)
{
    const Relation relation = GetRelation(person);
    if (relation == Relation::InvitesPlayer)
    {
        AcceptInvitation(FindInvitationOf(person.mUser)->mLobby);
    }
    else if (GetOwnLobby() != 0 && relation != Relation::IsTogether)
    {
        InvitePerson(person.mUser);
    }
    else if (relation == Relation::MayBeJoined)
    {
        RequestLobbyJoin(person.mLobby);
    }
}

void UpdateInvitations()
{
    if (!IsSteamRunning() || GetInvitations().IsEmpty())
    {
        return;
    }
    const OnlineInvitation &latest = GetInvitations()[0];
    if (latest.mLobby == sView.mAskedAbout || latest.mLobby == GetOwnLobby())
    {
        return;
    }
    sView.mAskedAbout = latest.mLobby;
    char16_t name[OnlinePerson::kNameSize];
    WidenText(name, GetOnlineNode().GetNameOf(latest.mInviter), OnlinePerson::kNameSize);
    ShowConfirmBoxAbout("People.Invitation", name, [] { AcceptInvitation(sView.mAskedAbout); });
}

// The page

static const OnlinePerson *GetRow(i32 row)
{
    return row >= 0 && static_cast<u32>(row) < sView.mCount ? &sView.mRows[row] : nullptr;
}

template <bool (*Function)(const OnlinePerson &)>
static bool ForRow(i32 row, bool noArgument, bool showHelp)
{
    const OnlinePerson *person = noArgument || showHelp ? nullptr : GetRow(row);
    return person && Function(*person);
}

static bool PrintText(const char *key)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(key));
    return text && ConsolePrintLine(text);
}

static bool PrintName(const OnlinePerson &person)
{
    char16_t name[OnlinePerson::kNameSize];
    WidenText(name, person.mName, OnlinePerson::kNameSize);
    return ConsolePrintLine(name);
}

static bool PrintRelation(const OnlinePerson &person)
{
    static constexpr const char *kKeys[] = {
        "People.None", "People.Invited", "People.InvitesYou", "People.Together", "People.Joinable"};
    return PrintText(kKeys[static_cast<u32>(GetRelation(person))]);
}

static bool PrintIsFriend(const OnlinePerson &person)
{
    return ConsolePrintLine(IsFriend(person.mUser) ? u"1" : u"0");
}

static bool Choose(const OnlinePerson &person)
{
    ChoosePerson(person);
    return true;
}

static bool ToggleFriend(const OnlinePerson &person)
{
    SetFriend(person.mUser, !IsFriend(person.mUser));
    return true;
}

static bool PrintAdvice(bool showHelp)
{
    return showHelp || PrintText(sView.mCount == 0    ? "People.Nobody"
                                 : GetOwnLobby() != 0 ? "People.HowToInvite"
                                                      : "People.HowToJoin");
}

void RegisterPeoplePage()
{
    RegisterCommand(u"FrontEnd.People.Show",
                    [](bool showHelp) { return showHelp || LeadToPage(HashName(kPeoplePage)); });
    RegisterCommand(u"FrontEnd.People.Open",
                    [](bool showHelp)
                    {
                        sView.mLastQuestion = gFrameTimer.mMilliseconds - kAskInterval;
                        return showHelp || InitLobbyController() || true;
                    });
    RegisterCommand(u"FrontEnd.People.Update",
                    [](bool showHelp)
                    {
                        if (!showHelp && IsSteamRunning())
                        {
                            UpdatePeople();
                        }
                        return true;
                    });
    RegisterCommand(u"FrontEnd.People.Advice", PrintAdvice);
    RegisterUnsignedCommand(u"FrontEnd.People.Name", ForRow<PrintName>);
    RegisterUnsignedCommand(u"FrontEnd.People.Relation", ForRow<PrintRelation>);
    RegisterUnsignedCommand(u"FrontEnd.People.IsFriend", ForRow<PrintIsFriend>);
    RegisterUnsignedCommand(u"FrontEnd.People.Choose", ForRow<Choose>);
    RegisterUnsignedCommand(u"FrontEnd.People.ToggleFriend", ForRow<ToggleFriend>);
}
}
