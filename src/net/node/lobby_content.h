#pragma once

// A lobby as sent over the network: the owner sends all of it to the members, and as the answer to searches.

#include "core/containers/dynamic_array.h"
#include "net/node/sealed_lines.h"

namespace Kovra
{
class Stream;

inline constexpr u32 kMostLobbyMembers = 12;
inline constexpr char kServerPortText[] = "ServerPort"; // only servers have it

/// A public text of the lobby, which players who search get too.
struct LobbyText
{
    static constexpr u32 kKeySize = 32;    // including the terminating zero
    static constexpr u32 kValueSize = 128; // including the terminating zero

    bool operator==(const LobbyText &) const = default;

    char mKey[kKeySize] = "";
    char mValue[kValueSize] = "";
};

struct LobbySeat
{
    u64 mUser = 0;
    u32 mNumber = 0; // changes if the user leaves and returns
    OnlineContact mContact;
    bool mHasGone = false; // as seen by this machine; the owner will confirm it
    bool mIsLost = false;  // only the line was lost: the user may call again
};

struct LobbyContent
{
    static constexpr u32 kMostTexts = 24;

    u64 mLobby = 0;
    u32 mVersion = 0;
    u32 mLimit = kMostLobbyMembers;
    bool mIsJoinable = true;
    bool mIsPublic = true;          // found by searches
    DynamicArray<LobbySeat> mSeats; // the first one's user is the owner
    DynamicArray<LobbyText> mTexts;
    // For found lobbies: other addresses that have answered as the owner. Only the true owner can answer a call.
    DynamicArray<SocketAddress> mOtherAddresses;

    LobbySeat *FindSeat(u64 user);
    const LobbySeat *FindSeat(u64 user) const { return const_cast<LobbyContent *>(this)->FindSeat(user); }
    /// Returns "" if there is none.
    const char *GetText(const char *key) const;
    /// Returns false if nothing has changed, or there is no room.
    bool SetText(const char *key, const char *value);
    bool IsServer() const { return *GetText(kServerPortText) != '\0'; }
    bool IsFull() const { return mSeats.GetCount() >= mLimit; }
};

void WriteLobbyContent(Stream &stream, const LobbyContent &content);
/// Returns false if the data is damaged or inconsistent. `sender`: replaces the addresses of users on the sender's own
/// machine.
[[nodiscard]] bool ReadLobbyContent(Stream &stream, const SocketAddress &sender, LobbyContent &outContent);
}
