#include "game/moves/player/body_turn_limits.h"

#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"

#include <cmath>

namespace Kovra
{
/// From his feet to the rifle, with the place of the character between them.
static constexpr Bounds kLyingBody = {{-0.28f, 0.28f}, {-0.55f, -0.2f}, {-0.9f, 0.8f}};

bool IsProneBodyClear(const CharacterLocomotion &loco, const Vector3 &forward)
{
    return TestOrientedBoxSweep(
        kLyingBody, loco.mPosition, MatrixFromDirection(forward), 0, loco.mIgnoredBody, SweepWorld | SweepFixedBodies);
}

void LimitAimToBodyTurn(CharacterLocomotion &loco, Vector3 &direction)
{
    constexpr f32 kArmsAlone = 0.5f; // cosine: so far the body lies still
    const ActorClient &character = loco.GetOwner();
    loco.CacheLocomotionState();
    const Vector3 level = Normalised({direction.x, 0, direction.z});
    if (Dot3(level, loco.mEntityForward) < kArmsAlone && !IsProneBodyClear(loco, level))
    {
        direction = character.GetAimDirection();
    }
}

/// Room and ground where the body's end would come to.
static bool CanCrawl(const CharacterLocomotion &loco, const Vector3 &way)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 ahead = Dot3(way, loco.mEntityForward);
    const f32 length = std::fabs(ahead) * (ahead > 0 ? kLyingBody.z.mMax : -kLyingBody.z.mMin) +
                       std::sqrt(std::fmax(1 - ahead * ahead, 0)) * kLyingBody.x.mMax + tuning.mProbeSkin;
    constexpr f32 kChest = 0.35f; // above the ground
    const Vector3 start = loco.mPosition + kWorldUp * kChest;
    Vector3 normal;
    const bool isFree = ProbeDistance(start, length, way, 0, loco.mIgnoredBody) >= length;
    const f32 ground = ProbeDistance(
        start + way * length, kChest + tuning.mProneGroundReach, kWorldDown, 0, loco.mIgnoredBody, 0, &normal);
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
