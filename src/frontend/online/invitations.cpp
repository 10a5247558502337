#include "frontend/online/invitations.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "frontend/frontend.h"
#include "frontend/online/page_commands.h"
#include "gui/core/message_box.h"
#include "net/lobby/lobby.h"
#include "net/service/online_layer.h"
#include "saves/boards/leaderboards.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kMostPeople = 64;

struct InvitePage
{
    OnlinePerson mPeople[kMostPeople]; // friends first
    u32 mCount = 0;
    u64 mInvited[kMostPeople] = {}; // since the page was opened
    u32 mInvitedCount = 0;
    u32 mAskedAt = 0; // milliseconds
};
InvitePage sPage;

/// Asks the player whether to accept an invitation.
class InvitationBox final : public MessageBox
{
public:
    /// Comes before a running search for games, which an invited player may want to cancel.
    InvitationBox() : MessageBox(YesNo, kUsualPriority + 1, 0) {}

    bool IsWanted() override
    {
        return GetFeSubState() == FeMainMenu && IsSteamRunning() && !GetInvitations().IsEmpty();
    }
    void OnQueued() override { mInviter = GetInvitations()[0].mInviter; }
    Result Poll() override
    {
        const auto isHis = [this](const InvitedEvent &event) { return event.mInviter == mInviter; };
        return std::ranges::any_of(GetInvitations(), isHis) ? Result::Keep : Result::Remove;
    }
    Result OnAccept() override
    {
        if (HasJustCome())
        {
            return Result::Keep;
        }
        AcceptInvitation(mInviter);
        return Result::Remove;
    }
    Result OnDecline() override
    {
        if (HasJustCome())
        {
            return Result::Keep;
        }
        DeclineInvitation(mInviter);
        return Result::Remove;
    }
    bool PopulateText() override
    {
        char16_t name[OnlinePerson::kNameSize];
        WidenText(name, GetOnlineNode().GetNameOf(mInviter), static_cast<u32>(std::size(name)));
        char16_t text[256];
        FormatWideString(text, std::size(text), GetMenuText("Question.Invited"), name);
        return ConsolePrintLine(text);
    }

private:
    u64 mInviter = 0;
};
InvitationBox *sBox;
}

static bool IsInLobby(u64 user)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members && members->FindLobbyMemberByUser(user);
}

static bool IsInvited(u64 user)
{
    const Span<const u64> invited = {sPage.mInvited, sPage.mInvitedCount};
    return std::ranges::find(invited, user) != invited.end();
}

/// Asks regularly who is online. People who have left disappear after a few seconds.
static void AskAround()
{
    constexpr u32 kInterval = 2000; // milliseconds
    const u32 now = gFrameTimer.mMilliseconds;
    if (!IsSteamRunning())
    {
        return;
    }
    if (sPage.mAskedAt == 0 || now - sPage.mAskedAt > kInterval)
    {
        sPage.mAskedAt = now;
        GetOnlineNode().AskAround();
    }
    sPage.mCount = 0;
    for (const OnlinePerson &person : GetOnlineNode().GetPeople())
    {
        if (!person.mIsServer && sPage.mCount < kMostPeople)
        {
            sPage.mPeople[sPage.mCount++] = person;
        }
    }
    std::stable_partition(
        sPage.mPeople, sPage.mPeople + sPage.mCount, [](const OnlinePerson &person) { return IsFriend(person.mUser); });
}

static void OpenPage()
{
    sPage = {};
}

template <auto kFunction>
static bool ForPerson(i32 row, bool noArgument)
{
    return !noArgument && row >= 0 && row < static_cast<i32>(sPage.mCount) && kFunction(sPage.mPeople[row]);
}

static bool PrintName(const OnlinePerson &person)
{
    char16_t name[OnlinePerson::kNameSize];
    WidenText(name, person.mName, static_cast<u32>(std::size(name)));
    return ConsolePrintLine(name);
}

static bool PrintIsFriend(const OnlinePerson &person)
{
    return PrintAnswer(IsFriend(person.mUser));
}

static bool PrintState(const OnlinePerson &person)
{
    return PrintMenuText(IsInLobby(person.mUser)   ? "Invite.Here"
                         : IsInvited(person.mUser) ? "Invite.Asked"
                         : person.mLobby != 0      ? "Invite.InOther"
                                                   : "");
}

static bool Invite(const OnlinePerson &person)
{
    if (!IsInLobby(person.mUser) && GetLobby().GetMembers())
    {
        GetLobby().InviteUser(person.mUser);
        if (!IsInvited(person.mUser) && sPage.mInvitedCount < kMostPeople)
        {
            sPage.mInvited[sPage.mInvitedCount++] = person.mUser;
        }
    }
    return true;
}

void DeleteInvitationBox()
{
    delete sBox;
    sBox = nullptr;
}

void RegisterInvitations()
{
#define INVITE(name) u"Frontend.Invite." name
    sPage = {};
    DeleteInvitationBox();
    sBox = new InvitationBox;
    RegisterCommand(INVITE("Init"), RunAction<OpenPage>);
    RegisterCommand(INVITE("Update"), RunAction<AskAround>);
    RegisterCommand(INVITE("IsEmpty"), [] { return PrintAnswer(sPage.mCount == 0); });
    RegisterUnsignedCommand(INVITE("Name"), ForPerson<PrintName>);
    RegisterUnsignedCommand(INVITE("IsFriend"), ForPerson<PrintIsFriend>);
    RegisterUnsignedCommand(INVITE("State"), ForPerson<PrintState>);
    RegisterUnsignedCommand(INVITE("Invite"), ForPerson<Invite>);
#undef INVITE
}
}
