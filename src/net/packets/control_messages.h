#pragma once

// The control messages of connections. Each message begins with its id; those of the game, which are entity messages,
// have ids below kFirstControlMessage (game_messages.h). All numbers are little-endian.

#include "core/types.h"

namespace Kovra
{
inline constexpr u16 kFirstControlMessage = 0xF000;

enum class ControlMessage : u16
{
    FindHosts = 0xF000,
    HostInformation = 0xF001,
    ConnectionRequest = 0xF002,
    Accepted = 0xF003,
    Refused = 0xF004,
    Close = 0xF005,
    KeepAlive = 0xF006,
    Ping = 0xF007,
    PingReply = 0xF008,
    Acknowledge = 0xF009, // the packet channel's own
    Hello = 0xF00A,
    Challenge = 0xF00B,
    SilenceOver = 0xF00C, // reliable; from a guest that missed unreliable messages during an interruption
    PingList = 0xF011,
};

/// Why a connection ended, as told to the other side.
enum class CloseCode : u16
{
    None,
    Left, // this side has closed it
    Timeout,
    SendError,
    OutOfRoom = 5,
    Unreachable,
    TooLong,
    Version,
    Damaged,
};

#pragma pack(push, 1)

struct ControlHeader
{
    ControlMessage mId;
    u16 mVersion;
};

struct HelloMessage
{
    ControlHeader mHeader;
    u32 mUnused;
    u32 mExtensionLength;
};

struct ChallengeMessage
{
    ControlHeader mHeader;
    u32 mToken;
};

/// A refusal with a DisconnectReason.
struct RefusalMessage
{
    ControlHeader mHeader;
    u32 mReason;
};

struct CloseMessage
{
    ControlHeader mHeader;
    CloseCode mCode;
};

struct PingMessage
{
    ControlHeader mHeader;
    u32 mTime; // the sender's clock, milliseconds
};

struct ConnectionRequest
{
    ControlHeader mHeader;
    u16 mVersion;
    u16 mPlayerCount;
    u32 mPasswordHash;
    u32 mSessionId;
    u32 mChallengeResponse; // HashBytes31 of the token
    u64 mUser;              // of the online layer; 0 without it
    u8 mUnused[32];
    u32 mExtensionLength;
    u32 mUnusedEnd;
};

struct PlayerPing
{
    EntityId mPlayer;
    u32 mRoundTrip; // milliseconds
};

struct FindHostsMessage
{
    ControlHeader mHeader;
    u8 mIsLobby;
    u8 mUnused[3];
    u32 mWantedSession;
    u32 mGame;
};

struct HostInformationMessage
{
    ControlHeader mHeader;
    u32 mGame;
    u32 mSessionId;
    u16 mDescriptionLength; // bytes after the message
    char16_t mHostName[32];
    u8 mPlayerCount;
    u8 mPlayerCapacity;
    u8 mIsLobby;
    u8 mUnused;
    u16 mLobbyPort;
    u16 mUnusedPort;
    u16 mUnusedEnd;
    u8 mLobbySettings[56];
    u32 mAskerAddress;
    u16 mAskerUnused;
    u16 mAskerPort;
};

#pragma pack(pop)

static_assert(sizeof(HelloMessage) == 12 && sizeof(ChallengeMessage) == 8 && sizeof(RefusalMessage) == 8 &&
              sizeof(CloseMessage) == 6 && sizeof(PingMessage) == 8 && sizeof(ConnectionRequest) == 68 &&
              sizeof(FindHostsMessage) == 16 && sizeof(HostInformationMessage) == 152);

/// Identifies this game; the same on all machines.
inline constexpr u32 kGameIdentifier = 0x47524156;
}
