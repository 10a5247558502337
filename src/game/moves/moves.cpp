#include "game/moves/moves.h"

#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/body_links.h"
#include "game/moves/framework/move_manager.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/character_motion.h"
#include "game/moves/locomotion/context_selection.h"
#include "game/moves/locomotion/use_actions.h"
#include "game/moves/locomotion/world_probes.h"
#include "game/moves/player/player_checkpoint.h"
#include "game/moves/player/player_console.h"
#include "game/moves/player/player_object.h"
#include "play/screen_fade.h"

#include <new>

namespace Kovra
{
static void GiveToPlayer(ActorClient &character, PlayerObject &player)
{
    player.SetControlledEntity(character.GetId());
    character.mPlayerController = &player.mController;
    if (!character.mCamera)
    {
        character.mCamera = new (std::nothrow) ThirdPersonCamera(character.GetId());
    }
    if (character.mCamera)
    {
        // Otherwise everybody would face north at first.
        character.mCamera->SetCameraLookDirection(character.GetLookDirection());
    }
}

void GiveToLocalPlayer(ActorClient &character)
{
    PlayerObject *player = GetLocalPlayer();
    if (player && character.GetPlayerId() == player->GetId())
    {
        GiveToPlayer(character, *player);
    }
}

void TakeFromLocalPlayer(ActorClient &character)
{
    PlayerObject *player = GetLocalPlayer();
    if (player && player->GetControlledEntity() == character.GetId())
    {
        player->SetControlledEntity(kNoEntity);
    }
    character.mPlayerController = nullptr;
    delete character.mCamera;
    character.mCamera = nullptr;
}

bool IsInAiCover(const ActorClient &character)
{
    const Move *move = character.GetMoveManager() ? character.GetMoveManager()->GetCurrentMove() : nullptr;
    return move && (move->GetId() == MoveId::kAiLowCover || move->GetId() == MoveId::kAiHighCover);
}

void StartMoves()
{
    RegisterPlayerNames();
    StartPlayerCheckpoints();
}

/// Lets the player's character rise to see over what it crouches behind.
static void LookOverLedge(ActorClient &character)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    if (character.IsInMove())
    {
        return; // keeps the last result
    }
    character.mFlags.mIsLedgeAhead = false;
    if (loco && character.GetPlayerController() && character.IsAlive() && character.IsCrouched())
    {
        loco->CacheLocomotionState();
        character.mFlags.mIsLedgeAhead = ProbeLedgeAhead(*loco);
    }
}

/// Offers the player actions while his character is free to act.
static void OfferActions(ActorClient &character)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    if (!loco)
    {
        return;
    }
    const bool isUnable = character.IsDowned() || !character.IsAlive();
    const bool isBusy = loco->mHasCommitted || !character.IsCurrentMoveInterruptible();
    if (isUnable || isBusy || character.HasStance())
    {
        loco->mHasCommitted = false;
        loco->mUseCandidate = LocomotionAction::Other;
        // In cover, UpdateCoverMovement sets the prompt.
        loco->mPromptCandidate = character.HasStance() && !isUnable ? loco->mPromptCandidate : LocomotionAction::Other;
        return;
    }
    character.mPostureRequest = Posture::None; // it may be left over from cover that he has already left
    if (!UpdateUseAction(*loco))
    {
        UpdateContextAction(*loco);
    }
}

/// Puts the gunner at his gun, or takes him off it, if this machine has missed the move because it joined the game
/// later.
static void CorrectGunner(ActorClient &gunner, MoveManager &moves)
{
    // Seconds that the news of the move may take. The picture shouldn't fade in before he is at his gun.
    const f32 moment = IsScreenFadeActive() ? 0.3f : 1.5f;
    const bool isWrong =
        gunner.mHostsTurret != gunner.mTurret && !gunner.IsInMove() && !gunner.IsSimulatedHere() && !RunsEntities();
    gunner.mWrongTurretTime = isWrong ? gunner.mWrongTurretTime + gFrameTimer.mScaledFrameTime : 0;
    if (gunner.mWrongTurretTime < moment)
    {
        return;
    }
    gunner.mWrongTurretTime = 0;
    LocomotionMoveRequest request;
    request.mMove = gunner.mTurret == kNoEntity ? MoveId::kMount : MoveId::kDismount;
    request.mPartner = gunner.mHostsTurret;
    // The move is over before it shows: it was made some time ago.
    Move *move = moves.FindMoveById(request.mMove);
    const MoveRequestView view = {&request, sizeof(request)};
    if (move)
    {
        move->CanStart(view) && move->Begin(view) ? move->Finish() : move->End();
    }
}

void UpdateMoves()
{
    for (ActorClient *character : GetActorClients())
    {
        KeepBodyLinks(*character);
        if (GameMoveManager *manager = static_cast<GameMoveManager *>(character->GetMoveManager()))
        {
            character->mLocomotion = character->IsSimulatedHere() ? manager->GetLocomotion() : nullptr;
            LookOverLedge(*character);
            OfferActions(*character);
            CorrectGunner(*character, *manager);
            manager->Update();
        }
    }
    RunMoveManagerUpdates();
    MoveCharacterBodies();
}
}
