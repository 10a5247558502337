#include "game/characters/player_spawn.h"

#include "core/console/print.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/loadout.h"
#include "game/characters/player_info.h"
#include "game/moves/framework/body_links.h"
#include "game/triggers/interaction_trigger.h"

namespace Kovra
{
EntityId FindPlayerCharacter(EntityId player)
{
    if (!RunsEntities())
    {
        const PlayerInfoClient *client = GetPlayerInfoClients().FindClassInstance(player);
        return client && FindActorClient(client->mState.mCharacter) ? client->mState.mCharacter : kNoEntity;
    }
    const PlayerInfo *info = GetPlayerInfos().FindClassInstance(player);
    return info && FindActor(info->GetCharacter()) ? info->GetCharacter() : kNoEntity;
}

EntityId FindPresentCharacter(EntityId character, EntityId player)
{
    const EntityId returned = FindActor(character) ? kNoEntity : FindPlayerCharacter(player);
    return returned != kNoEntity ? returned : character;
}

void RemovePlayerCharacter(Actor &character)
{
    FreeTriggersOf(character.GetId());
    if (ActorClient *client = character.FindClient())
    {
        ReleaseCarriedBody(*client);
    }
    DestroyEntityAndNotify(character);
}

bool CreatePlayerCharacter(EntityId player, const StartPoint &point, const Vector3 &place)
{
    PlayerInfo *info = CreatePlayerInfo(player, 0, kNoTeam, 0);
    if (!info)
    {
        return false;
    }
    u8 parts = 0; // the level needs them: he respawns with those that he carried
    if (Actor *before = FindActor(info->GetCharacter()))
    {
        parts = before->mFlags.mParts;
        RemovePlayerCharacter(*before);
    }
    Actor *character = new (std::nothrow) Actor(kNoEntity);
    if (!character)
    {
        ConsolePrint(u"Out of memory for the character of player %d", player);
        return false;
    }
    if (point.mBlueprintName != 0)
    {
        character->mBlueprintName = point.mBlueprintName;
        character->mBlueprintCategory = kActorCategory;
    }
    ApplyObjectBlueprint(*character);
    character->mPlayer = player;
    character->mFlags.mIsPlayerSide = true;
    character->mFlags.mParts = parts;
    GivePlayerItems(*character);
    character->SetTransform(place, point.mRotation, false);
    character->HoldWherePut();
    character->ReapplyState();
    // Must come first: the client half asks whose character it is.
    info->SetCharacter(character->GetId());
    if (HasLevelStarted())
    {
        character->mDowned.mProtectionTime = kTimeToLookRound;
        character->ReplicateState(kNoEntity, true);
    }
    return true;
}

void KillCharacter(EntityId character)
{
    if (character != kNoEntity)
    {
        constexpr f32 kDeadly = 1000;
        DamageEvent event = MakeDamageEvent(HashName("Fall"), character, kDeadly);
        event.mInstigator = character;
        SendDamageEvent(event);
    }
}
}
