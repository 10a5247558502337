#pragma once

// What a lobby says about its game to those who search, and how that stands in its texts.

#include "core/containers/dynamic_array.h"
#include "net/node/online_lobbies.h"

namespace Kovra
{
/// What the numbers mean is the lobby's affair.
struct LobbyAttributes
{
    static constexpr u32 kCount = 6;

    i32 mValues[kCount] = {};
    u8 mBlob[32] = {};
};
static_assert(sizeof(LobbyAttributes) == 56);

/// All that a lobby publishes. Each member keeps it up to date, for anybody may become the owner of the lobby.
struct LobbyAdvert
{
    LobbyAttributes mAttributes;
    u32 mCapacity = 0;
    u32 mPrivateSlots = 0;
    u32 mMembers = 0;
    u32 mFreePublicSlots = 0; // nobody finds a lobby without any
    bool mHasPassword = false;
};

/// A condition for the lobbies that are searched.
struct SearchFilter
{
    enum class Comparison : u32
    {
        Equal,
        AtLeast,
        AtMost,
        NotEqual,
    };

    u32 mAttribute = 0;
    Comparison mComparison = Comparison::Equal;
    i32 mValue = 0;
};
inline constexpr u32 kMostSearchFilters = 8;

/// What a lobby's texts say about it. Texts that are missing or no numbers read as 0.
LobbyAdvert ReadLobbyAdvert(const OnlineLobbies &lobbies, u64 lobby);
/// For the owner: only texts that differ are sent.
void WriteLobbyAdvert(OnlineLobbies &lobbies, u64 lobby, const LobbyAdvert &advert);

/// With the two that every search has: a free place, and not hidden. Gives back how many.
u32 BuildLobbySearchFilters(Span<const SearchFilter> filters, LobbyFilter (&outFilters)[kMostSearchFilters + 2]);
}
