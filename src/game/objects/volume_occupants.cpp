#include "game/objects/volume_occupants.h"

#include "core/text/name_hash.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/machine_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/objects/game_physical_object.h"
#include "game/weapons/item_types.h"
#include "game/weapons/placeable_item.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/object_tree.h"
#include "render/models/model_instance.h"

namespace Kovra
{
namespace
{
/// Bit numbers in VolumeTrigger::mModes.
enum Mode : u32
{
    NamedObject = 0,
    AnyPlayer = 1,
    Anybody = 2,
    Vehicle = 3,
    AllPlayersInside = 4,
    FirstPlayer = 5,
    SecondPlayer = 6,
    PlayerOfSide1 = 7,
    PlayerOfSide0 = 8,
    NotPlayed = 9,
    AllLivingPlayers = 11,
    ModeCount,
};

/// The result of one mode.
struct Finding
{
    EntityId mFirst = kNoEntity;
    u32 mCount = 0;
    bool mEndsSelection = false; // also when nobody was found

    void Add(EntityId id)
    {
        mFirst = mCount == 0 ? id : mFirst;
        ++mCount;
    }
};
}

bool IsObjectInVolume(const GamePhysicalObject &object, const VolumeShapeSet &volume)
{
    const EntityCollisionShape *shape = object.GetPhysicsComponent() ? object.FindCollisionShape() : nullptr;
    if (!shape)
    {
        return volume.ContainsPoint(object.GetPosition());
    }
    return volume.OverlapsOrientedBox(
        MakeOrientedBox(shape->GetBounds(), TransposeMatrix3ToRows(object.GetOrientation()), object.GetPosition()));
}

/// Returns true if the object is in the volume. Dead players count, dead enemies don't.
static bool Accepts(const VolumeTrigger &trigger, const GamePhysicalObject *object)
{
    return object && IsEntityLive(*object) && (object->GetPlayerId() != kNoEntity || object->GetHealth() > 0) &&
           !object->HasStateFlag(PhysicalObject::Absent) && IsObjectInVolume(*object, trigger.mVolume);
}

static const GamePhysicalObject *FindCharacterOf(const PlayerInfo &player)
{
    return FindGamePhysicalObject(player.GetCharacter());
}

static i32 GetSide(const PlayerInfo &player)
{
    const PlayerInfoRecord *record = FindPlayerRecord(player.GetId());
    return record ? record->mSide : 0;
}

static Finding FindPlayers(const VolumeTrigger &trigger, Mode mode)
{
    Finding found;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const bool isMeant = mode == AnyPlayer || (mode == FirstPlayer && GetPlayerNumber(player->GetId()) == 0) ||
                             (mode == SecondPlayer && GetPlayerNumber(player->GetId()) == 1) ||
                             (mode == PlayerOfSide1 && GetSide(*player) == 1) ||
                             (mode == PlayerOfSide0 && GetSide(*player) == 0);
        const GamePhysicalObject *character = isMeant ? FindCharacterOf(*player) : nullptr;
        if (Accepts(trigger, character))
        {
            found.Add(character->GetId());
        }
    }
    return found;
}

/// Finds all players, or nobody if one of them is outside.
static Finding FindAllPlayers(const VolumeTrigger &trigger, bool onlyLiving)
{
    constexpr Finding kNobody{.mEndsSelection = true};
    bool isAnybodyThere = false;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const GamePhysicalObject *character = FindCharacterOf(*player);
        if (!character || !IsEntityLive(*character) || (onlyLiving && character->GetHealth() <= 0))
        {
            continue;
        }
        if (!Accepts(trigger, character))
        {
            return kNobody;
        }
        isAnybodyThere = true;
    }
    return isAnybodyThere ? Finding{kAllPlayers, GetPlayerInfos().GetCount(), true} : kNobody;
}

static Finding FindObjects(const VolumeTrigger &trigger, bool withPlayers)
{
    Finding found;
    if (trigger.mVolume.GetShapes().IsEmpty())
    {
        return found;
    }
    const auto look = [&](const CollidableObject &object)
    {
        const GamePhysicalObject *entity = FindGamePhysicalObject(object.GetRayEntity());
        const auto isPlayers = [](const GamePhysicalObject &found)
        { return found.GetPlayerId() != kNoEntity || IsPlayerControlled(found.GetOwnerId()); };
        if (Accepts(trigger, entity) && (withPlayers || !isPlayers(*entity)))
        {
            found.Add(entity->GetId());
        }
    };
    BoxWalkObjects(GrowBounds(trigger.mVolume.GetBounds(), kObjectTreeMargin), look);
    return found;
}

static Finding Find(const VolumeTrigger &trigger, Mode mode)
{
    switch (mode)
    {
    case Anybody:
    case NotPlayed:
        return FindObjects(trigger, mode == Anybody);
    case NamedObject:
    case Vehicle:
    {
        const EntityId id = mode == Vehicle ? trigger.mTarget : trigger.mFilter;
        return Accepts(trigger, FindGamePhysicalObject(id)) ? Finding{id, 1} : Finding{};
    }
    case AllPlayersInside:
    case AllLivingPlayers:
        return FindAllPlayers(trigger, mode == AllLivingPlayers);
    default:
        return FindPlayers(trigger, mode);
    }
}

EntityId SelectVolumeEntity(const VolumeTrigger &trigger)
{
    for (u32 mode = NamedObject; mode < ModeCount; ++mode)
    {
        if (trigger.mModes & (1u << mode))
        {
            const Finding found = Find(trigger, static_cast<Mode>(mode));
            if (found.mFirst != kNoEntity || found.mEndsSelection)
            {
                return found.mFirst;
            }
        }
    }
    return kNoEntity;
}

u32 CountVolumeEntities(const VolumeTrigger &trigger)
{
    u32 count = 0;
    for (u32 mode = NamedObject; mode < ModeCount; ++mode)
    {
        count += trigger.mModes & (1u << mode) ? Find(trigger, static_cast<Mode>(mode)).mCount : 0;
    }
    return count;
}

/// Whether the local player has chosen a trip mine and would lay it inside.
static bool WouldLayTripMineIn(const VolumeShapeSet &volume)
{
    const ActorClient *player = FindLocalPlayerActor();
    const Item *item = player ? player->GetSelectedItem() : nullptr;
    if (!item || item->mItemType != ItemType::kTripMine)
    {
        return false;
    }
    const auto *mine = static_cast<const CarriedPlaceableItem *>(item);
    return mine->IsPlacementValid() && volume.ContainsPoint(mine->GetPlace().mPosition);
}

/// Used by triggers that watch on each machine.
static bool IsCharacterInVolume(const VolumeShapeSet &volume)
{
    if (WouldLayTripMineIn(volume))
    {
        return true;
    }
    for (const ActorClient *character : GetActorClients())
    {
        ModelPlace place{.mPosition = character->GetPosition()};
        if (ModelInstance *model = character->GetModel())
        {
            model->FindModelLocator(HashName("wire"), place, true);
        }
        if (volume.ContainsPoint(place.mPosition))
        {
            return true;
        }
    }
    return false;
}

void StartVolumeOccupants()
{
    gLogicHooks.mSelectVolumeEntity = SelectVolumeEntity;
    gLogicHooks.mCountVolumeEntities = CountVolumeEntities;
    gLogicHooks.mIsCharacterInVolume = IsCharacterInVolume;
}
}
