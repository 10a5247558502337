#pragma once

// The members of a lobby, their teams, and whether they are ready. The host's list is authoritative; the others have
// copies (lobby_messages.h).
//
// Pointers to members stay valid while they are in the lobby; their indices change.
//
// Main thread.

#include "net/lobby/game_settings.h"

namespace Kovra
{
inline constexpr u32 kLobbyCapacity = 12;
inline constexpr u32 kMostLobbyTeams = 4;
inline constexpr u8 kNoLobbyTeam = 4;
/// The host has no link to itself.
inline constexpr u32 kHostLinkId = ~0u;

/// The choices of a member. The layout must not change.
struct LobbyMemberData
{
    u8 mIsSpotter = 0; // bit 0; else the sniper
    u8 mUnused1 = 0;
    u8 mLoadout = 0;
    u8 mUnused2[6] = {};
    u8 mLobbyState = 0; // state of the member's machine
    u8 mUnused3[10] = {};
    u8 mLevelState = 255; // the level's state on the member's machine; 255: in the lobby
    u8 mCharacter = 0;    // 0 to 3
    u8 mVariant = 0;      // of the character's appearance
    u8 mReadsResults = 0; // still viewing the last match's results
};
static_assert(sizeof(LobbyMemberData) == 24);

enum class LobbySlot : i32
{
    None = -1,
    Private, // reserved for invited players
    Public,
};

/// A member, as sent between machines. The layout must not change.
struct LobbyMemberRecord
{
    u64 mUser = 0; // user id of the online layer
    LobbySlot mSlot = LobbySlot::None;
    u32 mAddress[3] = {};     // unused with the online layer
    EntityId mId = kNoEntity; // of the player, once in the game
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
    i8 mHostPreference = 0; // how good a host the member's machine would be
    u8 mFurtherPlayers = 0; // on the member's machine
    u8 mPlayers = 1;
    u8 mUnused4 = 0;
    u32 mLinkId = 0; // link to the host; 0: currently none
    u32 mUnused5[2] = {};
    u8 mWantsPublicSlot = 0;
    u8 mUnused6[7] = {};
};
static_assert(sizeof(LobbyMemberRecord) == 184 && offsetof(LobbyMemberRecord, mScore) == 123 &&
              offsetof(LobbyMemberRecord, mLinkId) == 164);

struct LobbyMember : LobbyMemberRecord
{
    bool mIsLocal = false;
    bool mIsChanged = false; // must be sent to the others
    bool mIsNew = false;     // host: must be sent everything
    bool mIsMuted = false;   // by this machine's player: muting.h
    i16 mPing = -1;          // milliseconds, -1: not measured yet
    u32 mLoadDeadline = 0;   // milliseconds; latest time to be in the game
    u32 mJoined = 0;         // milliseconds
    u16 mLeaveCode = 0;      // LinkCode, during removal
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

/// The state of the lobby itself, as sent by the host. The layout must not change.
struct LobbyBlock
{
    u32 mUnused = 0;
    u32 mHostLinkId = 0; // 0: none
    LobbyPhase mPhase = LobbyPhase::Lobby;
    u8 mCapacity = kLobbyCapacity;
    u8 mPrivateSlots = 0;
    u8 mTeamCount = 1;
    u8 mFlags = 0;
    u8 mGameCounter = 1; // incremented after each game
    u16 mGamePort = 0;
    u32 mAllowsJoining = 0; // while the game runs
    LobbySettingsBlock mSettings;
};
static_assert(sizeof(LobbyBlock) == 76);

/// Is notified when members join or leave.
class LobbyMemberObserver
{
public:
    virtual void OnMemberAdded(LobbyMember &member) = 0;
    /// Called while the member is still in the list.
    virtual void OnMemberRemoved(LobbyMember &member) = 0;

protected:
    ~LobbyMemberObserver() = default;
};

class LobbyMemberList
{
public:
    /// localUser: user of this machine. isHosting: the list is the authoritative one.
    LobbyMemberList(const LobbyBlock &block, u64 localUser, bool isHosting, LobbyMemberObserver *observer);
    ~LobbyMemberList() = default;
    LobbyMemberList(const LobbyMemberList &) = delete;
    LobbyMemberList &operator=(const LobbyMemberList &) = delete;

    // Members, in the order in which they joined. All of these may return null.
    u32 GetCount() const { return mCount; }
    LobbyMember *GetLobbyMember(u32 index) const { return index < mCount ? mMembers[index] : nullptr; }
    Span<LobbyMember *const> GetMembers() const { return {mMembers, mCount}; }
    LobbyMember *FindLobbyMemberById(EntityId player) const;
    LobbyMember *FindLobbyMemberByLinkId(u32 linkId) const;
    LobbyMember *FindLobbyMemberByUser(u64 user) const;
    /// Returns the first member whose name contains the text, ignoring case.
    LobbyMember *FindLobbyMemberByName(const char16_t *part) const;
    LobbyMember *FindLocalMember() const;
    LobbyMember *GetHostMember() const;
    /// Lists the candidates for the next host, best first. The result is the same on all machines, unless somebody has
    /// lost the connection.
    void ListHostCandidates(u64 (&outUsers)[kLobbyCapacity]) const;

    // Teams, in the order in which members joined them.
    u32 GetTeamCount() const { return mBlock.mTeamCount; }
    Span<LobbyMember *const> GetTeam(u32 team) const;

    u32 GetFreePlaces() const;
    /// Free places that aren't reserved for invited players.
    u32 GetFreePublicSlots() const;
    bool AreAllMembersReady() const;
    /// Returns the first character, 0 to 3, that nobody else has; 0 if all are taken.
    u8 PickFreeCharacter() const;

    // Changes. The host sends them to all others, which apply them here.
    /// Returns the member with the record's link, or adds a new one. Returns null if the lobby is full.
    LobbyMember *AddLobbyMember(const LobbyMemberRecord &record);
    void CopyMemberRecord(LobbyMember &member, const LobbyMemberRecord &record);
    void RemoveLobbyMember(LobbyMember &member);
    void SetMemberTeam(LobbyMember &member, u8 team);
    /// Moves a member who asks for another team, if the rules and its size allow it.
    void LetIntoTeam(LobbyMember &member, u8 team);
    void SetMemberLinkId(LobbyMember &member, u32 linkId);
    void ClearMemberLinkIds();
    /// Removes members who haven't reconnected to a new host.
    void RemoveUnlinkedMembers();
    /// Host: evens the teams out to a difference of at most one.
    void BalanceTeams();
    /// Host: returns kNoLobbyTeam if there is no place.
    u8 ChooseTeamForJoin() const;
    /// Host: also moves the members of removed teams to others.
    void SetLobbyTeamCount(u32 count);
    /// Host: puts one random member against all others.
    void AssignLoneTeam();

    LobbyBlock mBlock;
    bool mIsBlockChanged = false;       // must be sent to the others
    bool mAreAttributesChanged = false; // must be published for players who search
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
    LobbyMember *mMembers[kLobbyCapacity]; // the first mCount are in use
    u32 mCount = 0;
    Team mTeams[kMostLobbyTeams];
};
}
