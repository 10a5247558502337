#include "world/flow/game_rules.h"

#include "entity/core/client_object.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "world/flow/game_settings.h"
#include "world/flow/level_states.h"

#include <new>

namespace Kovra
{
static constexpr u16 kPlayerClass = 0x8002;

static PlayerObjectBase *sLocalPlayer;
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
    return StartNetworkGame(setup);
}

void EnsureGameSession()
{
    if (!IsMessageRoutingSetUp())
    {
        StartGameSession();
    }
}

// Of the messages to the rules, a single player's game needs the one that ends it. Those of players who join, vote,
// change teams or ask for a checkpoint have their place beside it.
bool HandleGameMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::EndGame)
    {
        return false;
    }
    RepostEntityMessage(message, ToAllMachines);
    return true;
}

bool OnGameMessageReceived(const EntityMessage &message)
{
    const EndGamePayload *result = message.GetPayload<EndGamePayload>();
    if (message.mId != MessageId::EndGame || !result)
    {
        return false;
    }
    sLevelResult = *result;
    SetLevelComplete(true);
    return true;
}

const EndGamePayload &GetLevelResult()
{
    return sLevelResult;
}

void CreateLocalPlayerObject()
{
    DestroyLocalPlayerObject();
    if (gGameSettings.mLocalPlayerCount != 0)
    {
        ResetLocalIdCounter();
        sLocalPlayer = new (std::nothrow) PlayerObjectBase(kPlayerClass, kNoEntity, true);
    }
}

void DestroyLocalPlayerObject()
{
    delete sLocalPlayer;
    sLocalPlayer = nullptr;
}

PlayerObjectBase *GetLocalPlayerObject()
{
    return sLocalPlayer;
}
}
