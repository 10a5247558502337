/*
 * Keeps the link between a character and the body he handles the same on both sides: the bearer
 * names the body in mPartner, the body names him in mCarrier. The setters write the client half
 * and, where this machine has one, the entity half. KeepBodyLinks checks the link from each end,
 * since a character may be bearer or body, and undoes it when the two ends no longer agree. Each
 * end is cleared separately, so a link broken on one side is found from the other.
 */
#include "game/moves/framework/body_links.h"

#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/game_move.h"

#include <initializer_list>

namespace Kovra
{
void SetBodyPartner(ActorClient &bearer, EntityId body)
{
    bearer.mPartner = body;
    if (Actor *entity = bearer.FindEntityHalf())
    {
        entity->mPartner = body;
    }
}

void SetCarryingBody(ActorClient &bearer, bool carries)
{
    bearer.mCarriesBody = carries;
}

void SetCarrier(ActorClient &body, EntityId bearer)
{
    const bool isTaken = bearer != kNoEntity;
    body.mCarrier = bearer;
    body.mFlags.mIsTaken = isTaken;
    if (Actor *entity = body.FindEntityHalf())
    {
        entity->mCarrier = bearer;
        entity->mFlags.mIsTaken = isTaken;
    }
}

void SetBodyState(ActorClient &body, BodyState state)
{
    body.mBodyState = state;
    if (Actor *entity = body.FindEntityHalf())
    {
        entity->mBodyState = state;
    }
}

void ReleaseCarriedBody(ActorClient &bearer)
{
    // Looked up before the links are cleared, since mPartner is the only way to the body. The body
    // falls only if it still names this bearer; another may have taken it since.
    ActorClient *body = FindActorClient(bearer.mPartner);
    SetCarryingBody(bearer, false);
    SetBodyPartner(bearer, kNoEntity);
    if (body && body->mCarrier == bearer.GetId())
    {
        LetBodyFall(*body);
    }
}

void LetBodyFall(ActorClient &body)
{
    // Read before the body is unlinked and set again afterwards, so that it falls from where it
    // was. The bearer's own fields stay as they are: KeepBearerLink clears them once it sees that
    // the body no longer names him.
    const Vector3 place = body.GetPosition();
    const Matrix3 orientation = body.GetOrientation();
    SetCarrier(body, kNoEntity);
    SetBodyState(body, BodyState::None);
    body.SetTransform(place, orientation);
    if (!body.IsAlive() && !body.IsRagdoll())
    {
        body.RagdollCharacterWithImpulse({}, {});
    }
    if (MoveManager *moves = body.GetMoveManager())
    {
        moves->AbortCurrentMove();
    }
}

bool StartPartnerMove(const ActorClient &character, EntityId partner, const LocomotionMoveRequest &request)
{
    ActorClient *other = FindActorClient(partner);
    MoveManager *moves = other && other != &character ? other->GetMoveManager() : nullptr;
    EntityMessage *message = moves ? CreateEntityMessage(MessageId::RequestMove, request) : nullptr;
    if (!message)
    {
        return false;
    }
    message->mAddress = partner;
    message->mSecondId = character.GetId();
    // Handed over directly instead of posted, so the result is known on return. As no router takes
    // the message, it has to be released here. The partner may refuse the move, hence the look at
    // what he is really doing.
    moves->HandleMessage(*message);
    ReleaseEntityMessage(message);
    const Move *move = moves->GetCurrentMove();
    return move && move->GetId() == request.mMove;
}

static bool IsInMoveOf(const ActorClient &character, std::initializer_list<MoveKind> kinds)
{
    for (const MoveKind kind : kinds)
    {
        if (character.GetCurrentMoveKind() == kind)
        {
            return true;
        }
    }
    return false;
}

/// Releases the body unless it knows of the bearer too, and he carries or handles it.
static void KeepBearerLink(ActorClient &bearer)
{
    if (bearer.mPartner == kNoEntity && !bearer.mCarriesBody)
    {
        return;
    }
    const ActorClient *body = FindActorClient(bearer.mPartner);
    const bool isDropping = IsInMoveOf(bearer, {MoveKind::DropBody});
    const bool isHandling = isDropping || IsInMoveOf(bearer, {MoveKind::GrabBody, MoveKind::PickupBody});
    // Both ends must agree, and the bearer must be on his feet. A living bearer in DropBody is
    // spared below even without this, because the body may let go of him before his move ends.
    const bool holds = bearer.IsAlive() && !bearer.IsDowned() && body && body->mCarrier == bearer.GetId() &&
                       (bearer.mCarriesBody || isHandling);
    if (!holds && !(isDropping && bearer.IsAlive()))
    {
        ReleaseCarriedBody(bearer);
        if (isHandling)
        {
            bearer.GetMoveManager()->AbortCurrentMove();
        }
    }
}

/// Puts the body on his shoulder if no move has done so: guests who have just joined missed it. Waits for a moment,
/// because the carrier is known slightly before he takes the body, and still after he has put it down.
static void PutOnShoulder(ActorClient &bearer, ActorClient &body)
{
    constexpr f32 kMoment = 1.5f; // seconds
    // Not reset when the move fails to start, so after the first 1.5 seconds each further frame
    // tries again. KeepBodyLink sets it to 0 once the body has neither carrier nor state.
    body.mUnheldTime += gFrameTimer.mScaledFrameTime;
    if (body.mUnheldTime < kMoment)
    {
        return;
    }
    LocomotionMoveRequest request;
    request.mMove = MoveId::kCarried;
    body.LeaveRagdoll(bearer.GetPosition(), bearer.GetOrientation());
    if (StartPartnerMove(bearer, body.GetId(), request))
    {
        SetBodyPartner(bearer, body.GetId());
        SetCarryingBody(bearer, true);
        bearer.HolsterWeapon();
    }
}

static void KeepBodyLink(ActorClient &body)
{
    if (body.mCarrier == kNoEntity && body.mBodyState == BodyState::None)
    {
        body.mUnheldTime = 0;
        return;
    }
    ActorClient *bearer = FindActorClient(body.mCarrier);
    const bool isOthers = !RunsEntities() && bearer && !bearer->IsSimulatedHere();
    // Only for a dead body whose living bearer is simulated on another machine. The return
    // matters: the test below would let the body fall while PutOnShoulder is still waiting.
    if (isOthers && body.mBodyState == BodyState::None && !body.IsAlive() && bearer->IsAlive() && !bearer->IsDowned())
    {
        PutOnShoulder(*bearer, body);
        return;
    }
    // A link without one of these moves, or to a bearer who is gone, dead or busy with another
    // body, ends here. LetBodyFall clears carrier and state, so the next call returns early.
    const bool isHandled = IsInMoveOf(body, {MoveKind::Grabbed, MoveKind::Pickedup, MoveKind::Dropped});
    if (!isHandled || !bearer || !bearer->IsAlive() || bearer->mPartner != body.GetId())
    {
        LetBodyFall(body);
    }
}

void KeepBodyLinks(ActorClient &character)
{
    KeepBearerLink(character);
    KeepBodyLink(character);
    // Comes last, when it is settled whether he still has a body.
    character.TakeWeaponBack();
}
}
