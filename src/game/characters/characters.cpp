#include "game/characters/characters.h"

#include "animation/character/hit_reactions.h"
#include "entity/core/entity_lists.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/down_rules.h"
#include "game/characters/kill_report.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/objects/explosion.h"
#include "game/objects/object_hooks.h"
#include "game/spawners/spawn_controller.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/muzzle_flash.h"
#include "render/models/model_instance.h"
#include "render/models/model_sounds.h"
#include "resources/blueprints/blueprints.h"
#include "flow/flow_hooks.h"
#include "play/game_settings.h"
#include "game/characters/players.h"

namespace Kovra
{
CharacterHooks gCharacterHooks;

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
static bool IsPlayerBusy()
{
    const Actor *character = FindActor(FindLocalCharacter());
    const ActorClient *client = FindActorClient(FindLocalCharacter());
    return character &&
           (character->GetHealth() <= 0.6f * character->GetMaximumHealth() ||
            character->GetPosture() == Posture::Down || (client && client->IsAirborne()) || IsEnemyClose(*character));
}

static bool IsCharacterDead(EntityId id)
{
    const Actor *character = FindActor(id);
    return !character || character->GetHealth() <= 0;
}

void StartCharacters()
{
    RegisterRagdollImpulseVariables();
    gFlowHooks.mCreateCharacter = CreatePlayerCharacter;
    gFlowHooks.mFindCharacter = FindPlayerCharacter;
    gFlowHooks.mIsCharacterDead = IsCharacterDead;
    gFlowHooks.mIsPlayerBusy = IsPlayerBusy;
    gObjectHooks.mNoteDeath = ScoreObjectKill;
    StartKillFactor();
    gHasOtherSounds = [](const ModelInstance &model)
    { return model.mOwner != kNoEntity && !IsPlayerCharacter(model.mOwner); };
    gObjectHooks.mNoteSpawnedEnd = NoteSpawnedEnd;
    gDownRules = {};
}

void UpdateCharacters()
{
    SendWaitingDamageEvents();
    UpdateMuzzleFlashes();
    gDownRules.mTimer += gFrameTimer.mScaledFrameTime;
    gDownRules.mSecondTimer += gFrameTimer.mScaledFrameTime;
}

void ResetCharacters()
{
    DropWaitingDamageEvents();
    DropWaitingExplosions();
    ForgetFallenPoses();
    ForgetLastDeaths();
    ClearMuzzleFlashes();
    ResetKillFactor();
    gDownRules = {};
}

void ReleaseCharacterLevelData()
{
    ResetCharacters();
    ClearItemDefinitions();
    ClearPlayerInfoRecords();
}

const Blueprint *GetAIRulesBlueprint()
{
    return FindBlueprint(kAiRulesCategory, gGameSettings.mOptions.mAiDifficulty);
}

const Blueprint *GetGameRulesBlueprint()
{
    return FindBlueprint(kGameRulesCategory, gGameSettings.mOptions.mWeaponDifficulty);
}

const Blueprint *GetActorBlueprint()
{
    return FindBlueprint(kActorRulesCategory, gGameSettings.mOptions.mTacticalDifficulty);
}

ActorClient *FindLocalPlayerActor()
{
    return FindActorClient(FindLocalCharacter());
}

bool IsPlayerCharacter(EntityId id)
{
    const PlayerObjectBase *player = GetLocalPlayerObject();
    if (!player || id == kNoEntity)
    {
        return false;
    }
    const ActorClient *client = FindActorClient(id);
    return id == player->GetId() || id == FindLocalCharacter() || (client && client->IsControlledByPlayer());
}

bool IsPlayerControlled(EntityId character)
{
    const ActorClient *client = FindActorClient(character);
    const Actor *actor = FindActor(character);
    return (client && client->GetPlayerId() != kNoEntity) || (actor && actor->mPlayer != kNoEntity);
}
}
