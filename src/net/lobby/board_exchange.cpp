#include "net/lobby/board_exchange.h"

#include "core/containers/dynamic_array.h"
#include "core/time/frame_timer.h"
#include "net/lobby/lobby.h"
#include "saves/boards/leaderboards.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
BoardExchange &GetBoardExchange()
{
    static BoardExchange sExchange(GetLobby());
    return sExchange;
}

void BoardExchange::Update()
{
    const bool isInLobby = mLobby.GetState() == LobbyState::PreGame && mLobby.GetMembers();
    if (isInLobby && !mHasSentOwn)
    {
        DynamicArray<u8> own;
        ReadBoardFile(GetUserId(), own);
        mLobby.SendLobbyMessage(LobbyMessage::BoardFile, {own.begin(), own.GetCount()});
    }
    mHasSentOwn = isInLobby;
}

/// Limits the files that are accepted, as signatures take a while to check. A user may send two in a second: guests who
/// return from a game together get the host's old one and the one with that game. In a minute only as many users count
/// as a lobby has places, as a host could invent members without end.
bool BoardExchange::MayTell(u64 user)
{
    constexpr u32 kInterval = 1000, kMinute = 60 * 1000; // milliseconds
    constexpr u32 kMost = 2;
    const u32 now = gFrameTimer.mMilliseconds;
    const auto age = [now](const Told &told) { return told.mUser == 0 ? ~0u : now - told.mTime; };
    Told *place = std::ranges::find(mTold, user, &Told::mUser);
    if (place != std::end(mTold) && age(*place) < kInterval)
    {
        return ++place->mCount <= kMost;
    }
    if (place == std::end(mTold))
    {
        place = std::ranges::max_element(mTold, {}, age);
        if (age(*place) < kMinute)
        {
            return false;
        }
    }
    *place = {user, now, 1};
    return true;
}

void BoardExchange::HandleMessage(Span<const u8> data, const LobbyMember *sender)
{
    const LobbyMemberList *members = mLobby.GetMembers();
    const u64 user = sender ? sender->mUser : GetBoardFileUser(data);
    if (!members || !members->FindLobbyMemberByUser(user) || user == GetUserId() || !MayTell(user))
    {
        return;
    }
    const bool isHis = TakeBoardFile(user, data);
    if (!sender)
    {
        return;
    }
    if (isHis)
    {
        mLobby.SendLobbyMessage(LobbyMessage::BoardFile, data);
    }
    for (u32 i = 0; i < members->GetCount(); ++i)
    {
        DynamicArray<u8> file;
        const u64 other = members->GetLobbyMember(i)->mUser;
        if (other != user && ReadBoardFile(other, file))
        {
            mLobby.SendToMember(*sender, LobbyMessage::BoardFile, {file.begin(), file.GetCount()});
        }
    }
}
}
