#pragma once

// The players of a lobby decide together: to start the game, to end it, or to put somebody out. Anybody may call a
// vote; the host asks everybody, counts, and does what most of them want.
//
//     caller -> host: CallVote     host -> all: VoteBegins
//     voter  -> host: Ballot       host -> all: VoteEnds
//
// Main thread.

#include "net/lobby/lobby_messages.h"

namespace Kovra
{
class Lobby;

// The keys for them: actions of the control settings (resources/blueprints/input_bindings.cpp), beside those that move
// the player.
inline constexpr u32 kVoteYesAction = 58, kVoteNoAction = 75;

/// Other machines hear these numbers.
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

/// Whom a vote is about. The name counts where the line is unknown.
struct VoteTarget
{
    u32 mNameHash = 0;
    u32 mUnused = 0;
    u32 mLinkId = 0;
    u32 mUnused2 = 0;
};

class Votes
{
public:
    explicit Votes(Lobby &lobby) : mLobby(lobby) {}

    VoteState GetState() const { return mState; }
    VoteType GetType() const { return mType; }
    /// Null when he has left, and for votes about the game.
    LobbyMember *FindTarget() const;
    bool HasVoted() const { return mHasVoted; }

    /// False while another vote runs, or has just ended.
    bool RequestVote(VoteType type, const VoteTarget &target = {});
    /// Of this machine's player. Once in each vote.
    bool CastBallot(bool isYes);

    /// sender: null for the host.
    void HandleVoteMessage(LobbyMessage type, Span<const u8> data, const LobbyMember *sender);
    /// Each frame in a lobby and its game. True: the host has to do now what was decided.
    bool UpdateVote();
    void ResetVote();

private:
    struct Ballot
    {
        u32 mLinkId = 0; // 0: empty
        bool mIsYes = false;
    };

    bool MayCall(u64 user) const;
    void Announce(VoteType type, u32 caller, const VoteTarget &target);
    void Begin(u32 caller);
    void TakeBallot(u32 linkId, u8 vote, u8 choice);
    void End(bool hasPassed);
    bool HaveAllVoted() const;

    struct Call
    {
        u64 mUser = 0;
        u32 mTime = 0; // milliseconds
    };

    Lobby &mLobby;
    // On the host: the latest, so that nobody keeps all others from calling one
    Call mCalls[kLobbyCapacity];
    u32 mNextCall = 0;
    VoteState mState = VoteState::None;
    VoteType mType = VoteType::None;
    u8 mVote = 0; // 1 to 255
    VoteTarget mTarget;
    f32 mSince = 0;    // seconds of real time, when the state has changed
    u32 mEligible = 0; // on the host
    bool mHasVoted = false;
    Ballot mBallots[32]; // on the host
};

/// Console names. The program's lobby votes.
void StartVotes();
/// Each frame.
void UpdateVotes();
void ResetVote();
/// In the lobby of this program. sender: null for the host.
void TakeVoteMessage(LobbyMessage type, Span<const u8> data, const LobbyMember *sender);
}
