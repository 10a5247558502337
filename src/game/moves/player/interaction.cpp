#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/player_step.h"
#include "game/weapons/item.h"
#include "physics/collision/ray_cast.h"

#include <cmath>

namespace Kovra
{
/// Returns the cosine between where the helper looks and the way to his friend.
static f32 GetAhead(const ActorClient &helper, const ActorClient &target)
{
    const Vector3 way = target.GetPosition() - helper.GetPosition(), aim = helper.GetAimDirection();
    const Vector3 level = {way.x, 0, way.z};
    return Dot3(level, level) < 1e-5f ? 1 : Dot3(Normalised(level), Normalised({aim.x, 0, aim.z}));
}

/// Returns true if the friend is close, ahead and in sight. Once he is being revived, only the distance counts.
static bool CanRevive(const ActorClient &helper, const ActorClient &target)
{
    constexpr f32 kReach = 2, kHeight = 1; // metres
    constexpr f32 kAhead = 0.5f;           // cosine
    const Vector3 way = target.GetPosition() - helper.GetPosition();
    const Vector3 level = {way.x, 0, way.z};
    if (std::fabs(way.y) > kHeight || Length3(level) > kReach)
    {
        return false;
    }
    if (helper.mIsReviving)
    {
        return true;
    }
    constexpr f32 kEyes = 0.7f, kBody = 0.5f; // metres up
    RayQuery query;
    query.mStart = helper.GetPosition() + kWorldUp * kEyes;
    const Vector3 sight = target.GetPosition() + kWorldUp * kBody - query.mStart;
    query.mLength = Length3(sight);
    query.mDirection = Normalised(sight);
    query.mIgnoredEntity = helper.GetId();
    RayHit hit;
    CastRay(query, hit);
    return GetAhead(helper, target) >= kAhead && (!hit.HitSomething() || hit.mEntity == target.GetId());
}

/// Finds the downed friend at whom the helper looks and whom nobody else helps. Stays with the one whom he is reviving.
static EntityId FindReviveCandidate(const ActorClient &helper)
{
    EntityId players[3];
    GetOtherPlayerIds(players);
    EntityId found = kNoEntity;
    f32 mostAhead = -1;
    for (const EntityId player : players)
    {
        const PlayerInfoClient *info = GetPlayerInfoClients().FindClassInstance(player);
        const ActorClient *target = info ? FindActorClient(info->mState.mCharacter) : nullptr;
        const bool isWaiting = target && target->IsDowned() && target->IsAlive() &&
                               (target->mReviver == kNoEntity || target->mReviver == helper.GetId());
        if (!isWaiting || !CanRevive(helper, *target))
        {
            continue;
        }
        if (helper.mIsReviving && target->GetId() == helper.mReviveCandidate)
        {
            return target->GetId();
        }
        if (const f32 ahead = GetAhead(helper, *target); ahead >= mostAhead)
        {
            found = target->GetId();
            mostAhead = ahead;
        }
    }
    return found;
}

void UpdatePlayerInteraction(PlayerController &controller, ActorClient &character)
{
    const Item *item = character.GetSelectedItem();
    const bool isItemBusy = (item && item->TestItemStateForAction(item->GetState(), false)) ||
                            controller.mViewMode == ViewMode::Scope || controller.mViewMode == ViewMode::Binoculars;
    const bool isBusy = character.mCarriesBody || character.HasStance() || !character.IsCurrentMoveInterruptible();
    const bool mayHelp = !character.IsDowned() && !isItemBusy && (!isBusy || character.mIsReviving);
    const EntityId before = character.mReviveCandidate;
    character.mReviveCandidate = mayHelp ? FindReviveCandidate(character) : kNoEntity;
    controller.mIsInteractionOffered = character.mReviveCandidate != kNoEntity;
    const bool isNext = character.mIsReviving && character.mReviveCandidate != before; // reviving restarts with him
    const bool wants = controller.mIsInteractionOffered && controller.IsPressed(PlayerAction::Interact) && !isNext;
    if (wants && !character.mIsReviving && !character.mIsReviveComplete)
    {
        character.SetReviving(true);
        RequestMove(character.GetId(), MoveId::kResuscitationStart);
    }
    else if (!wants && character.mIsReviving)
    {
        const bool isInMove = character.GetCurrentMoveKind() == MoveKind::Resuscitation;
        const bool isComplete = character.mIsReviveComplete && isInMove; // the move still asks for it
        character.SetReviving(false);
        character.mIsReviveComplete = isComplete;
    }
}
}
