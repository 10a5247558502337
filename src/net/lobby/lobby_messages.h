#pragma once

// What the machines of a lobby say to each other. The host has a DatagramLink, each other member a StreamLink to it.
// Layouts can't change.
//
//     joins:    JoinRequest ->             <- Member for each who is there, Lobby, Clock
//     chooses:  MemberData ->              <- MemberUpdate, to all
//     leaves:                              <- MemberLeft, to all others

#include "net/links/link.h"
#include "net/lobby/member_list.h"
#include "platform/system/password_proof.h"

#include <cstring>

namespace Kovra
{
enum class LobbyMessage : u16
{
    Lobby, // LobbyBlock
    MemberData,
    Member, // LobbyMemberRecord
    MemberUpdate,
    MemberLeft, // his link id
    Teams,
    Clock,    // the host's game clock, seconds
    Password, // PasswordLock, when there is one
    // The remote console's (net/talk/remote_console.h)
    CommandWanted,
    CommandChallenge,
    Command,
    CommandOutput,
    Chat,
    Continue = 13,
    MatchStart = 14, // when, by the game clock; 0: nobody knows
    Invited = 15, // u64, whom a member has asked in: he needs no password. From the host 32 of them, to his successors
    FirstFree = 16,
    BoardFile = FirstFree, // net/lobby/board_exchange.h
    LastFree = 3839,
    // Of votes (net/talk/votes.h)
    CallVote = 0x8091,
    VoteBegins,
    Ballot,
    VoteEnds,
};

constexpr bool IsRemoteConsoleMessage(LobbyMessage type)
{
    return type >= LobbyMessage::CommandWanted && type <= LobbyMessage::CommandOutput;
}

constexpr bool IsVoteMessage(LobbyMessage type)
{
    return type >= LobbyMessage::CallVote && type <= LobbyMessage::VoteEnds;
}

/// Why the host doesn't let somebody in, or puts him out.
namespace LobbyRefusal
{
inline constexpr LinkCode kKicked = LinkCode(3);
inline constexpr LinkCode kFull = LinkCode(6);
inline constexpr LinkCode kGameIsClosed = LinkCode(9);
inline constexpr LinkCode kWrongPassword = LinkCode(11);
}

struct LobbyChannels
{
    u8 mVoice = 0;
    u8 mText = 0;
    u16 mUnused = 0;
    u32 mMutedBy = 0;
};

struct JoinRequest
{
    u64 mUser = 0;
    u8 mUnused1[16] = {};
    char16_t mName[33] = {};
    i8 mHostPreference = 0;
    u8 mUnused2 = 0;
    u32 mQuality = 0;
    u8 mFurtherPlayers = 0;
    u8 mUnused3[3] = {};
    LobbyChannels mChannels;
    u32 mHasMicrophone = 0;
    LobbyMemberData mData;
    u8 mUnused4[8] = {};
    PasswordProof mPassword; // nothing for a lobby without one
};
static_assert(sizeof(JoinRequest) == 208);

/// To a new host, by who was with the old one.
struct ReconnectRequest
{
    u64 mUser = 0;
    u8 mUnused1[32] = {};
    u8 mIsInGame = 0;
    u8 mUnused2[7] = {};
};
static_assert(sizeof(ReconnectRequest) == 48);

struct MemberDataMessage
{
    u8 mIsReady = 0;
    u8 mIsInGame = 0;
    u8 mWantedTeam = kNoLobbyTeam;
    u8 mIsServerReady = 0;
    LobbyMemberData mData;
    LobbyChannels mChannels;
    u32 mHasMicrophone = 0;
    i8 mHostPreference = 0;
    u8 mUnused[3] = {};
};
static_assert(sizeof(MemberDataMessage) == 44);

struct MemberUpdateMessage
{
    EntityId mId = kNoEntity;
    u8 mIsLoaded = 0;
    u8 mIsReady = 0;
    u8 mIsInGame = 0;
    u8 mIsServerReady = 0;
    u8 mTeam = kNoLobbyTeam;
    LobbyMemberData mData;
    u8 mScore[24] = {};
    u8 mUnused1[3] = {};
    LobbyChannels mChannels;
    u32 mHasMicrophone = 0;
    u32 mLinkId = 0;
    i8 mHostPreference = 0;
    u8 mFurtherPlayers = 0;
    u8 mPlayers = 1;
    u8 mUnused2[9] = {};
};
static_assert(sizeof(MemberUpdateMessage) == 88);

template <class Message>
Span<const u8> GetMessageBytes(const Message &message)
{
    return {reinterpret_cast<const u8 *>(&message), sizeof message};
}

/// False when it has another length.
template <class Message>
[[nodiscard]] bool ReadLobbyMessage(Span<const u8> data, Message &outMessage)
{
    if (data.mCount != sizeof outMessage)
    {
        return false;
    }
    memcpy(&outMessage, data.mData, sizeof outMessage);
    return true;
}
}
