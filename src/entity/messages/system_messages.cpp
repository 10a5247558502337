#include "entity/messages/system_messages.h"

#include "core/startup/enter_function.h"
#include "core/time/frame_timer.h"
#include "entity/classes/triggers/action_trigger.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
struct ServiceRow
{
    MessageId mId;
    EntityMessageHandler mHandler = nullptr; // null: nobody needs it
    bool mIsForClients = false;              // the host knows it already
    f32 mOldest = 1e30f;                     // seconds; a later message says more
};
}

/// The host has given this machine an id.
static bool TakeMachineId(const EntityMessage &message)
{
    if (const auto *id = message.GetPayload<WordPayload>())
    {
        SetLocalMachineId(id->mValue);
        SyncGameClock(message.mTimeStamp, true);
    }
    return true;
}

static bool IgnoreMessage(const EntityMessage &)
{
    return true;
}

static bool RaiseEventHere(const EntityMessage &message)
{
    if (const auto *event = message.GetPayload<KeyValuePayload>())
    {
        RaiseAchievementEvent(event->mKey, event->mValue);
    }
    return true;
}

static ServiceRow sEngineRows[] = {
    {MessageId::RunMenuAction},
    {MessageId::PlayLine},
    {MessageId::PlayLineOfSender},
    {MessageId::CancelSubtitle},
    {MessageId::StartLine},
    {MessageId::StopLine},
    {MessageId::StartGameLine},
    {MessageId::StopGameLine},
    {MessageId::QueueMixerPreset},
    {MessageId::UnqueueMixerPreset},
    {MessageId::QueueMusicCue},
    {MessageId::SetMusicState},
    {MessageId::StartCameraShake},
    {MessageId::StopCameraShake},
    {MessageId::RaiseAchievementEvent, RaiseEventHere},
    {MessageId::ReplicatedState},
    {MessageId::AssignMachineId, TakeMachineId, true},
    {MessageId::PlayerDisconnected},
    {MessageId(170), IgnoreMessage},
    {MessageId::SetTextureAnimation},
    {MessageId::SkipCutscenes},
    {MessageId::TeleportPlayers},
    {MessageId::SetLevelRecords},
    {MessageId::SetLevelRecordWords},
    {MessageId::SetSoundZone},
    {MessageId::FallenPoses, nullptr, true, 1},
    {MessageId::EffectEvent, nullptr, true},
    {MessageId::PlayFullScreenFilm},
};

static bool RaiseEventEverywhere(const EntityMessage &message)
{
    if (message.GetPayload<KeyValuePayload>())
    {
        RepostEntityMessage(message, ToAllMachines);
    }
    return true;
}

static bool SkipCutscenesElsewhere(const EntityMessage &message)
{
    RepostEntityMessage(message, ToMachinesWithoutPlayer);
    return true;
}

static bool FireTriggersOfAction(const EntityMessage &message)
{
    if (const auto *action = message.GetPayload<WordPayload>())
    {
        FireActionTriggers(action->mValue);
    }
    return true;
}

static ServiceRow sGameRows[] = {
    {MessageId::Impact},
    {MessageId::VolumePulse},
    {MessageId::SetMusicState, HandleEngineSystemMessage},
    {MessageId::RaiseAchievementEvent, RaiseEventEverywhere},
    {MessageId::SkipCutscenes, SkipCutscenesElsewhere},
    {MessageId::ActionKeyPressed, FireTriggersOfAction},
};

static ServiceRow *FindRow(Span<ServiceRow> rows, MessageId id)
{
    for (ServiceRow &row : rows)
    {
        if (row.mId == id)
        {
            return &row;
        }
    }
    return nullptr;
}

static bool SetHandler(Span<ServiceRow> rows, MessageId id, EntityMessageHandler handler)
{
    ServiceRow *row = FindRow(rows, id);
    return EnterFunction(row ? &row->mHandler : nullptr, handler);
}

static bool HandleSystemMessage(Span<ServiceRow> rows, EntityMessageHandler gameHandler, const EntityMessage &message)
{
    const ServiceRow *row = FindRow(rows, message.mId);
    if (!row)
    {
        return gameHandler && gameHandler(message);
    }
    const bool isWanted =
        (!row->mIsForClients || !RunsEntities()) && gFrameTimer.mGameClock - message.mTimeStamp <= row->mOldest;
    return !isWanted || !row->mHandler || row->mHandler(message);
}

bool SetEngineMessageHandler(MessageId id, EntityMessageHandler handler)
{
    return SetHandler(sEngineRows, id, handler);
}

bool SetGameMessageHandler(MessageId id, EntityMessageHandler handler)
{
    return SetHandler(sGameRows, id, handler);
}

bool HandleEngineSystemMessage(const EntityMessage &message)
{
    return HandleSystemMessage(sEngineRows, GetClientMessageHandler(), message);
}

bool HandleGameSystemMessage(const EntityMessage &message)
{
    return HandleSystemMessage(sGameRows, GetHostMessageHandler(), message);
}
}
