#pragma once

// Lobbies without a server: each member holds the whole lobby, and all are connected to each other. The first in the
// list of members owns it. Only he changes it, and tells the others. When he is gone the next one takes over.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "net/node/online_events.h"
#include "platform/network/sockets.h"
#include "platform/system/signatures.h"

namespace Kovra
{
class OnlineNode;
class ByteReader;
class ByteWriter;

inline constexpr u32 kMostLobbyMembers = 12;

/// What a lobby tells everybody about itself, also those who search.
struct LobbyText
{
    static constexpr u32 kKeySize = 32;    // with the zero
    static constexpr u32 kValueSize = 128; // with the zero

    char mKey[kKeySize] = "";
    char mValue[kValueSize] = "";
};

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

    /// LobbyCreatedEvent. Only friends find it, or everybody.
    CallId Create(bool isForFriends, u32 limit);
    /// LobbyEnteredEvent. One that was found, or to which somebody has invited.
    CallId Join(u64 lobby);
    void Leave(u64 lobby);
    /// InvitedEvent on his machine.
    void Invite(u64 lobby, u64 user);

    // Of lobbies that this machine is in; elsewhere there is nobody, and nothing changes.
    u64 GetOwner(u64 lobby) const;
    u32 CountMembers(u64 lobby) const;
    u64 GetMember(u64 lobby, u32 index) const;
    bool IsMember(u64 lobby, u64 user) const;

    // For the owner alone
    bool SetOwner(u64 lobby, u64 user);
    bool SetText(u64 lobby, const char *key, const char *value);
    bool SetLimit(u64 lobby, u32 limit);
    bool SetJoinable(u64 lobby, bool isJoinable);

    /// Also of lobbies that were found. Empty when there is none.
    const char *GetText(u64 lobby, const char *key) const;

    /// LobbiesFoundEvent after 0.3 s. Those that are full or closed aren't found.
    CallId Search(Span<const LobbyFilter> filters);
    u64 GetFound(u32 index) const;
    /// LobbyDataChangedEvent.
    void RequestTexts(u64 lobby);

private:
    OnlineNode &mNode;
};
}
