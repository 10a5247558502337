#include "net/game/joining_players.h"

#include "audio/space/ambient_zones.h"
#include "core/containers/dynamic_array.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/loadout.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "net/game/lasting_messages.h"
#include "net/game/network_game.h"
#include "net/packets/driver.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"

#include <algorithm>
#include <new>
#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kMostAtOnce = 4;
constexpr f32 kFullLine = 0.75f;         // fill level of a connection above which no more entities are sent
constexpr u32 kLongestLoading = 180'000; // milliseconds

struct JoiningPlayer
{
    explicit JoiningPlayer(EntityId player) : mPlayer(player) {}

    EntityId mPlayer;
    u32 mRestarts = 0;     // announced to him
    u32 mWaitingSince = 0; // milliseconds; 0: nobody waits for him
    bool mIsReady = false;
    f32 mReadyTime = 0; // his game clock at that time
    bool mIsCatchingUp = false;
    bool mIsCaughtUp = false;
    u32 mNextEntity = 0;
    DynamicArray<EntityId> mEntities; // that existed when he began to catch up
};

// Host
DynamicArray<JoiningPlayer> sPlayers; // all on other machines
bool sIsWorldRunning;

// Guests
bool sIsHostReady;
u32 sRestarts;   // announced by the host
f32 sWorldStart; // game clock; 0: that of the first world
}

namespace
{
/// Payload of MessageId::PlayerReady.
struct ReadyPayload
{
    EntityId mPlayer = kNoEntity;
    u32 mRestarts = 0;
};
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
    const auto *ready = message.GetPayload<ReadyPayload>();
    JoiningPlayer *joiner = ready && message.mSenderPlayer == ready->mPlayer ? FindJoiner(ready->mPlayer) : nullptr;
    // Counts only once in each world: a player who has died there must wait like the others.
    if (joiner && !joiner->mIsReady && ready->mRestarts == joiner->mRestarts)
    {
        joiner->mIsReady = true;
        joiner->mReadyTime = message.mTimeStamp;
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
        SyncGameClock(message.mTimeStamp + GetDelayFromHost(), true);
        SetLevelTimer(time->mValue);
    }
    return true;
}

void StartJoiningPlayers()
{
    ForgetNetworkPlayers();
    SetGameRule(MessageId::PlayerReady, TakePlayerReady);
    SetGameNotice(MessageId::LevelLoaded, TakeLevelLoaded);
    SetGameNotice(MessageId::WarmupEnds, TakeLevelTimer);
    gNoteToldToAll = NoteLastingMessage;
    gFlowHooks.mArePlayersReady = AreOtherPlayersReady;
    gFlowHooks.mIsHostReady = IsHostReady;
}

void StopJoiningPlayers()
{
    SetGameRule(MessageId::PlayerReady, nullptr);
    SetGameNotice(MessageId::LevelLoaded, nullptr);
    SetGameNotice(MessageId::WarmupEnds, nullptr);
    gNoteToldToAll = nullptr;
    gFlowHooks.mArePlayersReady = nullptr;
    gFlowHooks.mIsHostReady = nullptr;
}

void ForgetJoiningPlayers()
{
    for (JoiningPlayer &joiner : sPlayers)
    {
        joiner.mIsReady = joiner.mIsCatchingUp = joiner.mIsCaughtUp = false;
        joiner.mWaitingSince = joiner.mNextEntity = 0;
        joiner.mEntities.ClearBuffer();
    }
    sIsWorldRunning = false;
    sIsHostReady = false;
    ForgetLastingMessages();
}

void ForgetNetworkPlayers()
{
    sPlayers.ClearBuffer();
    ForgetJoiningPlayers();
    KeepLastingMessages(); // there are none now
    sRestarts = 0;
    sWorldStart = 0;
}

/// Resets the standing that a former player left under this id.
static void ForgetStanding(EntityId player)
{
    if (PlayerInfoRecord *record = FindPlayerRecord(player))
    {
        const PlayerInfoRecord fresh;
        record->mSide = fresh.mSide;
        record->mTeamSlot = fresh.mTeamSlot;
        record->mTeamChangeTime = fresh.mTeamChangeTime;
        record->mScore = fresh.mScore;
    }
}

void NoteJoiningMachine(EntityId player)
{
    ForgetStanding(player);
    if (!FindJoiner(player) && !sPlayers.GrowAndAppend(JoiningPlayer(player)))
    {
        DisconnectPlayer(player, DisconnectReason::ServerFull); // without an entry he would never get into the world
    }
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

/// Milliseconds for which the others have waited for him.
static u32 GetWaitingTime(JoiningPlayer &joiner)
{
    const u32 now = std::max(gFrameTimer.mMilliseconds, 1u);
    joiner.mWaitingSince = joiner.mWaitingSince != 0 ? joiner.mWaitingSince : now;
    return now - joiner.mWaitingSince;
}

/// Two friends start together. With more players the others don't wait long for a single one, who joins later.
bool AreOtherPlayersReady()
{
    const u32 patience = sPlayers.GetCount() > 1 ? 45'000 : kLongestLoading;
    bool areReady = true;
    for (const EntityId player : GetPlayers())
    {
        JoiningPlayer *joiner = FindMachineOfPlayer(player) > 0 ? FindJoiner(player) : nullptr;
        if (joiner && !joiner->mIsReady && GetWaitingTime(*joiner) <= patience) // the waiting times run in parallel
        {
            areReady = false;
        }
    }
    return areReady;
}

/// Disconnects players who never finish loading, also those who join a running game: they would keep others out.
static void PutOutAbsentPlayers()
{
    for (u32 i = sPlayers.GetCount(); i-- != 0;)
    {
        const bool isAwaited = sIsWorldRunning || sPlayers[i].mWaitingSince != 0;
        if (!sPlayers[i].mIsReady && isAwaited && GetWaitingTime(sPlayers[i]) > kLongestLoading)
        {
            DisconnectPlayer(sPlayers[i].mPlayer, DisconnectReason::Idle);
        }
    }
}

bool IsHostReady()
{
    return sIsHostReady;
}

void TellHostThatReady(const EntityMessage &message)
{
    sIsHostReady = false;
    const auto *player = message.GetPayload<WordPayload>();
    EntityMessage *ready =
        player ? CreateEntityMessage(MessageId::PlayerReady, ReadyPayload{player->mValue, sRestarts}) : nullptr;
    if (ready)
    {
        TellLoadout(); // for his first character
        ready->mAddress = ToGameSystem;
        ready->mReliable = true;
        gMessageHooks.mSendToMachine(*ready, 0);
        ReleaseEntityMessage(ready);
    }
}

void CountRestart(f32 time)
{
    for (JoiningPlayer &joiner : sPlayers)
    {
        ++joiner.mRestarts;
    }
    ++sRestarts;
    sWorldStart = time;
}

bool IsOfThisWorld(const EntityMessage &message, i32 machine)
{
    // Reliable messages arrive in order, so everything that a player sent before PlayerReady has arrived by then.
    if (!IsHost())
    {
        return message.mReliable || message.mTimeStamp >= sWorldStart;
    }
    const JoiningPlayer *joiner = FindJoiner(GetMachine(machine).mPlayers[0]);
    return message.mId == MessageId::PlayerReady || message.mId == MessageId::AppearanceAndLoadout ||
           (joiner && joiner->mIsReady && (message.mReliable || message.mTimeStamp >= joiner->mReadyTime));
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
    TellLastingMessages(player);
    for (const AmbientZone &zone : GetAmbientZones().mZones)
    {
        const SoundZonePayload state = {.mMask = ~0u, .mBits = zone.mFlags, .mZone = zone.mId};
        TellPlayer(player, CreateEntityMessage(MessageId::SetSoundZone, state));
    }
    TellPlayer(player, CreateEntityMessage(MessageId::LevelLoaded));
    TellPlayer(player, CreateEntityMessage(MessageId::WarmupEnds, FloatPayload{GetLevelTimer()}));
    SpawnPlayer(player);
    if (IsLevelComplete())
    {
        // This result isn't his, so he returns to the lobby.
        constexpr EndGamePayload kOver = {.mOutcome = u32(GameOutcome::HostLeaves)};
        TellPlayer(player, CreateEntityMessage(MessageId::EndGame, kOver));
    }
}

static void BeginCatchUp(JoiningPlayer &joiner)
{
    CreatePlayerInfoForJoiner(joiner.mPlayer);
    joiner.mIsCatchingUp = CollectEntityIds(joiner.mEntities);
}

void CatchUpJoiningPlayers()
{
    PutOutAbsentPlayers();
    if (!sIsWorldRunning || !RunsEntities())
    {
        return;
    }
    u32 atWork = 0;
    for (u32 i = 0; i < sPlayers.GetCount() && atWork < kMostAtOnce; ++i)
    {
        if (!sPlayers[i].mIsReady || sPlayers[i].mIsCaughtUp)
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
