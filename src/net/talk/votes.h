#pragma once

// Votes in a lobby: to start the game, to end it, or to kick a player. Anybody may call a vote; the host asks
// everybody, counts, and carries out the majority's decision. Two players have no majority against one of them, so the
// host alone decides whether to kick his only guest.
//
//     caller -> host: CallVote     host -> all: VoteBegins
//     voter  -> host: Ballot       host -> all: VoteEnds
//
// Main thread.

#include "net/lobby/lobby_messages.h"

namespace Kovra
{
class Lobby;

/// Values are sent to other machines.
enum class VoteType : u8
{
    StartGame,
    EndGame,
    Kick,
    None = 255,
};

enum class VoteState : u32
{
    None,
    InProgress,
    Passed,
    Failed,
};

/// The player whom a vote is about. The name is used if the link id is unknown.
struct VoteTarget
{
    u32 mNameHash = 0;
    u32 mUnused = 0;
    u32 mLinkId = 0;
    u32 mUnused2 = 0;
};

VoteTarget MakeVoteTarget(const LobbyMember &member);

inline constexpr u32 kTimeBetweenCalls = 70; // seconds between two calls by one player

class Votes
{
public:
    explicit Votes(Lobby &lobby) : mLobby(lobby) {}

    VoteState GetState() const { return mState; }
    VoteType GetType() const { return mType; }
    /// Returns null if the player has left, and for votes about the game.
    LobbyMember *FindTarget() const;
    /// Returns the user who may be kicked, even after leaving; 0 for votes about the game.
    u64 GetAccused() const { return mAccused; }
    bool HasVoted() const { return mHasVoted; }

    /// Returns false while another vote is running or has just ended.
    bool RequestVote(VoteType type, const VoteTarget &target = {});
    /// Casts the vote of this machine's player, once in each vote.
    bool CastBallot(bool isYes);

    /// sender: null if sent by the host.
    void HandleVoteMessage(LobbyMessage type, Span<const u8> data, const LobbyMember *sender);
    /// Once a frame in a lobby and its game. Returns true if the host must carry out the decision now.
    bool UpdateVote();
    void ResetVote();

private:
    struct Ballot
    {
        u32 mLinkId = 0; // of the voter; 0: nobody
        bool mHasVoted = false;
        bool mIsYes = false;
    };

    bool MayCall(u64 user) const;
    void Announce(VoteType type, u32 caller, const VoteTarget &target);
    void Begin(u32 caller);
    void TakeBallot(u32 linkId, u8 vote, u8 choice);
    void End(bool hasPassed);
    bool HaveAllVoted() const;
    bool IsAboutOnlyGuest() const;
    u32 GetWeight(const LobbyMember &voter) const;

    struct Call
    {
        u64 mUser = 0;
        u32 mTime = 0; // milliseconds
    };

    Lobby &mLobby;
    // Host: the latest calls, so that nobody can keep the others from calling votes
    Call mCalls[kLobbyCapacity];
    u32 mNextCall = 0;
    VoteState mState = VoteState::None;
    VoteType mType = VoteType::None;
    u8 mVote = 0; // 1 to 255
    VoteTarget mTarget;
    u64 mAccused = 0; // the target's user: players who leave and rejoin get another link id
    f32 mSince = 0;   // time of the last change of state, real seconds
    bool mHasVoted = false;
    Ballot mBallots[kLobbyCapacity]; // host: of the members present when the vote began, who are the only ones asked
};

/// Registers the console names for votes in the program's lobby.
void StartVotes();
/// Once a frame.
void UpdateVotes();
void ResetVote();
/// Handles a message in the program's lobby. sender: null if sent by the host.
void TakeVoteMessage(LobbyMessage type, Span<const u8> data, const LobbyMember *sender);
}
