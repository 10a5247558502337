#include "game/moves/locomotion/lying_down.h"

#include "core/maths/matrix.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/weapons/item.h"
#include "game/weapons/item_types.h"
#include "physics/collision/surface.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kLeast = 0.02f; // metres; less doesn't matter
static constexpr f32 kAhead = kLyingBody.z.mMax, kBehind = -kLyingBody.z.mMin;

static bool IsWalkable(const Vector3 &normal)
{
    return -normal.y > gLocomotionTuning.mInputCos45;
}

f32 BlockedLengthAlong(const CharacterLocomotion &loco, f32 length, const Vector3 &direction)
{
    const f32 skin = gLocomotionTuning.mProbeSkin;
    const Bounds cube = {{-skin, skin}, {-skin, skin}, {-skin, skin}};
    SweepQuery query;
    query.mStart = loco.mPosition + kWorldUp * (2 * skin);
    query.mDelta = direction * length;
    query.mShape = MakeOrientedBox(cube, TransposeMatrix3ToRows(MatrixFromDirection(direction)));
    query.mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies | SweepFrameMovedBodies;
    query.mExcludeMask = kProbeExcludeMask;
    query.mIgnoredBodies[0] = loco.mIgnoredBody;
    f32 left = length;
    constexpr u32 kMostBends = 8;
    for (u32 bend = 0; bend < kMostBends && left > kLeast; ++bend)
    {
        const SweepResult result = SweepPhysicsWorld(query);
        left -= Length3(result.mTravel);
        if (!result.HitSomething())
        {
            return 0;
        }
        if (!IsWalkable(result.mNormal))
        {
            break;
        }
        query.mStart = result.mEnd + kWorldUp * skin;
        query.mDelta = BasisFromDirection(result.mNormal, direction).GetForward() * left;
    }
    return left > kLeast ? left : 0;
}

bool GroundSupportAlong(const CharacterLocomotion &loco, const Vector3 &point, const Vector3 &direction, f32 length,
                        Vector3 &ioNormal, f32 *outMissing)
{
    constexpr f32 kStep = 0.4f, kHalfWidth = 0.3f;
    const i32 steps = static_cast<i32>(ClampValue(std::ceil(length / kStep), 2, 5));
    const f32 step = length / static_cast<f32>(steps);
    const f32 reach = std::fmax(step, 0.3f);
    const Vector3 side = MatrixFromDirection(Normalised({direction.x, 0, direction.z})).GetRight() * kHalfWidth;
    Vector3 place = point;
    Vector3 way = direction;
    for (i32 i = 0; i < steps; ++i)
    {
        place += way * step;
        Vector3 normals;
        f32 height = 0;
        for (const f32 hand : {-1.0f, 1.0f})
        {
            const Vector3 start = place + side * hand + kWorldUp * reach;
            Vector3 normal;
            const f32 down =
                ProbeDistance(start, 2 * reach, kWorldDown, loco.mProbeMask, loco.mIgnoredBody, 0, &normal);
            if (down > 2 * reach)
            {
                if (outMissing)
                {
                    *outMissing = static_cast<f32>(steps - i) * step;
                }
                return false;
            }
            normals += normal;
            height += (start.y + down) / 2;
        }
        place.y = height;
        way = BasisFromDirection(Normalised(normals), direction).GetForward();
        ioNormal += Normalised(normals);
    }
    return true;
}

namespace
{
/// How a body will lie, relative to its owner's place.
struct LyingPlace
{
    f32 mFront = kAhead, mBack = kBehind; // metres that it needs
    f32 mShift = 0;                       // backwards
};
}

/// Shifts the body away from obstacles. Returns false if they leave too little room between them.
static bool FindRoom(const CharacterLocomotion &loco, LyingPlace &place)
{
    const Vector3 &way = loco.mProbeDirection;
    const f32 blocked = BlockedLengthAlong(loco, place.mFront, way);
    if (blocked > 0)
    {
        place.mShift = std::fmax(kAhead - (place.mFront - blocked), 0);
        place.mFront = kAhead - place.mShift;
        place.mBack = kBehind + place.mShift;
    }
    const f32 blockedBehind = place.mBack > 0 ? BlockedLengthAlong(loco, place.mBack, -way) : 0;
    if (blockedBehind > 0)
    {
        if (place.mShift > 0)
        {
            return false;
        }
        place.mShift = -blockedBehind;
        place.mFront += blockedBehind;
        place.mBack -= blockedBehind;
    }
    return true;
}

/// Shifts the body back from an edge. Returns false if the ground ends on both sides.
static bool FindGround(const CharacterLocomotion &loco, LyingPlace &place, Vector3 &ioNormal)
{
    const Vector3 way = BasisFromDirection(Normalised(ioNormal), loco.mProbeDirection).GetForward();
    f32 missing = 0;
    const bool hasFront = GroundSupportAlong(loco, loco.mPosition, way, place.mFront, ioNormal, &missing);
    if (!hasFront)
    {
        const f32 more = std::fmax(kAhead - (place.mFront - missing), 0);
        place.mShift += more;
        place.mBack = kBehind + place.mShift;
        place.mFront = kAhead - place.mShift;
    }
    if (place.mBack > 0 && !GroundSupportAlong(loco, loco.mPosition, -way, place.mBack, ioNormal, &missing))
    {
        if (!hasFront || place.mShift > 0 ||
            !GroundSupportAlong(loco, loco.mPosition, way, place.mFront + missing, ioNormal, nullptr))
        {
            return false;
        }
        place.mShift -= missing;
    }
    return true;
}

/// Returns true if there is room for the whole body.
static bool FitsThere(const CharacterLocomotion &loco, const LyingPlace &place, const Vector3 &normal,
                      Vector3 &outPosition)
{
    const Matrix3 frame = BasisFromDirection(normal, loco.mProbeDirection);
    outPosition = loco.mPosition - frame.GetForward() * place.mShift;
    return TestOrientedBoxSweep(kLyingBody,
                                outPosition + normal * gLocomotionTuning.mProbeSkin,
                                frame,
                                0,
                                loco.mIgnoredBody,
                                SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies);
}

/// Returns true if a running character has room to dive, which takes him farther ahead.
static bool HasRoomToDive(CharacterLocomotion &loco)
{
    const f32 length = gLocomotionTuning.mProneBoxLength + kAhead;
    Vector3 normal = kWorldUp;
    return BlockedLengthAlong(loco, length, loco.mProbeDirection) <= 0 &&
           GroundSupportAlong(loco, loco.mPosition, loco.mProbeDirection, length, normal, nullptr);
}

bool ProbeLieDown(CharacterLocomotion &loco)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Item *weapon = loco.GetOwner().GetCurrentWeapon();
    if (weapon && weapon->mItemType == ItemType::kHeavy)
    {
        return false;
    }
    loco.CacheLocomotionState();
    loco.SetProbeDirection(loco.mModelForward);
    loco.mProbeMask = SurfaceNoLying;
    const Vector3 standing = loco.mPosition;
    if (loco.mHasStance && !loco.GetOwner().IsInCoverStance())
    {
        // He lies down away from the wall, with his head towards it.
        loco.SetProbeDirection(-loco.mEntityForward);
        loco.mPosition += loco.mEntityForward * (std::fmax(kAhead - tuning.mCoverDepth, 0) + tuning.mProbeSkin);
    }
    Vector3 normal;
    const f32 ground = ProbeDistance(loco.mPosition + kWorldUp * tuning.mProbeSkin,
                                     tuning.mProneGroundReach,
                                     kWorldDown,
                                     loco.mProbeMask,
                                     loco.mIgnoredBody,
                                     0,
                                     &normal);
    loco.mCanDive = !loco.mHasStance && HasRoomToDive(loco);
    LyingPlace place;
    Vector3 position;
    const bool fits = ground < tuning.mProneGroundReach && FindRoom(loco, place) && FindGround(loco, place, normal) &&
                      FitsThere(loco, place, Normalised(normal), position);
    const bool isMoved = std::fabs(place.mShift) > kLeast || !(loco.mPosition == standing);
    loco.mPosition = standing;
    loco.mProbeMask = 0;
    if (!fits)
    {
        return false;
    }
    loco.mAction = LocomotionAction::ToProne;
    loco.mActionPosition = isMoved ? position : Vector3();
    loco.mActionDirection = loco.mProbeDirection;
    return true;
}

bool CanLieDownAt(CharacterLocomotion &loco, Vector3 &outPosition)
{
    constexpr f32 kLength = kAhead + kBehind;
    outPosition = {};
    loco.SetProbeDirection(-loco.mEntityForward);
    loco.mProbeMask = 0;
    const Vector3 &back = loco.mProbeDirection;
    Vector3 normal = kWorldUp;
    const f32 skin = gLocomotionTuning.mProbeSkin;
    ProbeDistance(loco.mPosition + kWorldUp * skin, 2 * skin, kWorldDown, 0, loco.mIgnoredBody, 0, &normal);
    const Vector3 way = BasisFromDirection(Normalised(normal), back).GetForward();
    f32 missing = BlockedLengthAlong(loco, kLength, back);
    f32 gap = 0;
    if (!GroundSupportAlong(loco, loco.mPosition, way, kLength, normal, &gap))
    {
        missing = std::fmax(missing, gap);
    }
    if (missing <= kLeast)
    {
        return true;
    }
    if (BlockedLengthAlong(loco, missing, -back) > 0 ||
        !GroundSupportAlong(loco, loco.mPosition, -way, missing, normal, nullptr))
    {
        return false;
    }
    outPosition = loco.mPosition - way * missing;
    return true;
}

void FallDown(ActorClient &character)
{
    if (CharacterLocomotion *loco = character.GetLocomotion())
    {
        loco->CacheLocomotionState();
        Vector3 place;
        loco->mAction = LocomotionAction::Incapacitated;
        loco->mActionPosition = CanLieDownAt(*loco, place) ? place : Vector3();
        loco->mActionDirection = -loco->mEntityForward;
        loco->CommitLocomotionAction(false);
    }
}
}
