#pragma once

// Lobbies without a server: each member holds the whole lobby, and all are connected to each other. The first in the
// list of members owns it. Only he changes it, and tells the others. When he is gone the next one takes over.
//
// Where the owner admits members himself, players who join are applicants at first: they can talk to him, but the others
// don't hear of them, and they neither fill the lobby nor inherit it.
//
// Main thread.

#include "net/node/lobby_content.h"
#include "net/node/online_events.h"

namespace Kovra
{
class OnlineNode;

/// A lobby without that text doesn't pass, nor does one whose text is no number.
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

    /// Of all lobbies that this node will own: nobody is a member without Admit.
    void AdmitByHand() { mAdmitsByHand = true; }

    /// LobbyCreatedEvent. Everybody finds a public one; into others come those who were invited.
    CallId Create(bool isPublic, u32 limit);
    /// LobbyEnteredEvent. Who is inside is asked for when nobody was found in it and nobody has invited to it.
    CallId Join(u64 lobby);
    void Leave(u64 lobby);
    /// InvitedEvent on his machine.
    void Invite(u64 lobby, u64 user);
    void InviteToServer(const SocketAddress &server, u64 user);

    // Of lobbies that this machine is in; elsewhere there is nobody, and nothing changes.
    u64 GetOwner(u64 lobby) const;
    u32 CountMembers(u64 lobby) const;
    u64 GetMember(u64 lobby, u32 index) const;
    bool IsMember(u64 lobby, u64 user) const;

    // For the owner alone
    bool SetOwner(u64 lobby, u64 user);
    /// Makes an applicant a member.
    bool Admit(u64 lobby, u64 user);
    /// Takes a member's place away, whatever his program says.
    bool Remove(u64 lobby, u64 user);
    bool SetText(u64 lobby, const char *key, const char *value);
    bool SetLimit(u64 lobby, u32 limit);
    bool SetJoinable(u64 lobby, bool isJoinable);
    bool SetPublic(u64 lobby, bool isPublic);
    /// Nobody joins it here: it only tells who searches that a server is at that port of the owner's machine.
    bool SetServerPort(u64 lobby, u16 port);

    /// Also of lobbies that were found. Empty when there is none.
    const char *GetText(u64 lobby, const char *key) const;

    /// LobbiesFoundEvent after 0.3 s. Those that are full or closed aren't found.
    CallId Search(Span<const LobbyFilter> filters);
    u64 GetFound(u32 index) const;
    u64 GetFoundOwner(u32 index) const;
    /// Where to call it. Without a port: it is no server, but a lobby of this layer.
    SocketAddress GetFoundServer(u32 index) const;

    // For the node

    void OnMessage(u64 sender, Span<const u8> data);
    void OnFound(LobbyContent &&content);
    void OnLineLost(u64 user);
    void Update();
    /// It stood still for so long that the others have given it up.
    void LeaveAll(bool tellsOthers);
    bool IsFellow(u64 user) const;
    /// What it says to those who search; null when it owns none that may be found.
    const LobbyContent *GetShown() const;
    /// Owned by whomever.
    u64 GetPublicLobby() const;

private:
    struct KeptState
    {
        u64 mSender;
        LobbyContent mContent;
    };
    struct Applicant
    {
        LobbySeat mSeat; // that he will have
        u32 mSince;      // milliseconds
    };
    struct HeldLobby
    {
        LobbyContent mContent;
        u32 mOwnNumber = 0;
        bool mHasChanged = false; // the others are to be told
        u32 mLastAsked = 0;       // milliseconds
        u64 mAsked = 0;           // whether this machine is still a member
        DynamicArray<Applicant> mApplicants;
        // From members who don't own it yet, as this machine sees it: somebody will turn out to be gone.
        DynamicArray<KeptState> mKept;
    };
    struct Joining
    {
        u64 mLobby;
        u64 mAsked; // who lets in, or knows who does; 0: nobody is known yet
        CallId mCall;
        u32 mNumber;
        u32 mBegan; // milliseconds
        bool mHasAskedAgain = false;
        u64 mLeaver = 0; // was asked, but isn't inside any more
    };
    struct KnownBy
    {
        u64 mLobby;
        u64 mUser;
    };

    HeldLobby *FindHeld(u64 lobby) const;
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
    void OnRefused(u64 sender, u64 lobby, u32 number, LobbyEntry response, const OnlineContact &owner);
    void OnState(u64 sender, LobbyContent &&content);
    void FinishJoining(u64 lobby, LobbyEntry response);
    u64 FindSomebodyInside(const Joining &joining);
    void AskOthers(Joining &joining);
    void Ask(const Joining &joining);

    OnlineNode &mNode;
    bool mAdmitsByHand = false;
    DynamicArray<HeldLobby *> mHeld;
    DynamicArray<Joining> mJoining;
    DynamicArray<KnownBy> mKnownBy; // those to which somebody has invited

    DynamicArray<LobbyContent> mFound;   // by the latest search
    DynamicArray<LobbyContent> mFinding; // by the one under way
    DynamicArray<LobbyFilter> mFilters;
    CallId mSearch = 0;
    u32 mSearchEnd = 0; // milliseconds
};
}
