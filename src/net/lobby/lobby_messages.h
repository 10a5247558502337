#pragma once

// The messages between the machines of a lobby. The host has a DatagramLink, each other member a StreamLink to it.
// Layouts must not change.
//
//     joins:    JoinRequest ->             <- one Member for each member, Lobby, Clock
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
    MemberLeft, // the member's link id
    Teams,
    Clock,    // the host's game clock, seconds
    Password, // PasswordLock, if there is one
    // The remote console's (net/talk/remote_console.h)
    CommandWanted,
    CommandChallenge,
    Command,
    CommandOutput,
    Chat,
    Continue = 13,
    MatchStart = 14, // time of the start by the game clock; 0: unknown
    Invited = 15,    // u64: a user invited by a member, who needs no password. The host sends 32 to possible successors
    ServerName = 16, // char16_t[kLobbyNameSize]; members of other lobbies find the name in the online layer
    FirstFree = 17,
    BoardFile = FirstFree, // net/lobby/board_exchange.h
    LastFree = 3839,
    // For votes (net/talk/votes.h)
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
    PasswordProof mPassword; // empty for lobbies without one
};
static_assert(sizeof(JoinRequest) == 208);

/// Sent to a new host by members of the old one.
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

/// Returns false if the data has the wrong length.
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
