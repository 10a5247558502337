#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/player/player_step.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/item.h"

namespace Kovra
{
/// Returns true if his hands and eyes are free. A part that he carries doesn't count: he can put it down.
static bool CanUseTriggers(const PlayerController &controller, const ActorClient &character)
{
    const bool isBusy = character.mCarriesBody || character.HasStance() || !character.IsCurrentMoveInterruptible();
    const Item *item = character.GetSelectedItem();
    const bool isItemBusy = item && item->TestItemStateForAction(item->GetState(), false);
    return !controller.mIsInteractionOffered && controller.mViewMode == ViewMode::Normal && !isItemBusy &&
           (!isBusy || character.mFlags.mCarriesPart);
}

void UpdateTriggerUse(PlayerController &controller, ActorClient &character)
{
    if (!CanUseTriggers(controller, character))
    {
        ForgetTriggerOffer(character, controller.IsPressed(PlayerAction::Search));
        return;
    }
    const TriggerOffer &offer = UseTriggers(
        character, controller.IsPressed(PlayerAction::Interact), controller.IsPressed(PlayerAction::Search));
    // If he lacks the part that belongs there, the key stays free for guns, bodies and items.
    controller.mIsInteractionOffered = offer.mTrigger != kNoEntity && !offer.mLacksPart;
    controller.mInteractionOfferFrame =
        controller.mIsInteractionOffered ? gFrameTimer.mFrameCounter : controller.mInteractionOfferFrame;
}
}
