#include "game/characters/players.h"

#include "core/console/print.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "game/objects/vehicles/vehicle.h"
#include "gui/draw2d/teleport_fade.h"
#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "play/subtitle.h"

#include <algorithm>
#include <cmath>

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

/// Returns the start point with the lowest id.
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

/// Returns true if nobody stands there.
static bool IsFree(const Vector3 &place)
{
    constexpr f32 kWidth = 0.9f; // metres between two
    for (const Actor *other : GetActors())
    {
        if (other->GetHealth() > 0 && Length3(other->GetPosition() - place) < kWidth)
        {
            return false;
        }
    }
    return true;
}

/// Returns true if both are on the same ground, with nothing between them.
static bool IsBeside(const Vector3 &place, const Vector3 &other)
{
    constexpr Bounds kBody = {{-0.35f, 0.35f}, {-1.8f, -0.4f}, {-0.35f, 0.35f}};
    constexpr f32 kKnee = 0.5f, kStep = 0.3f; // metres
    RayHit hit;
    const Vector3 way = other - place;
    return IsBoxClear(other, kBody) &&
           !RayTestStaticWorld(
               {.mStart = place + kWorldUp * kKnee, .mDirection = Normalised(way), .mLength = Length3(way)}, hit) &&
           RayTestStaticWorld({.mStart = other + kWorldUp * kKnee, .mDirection = kWorldDown, .mLength = kKnee + kStep},
                              hit) &&
           hit.mDistance > kKnee - kStep;
}

/// Finds a free place near a start point that several friends share.
static Vector3 FindRoomAt(const Vector3 &place)
{
    constexpr u32 kDirections = 8;
    for (const f32 distance : {0.0f, 1.2f, 2.4f})
    {
        for (u32 i = 0; i < (distance > 0 ? kDirections : 1); ++i)
        {
            const f32 angle = 2 * kPi * static_cast<f32>(i) / kDirections;
            const Vector3 other = place + Vector3{std::sin(angle), 0, std::cos(angle)} * distance;
            if (IsFree(other) && (distance == 0 || IsBeside(place, other)))
            {
                return other;
            }
        }
    }
    return place;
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
    if (IsAdversarialGame())
    {
        CreatePlayerInfo(player, 0, kNoTeam, 0); // his team says where he begins
    }
    const StartPoint *matchStart = IsAdversarialGame() ? ChooseMatchStart(player) : nullptr;
    const StartPoint *point = matchStart ? matchStart : FindFirstStartPoint();
    if (!point)
    {
        ConsolePrint(u"The level has no start point for player %d", player);
    }
    return point && CreatePlayerCharacter(player, *point, FindRoomAt(point->mPosition));
}

/// Moves the first player to the first destination, and all his friends to the second. The host does it for all
/// machines.
static void PlacePlayers(u32 destination, const Vector3 &position, const Quaternion &rotation)
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (gLogicHooks.mPlaceObject && std::min(GetPlayerNumber(player->GetId()), 1u) == destination)
        {
            const Vector3 place = destination == 0 ? position : FindRoomAt(position);
            gLogicHooks.mPlaceObject(player->GetCharacter(), place, MatrixFromQuaternion(rotation));
        }
    }
}

u32 CountCompany()
{
    const i32 simulated = gGameSettings.mOptions.mSimulatedPlayers;
    return simulated > 0             ? u32(simulated)
           : IsCoopMultiplayerGame() ? std::max(GetPlayers().mCount, GetPlayerInfos().GetCount())
                                     : 1;
}

void SpawnLocalPlayer()
{
    SetFadePlacer(PlacePlayers);
    if (!GetLocalPlayer() || !RunsEntities())
    {
        return;
    }
    if (FindLocalCharacter() == kNoEntity)
    {
        SpawnPlayer(GetLocalPlayerEntityId());
    }
    // Without a character he gets the free camera.
    if (const StartPoint *point = FindLocalCharacter() == kNoEntity ? FindFirstStartPoint() : nullptr)
    {
        StartFlyCamera(point->mPosition + kWorldUp * kEyeHeight, point->mRotation);
    }
}

/// Returns true if an enemy is about to attack him, or more fight around him than he can bear. On a tower under attack
/// somebody nearly always climbs the stairs: that alone doesn't count while he is far below.
static bool IsEnemyClose(const Actor &character)
{
    constexpr f32 kClose = 5, kComing = 14, kFarBelow = 7, kAround = 45; // metres
    constexpr f32 kMost = 450; // health of all who fight around him, for each player
    f32 fighting = 0;
    for (const Actor *other : GetActors())
    {
        if (other->GetTeam() == character.GetTeam() || other->GetHealth() <= 0 || other->IsDown())
        {
            continue;
        }
        const ActorClient *client = other->FindClient();
        const bool isComing = client && client->GetAlertness() == Awareness::Fighting;
        const Vector3 way = other->GetPosition() - character.GetPosition();
        const f32 distance = Length3(way);
        fighting += isComing && distance < kAround ? other->GetHealth() : 0;
        if (fighting > kMost * f32(CountCompany()) || (distance < (isComing ? kComing : kClose) && way.y < kFarBelow))
        {
            return true;
        }
    }
    constexpr f32 kAims = 25; // metres
    for (const Vehicle *vehicle : GetVehicles())
    {
        if (vehicle->GetTeam() != character.GetTeam() && IsEntityLive(*vehicle) && !vehicle->IsDestroyed() &&
            Length3(vehicle->GetPosition() - character.GetPosition()) < kAims)
        {
            return true;
        }
    }
    return false;
}

/// Returns true if he stands on a moving vehicle. After loading a checkpoint it would leave before the friends'
/// machines are ready.
static bool IsOnHisWay(const Actor &character)
{
    const Vehicle *below = FindVehicle(FindBodyCarrier(character.GetPhysicsComponent()));
    return IsMultiplayerGame() && below && below->mSpeed > 0;
}

/// Returns true if he shouldn't be saved now: a checkpoint would restore a corpse, or a character who dies at once,
/// again and again.
static bool IsBusy(const Actor &character)
{
    const ActorClient *client = character.FindClient();
    return IsOnHisWay(character) || character.GetHealth() <= 0.6f * character.GetMaximumHealth() ||
           character.GetPosture() == Posture::Down || (client && client->IsAirborne()) || IsEnemyClose(character);
}

bool IsAnyPlayerBusy()
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (const Actor *character = FindActor(player->GetCharacter()); character && IsBusy(*character))
        {
            return true;
        }
    }
    return false;
}
}
