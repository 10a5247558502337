#pragma once

// The players and their characters. Each player has a PlayerInfo on the host, with a client half on every machine,
// under the player's own id. A record of each player outlives both until the level is unloaded.
//
// Main thread.

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "game/characters/character_types.h"
#include "game/characters/match_score.h"

namespace Kovra
{
template <class T>
class ClassInstanceTable;

struct PlayerInfoRecord
{
    EntityId mPlayer = kNoEntity;
    char16_t mLocalName[64] = {};  // of this machine's user
    char16_t mClientName[64] = {}; // that came with the player
    i32 mSide = 2;                 // 0 or 1; 2: none
    i32 mTeamSlot = kNoTeam;
    i32 mFlag = 0;            // from the lobby
    f32 mTeamChangeTime = -1; // game clock; below 0: never
    MemberScoreBlock mScore;
};

/// State of each player in a match, for all machines.
struct PlayerStandingPayload
{
    i32 mSide = 2;
    i32 mTeamSlot = kNoTeam;
    f32 mTeamChangeTime = -1;
    MemberScoreBlock mScore;
};

/// Creates the record if it is missing. Returns null if out of memory.
PlayerInfoRecord *EnsurePlayerInfoRecord(EntityId player);
/// Returns null if there is none.
PlayerInfoRecord *FindPlayerRecord(EntityId player);
void ClearPlayerInfoRecords();
/// Call it when a match restarts with the same players.
void ClearPlayerScores();
/// Returns true if two players fight each other: only in matches, and not within a team.
bool AreRivals(EntityId player, EntityId other);

/// Payload of the state message: the layout can't change.
struct PlayerInfoState
{
    enum Flag : u32
    {
        MayRespawn = 1,
        WantsPause = 2,
        HasCheckpoint = 4,
        WantsFilm = 8,
        WantsResume = 16,
    };

    EntityId mCharacter = kNoEntity;
    u32 mFlags = 0;
    u32 mFilm = 0;
    f32 mCharacterChangeTime = 0;
};
static_assert(sizeof(PlayerInfoState) == 16);

class PlayerInfo : public BaseEntity
{
public:
    explicit PlayerInfo(EntityId player);
    ~PlayerInfo() override;

    EntityId GetCharacter() const { return mCharacter; }
    void SetCharacter(EntityId character);

    bool IsSaved() const override;
    bool HasClientClass() const override { return true; }
    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;
    void TransferFields(RecordFields &fields) const override;

    PlayerInfoState BuildPlayerInfoState() const;
    f32 GetIdleTime() const { return mIdleTime; }

    bool mMayRespawn = true;
    // A player who has asked for a pause waits until all others want to resume, too. SendState tells the other
    // machines.
    bool mWantsPause = false;
    bool mWantsResume = false;
    bool mWantsFilm = false; // during the pause
    NameHash mFilm = 0;      // a blueprint
    bool mIsIdleExempt = false;

private:
    void RequestPause();
    void RequestResume();
    void TellStanding();

    PlayerStandingPayload mTold;
    EntityId mCharacter = kNoEntity;
    f32 mCharacterChangeTime = 0; // game clock
    f32 mIdleTime = 0;            // seconds without a living character
};

class PlayerInfoClient : public ClientObject
{
public:
    explicit PlayerInfoClient(EntityId player);
    ~PlayerInfoClient() override;

    bool HandleMessage(const EntityMessage &message) override;

    PlayerInfoState mState;
};

const ClassInstanceTable<PlayerInfo> &GetPlayerInfos();
const ClassInstanceTable<PlayerInfoClient> &GetPlayerInfoClients();

/// Returns the existing one or a new one. Null if out of memory.
PlayerInfo *CreatePlayerInfo(EntityId player, i32 side, i32 teamSlot, i32 flag);
void CreatePlayerInfoForJoiner(EntityId player);
void SetPlayerSide(PlayerInfo &info, i32 side);
/// name may be null.
void SetPlayerClientName(PlayerInfoRecord &record, const char16_t *name);
}
