#include "game/moves/locomotion/body_probe.h"

#include "entity/core/class_instance_table.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/interaction_attributes.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/player/airlock_constraint.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprint_queries.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kReach = 2;                               // metres
static constexpr NameHash kGrabPoints = HashName("GrabPoint"); // list of a move set: blueprints of interactions

/// Returns true for a dead body that nobody carries, and that isn't a player's.
static bool IsFreeBody(const ActorClient &body)
{
    return !body.IsAlive() && body.IsRagdoll() && body.mCarrier == kNoEntity && body.GetPlayerId() == kNoEntity;
}

/// Returns the body's place on the floor, at most slightly higher than the character who looks for it.
static Vector3 FindBodyPoint(const CharacterLocomotion &loco, const ActorClient &body)
{
    constexpr f32 kDrop = 1, kMostAbove = 0.1f;
    Vector3 point = body.GetPosition();
    const f32 down = ProbeDistance(point, kDrop, kWorldDown, 0, loco.mIgnoredBody);
    point.y += down < kDrop ? down : 0;
    point.y = std::fmax(point.y, loco.mPosition.y - kMostAbove);
    return point;
}

/// Returns the direction along a lying body, or ahead of an upright one.
static Vector3 GetBodyDirection(const ActorClient &body)
{
    const Vector3 along = body.GetOrientation().GetDown();
    const Vector3 ahead = body.GetOrientation().GetForward();
    const Vector3 level = {along.x, 0, along.z};
    return Normalised(Dot3(level, level) < 0.01f ? Vector3{ahead.x, 0, ahead.z} : level);
}

namespace
{
/// A place where a bearer can stand.
struct GrabPoint
{
    NameHash mInteraction = 0;
    f32 mOffset = 1e30f;   // from the body, metres squared
    f32 mDistance = 1e30f; // from the bearer
};
}

/// Returns true if he can stand there, with no wall between him and the body. Some bodies lie a little in a wall: they
/// can be taken from the other sides.
static bool HasRoomToStand(const CharacterLocomotion &loco, const ActorClient &body, const Vector3 &from,
                           const Vector3 &way)
{
    constexpr f32 kHalfWidth = 0.05f, kMostInWall = 0.1f;
    const f32 skin = gLocomotionTuning.mProbeSkin;
    const Vector3 place = from + way + kWorldUp * skin;
    const Bounds standing = GetBodyShape(Posture::Stand).GetBounds();
    const Bounds line = {{-kHalfWidth, kHalfWidth}, standing.y, {-kHalfWidth, kHalfWidth}};
    const PhysicsComponent *other = body.GetPhysicsComponent();
    SweepQuery query;
    query.mStart = place;
    query.mDelta = way * -1;
    query.mShape = MakeOrientedBox(line);
    query.mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies;
    query.mExcludeMask = kProbeExcludeMask;
    query.mIgnoredBodies[0] = loco.mIgnoredBody;
    query.mIgnoredBodies[1] = other ? other->GetBodyId() : kNoBody;
    return Length3(SweepPhysicsWorld(query).mTravel + way) < kHalfWidth + kMostInWall &&
           loco.IsBoxClear(standing, place, kProbeExcludeMask, SweepWorld | SweepFixedBodies);
}

/// Finds the free place closest to the body. Of equally close ones it takes the closest to the bearer.
static GrabPoint FindGrabPoint(const CharacterLocomotion &loco, const ActorClient &body, const Vector3 &point,
                               const Vector3 &direction)
{
    constexpr f32 kAlike = 0.01f;
    const Matrix3 frame = MatrixFromDirection(direction);
    GrabPoint best;
    const auto look = [&](u32, NameHash, const AttributeValue &value)
    {
        const Blueprint *interaction = FindBlueprint(kLocomotionTuningCategory, value.mHash);
        const Vector3 offset = {GetBlueprintFloat(interaction, InteractionAttribute::kOffsetX, 0),
                                GetBlueprintFloat(interaction, InteractionAttribute::kOffsetY, 0),
                                GetBlueprintFloat(interaction, InteractionAttribute::kOffsetZ, 0)};
        const Vector3 way = ToWorld(frame, offset);
        const f32 length = Dot3(way, way);
        const f32 distance = Length3(point + way - loco.mPosition);
        const bool isBetter =
            length < best.mOffset - kAlike || (length < best.mOffset + kAlike && distance < best.mDistance);
        if (interaction && isBetter && HasRoomToStand(loco, body, point, way))
        {
            best = {value.mHash, length, distance};
        }
        return true;
    };
    EnumerateIndexedAttributes(FindMoveSet(loco.GetOwner()), kGrabPoints, 2, look);
    return best;
}

/// Includes searches from before the checkpoint, which only the entity half remembers.
static bool IsSearched(const ActorClient &body)
{
    const Actor *entity = body.FindEntityHalf();
    return body.mIsSearched || (entity && entity->IsSearched());
}

/// Finds the body nearest to where he looks that is farther from there than `distance`, in metres, and updates that.
static const ActorClient *FindNextBody(const CharacterLocomotion &loco, f32 &distance)
{
    constexpr f32 kAhead = 0.5f;   // cosine
    constexpr f32 kLooksAt = 1.2f; // metres ahead of him
    const ActorClient *next = nullptr;
    f32 nearest = 2 * kReach;
    for (const ActorClient *body : GetActorClients())
    {
        const Vector3 way = body->GetPosition() - loco.mPosition;
        const f32 aside = Length3(way - loco.mModelForward * kLooksAt);
        if (body != &loco.GetOwner() && IsFreeBody(*body) && Length3(way) <= kReach && aside > distance &&
            aside <= nearest && Dot3(Normalised({way.x, 0, way.z}), loco.mModelForward) > kAhead)
        {
            next = body;
            nearest = aside;
        }
    }
    distance = nearest;
    return next;
}

static bool ProbeOneBody(CharacterLocomotion &loco, const ActorClient &body)
{
    const ActorClient &character = loco.GetOwner();
    const Vector3 point = FindBodyPoint(loco, body);
    const Vector3 way = point - loco.mPosition;
    if (IsCutOffByAirlock(loco.mPosition, point))
    {
        return false;
    }
    const bool isSearched = IsSearched(body);
    if (isSearched && !character.IsStanding() && !ProbeStandUp(loco)) // he carries it upright
    {
        return false;
    }
    loco.mActionPosition = point;
    loco.mActionPartner = body.GetId();
    if (!isSearched)
    {
        loco.mActionDirection = Normalised({way.x, 0, way.z});
        loco.mAction = LocomotionAction::SearchCorpse;
        return true;
    }
    loco.mActionDirection = GetBodyDirection(body);
    const GrabPoint grab = FindGrabPoint(loco, body, point, loco.mActionDirection);
    loco.mActionArgument = grab.mInteraction;
    loco.mAction = grab.mInteraction != 0 ? LocomotionAction::GrabBody : LocomotionAction::Other;
    return grab.mInteraction != 0;
}

/// Finds the body that he looks at, or the nearest to it that he can search or take: they lie in heaps.
bool ProbeBody(CharacterLocomotion &loco)
{
    f32 distance = -1;
    const ActorClient *body = FindNextBody(loco, distance);
    while (body && !ProbeOneBody(loco, *body))
    {
        body = FindNextBody(loco, distance);
    }
    return body != nullptr;
}

bool PrepareGrab(ActorClient &bearer, const ActorClient &body, LocomotionMoveRequest &request)
{
    CharacterLocomotion *loco = bearer.GetLocomotion();
    if (!loco || !IsFreeBody(body))
    {
        return false;
    }
    loco->CacheLocomotionState();
    request.mPosition = FindBodyPoint(*loco, body);
    request.mDirection = GetBodyDirection(body);
    request.mSecondAnimation = FindGrabPoint(*loco, body, request.mPosition, request.mDirection).mInteraction;
    return request.mSecondAnimation != 0;
}

bool ProbeDropBody(CharacterLocomotion &loco)
{
    constexpr Bounds kLaid = {{-0.35f, 0.35f}, {-0.7f, -0.25f}, {0.2f, 1}}; // above small things on the ground
    const ActorClient &bearer = loco.GetOwner();
    loco.SetProbeDirection(loco.mEntityForward);
    loco.mAction = LocomotionAction::Other;
    loco.mActionPartner = bearer.mPartner;
    if (loco.IsBoxClear(kLaid, loco.mPosition, 0, SweepWorld | SweepFixedBodies))
    {
        loco.mAction = LocomotionAction::DropBody;
    }
    return loco.mAction == LocomotionAction::DropBody;
}

void LootCorpse(ActorClient &searcher, EntityId corpse)
{
    ActorClient *body = FindActorClient(corpse);
    // Only the searcher's machine counts it: he may have been interrupted just before. Others hear of it from the host.
    if (!body || body->IsAlive() || IsSearched(*body) || !searcher.IsSimulatedHere())
    {
        return;
    }
    body->mIsSearched = true;
    SendReliably(searcher,
                 CreateEntityMessage(MessageId::TakePickup, KeyValuePayload{corpse, 0}, searcher.GetClassId()));
    const i32 kind = GetBlueprintInteger(FindObjectBlueprint(*body), kKillStatistic, 0);
    if (&searcher == FindLocalPlayerActor() && kind == static_cast<i32>(Statistic::CaptainKills))
    {
        RaiseAchievementEvent(AchievementEvent::kCaptainSearched, 0);
    }
}
}
