#pragma once

// Who else is there: other copies of the program on the network, with a page of games with others open.

#include "core/containers/dynamic_array.h"
#include "platform/network/sockets.h"
#include "platform/system/signatures.h"

namespace Kovra
{
struct OnlinePerson
{
    static constexpr u32 kNameSize = 64; // with the zero

    u64 mUser = 0;
    char mName[kNameSize] = ""; // UTF-8
    u64 mLobby = 0;             // in which he is, 0: none
};
}
