#include "game/moves/locomotion/context_selection.h"

#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/locomotion/world_probes.h"
#include "game/moves/player/airlock_constraint.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/player_step.h"
#include "game/weapons/item.h"
#include "physics/collision/surface.h"

#include <utility>

namespace Kovra
{
bool gIsContextMovePrompted = true;

void RunActionProbes(CharacterLocomotion &loco, const Vector3 &direction)
{
    if (direction == Vector3() || loco.mAction != LocomotionAction::Other)
    {
        return;
    }
    loco.SetProbeDirection(direction);
    loco.mProbeMask = SurfaceNoClimbing;
    ProbeVehicle(loco);
    loco.SetProbeDirection(direction);
    if (!loco.mSkipsVault)
    {
        ProbeVaultOrMantle(loco);
    }
    if (loco.mAction == LocomotionAction::Other && !loco.mSkipsClimb)
    {
        loco.SetProbeDirection(direction);
        ProbeClimb(loco);
    }
    constexpr f32 kWayOver = 1.5f; // metres
    if (loco.mAction != LocomotionAction::Other &&
        IsCutOffByAirlock(loco.mPosition, loco.mPosition + direction * kWayOver))
    {
        loco.mAction = LocomotionAction::Other;
    }
    loco.mProbeMask = 0;
}

/// Takes cover at a wall nearby, but not with a grenade in his hand.
static bool TakeCover(CharacterLocomotion &loco)
{
    if (loco.GetOwner().IsUsingItem())
    {
        return false;
    }
    loco.CacheLocomotionState();
    return FindCoverWall(loco) && loco.CommitLocomotionAction(true);
}

/// Makes him get up to take cover, if there is a wall and room above him.
static void RiseForCover(CharacterLocomotion &loco)
{
    ActorClient &character = loco.GetOwner();
    loco.CacheLocomotionState();
    loco.mTakesCoverWhenUp = FindCoverWall(loco) && CanToggleCrouch(character);
    loco.mCandidate = loco.mPromptCandidate = LocomotionAction::Other;
    if (loco.mTakesCoverWhenUp)
    {
        character.SetCharacterPosture(Posture::Crouch, false);
    }
}

bool HasFreeHand(const ActorClient &character)
{
    const Item *weapon = character.GetCurrentWeapon();
    return !weapon || character.IsCurrentWeaponPutAway() || weapon->IsWeaponStateUsable(weapon->GetState(), true) ||
           IsReloadingWeapon(character);
}

/// Returns true while the key serves an interaction, and a little longer: the player may step in and out of reach.
static bool IsInteracting(const PlayerController &controller)
{
    constexpr u32 kFrames = 15;
    return controller.mIsInteractionOffered ||
           (controller.mInteractionOfferFrame != 0 &&
            gFrameTimer.mFrameCounter - controller.mInteractionOfferFrame < kFrames);
}

void UpdateContextAction(CharacterLocomotion &loco)
{
    const ActorClient &character = loco.GetOwner();
    const PlayerController *controller = character.GetPlayerController();
    const LocomotionAction lastPrompt = loco.mPromptCandidate;
    loco.mAction = loco.mPromptCandidate = LocomotionAction::Other;
    loco.mIsSideVariant = loco.mSkipsClimb = loco.mSkipsVault = false;
    const bool wantsCover = std::exchange(loco.mTakesCoverWhenUp, false);
    // The key that ends a bullet camera does nothing else.
    if (!controller || IsBulletCamActive() || character.IsRagdoll() || character.mCarriesBody ||
        character.mTurret != kNoEntity)
    {
        return;
    }
    const bool isCoverPressed = controller->IsPressed(PlayerAction::Cover);
    if (character.IsProne())
    {
        if (isCoverPressed)
        {
            RiseForCover(loco);
        }
        return;
    }
    if (((isCoverPressed || wantsCover) && TakeCover(loco)) || IsInteracting(*controller))
    {
        return;
    }
    const bool isAsked = controller->IsPressed(PlayerAction::ContextMove);
    if ((!isAsked && !gIsContextMovePrompted) || !HasFreeHand(character))
    {
        return;
    }
    if (!isAsked && gFrameTimer.mFrameCounter % kPromptInterval != 0)
    {
        loco.mPromptCandidate = lastPrompt;
        return;
    }
    loco.CacheLocomotionState();
    RunActionProbes(loco, loco.mIntentDirection);
    if (Dot3(loco.mModelForward, loco.mIntentDirection) < gLocomotionTuning.mFacingCosReprobe)
    {
        RunActionProbes(loco, loco.mModelForward);
    }
    if (!isAsked)
    {
        loco.mPromptCandidate = loco.mAction;
        loco.mAction = LocomotionAction::Other;
        if (loco.mPromptCandidate == LocomotionAction::Other)
        {
            FindCoverWall(loco, true);
            loco.mCandidate = LocomotionAction::Other;
        }
    }
    else if (loco.mAction != LocomotionAction::Other)
    {
        loco.CommitLocomotionAction(false);
    }
}

bool VaultAhead(ActorClient &character, const Vector3 &direction)
{
    CharacterLocomotion *loco = character.GetLocomotion();
    if (!loco || character.IsRagdoll() || character.IsProne() || character.mTurret != kNoEntity)
    {
        return false;
    }
    loco->CacheLocomotionState();
    loco->mAction = LocomotionAction::Other;
    loco->mSkipsVault = false;
    loco->mSkipsClimb = true;
    RunActionProbes(*loco, direction);
    const bool isFound = loco->mAction == LocomotionAction::Vault;
    loco->mAction = isFound ? loco->mAction : LocomotionAction::Other;
    return isFound && loco->CommitLocomotionAction(false);
}
}
