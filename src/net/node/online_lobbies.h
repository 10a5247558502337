#pragma once

// Lobbies without a server: each member holds the whole lobby, and all are connected to each other. The first in the
// list of members is the owner. Only the owner changes the lobby, and updates the others. When the owner leaves, the
// next member takes over.
//
// If the owner admits members by hand, players who join are applicants at first: they can talk to the owner, but are
// unknown to the others, take no place in the lobby, and can't inherit it.
//
// Main thread.

#include "core/time/rate_limit.h"
#include "net/node/lobby_content.h"
#include "net/node/online_events.h"

namespace Kovra
{
class OnlineNode;

/// Each message begins with one of these.
enum class SharedLobbyMessage : u8
{
    Join,           // lobby, number
    Refused,        // lobby, number, LobbyEntry, contact of the owner if it is somebody else
    State,          // content
    Leave,          // lobby, number
    Invite,         // lobby
    Ask,            // lobby, number: am I still in it?
    Out,            // lobby: the asker isn't in it
    InviteToServer, // address, port
};

/// Lobbies without that text, or where it isn't a number, don't pass.
struct LobbyFilter
{
    enum class Comparison : u8
    {
        Equal,
        AtMost,
        AtLeast,
        NotEqual,
    };

    char mKey[LobbyText::kKeySize] = "";
    i32 mValue = 0;
    Comparison mComparison = Comparison::Equal;
};

class OnlineLobbies
{
public:
    explicit OnlineLobbies(OnlineNode &node) : mNode(node) {}
    ~OnlineLobbies();
    OnlineLobbies(const OnlineLobbies &) = delete;
    OnlineLobbies &operator=(const OnlineLobbies &) = delete;

    /// For all lobbies that this node will own: players become members only by Admit.
    void AdmitByHand() { mAdmitsByHand = true; }

    /// Answered by LobbyCreatedEvent. Everybody can find a public lobby; others can only be joined by invitation.
    CallId Create(bool isPublic, u32 limit);
    /// Answered by LobbyEnteredEvent. If no member is known from a search or an invitation, asks the network for one.
    /// owner: as found, since several may claim the lobby; 0: anybody who is in it.
    CallId Join(u64 lobby, u64 owner = 0);
    void Leave(u64 lobby);
    /// Causes an InvitedEvent on the user's machine.
    void Invite(u64 lobby, u64 user);
    void InviteToServer(const SocketAddress &server, u64 user);

    // For lobbies that this machine is in. Others appear empty and can't be changed.
    u64 GetOwner(u64 lobby) const;
    u32 CountMembers(u64 lobby) const;
    u64 GetMember(u64 lobby, u32 index) const;
    bool IsMember(u64 lobby, u64 user) const;

    // For the owner only
    bool SetOwner(u64 lobby, u64 user);
    /// Makes an applicant a member.
    bool Admit(u64 lobby, u64 user);
    /// Removes a member, without the consent of the member's program.
    bool Remove(u64 lobby, u64 user);
    bool SetText(u64 lobby, const char *key, const char *value);
    bool SetLimit(u64 lobby, u32 limit);
    bool SetJoinable(u64 lobby, bool isJoinable);
    bool SetPublic(u64 lobby, bool isPublic);
    /// Makes the lobby a mere advert for the server at that port of the owner's machine. It can't be joined itself.
    bool SetServerPort(u64 lobby, u16 port);

    /// Returns null for lobbies that this machine isn't in.
    const LobbyContent *GetContent(u64 lobby) const;
    /// Returns "" if there is none.
    const char *GetText(u64 lobby, const char *key) const;

    /// Answered by LobbiesFoundEvent 0.3 s after the first lobby was found, or after 0.9 s if there is none. Full and
    /// closed lobbies aren't found.
    CallId Search(Span<const LobbyFilter> filters);
    /// Returns null beyond the last one. Anybody can claim to own a lobby, or answer in its owner's name, so a lobby is
    /// found several times if the answers differ.
    const LobbyContent *GetFound(u32 index) const;
    /// Returns the server's address. Without a port it is no server, but a lobby of this layer.
    SocketAddress GetFoundServer(u32 index) const;

    // For the node

    void OnMessage(u64 sender, Span<const u8> data);
    void OnFound(LobbyContent &&content);
    void OnLineLost(u64 user);
    void Update();
    /// Leaves all lobbies. Without `tellsOthers` only locally, for when this machine was stalled so long that the
    /// others have already dropped it.
    void LeaveAll(bool tellsOthers);
    bool IsFellow(u64 user) const;
    /// Returns the lobby to report to players who search; null if this machine owns no public one.
    const LobbyContent *GetShown() const;
    /// Returns a public lobby that this machine is in, whoever owns it; 0 if there is none.
    u64 GetPublicLobby() const;

private:
    struct KeptState
    {
        u64 mSender;
        LobbyContent mContent;
    };
    struct Applicant
    {
        LobbySeat mSeat; // for the applicant once admitted
        u32 mSince;      // milliseconds
    };
    struct HeldLobby
    {
        LobbyContent mContent;
        u32 mOwnNumber = 0;
        bool mHasChanged = false; // must be sent to the others
        u32 mLastAsked = 0;       // milliseconds
        u64 mAsked = 0;           // member asked whether this machine is still in the lobby
        DynamicArray<Applicant> mApplicants;
        // States sent by members that this machine doesn't see as the owner yet. They apply once earlier owners turn
        // out to be gone.
        DynamicArray<KeptState> mKept;
    };
    struct Joining
    {
        u64 mLobby;
        u64 mAsked; // the owner, or a member who knows the owner; 0: nobody known yet
        CallId mCall;
        u32 mNumber;
        u32 mBegan; // milliseconds
        bool mHasAskedAgain = false;
        u64 mOwner = 0;
        u64 mLeaver = 0; // was asked, but has left the lobby
    };
    struct KnownBy
    {
        u64 mLobby;
        u64 mUser;
    };

    HeldLobby *FindHeld(u64 lobby) const;
    HeldLobby *FindOwned(u64 lobby) const; // null if this machine doesn't own it
    template <class Value>
    bool SetValue(u64 lobby, Value LobbyContent::*value, Value wanted);
    bool IsOwner(const HeldLobby &held) const;
    u64 FindOwner(const LobbyContent &content) const;
    HeldLobby *Hold(LobbyContent &&content, u32 ownNumber);
    void Drop(HeldLobby *held);
    void Tell(HeldLobby &held);
    void TellApplicant(HeldLobby &held, const Applicant &applicant);
    void AddApplicant(HeldLobby &held, const LobbySeat &seat);
    void DropApplicant(HeldLobby &held, u32 index);
    void DropApplicantOf(HeldLobby &held, u64 user);
    void ForgetInvitationsOf(u64 user);
    void OnOut(HeldLobby &held, u64 sender);
    void MarkGone(HeldLobby &held, LobbySeat &seat);
    void TakeOver(HeldLobby &held);
    void Apply(HeldLobby &held, LobbyContent &&content);
    void ApplyKept(HeldLobby &held);
    void MeetMembers(const HeldLobby &held);
    void AnswerJoin(u64 sender, u64 lobby, u32 number);
    void OnRefused(u64 sender, u64 lobby, u32 number, LobbyEntry response, OnlineContact owner);
    void OnState(u64 sender, LobbyContent &&content);
    void FinishJoining(u64 lobby, LobbyEntry response);
    u64 FindSomebodyInside(const Joining &joining);
    void AskOthers(Joining &joining);
    template <class Condition>
    void AskOthersWhere(const Condition &isLost);
    void Ask(const Joining &joining);
    void FinishSearch();

    OnlineNode &mNode;
    bool mAdmitsByHand = false;
    DynamicArray<HeldLobby *> mHeld;
    DynamicArray<Joining> mJoining;
    DynamicArray<KnownBy> mKnownBy; // from invitations

    DynamicArray<LobbyContent> mFound;   // by the last search
    DynamicArray<LobbyContent> mFinding; // by the current search
    DynamicArray<LobbyFilter> mFilters;
    CallId mSearch = 0;
    u32 mSearchEnd = 0; // milliseconds

    RateLimit mQuestions{500, 10}; // from anybody: answers cost much more than questions
};
}
