#include "play/game_rules.h"

#include "core/startup/enter_function.h"
#include "core/streams/packed_values.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "play/game_settings.h"
#include "play/level_state.h"

namespace Kovra
{
static EndGamePayload sLevelResult;

bool StartGameSession()
{
    const GameSettings &settings = gGameSettings;
    GameSetup setup;
    setup.mHostHandler = settings.mIsHosting ? HandleGameMessage : nullptr;
    setup.mClientHandler = OnGameMessageReceived;
    setup.mIsNetworked = settings.mIsNetworked;
    setup.mIsHost = settings.mIsHosting;
    setup.mLocalPlayerCount = settings.mLocalPlayerCount;
    setup.mPlayerCapacity = settings.mIsNetworked ? settings.mMaximumPlayerCount : settings.mLocalPlayerCount;
    setup.mMachineSlots = settings.mIsNetworked ? settings.mMaximumPlayerCount : 1;
    return StartNetworkGame(setup) && SetPositionBitWidths(kPlayPositionWidths);
}

void EnsureGameSession()
{
    if (!IsMessageRoutingSetUp())
    {
        StartGameSession();
    }
}

// Rules, on the machine that owns the game

static bool TellAllMachines(const EntityMessage &message)
{
    RepostEntityMessage(message, ToAllMachines, kNoEntity, Reliability::Yes);
    return true;
}

static bool TellAllPlayers(const EntityMessage &message)
{
    RepostEntityMessage(message, ToAllPlayers, kNoEntity, Reliability::Yes);
    return true;
}

/// Forwards the message to all machines but the sender's.
static bool TellOtherMachines(const EntityMessage &message)
{
    const u32 address = message.mSenderMachine == 0 ? ToOtherMachines : ToMachinesWithoutPlayer;
    RepostEntityMessage(message, address, message.mSenderPlayer);
    return true;
}

static bool IsHostLeaving(const EndGamePayload &result)
{
    return result.mOutcome == static_cast<u32>(GameOutcome::HostLeaves);
}

/// A multiplayer game ends once, unless the host leaves it.
static bool EndGame(const EntityMessage &message)
{
    const auto *result = message.GetPayload<EndGamePayload>();
    if (result && (!IsMultiplayerGame() || !IsLevelComplete() || IsHostLeaving(*result)))
    {
        TellAllMachines(message);
    }
    return true;
}

/// Tells the entity and all players that it was tagged. Players may only tag in their own name.
static bool TagEntity(const EntityMessage &message)
{
    constexpr u32 kIsPlace = 4;
    const auto *tag = message.GetPayload<TagPayload>();
    if (!tag || (!IsSentByHost(message) && !MayActForPlayer(message, tag->mTagger)))
    {
        return false;
    }
    BaseEntity *entity = tag->mFlags & kIsPlace ? nullptr : FindEntity(tag->mTarget);
    if (entity)
    {
        entity->HandleMessage(message);
    }
    return TellAllPlayers(message);
}

// Handlers on each machine

/// Keeps an earlier result if the host leaves afterwards.
static bool TakeLevelResult(const EntityMessage &message)
{
    const auto *result = message.GetPayload<EndGamePayload>();
    if (result && !(IsLevelComplete() && IsHostLeaving(*result)))
    {
        sLevelResult = *result;
        SetLevelComplete(true);
    }
    return true;
}

namespace
{
struct Rule
{
    MessageId mId;
    EntityMessageHandler mHandler = nullptr; // null: nothing is to be done
};
}

static Rule sRules[] = {
    {MessageId::RequestCheckpoint, TellAllMachines},
    {MessageId::Unnamed32770, TellAllMachines},
    {MessageId::Unnamed32771, TellAllMachines},
    {MessageId::HitRecord, TellAllMachines},
    {MessageId::PackedHitRecord, TellAllMachines},
    {MessageId::EndGame, EndGame},
    {MessageId::ForwardToCharacter, TellAllPlayers}, // network game: to the machines of characters, by its flag
    {MessageId::ShowPrompt, TellAllPlayers},
    {MessageId::HidePrompt, TellAllPlayers},
    {MessageId::WaveStarts, TellAllPlayers},
    {MessageId::WaveEnds, TellAllPlayers},
    {MessageId::ForwardToPlayerCharacter, TellAllPlayers},
    {MessageId::Tag, TagEntity},
    {MessageId::ShotTrail, TellOtherMachines},
    {MessageId::PackedShotTrail, TellOtherMachines},
    {MessageId::BulletCamRecord, TellOtherMachines},
    // Owner: flow/
    {MessageId::RestartFromCheckpoint},
    {MessageId::AskRestart},
    {MessageId::AnswerRestart},
    // Owner: game/characters
    {MessageId::RequestRespawn},
    {MessageId::Explosion},
    {MessageId::PackedExplosion},
    {MessageId::AppearanceAndLoadout},
    // Owner: frontend/
    {MessageId::RequestPause},
    {MessageId::RequestResume},
    {MessageId::HudEventFirst},
    {MessageId::HudEventSecond},
    // Owner: net/game and game/match, for multiplayer games
    {MessageId::ResendAppearances},
    {MessageId::RequestTeam},
    {MessageId::KeepAlive},
    {MessageId::LeaveIdlePlayer},
    {MessageId::PlayerReady},
    {MessageId::PlayerDisconnected},
};

static Rule sNotices[] = {
    {MessageId::EndGame, TakeLevelResult},
    // Owner: flow/
    {MessageId::RequestCheckpoint},
    {MessageId::RestartFromCheckpoint},
    {MessageId::AskRestart},
    {MessageId::AnswerRestart},
    // Owner: game/objects, game/weapons, game/moves
    {MessageId::HitRecord},
    {MessageId::PackedHitRecord},
    {MessageId::ShotTrail},
    {MessageId::PackedShotTrail},
    {MessageId::BulletCamRecord},
    // Owner: frontend/
    {MessageId::HudEventFirst},
    {MessageId::HudEventSecond},
    {MessageId::LowerKillFactor},
    {MessageId::ResetKillFactor},
    // Owner: net/game, for guests
    {MessageId::LevelLoaded},
    {MessageId::WarmupEnds},
    {MessageId::KeepAliveAnswer},
};

static Rule *FindRule(Span<Rule> rules, MessageId id)
{
    for (Rule &rule : rules)
    {
        if (rule.mId == id)
        {
            return &rule;
        }
    }
    return nullptr;
}

static bool SetRule(Span<Rule> rules, MessageId id, EntityMessageHandler handler)
{
    Rule *rule = FindRule(rules, id);
    return EnterFunction(rule ? &rule->mHandler : nullptr, handler);
}

static bool ApplyRule(Span<Rule> rules, const EntityMessage &message)
{
    const Rule *rule = FindRule(rules, message.mId);
    return rule && rule->mHandler && rule->mHandler(message);
}

bool SetGameRule(MessageId id, EntityMessageHandler handler)
{
    return SetRule(sRules, id, handler);
}

bool SetGameNotice(MessageId id, EntityMessageHandler handler)
{
    return SetRule(sNotices, id, handler);
}

bool HandleGameMessage(const EntityMessage &message)
{
    return ApplyRule(sRules, message);
}

bool OnGameMessageReceived(const EntityMessage &message)
{
    return ApplyRule(sNotices, message);
}

const EndGamePayload &GetLevelResult()
{
    return sLevelResult;
}
}
