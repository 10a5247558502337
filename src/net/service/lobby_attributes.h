#pragma once

// The data that a lobby publishes about its game for players who search, and how it is stored in the lobby's texts.

#include "core/containers/dynamic_array.h"
#include "net/node/online_lobbies.h"

namespace Kovra
{
/// The lobby defines what the values mean.
struct LobbyAttributes
{
    static constexpr u32 kCount = 6;

    i32 mValues[kCount] = {};
    u8 mBlob[32] = {};
};
static_assert(sizeof(LobbyAttributes) == 56);

/// Everything that a lobby publishes. Each member keeps it up to date, since any member may become the owner.
struct LobbyAdvert
{
    LobbyAttributes mAttributes;
    u32 mCapacity = 0;
    u32 mPrivateSlots = 0;
    u32 mMembers = 0;
    u32 mFreePublicSlots = 0; // searches don't find lobbies without any
    bool mHasPassword = false;
};

/// A condition for a search.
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

/// Reads the advert from a lobby's texts. Missing texts and those that aren't numbers read as 0.
LobbyAdvert ReadLobbyAdvert(const LobbyContent &lobby);
/// For the owner. Sends only texts that have changed.
void WriteLobbyAdvert(OnlineLobbies &lobbies, u64 lobby, const LobbyAdvert &advert);

/// Adds the two conditions of every search: a free place, and not hidden. Returns the number of filters.
u32 BuildLobbySearchFilters(Span<const SearchFilter> filters, LobbyFilter (&outFilters)[kMostSearchFilters + 2]);
}
