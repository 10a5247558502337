#include "game/moves/locomotion/use_actions.h"

#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/body_probe.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/context_selection.h"
#include "game/moves/locomotion/stealth_probe.h"
#include "game/moves/locomotion/turret_probe.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/pickup.h"

namespace Kovra
{
/// Chooses what the key does. A character who holds something can only let go of it.
static void ChooseAction(CharacterLocomotion &loco)
{
    const ActorClient &character = loco.GetOwner();
    loco.mAction = LocomotionAction::Other;
    if (character.mCarriesBody)
    {
        ProbeDropBody(loco);
    }
    else if (character.mTurret != kNoEntity)
    {
        loco.mAction = LocomotionAction::Dismount;
        loco.mActionPosition = loco.mPosition; // on a lorry he has mounted it somewhere else
        loco.mActionPartner = character.mTurret;
    }
    else if (!character.IsProne() && !FindStealthKillTarget(loco) && HasFreeHand(character) &&
             !character.IsUsingItem() && !ProbeMountTurret(loco)) // a grenade in his hand could no longer be thrown
    {
        ProbeBody(loco);
        const bool takesThing = character.GetPlayerController()->mHasTakenThing || FindThingInReach(character);
        if (loco.mAction == LocomotionAction::GrabBody && takesThing)
        {
            loco.mAction = LocomotionAction::Other; // the same key takes the weapon that the dead man has dropped
        }
    }
}

bool UpdateUseAction(CharacterLocomotion &loco)
{
    constexpr u32 kPromptInterval = 6; // frames between searches that only serve the prompt
    const ActorClient &character = loco.GetOwner();
    const PlayerController *controller = character.GetPlayerController();
    if (!controller || character.IsRagdoll() || character.IsAirborne() || controller->mIsInteractionOffered)
    {
        loco.mUseCandidate = LocomotionAction::Other;
        return false;
    }
    const bool isAsked = controller->IsPressed(PlayerAction::ContextUse);
    if (!isAsked && gFrameTimer.mFrameCounter % kPromptInterval != 0)
    {
        return false;
    }
    loco.CacheLocomotionState();
    // The key is for what he looks at. While he stands, his body may face up to 60 degrees away from there.
    const Vector3 aim = character.GetAimDirection();
    loco.mModelForward = Normalised({aim.x, 0, aim.z});
    ChooseAction(loco);
    loco.mUseCandidate = loco.mAction;
    if (!isAsked || loco.mAction == LocomotionAction::Other)
    {
        loco.mAction = LocomotionAction::Other;
        return false;
    }
    loco.mUseCandidate = LocomotionAction::Other;
    return loco.CommitLocomotionAction(false);
}
}
