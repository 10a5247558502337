#include "net/talk/votes.h"

#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "net/lobby/lobby.h"
#include "net/server/ban_list.h"
#include "play/disconnect_reason.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr f32 kVotingTime = 18; // seconds
static constexpr f32 kResultTime = 5;  // seconds for which the result is shown
static constexpr u8 kYes = 90, kNo = 165;

namespace
{
struct CallMessage
{
    u8 mType = 0;
    u8 mVote = 0;
    u8 mCaller[4] = {}; // a link id; the host uses that of the sender
    u8 mTarget[16] = {};
};
static_assert(sizeof(CallMessage) == 22 && sizeof(VoteTarget) == 16);

struct BallotMessage
{
    u8 mVote = 0;
    u8 mChoice = 0; // or the result
};
}

static u32 HashPlayerName(const char16_t *name)
{
    char text[64];
    NarrowText(text, name, sizeof text);
    return HashName(text);
}

VoteTarget MakeVoteTarget(const LobbyMember &member)
{
    return {.mNameHash = HashPlayerName(member.mName), .mLinkId = member.mLinkId};
}

static f32 GetTime()
{
    return gFrameTimer.mUnscaledTime;
}

void Votes::ResetVote()
{
    mState = VoteState::None;
    mType = VoteType::None;
    mVote = 0;
    mTarget = {};
    mAccused = 0;
    mSince = GetTime();
    mHasVoted = false;
    std::ranges::fill(mBallots, Ballot());
}

LobbyMember *Votes::FindTarget() const
{
    const LobbyMemberList *members = mAccused != 0 ? mLobby.GetMembers() : nullptr;
    return members ? members->FindLobbyMemberByUser(mAccused) : nullptr;
}

static u64 FindUser(const LobbyMemberList &members, const VoteTarget &target)
{
    for (const LobbyMember *member : members.GetMembers())
    {
        if (target.mLinkId != 0 ? member->mLinkId == target.mLinkId : HashPlayerName(member->mName) == target.mNameHash)
        {
            return member->mUser;
        }
    }
    return 0;
}

static u32 GetOwnLinkId(Lobby &lobby)
{
    const LobbyMember *own = lobby.FindLocalLobbyMember();
    return own ? own->mLinkId : 0;
}

// Calling and answering votes

bool Votes::RequestVote(VoteType type, const VoteTarget &target)
{
    if (mState != VoteState::None || !mLobby.GetMembers())
    {
        return false;
    }
    const u32 caller = GetOwnLinkId(mLobby);
    if (mLobby.IsLobbyActive())
    {
        Announce(type, caller, target);
        return true;
    }
    CallMessage message = {.mType = static_cast<u8>(type)};
    memcpy(message.mCaller, &caller, sizeof caller);
    memcpy(message.mTarget, &target, sizeof target);
    return mLobby.SendLobbyMessage(LobbyMessage::CallVote, GetMessageBytes(message));
}

/// Allows calls a little earlier than the player's own machine does, as the last one may have taken longer to arrive.
bool Votes::MayCall(u64 user) const
{
    constexpr u32 kTolerance = 5; // seconds
    const u32 now = gFrameTimer.mMilliseconds;
    return std::ranges::none_of(mCalls,
                                [=](const Call &call) {
                                    return call.mUser == user &&
                                           now - call.mTime < (kTimeBetweenCalls - kTolerance) * 1000;
                                });
}

/// Host only. Announces the vote to all machines, including this one.
void Votes::Announce(VoteType type, u32 caller, const VoteTarget &target)
{
    mVote = static_cast<u8>(RandomIntInRange(1, 255));
    mType = type;
    mTarget = target;
    CallMessage message = {.mType = static_cast<u8>(type), .mVote = mVote};
    memcpy(message.mCaller, &caller, sizeof caller);
    memcpy(message.mTarget, &target, sizeof target);
    mLobby.SendLobbyMessage(LobbyMessage::VoteBegins, GetMessageBytes(message));
    Begin(caller);
}

void Votes::Begin(u32 caller)
{
    mState = VoteState::InProgress;
    mAccused = mType == VoteType::Kick ? FindUser(*mLobby.GetMembers(), mTarget) : 0;
    mSince = GetTime();
    mHasVoted = false;
    std::ranges::fill(mBallots, Ballot());
    if (mLobby.IsLobbyActive())
    {
        std::ranges::transform(mLobby.GetMembers()->GetMembers(),
                               mBallots,
                               [](const LobbyMember *member) { return Ballot{member->mLinkId}; });
    }
    if (caller != 0 && caller == GetOwnLinkId(mLobby))
    {
        CastBallot(true);
    }
}

bool Votes::CastBallot(bool isYes)
{
    if (mState != VoteState::InProgress || mHasVoted)
    {
        return false;
    }
    mHasVoted = true;
    const BallotMessage ballot = {mVote, isYes ? kYes : kNo};
    if (!mLobby.IsLobbyActive())
    {
        return mLobby.SendLobbyMessage(LobbyMessage::Ballot, GetMessageBytes(ballot));
    }
    TakeBallot(GetOwnLinkId(mLobby), ballot.mVote, ballot.mChoice);
    return true;
}

void Votes::TakeBallot(u32 linkId, u8 vote, u8 choice)
{
    if (mState != VoteState::InProgress || vote != mVote || linkId == 0)
    {
        return;
    }
    Ballot *ballot = std::ranges::find(mBallots, linkId, &Ballot::mLinkId);
    if (ballot != std::end(mBallots) && !ballot->mHasVoted)
    {
        *ballot = {linkId, true, choice == kYes};
    }
}

// Messages

void Votes::HandleVoteMessage(LobbyMessage type, Span<const u8> data, const LobbyMember *sender)
{
    const bool isHost = mLobby.IsLobbyActive();
    CallMessage call;
    BallotMessage ballot;
    if (type == LobbyMessage::CallVote && isHost && sender && ReadLobbyMessage(data, call))
    {
        VoteTarget target;
        memcpy(&target, call.mTarget, sizeof target);
        if (mState == VoteState::None && call.mType <= static_cast<u8>(VoteType::Kick) && MayCall(sender->mUser))
        {
            mCalls[mNextCall++ % std::size(mCalls)] = {sender->mUser, gFrameTimer.mMilliseconds};
            Announce(static_cast<VoteType>(call.mType), sender->mLinkId, target);
        }
    }
    else if (type == LobbyMessage::Ballot && isHost && sender && ReadLobbyMessage(data, ballot))
    {
        TakeBallot(sender->mLinkId, ballot.mVote, ballot.mChoice);
    }
    else if (type == LobbyMessage::VoteBegins && !isHost && !sender && ReadLobbyMessage(data, call) &&
             call.mType <= static_cast<u8>(VoteType::Kick))
    {
        u32 caller;
        memcpy(&caller, call.mCaller, sizeof caller);
        memcpy(&mTarget, call.mTarget, sizeof mTarget);
        mType = static_cast<VoteType>(call.mType);
        mVote = call.mVote;
        Begin(caller);
    }
    else if (type == LobbyMessage::VoteEnds && !isHost && !sender && ReadLobbyMessage(data, ballot))
    {
        const bool isKnown = ballot.mVote == mVote && (ballot.mChoice == kYes || ballot.mChoice == kNo);
        isKnown ? End(ballot.mChoice == kYes) : ResetVote();
        const LobbyMember *target = FindTarget();
        if (mState == VoteState::Passed && target && target->mIsLocal)
        {
            mLobby.LeaveLobby(DisconnectReason::Voted); // otherwise he would read that the host has kicked him
        }
    }
}

/// Every machine bans the player who was voted out, as it may become the host. The player may have left already: nobody
/// escapes a vote that way.
void Votes::End(bool hasPassed)
{
    if (hasPassed && mType == VoteType::Kick)
    {
        BanForThisGame(mAccused);
    }
    mState = hasPassed ? VoteState::Passed : VoteState::Failed;
    mSince = GetTime();
    std::ranges::fill(mBallots, Ballot());
}

// Counting on the host

/// Returns true if all members who were asked and are still present have voted. Doesn't wait for the player who may be
/// kicked.
bool Votes::HaveAllVoted() const
{
    const LobbyMemberList &members = *mLobby.GetMembers();
    const LobbyMember *target = FindTarget();
    return std::ranges::all_of(mBallots,
                               [&members, target](const Ballot &ballot)
                               {
                                   const LobbyMember *voter = members.FindLobbyMemberByLinkId(ballot.mLinkId);
                                   return ballot.mHasVoted || !voter || voter == target;
                               });
}

/// True if the vote is about the only guest, which the host decides alone. Servers have no player who could.
bool Votes::IsAboutOnlyGuest() const
{
    const LobbyMember *target = FindTarget();
    return target && !target->mIsLocal && mLobby.FindLocalLobbyMember() && mLobby.GetMembers()->GetCount() == 2;
}

/// All members at one address have one vote together, as one person can join with any number of keys. Only those on the
/// host's own machine count fully: he could do as he likes anyway.
u32 Votes::GetWeight(const LobbyMember &voter) const
{
    constexpr u32 kOneVote = 27720; // can be divided by 1 to 12
    const auto getAddress = [this](const LobbyMember *member) { return mLobby.GetMemberAddress(*member).mIPv4; };
    const u32 address = getAddress(&voter);
    return address == kThisMachine
               ? kOneVote
               : kOneVote / u32(std::ranges::count(mLobby.GetMembers()->GetMembers(), address, getAddress));
}

bool Votes::UpdateVote()
{
    // A new host knows neither the ballots so far, nor the links of their voters.
    const bool isAnotherHosts = mState == VoteState::InProgress && mLobby.IsLobbyActive() && mBallots[0].mLinkId == 0;
    if (mState != VoteState::None && (!mLobby.GetMembers() || IsMigrating(mLobby.GetState()) || isAnotherHosts))
    {
        ResetVote();
    }
    const f32 time = GetTime() - mSince;
    if ((mState == VoteState::Passed || mState == VoteState::Failed) && time > kResultTime)
    {
        ResetVote();
    }
    // The host may have left without sending a result.
    if (mState == VoteState::InProgress && !mLobby.IsLobbyActive() && time > kVotingTime + kResultTime)
    {
        ResetVote();
    }
    if (mState != VoteState::InProgress || !mLobby.IsLobbyActive())
    {
        return false;
    }
    const bool isHostsDecision = IsAboutOnlyGuest();
    if (time <= kVotingTime && !(isHostsDecision ? mHasVoted : HaveAllVoted()))
    {
        return false;
    }
    // Members who have left don't count.
    u32 voters = 0, yes = 0, weight = 0, yesWeight = 0;
    for (const Ballot &ballot : mBallots)
    {
        if (const LobbyMember *voter = mLobby.GetMembers()->FindLobbyMemberByLinkId(ballot.mLinkId))
        {
            ++voters;
            yes += ballot.mIsYes;
            weight += GetWeight(*voter);
            yesWeight += ballot.mIsYes ? GetWeight(*voter) : 0;
        }
    }
    const bool hasPassed = isHostsDecision ? yes > 0 : yes > voters / 2 && yesWeight > weight / 2;
    const BallotMessage result = {mVote, hasPassed ? kYes : kNo};
    mLobby.SendLobbyMessage(LobbyMessage::VoteEnds, GetMessageBytes(result));
    End(hasPassed);
    return hasPassed;
}
}
