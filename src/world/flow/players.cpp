#include "world/flow/players.h"

#include "core/console/print.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/cameras/fly_camera.h"
#include "gui/draw2d/teleport_fade.h"
#include "world/flow/flow_hooks.h"
#include "world/flow/game_settings.h"
#include "world/flow/level_commands.h"

#include <new>

namespace Kovra
{
static constexpr u16 kPlayerClass = 0x8002;
static constexpr f32 kEyeHeight = 1.7f; // metres

static PlayerObjectBase *sLocalPlayer;

namespace
{
/// Like any object, it can also be destroyed by a message.
class LocalPlayer : public PlayerObjectBase
{
public:
    LocalPlayer() : PlayerObjectBase(kPlayerClass, kNoEntity, true) {}
    ~LocalPlayer() override { sLocalPlayer = nullptr; }
};
}

void CreateLocalPlayerObject()
{
    DestroyLocalPlayerObject();
    SetLevelTimer(0);
    if (gGameSettings.mLocalPlayerCount != 0)
    {
        ResetLocalIdCounter();
        sLocalPlayer = new (std::nothrow) LocalPlayer;
        SetSubtitlesShown(true);
    }
}

void DestroyLocalPlayerObject()
{
    delete sLocalPlayer;
    SetSubtitlesShown(false);
}

PlayerObjectBase *GetLocalPlayerObject()
{
    return sLocalPlayer;
}

EntityId FindLocalCharacter()
{
    return sLocalPlayer && gFlowHooks.mFindCharacter ? gFlowHooks.mFindCharacter(sLocalPlayer->GetId()) : kNoEntity;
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
    const EntityId character = CallHook(gFlowHooks.mFindCharacter, player);
    return character != kNoEntity && !CallHook(gFlowHooks.mIsCharacterDead, character);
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
    return point && CallHook(gFlowHooks.mCreateCharacter, player, *point);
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
    if (!sLocalPlayer || !RunsEntities())
    {
        return;
    }
    if (FindLocalCharacter() == kNoEntity)
    {
        SpawnPlayer(sLocalPlayer->GetId());
    }
    // He flies, until his character has a camera.
    if (const StartPoint *point = FindFirstStartPoint())
    {
        StartFlyCamera(point->mPosition + kWorldUp * kEyeHeight, point->mRotation);
    }
    // Teleporters move him.
    SetFadeEntity(0, FindLocalCharacter());
    SetFadePlacer(PlaceCharacter);
}
}
