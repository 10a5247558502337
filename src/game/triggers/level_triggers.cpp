#include "game/triggers/level_triggers.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
// State trigger

/// outIsKnown: false if a condition asks for rules that don't exist yet.
static bool DoConditionsHold(u32 conditions, bool &outIsKnown)
{
    const GameSettings &settings = gGameSettings;
    const bool isShared = settings.mMode != GameMode::CoopSniperTeams && !IsAdversarialMode(settings.mMode);
    const struct
    {
        u32 mCondition;
        bool mHolds;
    } modes[] = {
        {StateTrigger::InCampaign, settings.mIsCampaign},
        {StateTrigger::InCoop, IsCoopMultiplayerGame()},
        {StateTrigger::InSharedCampaign, IsCoopMultiplayerGame() && isShared},
        {StateTrigger::InSeparateCoop, IsCoopMultiplayerGame() && !isShared},
        {StateTrigger::InAdversarial, IsAdversarialGame()},
        {StateTrigger::InDomination, settings.mMode == GameMode::Domination},
        {StateTrigger::OfOtherContent, false},
        {StateTrigger::WithBulletDrop,
         settings.mOptions.mBulletDrop && GetBlueprintBool(GetGameRulesBlueprint(), BallisticRule::kBulletDrop, true)}};
    constexpr NameHash kLevels[] = {HashName("easy"), HashName("medium"), HashName("hard")};
    const struct
    {
        u32 mFirst;
        const Blueprint *mRules;
        NameHash mChosen;
    } rules[] = {
        {StateTrigger::FirstRules, GetGameRulesBlueprint(), settings.mOptions.mWeaponDifficulty},
        {StateTrigger::FirstAiRules, GetAIRulesBlueprint(), settings.mOptions.mAiDifficulty},
        {StateTrigger::FirstActorRules, GetActorBlueprint(), settings.mOptions.mTacticalDifficulty},
    };
    bool holds = true;
    for (const auto &mode : modes)
    {
        holds = holds && (!(conditions & mode.mCondition) || mode.mHolds);
    }
    outIsKnown = true;
    for (const auto &rule : rules)
    {
        for (u32 level = 0; level < std::size(kLevels); ++level)
        {
            if (conditions & (rule.mFirst << level))
            {
                outIsKnown = outIsKnown && rule.mRules;
                holds = holds && kLevels[level] == rule.mChosen;
            }
        }
    }
    return holds;
}

bool StateTrigger::ShouldTrigger()
{
    bool isKnown = false;
    const bool holds = DoConditionsHold(mConditions, isKnown);
    if (isKnown)
    {
        SetEntityEnabled(false);
    }
    return isKnown && holds;
}

void StateTrigger::TransferFields(RecordFields &fields) const
{
    fields.Unused(4); // version
    TriggerBase::TransferFields(fields);
    fields(mConditions);
}

// Player-count trigger

namespace
{
struct CountException
{
    NameHash mLevel;
    EntityId mFirst, mLast;
};
}

/// Triggers that ignore the number of players: they report four in any cooperative game, else one.
static constexpr CountException kExceptions[] = {
    {0xAF570190, 102983, 102987}, {0xAF570190, 103460, 103460}, {0xAF570190, 103485, 103485},
    {0xBB0D9070, 108639, 108640}, {0xBB0D9070, 109057, 109059}, {0xBB0D9070, 109172, 109172},
    {0xBB0D9070, 109308, 109308}, {0xBB0D9070, 110450, 110450}, {0xC6C41F50, 104726, 104726},
    {0xC6C41F50, 104767, 104767}, {0xC6C41F50, 105561, 105561}, {0xC6C41F50, 105746, 105747},
    {0xC6C41F50, 105761, 105762}, {0xD27AAE30, 101860, 101860}, {0xD27AAE30, 101862, 101864},
    {0xD27AAE30, 101867, 101867}, {0xD27AAE30, 102158, 102158}, {0xD27AAE30, 102160, 102160},
    {0xDE313D10, 105574, 105574}, {0xDE313D10, 105576, 105576}, {0xDE313D10, 105601, 105601},
    {0xDE313D10, 106036, 106036}, {0xDE313D10, 106039, 106039},
};

static bool IsPlayerCountException(EntityId trigger)
{
    const NameHash level = GetCurrentLevelName();
    return std::any_of(std::begin(kExceptions),
                       std::end(kExceptions),
                       [=](const CountException &row)
                       { return row.mLevel == level && trigger >= row.mFirst && trigger <= row.mLast; });
}

void PlayerCountTrigger::OnTrigger()
{
    constexpr u32 kMost = 4;
    TriggerBase::OnTrigger();
    const bool isCoop = IsCoopMultiplayerGame();
    const u32 count = CountCompany();
    if (count >= 1 && count <= kMost && IsEntityLive(*this))
    {
        const u32 told = !IsPlayerCountException(GetId()) ? count : isCoop ? kMost : 1;
        FireEvent(u16(EventOnePlayer + told - 1));
    }
}

void PlayerCountTrigger::TransferFields(RecordFields &fields) const
{
    fields.Unused(4); // version
    TriggerBase::TransferFields(fields);
}

// Airlock

Airlock::Airlock(EntityId id) : VolumeTriggerBase(kClass, id)
{
    mTriggerFlags |= HasClient;
}

EntityId Airlock::SelectOccupant()
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const Actor *character = FindActor(player->GetCharacter());
        if (character && ContainsPoint(character->GetPosition()))
        {
            return character->GetId();
        }
    }
    return kNoEntity;
}

bool Airlock::ShouldTrigger()
{
    if (mIsSealed || mIsUsed)
    {
        return false;
    }
    bool isAnybodyThere = false;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const Actor *character = FindActor(player->GetCharacter());
        if (character && !ContainsPoint(character->GetPosition()))
        {
            return false;
        }
        isAnybodyThere = isAnybodyThere || character;
    }
    return isAnybodyThere;
}

void Airlock::OnTrigger()
{
    if (IsTriggered())
    {
        return;
    }
    mIsUsed = true;
    mTriggerFlags |= Triggered;
    VolumeTriggerBase::OnTrigger();
    SendToClientObjects(*this, MessageId::Trigger);
}

void Airlock::OnUntrigger()
{
    if (IsTriggered())
    {
        VolumeTriggerBase::OnUntrigger();
        SendToClientObjects(*this, MessageId::Untrigger);
    }
}

void Airlock::WriteClientState(Stream &stream) const
{
    VolumeTriggerBase::WriteClientState(stream);
    WriteStreamVector3(stream, mDirection);
    WriteStreamBool(stream, mIsSealed);
    WriteStreamBool(stream, mIsUsed);
}

void Airlock::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(1u);
    VolumeTriggerBase::TransferFields(fields);
    fields.Set(mTriggerFlags, mTriggerFlags | HasClient);
    fields(mDirection);
    fields.If(version >= 1, mIsSealed);
    fields(mIsUsed);
}

static constinit ClassInstanceTable<AirlockClient> sAirlocks{8};

const ClassInstanceTable<AirlockClient> &GetAirlockClients()
{
    return sAirlocks;
}

AirlockClient::AirlockClient(EntityId id) : VolumeTriggerClient(Airlock::kClass, id)
{
    sAirlocks.AddClassInstance(*this);
}

AirlockClient::~AirlockClient()
{
    sAirlocks.RemoveClassInstance(*this);
}

void AirlockClient::ReadCreationData(Stream &stream)
{
    VolumeTriggerClient::ReadCreationData(stream);
    mDirection = ReadVector3(stream);
    mIsSealed = ReadStreamBool(stream);
    mIsUsed = ReadStreamBool(stream);
    mDirection = mIsUsed ? -mDirection : mDirection;
}

void AirlockClient::OnTriggered()
{
    mTriggerFlags |= VolumeTriggerBase::Triggered;
    if (!mIsUsed)
    {
        mIsUsed = true;
        mDirection = -mDirection;
    }
}

void AirlockClient::OnUntriggered()
{
    mTriggerFlags &= ~u32(VolumeTriggerBase::Triggered);
}

extern const EntityClass DRAVIK2_ENTITYCLASS_STATE_TRIGGER = {
    StateTrigger::kClass, "DRAVIK2_ENTITYCLASS_STATE_TRIGGER", CreateEntity<StateTrigger>};
extern const EntityClass DRAVIK2_ENTITYCLASS_PLAYER_COUNT_TRIGGER = {
    PlayerCountTrigger::kClass, "DRAVIK2_ENTITYCLASS_PLAYER_COUNT_TRIGGER", CreateEntity<PlayerCountTrigger>};
extern const EntityClass DRAVIK2_ENTITYCLASS_AIRLOCK = {.mId = Airlock::kClass,
                                                        .mName = "DRAVIK2_ENTITYCLASS_AIRLOCK",
                                                        .mCreate = CreateEntity<Airlock>,
                                                        .mOnCreate = CreateClientFromMessage<AirlockClient>};
}
