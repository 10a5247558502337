#include "game/moves/player/player_object.h"

#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "world/flow/game_settings.h"
#include "world/flow/level_states.h"

#include <new>

namespace Kovra
{
static PlayerObject *sLocalPlayer;

PlayerObject::PlayerObject() : PlayerObjectBase(kClass, kNoEntity, true), mCamera(kNoEntity), mController(GetId())
{
    ResetPlayerObject();
}

PlayerObject::~PlayerObject()
{
    if (sLocalPlayer == this)
    {
        sLocalPlayer = nullptr;
    }
}

void PlayerObject::SetControlledEntity(EntityId character)
{
    if (character == mControlledEntity)
    {
        return;
    }
    mControlledEntity = character;
    mCamera = PlayerCamera(character);
    mController.mControlledEntity = character;
    mController.LoadControllerTuning();
    mIsActive = character != kNoEntity;
}

void PlayerObject::ResetPlayerObject()
{
    mIsActive = false;
    mController.ResetPlayerController();
    mControlledEntity = mController.mControlledEntity = kNoEntity;
    mController.LoadControllerTuning();
    mAwareness = {};
    mHasAskedForRespawn = false;
    mRespawnCountdown = 0;
    mPausedTime = 0;
}

/// Whether he takes it, or `otherwise` when he isn't there.
static bool ForwardToCharacter(EntityId id, const EntityMessage &message, bool otherwise)
{
    ActorClient *character = FindActorClient(id);
    return character ? character->HandleMessage(message) : otherwise;
}

bool PlayerObject::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ForwardToCharacter:
        return ForwardToCharacter(mControlledEntity, message, false);
    case MessageId::ForwardToPlayerCharacter:
        return ForwardToCharacter(mControlledEntity, message, true);
    case MessageId::PlayerCharacterReady:
        mIsActive = true;
        return true;
    case MessageId::EndLevel:
        RequestLevelState(LevelState::End);
        return true;
    default:
        return PlayerObjectBase::HandleMessage(message);
    }
}

/// The highest class of any enemy that knows of a player.
static i32 FindHighestAwareness()
{
    i32 highest = 0;
    for (const ActorClient *character : GetActorClients())
    {
        bool knows = false;
        for (const bool knowsOne : character->mFlags.mIsAwareOfPlayer)
        {
            knows |= knowsOne;
        }
        if (knows && character->IsAlive() && !character->IsDowned())
        {
            const i32 level = character->mFlags.mIsAlert ? 3 : 1;
            highest = level > highest ? level : highest;
        }
    }
    return highest;
}

void PlayerObject::Update()
{
    if (!mIsActive)
    {
        return;
    }
    mAwareness.mLevel = FindHighestAwareness();
    const bool isPaused = gGameSettings.mIsCampaign ? gFrameTimer.mTimeScale <= 0 : IsPauseMenuShown();
    if (isPaused)
    {
        mPausedTime += gFrameTimer.mFrameTime;
    }
}

PlayerObject *GetLocalPlayer()
{
    return sLocalPlayer;
}

void CreateLocalPlayer()
{
    DestroyLocalPlayer();
    sLocalPlayer = new (std::nothrow) PlayerObject;
}

void DestroyLocalPlayer()
{
    delete sLocalPlayer;
    sLocalPlayer = nullptr;
}

EntityId GetLocalPlayerEntityId()
{
    return sLocalPlayer ? sLocalPlayer->GetId() : kNoEntity;
}

void GetOtherPlayerIds(EntityId (&outIds)[3])
{
    outIds[0] = outIds[1] = outIds[2] = kNoEntity;
    u32 count = 0;
    for (const PlayerInfoClient *info : GetPlayerInfoClients())
    {
        if (info->GetId() != GetLocalPlayerEntityId() && count < 3)
        {
            outIds[count++] = info->GetId();
        }
    }
}

bool IsBulletCamActive()
{
    return false; // nothing starts one yet
}
}
