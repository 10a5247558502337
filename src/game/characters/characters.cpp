#include "game/characters/characters.h"

#include "animation/character/hit_reactions.h"
#include "audio/space/occlusion.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/down_rules.h"
#include "game/characters/guest_requests.h"
#include "game/characters/kill_report.h"
#include "game/characters/loadout.h"
#include "game/characters/player_info.h"
#include "game/characters/player_results.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/match/match.h"
#include "game/objects/explosion.h"
#include "game/spawners/spawn_controller.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/muzzle_flash.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "render/lights/light_object.h"
#include "render/models/model_instance.h"
#include "render/models/model_sounds.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
CharacterHooks gCharacterHooks;

/// Players on other machines have to wait for the respawn time of the match.
static bool RespawnPlayer(const EntityMessage &message)
{
    return (IsSentByHost(message) || MayRespawn(message.mSecondId)) && SpawnPlayer(message.mSecondId);
}

void StartCharacters()
{
    RegisterRagdollImpulseVariables();
    StartFallenPoses();
    SetGameRule(MessageId::RequestRespawn, RespawnPlayer);
    StartLoadouts();
    StartKillFactor();
    StartMatches();
    gFindBoneOfEntity = GetEntityLocatorTransform;
    gHasOtherSounds = [](const ModelInstance &model)
    { return model.mOwner != kNoEntity && !IsPlayerCharacter(model.mOwner); };
    gOcclusionRules.mIsPerson = [](EntityId entity) { return FindActorClient(entity) != nullptr; };
    gLogicHooks.mFindCharacter = [](EntityId player)
    {
        const PlayerInfo *info = GetPlayerInfos().FindClassInstance(player);
        return info ? info->GetCharacter() : kNoEntity;
    };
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
    ClearPlayerResults();
    ClearPlayerScores();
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
