#include "net/game/joining_players.h"

#include "core/containers/dynamic_array.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "net/game/network_game.h"
#include "net/packets/driver.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"

#include <new>
#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kMostAtOnce = 4;
constexpr f32 kFullLine = 0.5f; // fill level from which on a machine has enough to do

struct JoiningPlayer
{
    explicit JoiningPlayer(EntityId player) : mPlayer(player) {}

    EntityId mPlayer;
    bool mIsCatchingUp = false;
    bool mIsCaughtUp = false;
    u32 mNextEntity = 0;
    DynamicArray<EntityId> mEntities; // those that lived when it began
};

DynamicArray<JoiningPlayer> sPlayers; // all who have said that they are ready
bool sIsWorldRunning;                 // host
bool sIsHostReady;                    // the others
}

static JoiningPlayer *FindJoiner(EntityId player)
{
    for (JoiningPlayer &joiner : sPlayers)
    {
        if (joiner.mPlayer == player)
        {
            return &joiner;
        }
    }
    return nullptr;
}

static bool TakePlayerReady(const EntityMessage &message)
{
    const auto *player = message.GetPayload<WordPayload>();
    const bool isElsewhere = player && message.mSenderMachine > 0;
    if (isElsewhere && FindMachineOfPlayer(player->mValue) == message.mSenderMachine)
    {
        ForgetJoiningPlayer(player->mValue); // he has loaded the level once more
        sPlayers.GrowAndAppend(JoiningPlayer(player->mValue));
    }
    return true;
}

static bool TakeLevelLoaded(const EntityMessage &)
{
    sIsHostReady = true;
    return true;
}

static bool TakeLevelTimer(const EntityMessage &message)
{
    const auto *time = message.GetPayload<FloatPayload>();
    if (time && !IsHost())
    {
        SyncGameClock(message.mTimeStamp + GetNetworkLatency() / 2, true);
        SetLevelTimer(time->mValue);
    }
    return true;
}

void StartJoiningPlayers()
{
    ForgetJoiningPlayers();
    SetGameRule(MessageId::PlayerReady, TakePlayerReady);
    SetGameNotice(MessageId::LevelLoaded, TakeLevelLoaded);
    SetGameNotice(MessageId::WarmupEnds, TakeLevelTimer);
    gFlowHooks.mArePlayersReady = AreOtherPlayersReady;
    gFlowHooks.mIsHostReady = IsHostReady;
    gFlowHooks.mGetSessionEnd = GetNetworkEnd;
}

void StopJoiningPlayers()
{
    SetGameRule(MessageId::PlayerReady, nullptr);
    SetGameNotice(MessageId::LevelLoaded, nullptr);
    SetGameNotice(MessageId::WarmupEnds, nullptr);
    gFlowHooks.mArePlayersReady = nullptr;
    gFlowHooks.mIsHostReady = nullptr;
    gFlowHooks.mGetSessionEnd = nullptr;
}

void ForgetJoiningPlayers()
{
    sPlayers.ClearBuffer();
    sIsWorldRunning = false;
    sIsHostReady = false;
}

void ForgetJoiningPlayer(EntityId player)
{
    if (const JoiningPlayer *joiner = FindJoiner(player))
    {
        sPlayers.RemoveArrayElements(u32(joiner - sPlayers.GetData()));
    }
}

void LetPlayersIn()
{
    sIsWorldRunning = true;
}

bool AreOtherPlayersReady()
{
    for (const EntityId player : GetPlayers())
    {
        if (FindMachineOfPlayer(player) > 0 && !FindJoiner(player))
        {
            return false;
        }
    }
    return true;
}

bool IsHostReady()
{
    return sIsHostReady;
}

void WaitForHost()
{
    sIsHostReady = false;
}

bool IsPlayerInWorld(EntityId player)
{
    const JoiningPlayer *joiner = FindJoiner(player);
    return joiner && (joiner->mIsCatchingUp || joiner->mIsCaughtUp);
}

// Catching up

static bool HasRoom(EntityId player)
{
    const NetworkDriver *driver = GetNetworkDriver();
    return !driver || driver->GetFillLevel(FindMachineOfPlayer(player)) < kFullLine;
}

static void TellPlayer(EntityId player, EntityMessage *message)
{
    if (message)
    {
        message->mAddress = ToMachineOfPlayer;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static void FinishCatchUp(EntityId player)
{
    if (GetLevelTimer() == 0)
    {
        SetLevelTimer(gFrameTimer.mGameClock + f32(IsAdversarialGame() ? gGameSettings.mOptions.mWarmupTime : 0));
    }
    TellPlayer(player, CreateEntityMessage(MessageId::LevelLoaded));
    TellPlayer(player, CreateEntityMessage(MessageId::WarmupEnds, FloatPayload{GetLevelTimer()}));
    SpawnPlayer(player);
}

static void BeginCatchUp(JoiningPlayer &joiner)
{
    CreatePlayerInfoForJoiner(joiner.mPlayer);
    joiner.mIsCatchingUp = CollectEntityIds(joiner.mEntities);
}

void CatchUpJoiningPlayers()
{
    if (!sIsWorldRunning || !RunsEntities())
    {
        return;
    }
    u32 atWork = 0;
    for (u32 i = 0; i < sPlayers.GetCount() && atWork < kMostAtOnce; ++i)
    {
        if (sPlayers[i].mIsCaughtUp)
        {
            continue;
        }
        ++atWork;
        if (!sPlayers[i].mIsCatchingUp)
        {
            BeginCatchUp(sPlayers[i]);
        }
        const EntityId player = sPlayers[i].mPlayer;
        while (sPlayers[i].mNextEntity < sPlayers[i].mEntities.GetCount() && HasRoom(player))
        {
            ReplicateEntity(sPlayers[i].mEntities[sPlayers[i].mNextEntity++], player);
        }
        if (sPlayers[i].mIsCatchingUp && sPlayers[i].mNextEntity == sPlayers[i].mEntities.GetCount())
        {
            sPlayers[i].mIsCaughtUp = true;
            sPlayers[i].mEntities.ClearBuffer();
            FinishCatchUp(player);
        }
    }
}
}
