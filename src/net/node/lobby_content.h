#pragma once

// A lobby as it travels: its owner sends it whole to the members, and he answers with it those who search.

#include "core/containers/dynamic_array.h"
#include "net/node/sealed_lines.h"

namespace Kovra
{
class Stream;

inline constexpr u32 kMostLobbyMembers = 12;
inline constexpr char kServerPortText[] = "ServerPort"; // only servers have it

/// What a lobby tells everybody about itself, also those who search.
struct LobbyText
{
    static constexpr u32 kKeySize = 32;    // with the zero
    static constexpr u32 kValueSize = 128; // with the zero

    char mKey[kKeySize] = "";
    char mValue[kValueSize] = "";
};

struct LobbySeat
{
    u64 mUser = 0;
    u32 mNumber = 0; // who leaves and comes back has another one
    OnlineContact mContact;
    bool mHasGone = false; // as this machine sees it; the owner will say so
    bool mIsLost = false;  // only the line to him has gone: he may call again
};

struct LobbyContent
{
    static constexpr u32 kMostTexts = 24;

    u64 mLobby = 0;
    u32 mVersion = 0;
    u32 mLimit = kMostLobbyMembers;
    bool mIsJoinable = true;
    bool mIsPublic = true;          // those who search find it
    DynamicArray<LobbySeat> mSeats; // the first one's user owns it
    DynamicArray<LobbyText> mTexts;
    // Found ones: where else somebody has answered for the owner. Only his own answer to a call counts.
    DynamicArray<SocketAddress> mOtherAddresses;

    LobbySeat *FindSeat(u64 user);
    const LobbySeat *FindSeat(u64 user) const { return const_cast<LobbyContent *>(this)->FindSeat(user); }
    /// Empty when there is none.
    const char *GetText(const char *key) const;
    /// False when it stood there before, or there is no room.
    bool SetText(const char *key, const char *value);
    bool IsServer() const { return *GetText(kServerPortText) != '\0'; }
    bool IsFull() const { return mSeats.GetCount() >= mLimit; }
};

void WriteLobbyContent(Stream &stream, const LobbyContent &content);
/// False when it is damaged, or makes no sense. `sender` says where those are who are on his own machine.
[[nodiscard]] bool ReadLobbyContent(Stream &stream, const SocketAddress &sender, LobbyContent &outContent);
}
