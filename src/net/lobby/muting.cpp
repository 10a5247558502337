#include "net/lobby/muting.h"

#include "net/lobby/member_list.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static u64 sMuted[128]; // 0: free. The oldest entry is replaced when full.
static u32 sNext;

bool IsMutedPlayer(u64 user)
{
    return user != 0 && std::ranges::find(sMuted, user) != std::end(sMuted);
}

void SetMuted(LobbyMember &member, bool isMuted)
{
    if (member.mIsLocal)
    {
        return;
    }
    member.mIsMuted = isMuted;
    std::ranges::replace(sMuted, member.mUser, u64(0));
    if (isMuted)
    {
        sMuted[sNext] = member.mUser;
        sNext = (sNext + 1) % std::size(sMuted);
    }
}
}
