#include "game/characters/players.h"

#include "core/console/print.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_spawn.h"
#include "game/moves/player/player_object.h"
#include "gui/draw2d/teleport_fade.h"
#include "play/game_settings.h"
#include "play/subtitle.h"

namespace Kovra
{
static constexpr f32 kEyeHeight = 1.7f; // metres

void CreateLocalPlayerObject()
{
    DestroyLocalPlayerObject();
    SetLevelTimer(0);
    if (gGameSettings.mLocalPlayerCount != 0)
    {
        ResetLocalIdCounter();
        CreateLocalPlayer();
        SetSubtitlesShown(true);
    }
}

void DestroyLocalPlayerObject()
{
    DestroyLocalPlayer();
    SetSubtitlesShown(false);
}

PlayerObjectBase *GetLocalPlayerObject()
{
    return GetLocalPlayer();
}

EntityId FindLocalCharacter()
{
    const PlayerObject *player = GetLocalPlayer();
    return player ? FindPlayerCharacter(player->GetId()) : kNoEntity;
}

/// The one with the lowest id.
static const StartPoint *FindFirstStartPoint()
{
    const StartPoint *first = nullptr;
    for (const BaseEntity *entity : WalkEntities())
    {
        if (entity->GetClassId() == StartPoint::kClass && entity->IsActive() &&
            (!first || entity->GetId() < first->GetId()))
        {
            first = static_cast<const StartPoint *>(entity);
        }
    }
    return first;
}

static bool HasLivingCharacter(EntityId player)
{
    const Actor *character = FindActor(FindPlayerCharacter(player));
    return character && character->GetHealth() > 0;
}

bool SpawnPlayer(EntityId player)
{
    if (HasLivingCharacter(player))
    {
        return false;
    }
    const StartPoint *point = FindFirstStartPoint();
    if (!point)
    {
        ConsolePrint(u"The level has no start point for player %d", player);
    }
    return point && CreatePlayerCharacter(player, *point);
}

static void PlaceCharacter(EntityId character, const Vector3 &position, const Quaternion &rotation)
{
    if (gLogicHooks.mPlaceObject)
    {
        gLogicHooks.mPlaceObject(character, position, MatrixFromQuaternion(rotation));
    }
}

void SpawnLocalPlayer()
{
    if (!GetLocalPlayer() || !RunsEntities())
    {
        return;
    }
    if (FindLocalCharacter() == kNoEntity)
    {
        SpawnPlayer(GetLocalPlayerEntityId());
    }
    // Without a character he flies.
    if (const StartPoint *point = FindLocalCharacter() == kNoEntity ? FindFirstStartPoint() : nullptr)
    {
        StartFlyCamera(point->mPosition + kWorldUp * kEyeHeight, point->mRotation);
    }
    // Teleporters move him.
    SetFadeEntity(0, FindLocalCharacter());
    SetFadePlacer(PlaceCharacter);
}

/// Somebody who is about to strike him, or comes for it.
static bool IsEnemyClose(const Actor &character)
{
    constexpr f32 kClose = 5, kComing = 14; // metres
    for (const Actor *other : GetActors())
    {
        const ActorClient *client = other->FindClient();
        const bool isComing = client && client->GetAlertness() == Awareness::Fighting;
        if (other->GetTeam() != character.GetTeam() && other->GetHealth() > 0 && !other->IsDown() &&
            Length3(other->GetPosition() - character.GetPosition()) < (isComing ? kComing : kClose))
        {
            return true;
        }
    }
    return false;
}

/// A checkpoint would bring the corpse back, or one who dies at once, again and again.
bool IsPlayerBusy()
{
    const Actor *character = FindActor(FindLocalCharacter());
    const ActorClient *client = FindActorClient(FindLocalCharacter());
    return character &&
           (character->GetHealth() <= 0.6f * character->GetMaximumHealth() ||
            character->GetPosture() == Posture::Down || (client && client->IsAirborne()) || IsEnemyClose(*character));
}
}
