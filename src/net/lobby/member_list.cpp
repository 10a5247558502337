#include "net/lobby/member_list.h"

#include "core/maths/random.h"
#include "core/text/foreign_text.h"
#include "core/text/wide_text.h"
#include "net/lobby/muting.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
LobbyMemberList::LobbyMemberList(const LobbyBlock &block, u64 localUser, bool isHosting, LobbyMemberObserver *observer)
    : mBlock(block), mIsHosting(isHosting), mLocalUser(localUser), mObserver(observer)
{
    mBlock.mCapacity = u8(block.mCapacity == 0 ? kLobbyCapacity : std::min<u32>(block.mCapacity, kLobbyCapacity));
    mBlock.mPrivateSlots = std::min(block.mPrivateSlots, mBlock.mCapacity);
    mBlock.mTeamCount = u8(std::min<u32>(block.mTeamCount, kMostLobbyTeams));
    for (u32 i = 0; i < kLobbyCapacity; ++i)
    {
        mMembers[i] = &mPool[i];
    }
}

// Lookup

template <class Condition>
static LobbyMember *FindMember(Span<LobbyMember *const> members, Condition &&condition)
{
    for (LobbyMember *member : members)
    {
        if (condition(*member))
        {
            return member;
        }
    }
    return nullptr;
}

LobbyMember *LobbyMemberList::FindLobbyMemberById(EntityId player) const
{
    return FindMember(GetMembers(), [player](const LobbyMember &member) { return member.mId == player; });
}

LobbyMember *LobbyMemberList::FindLobbyMemberByLinkId(u32 linkId) const
{
    return linkId == 0
               ? nullptr
               : FindMember(GetMembers(), [linkId](const LobbyMember &member) { return member.mLinkId == linkId; });
}

LobbyMember *LobbyMemberList::FindLobbyMemberByUser(u64 user) const
{
    return FindMember(GetMembers(), [user](const LobbyMember &member) { return member.mUser == user; });
}

static bool ContainsNoCase(const char16_t *text, const char16_t *part)
{
    char16_t piece[33];
    const u32 length = GetWideTextLength(part);
    for (; GetWideTextLength(text) >= length; ++text)
    {
        CopyWideStringBounded(piece, text, std::min(length + 1, static_cast<u32>(std::size(piece))));
        if (CompareWideNoCase(piece, part) == 0)
        {
            return true;
        }
    }
    return false;
}

LobbyMember *LobbyMemberList::FindLobbyMemberByName(const char16_t *part) const
{
    return FindMember(GetMembers(), [part](const LobbyMember &member) { return ContainsNoCase(member.mName, part); });
}

LobbyMember *LobbyMemberList::FindLocalMember() const
{
    return FindMember(GetMembers(), [](const LobbyMember &member) { return member.mIsLocal; });
}

LobbyMember *LobbyMemberList::GetHostMember() const
{
    return FindLobbyMemberByLinkId(mBlock.mHostLinkId);
}

void LobbyMemberList::ListHostCandidates(u64 (&outUsers)[kLobbyCapacity]) const
{
    const LobbyMember *sorted[kLobbyCapacity];
    std::copy_n(mMembers, mCount, sorted);
    std::stable_sort(sorted,
                     sorted + mCount,
                     [](const LobbyMember *a, const LobbyMember *b)
                     {
                         return a->mHostPreference != b->mHostPreference
                                    ? a->mHostPreference > b->mHostPreference
                                    : i32(a->mLinkId) < i32(b->mLinkId); // the host himself comes first
                     });
    for (u32 i = 0; i < kLobbyCapacity; ++i)
    {
        outUsers[i] = i < mCount ? sorted[i]->mUser : 0;
    }
}

Span<LobbyMember *const> LobbyMemberList::GetTeam(u32 team) const
{
    return team < kMostLobbyTeams ? Span<LobbyMember *const>{mTeams[team].mMembers, mTeams[team].mCount}
                                  : Span<LobbyMember *const>();
}

u32 LobbyMemberList::GetFreePlaces() const
{
    u32 taken = mCount;
    for (const LobbyMember *member : GetMembers())
    {
        taken += member->mFurtherPlayers;
    }
    return taken < mBlock.mCapacity ? mBlock.mCapacity - taken : 0;
}

bool LobbyMemberList::AreAllMembersReady() const
{
    return mCount != 0 && !FindMember(GetMembers(), [](const LobbyMember &member) { return !member.mIsReady; });
}

u8 LobbyMemberList::PickFreeCharacter() const
{
    constexpr u8 kCharacters = 4;
    for (u8 character = 0; character < kCharacters; ++character)
    {
        const auto hasIt = [character](const LobbyMember &member)
        { return !member.mIsLocal && member.mData.mCharacter == character; };
        if (!FindMember(GetMembers(), hasIt))
        {
            return character;
        }
    }
    return 0;
}

// Joining and leaving

u32 LobbyMemberList::CountSlots(LobbySlot slot) const
{
    u32 count = 0;
    for (const LobbyMember *member : GetMembers())
    {
        count += member->mLinkId != 0 && member->mSlot == slot;
    }
    return count;
}

u32 LobbyMemberList::GetFreePublicSlots() const
{
    const u32 taken = mBlock.mPrivateSlots + CountSlots(LobbySlot::Public);
    return taken < mBlock.mCapacity ? mBlock.mCapacity - taken : 0;
}

void LobbyMemberList::AssignSlot(LobbyMember &member) const
{
    member.mSlot = LobbySlot::None; // so that it doesn't count itself
    if (!member.mWantsPublicSlot)
    {
        member.mSlot = CountSlots(LobbySlot::Private) < mBlock.mPrivateSlots ? LobbySlot::Private : LobbySlot::Public;
    }
    else if (GetFreePublicSlots() != 0)
    {
        member.mSlot = LobbySlot::Public;
    }
}

void LobbyMemberList::CopyMemberRecord(LobbyMember &member, const LobbyMemberRecord &record)
{
    const u8 team = record.mTeam < kMostLobbyTeams ? record.mTeam : kNoLobbyTeam;
    const u8 oldTeam = member.mTeam;
    static_cast<LobbyMemberRecord &>(member) = record;
    member.mName[std::size(member.mName) - 1] = 0;
    CopyForeignText(member.mName, member.mName);
    member.mTeam = oldTeam;
    SetMemberTeam(member, team);
    member.mIsLocal = record.mUser == mLocalUser;
    if (mIsHosting)
    {
        member.mWantsPublicSlot = member.mIsLocal ? 0 : member.mWantsPublicSlot;
        AssignSlot(member);
    }
    member.mIsChanged = false;
    member.mIsNew = mIsHosting;
}

LobbyMember *LobbyMemberList::AddLobbyMember(const LobbyMemberRecord &record)
{
    if (LobbyMember *member = FindLobbyMemberByLinkId(record.mLinkId))
    {
        return member;
    }
    if (mCount >= mBlock.mCapacity)
    {
        return nullptr;
    }
    LobbyMember &member = *mMembers[mCount];
    member = {};
    ++mCount;
    CopyMemberRecord(member, record);
    member.mIsMuted = !member.mIsLocal && IsMutedPlayer(member.mUser);
    if (mIsHosting && member.mSlot == LobbySlot::None)
    {
        LeaveTeam(member);
        --mCount;
        return nullptr;
    }
    mAreAttributesChanged = true;
    if (mObserver)
    {
        mObserver->OnMemberAdded(member);
    }
    return &member;
}

void LobbyMemberList::RemoveLobbyMember(LobbyMember &member)
{
    LobbyMember **const end = mMembers + mCount;
    LobbyMember **const place = std::find(mMembers, end, &member);
    if (place == end)
    {
        return;
    }
    if (mObserver)
    {
        mObserver->OnMemberRemoved(member);
    }
    LeaveTeam(member);
    std::rotate(place, place + 1, end);
    --mCount;
    mAreAttributesChanged = true;
}

void LobbyMemberList::SetMemberLinkId(LobbyMember &member, u32 linkId)
{
    member.mLinkId = linkId;
    member.mIsNew = linkId != 0 && mIsHosting;
}

void LobbyMemberList::ClearMemberLinkIds()
{
    for (LobbyMember *member : GetMembers())
    {
        member->mLinkId = 0;
        member->mIsNew = false;
        member->mPing = -1; // it was measured to the old host
    }
}

void LobbyMemberList::RemoveUnlinkedMembers()
{
    for (u32 i = 0; i < mCount;)
    {
        if (mMembers[i]->mLinkId == 0)
        {
            RemoveLobbyMember(*mMembers[i]);
        }
        else
        {
            ++i;
        }
    }
}

// Teams

void LobbyMemberList::LeaveTeam(LobbyMember &member)
{
    if (member.mTeam < kMostLobbyTeams)
    {
        Team &team = mTeams[member.mTeam];
        LobbyMember **const end = team.mMembers + team.mCount;
        LobbyMember **const rest = std::remove(team.mMembers, end, &member);
        team.mCount = u32(rest - team.mMembers);
    }
    member.mTeam = kNoLobbyTeam;
}

void LobbyMemberList::EnterTeam(LobbyMember &member, u8 team)
{
    member.mTeam = team;
    if (team < kMostLobbyTeams)
    {
        mTeams[team].mMembers[mTeams[team].mCount++] = &member;
    }
}

void LobbyMemberList::SetMemberTeam(LobbyMember &member, u8 team)
{
    if (member.mTeam != team && team <= kNoLobbyTeam)
    {
        LeaveTeam(member);
        EnterTeam(member, team);
        member.mIsChanged = true;
    }
}

void LobbyMemberList::LetIntoTeam(LobbyMember &member, u8 team)
{
    constexpr u32 kLargestTeam = 6;
    if (team < mBlock.mTeamCount && mTeams[team].mCount < kLargestTeam && !mBlock.mSettings.mIsRanked)
    {
        SetMemberTeam(member, team);
    }
}

u8 LobbyMemberList::ChooseTeamForJoin() const
{
    const u32 teams = mBlock.mTeamCount;
    if (teams < 2)
    {
        return 0;
    }
    u32 least = (mBlock.mCapacity + teams - 1) / teams;
    u8 candidates[kMostLobbyTeams];
    u32 count = 0;
    for (u8 team = 0; team < teams; ++team)
    {
        if (mTeams[team].mCount < least)
        {
            least = mTeams[team].mCount;
            count = 0;
            candidates[count++] = team;
        }
        else if (mTeams[team].mCount == least && count != 0)
        {
            candidates[count++] = team;
        }
    }
    return count == 0 ? kNoLobbyTeam : candidates[RandomIntInRange(0, i32(count) - 1)];
}

void LobbyMemberList::BalanceTeams()
{
    const auto findSmaller = [this](const Team &source) -> i32
    {
        for (u8 team = 0; team < mBlock.mTeamCount; ++team)
        {
            if (mTeams[team].mCount + 2 <= source.mCount)
            {
                return team;
            }
        }
        return -1;
    };
    for (bool isBalanced = false; !isBalanced;)
    {
        isBalanced = true;
        for (u8 source = 0; source < mBlock.mTeamCount; ++source)
        {
            const i32 destination = findSmaller(mTeams[source]);
            if (destination >= 0)
            {
                SetMemberTeam(*mTeams[source].mMembers[0], u8(destination));
                isBalanced = false;
            }
        }
    }
}

void LobbyMemberList::SetLobbyTeamCount(u32 count)
{
    count = std::min(count, kMostLobbyTeams);
    if (count == mBlock.mTeamCount)
    {
        return;
    }
    mBlock.mTeamCount = u8(count);
    mIsBlockChanged = true;
    u32 next = 0;
    for (LobbyMember *member : GetMembers())
    {
        if (member->mTeam >= count && count != 0)
        {
            SetMemberTeam(*member, u8(next++ % count));
        }
    }
    BalanceTeams();
}

void LobbyMemberList::AssignLoneTeam()
{
    if (mCount == 0)
    {
        return;
    }
    const u32 lone = u32(RandomIntInRange(0, i32(mCount) - 1));
    for (u32 i = 0; i < mCount; ++i)
    {
        SetMemberTeam(*mMembers[i], i == lone);
    }
}
}
