#include "game/characters/player_info.h"

#include "core/containers/object_table.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/kill_report.h"
#include "game/characters/player_results.h"
#include "game/match/teams.h"
#include "play/game_settings.h"
#include "play/last_checkpoint.h"
#include "play/level_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <cstring>
#include <iterator>
#include <new>

namespace Kovra
{
static constexpr f32 kLongestIdleTime = 180; // seconds without a character

static constinit ObjectTable<PlayerInfoRecord> sRecords{16};
static constinit ClassInstanceTable<PlayerInfo> sInfos{16};
static constinit ClassInstanceTable<PlayerInfoClient> sClients{16};

const ClassInstanceTable<PlayerInfo> &GetPlayerInfos()
{
    return sInfos;
}

const ClassInstanceTable<PlayerInfoClient> &GetPlayerInfoClients()
{
    return sClients;
}

// Records

PlayerInfoRecord *FindPlayerRecord(EntityId player)
{
    return player != kNoEntity ? sRecords.FindHashTableEntry(player) : nullptr;
}

bool AreRivals(EntityId player, EntityId other)
{
    const PlayerInfoRecord *one = FindPlayerRecord(player), *two = FindPlayerRecord(other);
    return IsAdversarialGame() && one && two && one != two &&
           (one->mTeamSlot != two->mTeamSlot || one->mTeamSlot == kNoTeam);
}

/// Names him by his number until he sends his name.
static void NameByNumber(PlayerInfoRecord &record)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName("Player.Unnamed"));
    const u32 number = record.mPlayer - kNoEntity; // the first player's id follows it
    FormatWideString(record.mLocalName, std::size(record.mLocalName), text ? text : u"%d", number);
}

PlayerInfoRecord *EnsurePlayerInfoRecord(EntityId player)
{
    PlayerInfoRecord *record = FindPlayerRecord(player);
    if (record || player == kNoEntity)
    {
        return record;
    }
    record = new (std::nothrow) PlayerInfoRecord;
    if (record && !sRecords.InsertHashTableEntry(player, record))
    {
        delete record;
        return nullptr;
    }
    if (record)
    {
        record->mPlayer = player;
        NameByNumber(*record);
    }
    return record;
}

void ClearPlayerInfoRecords()
{
    for (PlayerInfoRecord *record : sRecords)
    {
        const EntityId player = record->mPlayer;
        sRecords.RemoveHashTableEntry(player, record);
        delete record;
    }
}

void ClearPlayerScores()
{
    for (PlayerInfoRecord *record : sRecords)
    {
        record->mScore = {};
    }
}

void SetPlayerSide(PlayerInfo &info, i32 side)
{
    if (PlayerInfoRecord *record = FindPlayerRecord(info.GetId()))
    {
        record->mSide = side;
    }
}

void SetPlayerClientName(PlayerInfoRecord &record, const char16_t *name)
{
    if (name)
    {
        CopyForeignText(record.mClientName, name);
    }
}

// On the host

PlayerInfo::PlayerInfo(EntityId player) : BaseEntity(kPlayerInfoClass, player)
{
    sInfos.AddClassInstance(*this);
}

PlayerInfo::~PlayerInfo()
{
    sInfos.RemoveClassInstance(*this);
}

void PlayerInfo::SetCharacter(EntityId character)
{
    mCharacter = character;
    mCharacterChangeTime = gFrameTimer.mGameClock;
    SendState();
}

static PlayerStandingPayload GetStanding(const PlayerInfoRecord &record)
{
    return {record.mSide, record.mTeamSlot, record.mTeamChangeTime, record.mScore};
}

/// Sends his team and his score if they have changed.
void PlayerInfo::TellStanding()
{
    const PlayerInfoRecord *record = IsAdversarialGame() ? FindPlayerRecord(GetId()) : nullptr;
    const PlayerStandingPayload standing = record ? GetStanding(*record) : mTold;
    if (std::memcmp(&standing, &mTold, sizeof(standing)) != 0)
    {
        mTold = standing;
        SendReliably(*this, CreateEntityMessage(MessageId::PlayerStanding, standing, GetClassId()), ToClientObjects);
    }
}

void PlayerInfo::Update()
{
    TellStanding();
    const Actor *character = FindActor(mCharacter);
    const ActorClient *client = FindActorClient(mCharacter);
    const bool isAlive = character && character->GetHealth() > 0 && !(client && client->mFlags.mHasHadKillingReaction);
    if (isAlive || mIsIdleExempt || IsLevelComplete())
    {
        mIdleTime = 0;
        return;
    }
    mIdleTime += gFrameTimer.mFrameTime;
    if (IsAdversarialGame() && !IsPlayerCharacter(GetId()) && mIdleTime > kLongestIdleTime &&
        gCharacterHooks.mDisconnectIdlePlayer)
    {
        gCharacterHooks.mDisconnectIdlePlayer(GetId());
    }
}

PlayerInfoState PlayerInfo::BuildPlayerInfoState() const
{
    PlayerInfoState state;
    state.mCharacter = mCharacter;
    using enum PlayerInfoState::Flag;
    state.mFlags = (mMayRespawn ? MayRespawn : 0u) | (mWantsPause ? WantsPause : 0u) |
                   (::Kovra::HasCheckpoint() ? HasCheckpoint : 0u) | (mWantsFilm ? WantsFilm : 0u) |
                   (mWantsResume ? WantsResume : 0u);
    state.mFilm = mFilm;
    state.mCharacterChangeTime = mCharacterChangeTime;
    return state;
}

void PlayerInfo::SendState()
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::ClassState, BuildPlayerInfoState(), GetClassId()))
    {
        message->mSecondId = GetId();
        SendEntityMessage(*this, message, ToClientObjects);
    }
}

void PlayerInfo::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    const PlayerInfoState state = BuildPlayerInfoState();
    WriteStreamBytes(data, sizeof(state), &state);
    const PlayerInfoRecord *record = FindPlayerRecord(GetId());
    WriteStreamBytes(data, sizeof(record->mLocalName), record ? record->mLocalName : PlayerInfoRecord().mLocalName);
    const PlayerStandingPayload standing = record ? GetStanding(*record) : PlayerStandingPayload();
    WriteStreamBytes(data, sizeof(standing), &standing);
    SendCreationData(*this, data, player, reliable);
}

void PlayerInfo::RequestPause()
{
    bool isPaused = false;
    for (const PlayerInfo *info : sInfos)
    {
        isPaused |= info->mWantsPause;
    }
    mWantsPause = true;
    mWantsResume = false;
    for (PlayerInfo *info : sInfos)
    {
        info->mWantsResume &= isPaused; // a request from an earlier pause doesn't count
        info->SendState();
    }
}

void PlayerInfo::RequestResume()
{
    mWantsResume = true;
    bool isAnyoneAway = false;
    for (const PlayerInfo *info : sInfos)
    {
        isAnyoneAway |= !info->mWantsResume;
    }
    if (IsMultiplayerGame() && isAnyoneAway)
    {
        SendState();
        return;
    }
    for (PlayerInfo *info : sInfos)
    {
        info->mWantsPause = info->mWantsResume = info->mWantsFilm = false;
        info->SendState();
    }
}

bool PlayerInfo::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::PlayerResults)
    {
        RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
        return true;
    }
    switch (message.mId)
    {
    case MessageId::PauseRequestOn:
        RequestPause();
        return true;
    case MessageId::PauseRequestOff:
        RequestResume();
        return true;
    case MessageId::KillReport:
    case MessageId::RaiseAchievementEvent:
        RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes);
        return true;
    default:
        return BaseEntity::HandleMessage(message);
    }
}

bool PlayerInfo::IsSaved() const
{
    return !IsAdversarialGame();
}

void PlayerInfo::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    BaseEntity::TransferFields(fields);
    fields(mCharacter, mMayRespawn, mIsIdleExempt);
    fields.Set(mCharacterChangeTime, gFrameTimer.mGameClock);
}

/// Creates it while a checkpoint is loaded, which doesn't hold his side.
static BaseEntity *CreatePlayerInfoEntity(EntityId player)
{
    PlayerInfoRecord *record = EnsurePlayerInfoRecord(player);
    if (!record)
    {
        return nullptr;
    }
    if (!IsAdversarialGame() && record->mSide == PlayerInfoRecord().mSide)
    {
        record->mSide = static_cast<i32>(player & 1);
    }
    return new (std::nothrow) PlayerInfo(player);
}

PlayerInfo *CreatePlayerInfo(EntityId player, i32 side, i32 teamSlot, i32 flag)
{
    if (PlayerInfo *present = sInfos.FindClassInstance(player))
    {
        return present;
    }
    PlayerInfoRecord *record = EnsurePlayerInfoRecord(player);
    PlayerInfo *info = record ? new (std::nothrow) PlayerInfo(player) : nullptr;
    if (info)
    {
        record->mFlag = flag;
        if (IsAdversarialGame())
        {
            GiveTeam(*record);
            TakeTeamScores(*record);
        }
        else
        {
            record->mSide = side;
            record->mTeamSlot = teamSlot;
        }
        info->ReapplyState();
    }
    return info;
}

void CreatePlayerInfoForJoiner(EntityId player)
{
    PlayerInfo *info = CreatePlayerInfo(player, static_cast<i32>(player & 1), kNoTeam, 0);
    if (info && HasLevelStarted())
    {
        info->ReplicateState(kNoEntity, true);
    }
}

// On every machine

PlayerInfoClient::PlayerInfoClient(EntityId player) : ClientObject(kPlayerInfoClass, player)
{
    sClients.AddClassInstance(*this);
}

PlayerInfoClient::~PlayerInfoClient()
{
    sClients.RemoveClassInstance(*this);
}

static void TakeStanding(PlayerInfoRecord &record, const PlayerStandingPayload &standing)
{
    record.mSide = standing.mSide;
    record.mTeamSlot = standing.mTeamSlot;
    record.mTeamChangeTime = standing.mTeamChangeTime;
    record.mScore = standing.mScore;
}

/// Handles messages that only matches send. Returns false if it is another one.
static bool TakeMatchMessage(const EntityMessage &message, EntityId player)
{
    if (message.mId == MessageId::PlayerStanding)
    {
        PlayerInfoRecord *record = FindPlayerRecord(player);
        const auto *standing = message.GetPayload<PlayerStandingPayload>();
        if (record && standing)
        {
            TakeStanding(*record, *standing);
        }
        return true;
    }
    if (message.mId == MessageId::MatchKill)
    {
        const auto *kill = message.GetPayload<MatchKillPayload>();
        if (kill && gShowMatchKill)
        {
            gShowMatchKill(*kill);
        }
        return true;
    }
    return false;
}

bool PlayerInfoClient::HandleMessage(const EntityMessage &message)
{
    if (TakeMatchMessage(message, GetId()))
    {
        return true;
    }
    if (const auto *results =
            message.mId == MessageId::PlayerResults ? message.GetPayload<PlayerResultsPayload>() : nullptr)
    {
        TakePlayerResults(GetId(), *results);
        return true;
    }
    switch (message.mId)
    {
    case MessageId::ClassState:
        if (message.mPayloadSize == sizeof(PlayerInfoState))
        {
            mState = *message.GetPayload<PlayerInfoState>();
        }
        return true;
    case MessageId::CreateClient:
    {
        MemoryStream stream(message.mPayload, message.mPayloadSize);
        PlayerInfoState state;
        char16_t name[64] = {};
        PlayerInfoRecord *record = EnsurePlayerInfoRecord(GetId());
        if (ReadStreamBytes(stream, sizeof(state), &state) && ReadStreamBytes(stream, sizeof(name), name) && record)
        {
            mState = state;
            name[63] = 0;
            SetPlayerClientName(*record, name);
            PlayerStandingPayload standing;
            if (IsAdversarialGame() && ReadStreamBytes(stream, sizeof(standing), &standing))
            {
                TakeStanding(*record, standing);
            }
        }
        return true;
    }
    case MessageId::KillReport:
        if (const auto *report = IsPlayerCharacter(GetId()) ? message.GetPayload<KillReport>() : nullptr)
        {
            NoteKill(*report);
            if (gShowKill)
            {
                gShowKill(*report);
            }
        }
        return true;
    case MessageId::RaiseAchievementEvent:
        if (const auto *event = IsPlayerCharacter(GetId()) ? message.GetPayload<KeyValuePayload>() : nullptr)
        {
            RaiseAchievementEvent(event->mKey, event->mValue);
        }
        return true;
    default:
        return ClientObject::HandleMessage(message);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_PLAYERINFO = {
    .mId = kPlayerInfoClass,
    .mName = "DRAVIK2_ENTITYCLASS_PLAYERINFO",
    .mCreate = CreatePlayerInfoEntity,
    .mOnCreate = CreateClientFromMessage<PlayerInfoClient, EntityMessage>,
};
}
