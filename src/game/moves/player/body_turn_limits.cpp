#include "game/moves/player/body_turn_limits.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/locomotion/lying_down.h"
#include "game/objects/turret.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/surface.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
/// Checks for room for his body, above small things on the ground.
static bool IsClearAt(const CharacterLocomotion &loco, const Vector3 &place, const Vector3 &forward)
{
    constexpr Bounds kBody = {kLyingBody.x, {kLyingBody.y.mMin, -0.2f}, kLyingBody.z};
    return TestOrientedBoxSweep(
        kBody, place, MatrixFromDirection(forward), 0, loco.mIgnoredBody, SweepWorld | SweepFixedBodies);
}

bool IsProneBodyClear(const CharacterLocomotion &loco, const Vector3 &forward)
{
    return IsClearAt(loco, loco.mPosition, forward);
}

/// Returns true if there is room, and neither his legs nor his rifle hang over an edge.
static bool TestProneBodyPlacement(const CharacterLocomotion &loco, const Vector3 &place, const Vector3 &forward)
{
    constexpr f32 kChest = 0.35f;
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 length = kChest + tuning.mProneGroundReach;
    for (const f32 end : {-tuning.mProneProbeBack, tuning.mProneProbeFront})
    {
        const Vector3 start = place + forward * end + kWorldUp * kChest;
        if (ProbeDistance(start, length, kWorldDown, SurfaceNoLying, loco.mIgnoredBody) >= length)
        {
            return false;
        }
    }
    return IsClearAt(loco, place, forward);
}

/// Prepares the move that shifts him there and turns him.
static void SetEdgeTurn(CharacterLocomotion &loco, const Vector3 &place, const Vector3 &forward)
{
    loco.mAction = LocomotionAction::ProneEdgeTurn;
    loco.mActionPosition = FindGroundBelow(place);
    loco.mActionDirection = loco.mProbeDirection = forward;
}

bool TestProneTurn(CharacterLocomotion &loco, const Vector3 &forward)
{
    if (TestProneBodyPlacement(loco, loco.mPosition, forward))
    {
        return true;
    }
    constexpr f32 kStep = 0.2f, kFarthest = 0.9f; // metres
    for (f32 way = kStep; way < kFarthest; way += kStep)
    {
        for (const f32 shift : {-way, way})
        {
            const Vector3 place = loco.mPosition + forward * shift;
            if (TestProneBodyPlacement(loco, place, forward))
            {
                SetEdgeTurn(loco, place, forward);
                return false;
            }
        }
    }
    return false;
}

bool TestTurretTurnClear(const ActorClient &gunner, const TurretClient &turret, const Vector3 &aim)
{
    const PhysicsComponent *bodies[] = {gunner.GetPhysicsComponent(), turret.GetPhysicsComponent()};
    const Vector3 now = bodies[0] ? bodies[0]->GetPhysicsBodyPosition() : gunner.GetPosition();
    Bounds box = GetBodyShape(Posture::Stand).GetBounds();
    box.y.mMax -= 3 * gLocomotionTuning.mProbeSkin;
    SweepQuery query;
    query.mStart = now;
    query.mDelta = turret.GetGunnerPlace(aim) - now;
    query.mShape = MakeOrientedBox(box);
    query.mShapeKind = BodyShapeKind::Capsule;
    query.mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies | SweepFrontFaces;
    query.mExcludeMask = kProbeExcludeMask;
    for (u32 i = 0; i < 2; ++i)
    {
        query.mIgnoredBodies[i] = bodies[i] ? bodies[i]->GetBodyId() : kNoBody;
    }
    return !SweepPhysicsWorld(query).HitSomething();
}

/// Returns the next step of the turn from one direction to the other.
static Vector3 TurnTowards(const Vector3 &from, const Vector3 &to)
{
    constexpr f32 kPart = 0.26f; // radians
    const f32 heading = GetHeading(from);
    const f32 angle = std::remainder(GetHeading(to) - heading, 2 * kPi);
    const f32 next = heading + ClampValue(angle, -kPart, kPart);
    return {std::sin(next), 0, std::cos(next)};
}

void LimitAimToBodyTurn(CharacterLocomotion &loco, Vector3 &direction)
{
    constexpr f32 kArmsAlone = 0.5f; // cosine: up to there only the arms turn
    const ActorClient &character = loco.GetOwner();
    loco.CacheLocomotionState();
    const Vector3 level = Normalised({direction.x, 0, direction.z});
    if (Dot3(level, loco.mEntityForward) >= kArmsAlone || character.GetCurrentMoveKind() == MoveKind::ProneEdgeTurn)
    {
        return;
    }
    loco.mAction = LocomotionAction::Other;
    const bool fits = TestProneTurn(loco, level);
    if (fits && IsProneBodyClear(loco, TurnTowards(loco.mEntityForward, level)))
    {
        return;
    }
    if (fits) // but something blocks the turn
    {
        SetEdgeTurn(loco, loco.mPosition, level);
    }
    if (loco.mAction == LocomotionAction::Other || character.IsInMove())
    {
        loco.mAction = LocomotionAction::Other;
        direction = character.GetAimDirection();
        return;
    }
    loco.CommitLocomotionAction(false);
}

/// Returns how far a lying body reaches from its middle in that direction. front, back: its length, in metres.
static f32 GetReach(const CharacterLocomotion &loco, const Vector3 &way, f32 front, f32 back)
{
    const f32 ahead = Dot3(way, loco.mEntityForward);
    return std::fabs(ahead) * (ahead > 0 ? front : back) +
           std::sqrt(std::fmax(1 - ahead * ahead, 0)) * kLyingBody.x.mMax + gLocomotionTuning.mProbeSkin;
}

/// Returns true if there is room and ground where the end of his body would be.
static bool CanCrawl(const CharacterLocomotion &loco, const Vector3 &way)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 length = GetReach(loco, way, kLyingBody.z.mMax, -kLyingBody.z.mMin);
    const f32 groundAt = GetReach(loco, way, tuning.mProneProbeFront, tuning.mProneProbeBack);
    constexpr f32 kChest = 0.35f; // above the ground
    const Vector3 start = loco.mPosition + kWorldUp * kChest;
    Vector3 normal;
    const bool isFree = ProbeDistance(start, length, way, 0, loco.mIgnoredBody) >= length;
    const f32 ground = ProbeDistance(start + way * groundAt,
                                     kChest + tuning.mProneGroundReach,
                                     kWorldDown,
                                     SurfaceNoLying,
                                     loco.mIgnoredBody,
                                     0,
                                     &normal);
    return isFree && ground < kChest + tuning.mProneGroundReach && -normal.y >= tuning.mInputCos45;
}

void ProneMoveProbe(CharacterLocomotion &loco, Vector3 &stick)
{
    loco.CacheLocomotionState();
    const Vector3 aim = loco.GetOwner().GetAimDirection();
    const Matrix3 frame = MatrixFromDirection(Normalised({aim.x, 0, aim.z}));
    if (stick.z != 0 && !CanCrawl(loco, frame.GetForward() * (stick.z > 0 ? 1.0f : -1.0f)))
    {
        stick.z = 0;
    }
    if (stick.x != 0 && !CanCrawl(loco, frame.GetRight() * (stick.x > 0 ? 1.0f : -1.0f)))
    {
        stick.x = 0;
    }
}
}
