#pragma once

// Who is in the lobby, in which team, and who is ready. The host's list is the true one, the others have copies that
// follow it (lobby_messages.h).
//
// Members stay where they are in memory as long as they are in the lobby; their places in the list change.
//
// Main thread.

#include "net/lobby/game_settings.h"

namespace Kovra
{
inline constexpr u32 kLobbyCapacity = 12;
inline constexpr u32 kMostLobbyTeams = 4;
inline constexpr u8 kNoLobbyTeam = 4;
/// The host needs no line to himself.
inline constexpr u32 kHostLinkId = ~0u;

/// What a member chooses himself. Its layout can't change.
struct LobbyMemberData
{
    u8 mIsSpotter = 0; // bit 0; else he is the sniper
    u8 mUnused1 = 0;
    u8 mLoadout = 0;
    u8 mUnused2[6] = {};
    u8 mLobbyState = 0; // of his machine
    u8 mUnused3[10] = {};
    u8 mLevelState = 255; // how far his machine is in the level; 255: in the lobby
    u8 mCharacter = 0;    // 0 to 3
    u8 mVariant = 0;      // of his looks
    u8 mReadsResults = 0; // of the last match
};
static_assert(sizeof(LobbyMemberData) == 24);

enum class LobbySlot : i32
{
    None = -1,
    Private, // kept for who is invited
    Public,
};

/// A member as machines tell each other. Its layout can't change.
struct LobbyMemberRecord
{
    u64 mUser = 0; // of the online layer
    LobbySlot mSlot = LobbySlot::None;
    u32 mAddress[3] = {};     // unused behind the online layer
    EntityId mId = kNoEntity; // of the player in the game, once he is in it
    char16_t mName[33] = {};
    u8 mIsReady = 0;
    u8 mIsInGame = 0;
    u8 mIsServerReady = 0;
    u8 mIsLoaded = 0; // connected to the host's game
    u8 mTeam = kNoLobbyTeam;
    LobbyMemberData mData;
    u8 mScore[24] = {}; // MemberScoreBlock
    u8 mUnused1 = 0;
    u8 mVoiceChannels = 0; // bits
    u8 mTextChannels = 0;
    u16 mUnused2 = 0;
    u32 mMutedBy = 0;
    u8 mHasMicrophone = 0;
    u8 mUnused3[3] = {};
    i8 mHostPreference = 0; // how good a host his machine would be
    u8 mFurtherPlayers = 0; // on his machine
    u8 mPlayers = 1;
    u8 mUnused4 = 0;
    u32 mLinkId = 0; // his line to the host; 0: none at the moment
    u32 mUnused5[2] = {};
    u8 mWantsPublicSlot = 0;
    u8 mUnused6[7] = {};
};
static_assert(sizeof(LobbyMemberRecord) == 184 && offsetof(LobbyMemberRecord, mScore) == 123 &&
              offsetof(LobbyMemberRecord, mLinkId) == 164);

struct LobbyMember : LobbyMemberRecord
{
    bool mIsLocal = false;
    bool mIsChanged = false; // the others have to hear of it
    bool mIsNew = false;     // host: he has to hear everything
    bool mIsMuted = false;   // by this machine's player: muting.h
    i16 mPing = -1;          // milliseconds, -1: not measured yet
    u32 mLoadDeadline = 0;   // milliseconds: until then he has to be in the game
    u32 mJoined = 0;         // milliseconds
    u16 mLeaveCode = 0;      // LinkCode, while he is being removed
};

enum class LobbyPhase : u8
{
    Lobby,
    HandingOverToStart,
    HandingOver,
    PreparingServer,
    PreparingGame,
    Starting,
    InGame,
    Ending,
    Resumed, // by a new host
};

/// What the host tells of the lobby itself. Its layout can't change.
struct LobbyBlock
{
    u32 mUnused = 0;
    u32 mHostLinkId = 0; // 0: none
    LobbyPhase mPhase = LobbyPhase::Lobby;
    u8 mCapacity = kLobbyCapacity;
    u8 mPrivateSlots = 0;
    u8 mTeamCount = 1;
    u8 mFlags = 0;
    u8 mGameCounter = 1; // one more with each game that has ended
    u16 mGamePort = 0;
    u32 mAllowsJoining = 0; // while the game runs
    LobbySettingsBlock mSettings;
};
static_assert(sizeof(LobbyBlock) == 76);

/// Who hears of members that come and go.
class LobbyMemberObserver
{
public:
    virtual void OnMemberAdded(LobbyMember &member) = 0;
    /// He is still in the list.
    virtual void OnMemberRemoved(LobbyMember &member) = 0;

protected:
    ~LobbyMemberObserver() = default;
};

class LobbyMemberList
{
public:
    /// localUser: of this machine. isHosting: it says what is true.
    LobbyMemberList(const LobbyBlock &block, u64 localUser, bool isHosting, LobbyMemberObserver *observer);
    ~LobbyMemberList() = default;
    LobbyMemberList(const LobbyMemberList &) = delete;
    LobbyMemberList &operator=(const LobbyMemberList &) = delete;

    // Members, in the order in which they came. Each of these may find none.
    u32 GetCount() const { return mCount; }
    LobbyMember *GetLobbyMember(u32 index) const { return index < mCount ? mMembers[index] : nullptr; }
    Span<LobbyMember *const> GetMembers() const { return {mMembers, mCount}; }
    LobbyMember *FindLobbyMemberById(EntityId player) const;
    LobbyMember *FindLobbyMemberByLinkId(u32 linkId) const;
    LobbyMember *FindLobbyMemberByUser(u64 user) const;
    /// The first whose name has that in it, whatever the letters' case.
    LobbyMember *FindLobbyMemberByName(const char16_t *part) const;
    LobbyMember *FindLocalMember() const;
    LobbyMember *GetHostMember() const;
    /// Who would be the next host, who after him, and so on. All machines say the same, as long as nobody has lost his
    /// line.
    void ListHostCandidates(u64 (&outUsers)[kLobbyCapacity]) const;

    // Teams: who came into them first stands first.
    u32 GetTeamCount() const { return mBlock.mTeamCount; }
    Span<LobbyMember *const> GetTeam(u32 team) const;

    u32 GetFreePlaces() const;
    /// Those that aren't kept for who is invited.
    u32 GetFreePublicSlots() const;
    bool AreAllMembersReady() const;
    /// 0 to 3, as long as nobody else has it.
    u8 PickFreeCharacter() const;

    // Changes. On the host they go to all others, elsewhere they come from there.
    /// The one there is with his line, or a new one. Null when there is no room.
    LobbyMember *AddLobbyMember(const LobbyMemberRecord &record);
    void CopyMemberRecord(LobbyMember &member, const LobbyMemberRecord &record);
    void RemoveLobbyMember(LobbyMember &member);
    void SetMemberTeam(LobbyMember &member, u8 team);
    /// He wants to change sides.
    void LetIntoTeam(LobbyMember &member, u8 team);
    void SetMemberLinkId(LobbyMember &member, u32 linkId);
    void ClearMemberLinkIds();
    /// Who hasn't come back to a new host.
    void RemoveUnlinkedMembers();
    /// Host: at most one more in one team than in another.
    void BalanceTeams();
    /// Host: kNoLobbyTeam when there is no place.
    u8 ChooseTeamForJoin() const;
    /// Host. Who was in a team that is no more gets another one.
    void SetLobbyTeamCount(u32 count);
    /// Host: one plays against all others.
    void AssignLoneTeam();

    LobbyBlock mBlock;
    bool mIsBlockChanged = false;       // the others have to hear of it
    bool mAreAttributesChanged = false; // who searches has to hear of it
    bool mIsHosting;

private:
    u32 CountSlots(LobbySlot slot) const;
    void AssignSlot(LobbyMember &member) const;
    void LeaveTeam(LobbyMember &member);
    void EnterTeam(LobbyMember &member, u8 team);

    struct Team
    {
        LobbyMember *mMembers[kLobbyCapacity];
        u32 mCount = 0;
    };

    const u64 mLocalUser;
    LobbyMemberObserver *const mObserver;
    LobbyMember mPool[kLobbyCapacity];
    LobbyMember *mMembers[kLobbyCapacity]; // the first mCount are there, the others free
    u32 mCount = 0;
    Team mTeams[kMostLobbyTeams];
};
}
