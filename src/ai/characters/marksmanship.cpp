#include "ai/characters/marksmanship.h"

#include "ai/characters/character_controller.h"
#include "ai/perception/speech_events.h"
#include "ai/tasks/game_support.h"
#include "core/maths/curve.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/track_attribute.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void Marksmanship::Read(const Blueprint &character)
{
    const auto readPause = [&](NameHash least, NameHash most, NameHash curve, NameHash range)
    {
        return Pause{.mUsual = {GetBlueprintFloat(&character, least, 1), GetBlueprintFloat(&character, most, 2)},
                     .mCurve = GetBlueprintInt(&character, curve, 0),
                     .mRange = GetBlueprintFloat(&character, range, 100)};
    };
    mPause = readPause(0x34FDAA02, 0x9EDC4630, 0xF476934A, 0x88D3C97B);
    mMountedPause = readPause(0xF5B5D312, 0x5F946F40, 0x0301183A, 0x7FC6466B);

    constexpr NameHash kSharedByAll = 0x1AF03D73;
    if (const Blueprint *shared = FindBlueprint(kAiCategory, kSharedByAll))
    {
        const auto read = [shared](NameHash angle) // degrees, of the whole cone
        { return std::sin(GetBlueprintFloat(shared, angle, 10) * kPi / 360); };
        mClearCone = {read(0x3B06A3EC), read(0x9E0C64DA)};
    }
    const NameHash name = GetBlueprintInt(&character, ActorAttribute::kAiWeaponBlueprint, 0);
    const Blueprint *aim = FindBlueprint(kAiCategory, name);
    if (!aim)
    {
        return;
    }
    const Blueprint *rules = GetAIRulesBlueprint();
    const i32 firstShots = GetBlueprintInteger(aim, 0xEA6E5EE0, 3);
    const i32 ruled = firstShots + GetBlueprintInteger(rules, 0x3531D745, 0);
    mFirstShots = ruled < 0 ? firstShots : ruled;
    mFirstRange = GetBlueprintFloat(aim, AimAttribute::kFirstRange, 30);
    mHitChance = GetBlueprintFloat(aim, AimAttribute::kHitChance, 0.5f) *
                 GetBlueprintFloat(rules, AiRulesAttribute::kHitChance, 1);
    mCurveRange = GetBlueprintFloat(aim, AimAttribute::kCurveRange, 250);
    mCurve = GetBlueprintInt(aim, AimAttribute::kCurve, 0);
    mWarning = GetBlueprintFloat(aim, AimAttribute::kWarning, 0);
    mRecovery = std::max(GetBlueprintFloat(aim, 0xBAF220F1, 4), 2.0f);
    mHoldTime = GetBlueprintFloat(aim, 0x897804E0, 6);
    mSteepCosine = std::cos(GetBlueprintFloat(aim, 0xFAE157CE, 20) * kDegree);
    mFewestShots = GetBlueprintInteger(aim, 0xBF014A11, 3);
    mMostShots = GetBlueprintInteger(aim, 0xC4E4CFA3, 5);
}

void Marksmanship::FollowRules(const Blueprint &character)
{
    const i32 firstShots = mFirstShots;
    Read(character);
    mFirstShots = std::min(mFirstShots, firstShots);
}

Vector2 Marksmanship::GetBurstPause(bool isMountedGun, f32 distance) const
{
    if (mTakesItsTime && !isMountedGun)
    {
        return {mRecovery, mRecovery};
    }
    const Pause &pause = isMountedGun ? mMountedPause : mPause;
    const TrackAttribute *track = pause.mCurve ? FindBlueprintTrack(kActorCategory, pause.mCurve) : nullptr;
    const Vector2Track *curve = track ? track->GetTrack<Vector2>() : nullptr;
    const f32 range = pause.mRange != 0 ? pause.mRange : 100;
    return curve ? EvaluateCurve(*curve, ClampValue(distance / range, 0, 1)) : pause.mUsual;
}

void Marksmanship::DrawShotsBeforeMove()
{
    mShotsBeforeMove = RandomIntInRange(mFewestShots, std::max(mFewestShots, mMostShots));
}

bool Marksmanship::MayHit(f32 distance)
{
    mShotsBeforeMove -= mShotsBeforeMove > 0;
    if (mAlwaysMisses || (mFirstShots != 0 && distance > mFirstRange))
    {
        mFirstShots -= mTakesItsTime && mFirstShots > 0; // others never get used to the distance
        return false;
    }
    mFirstShots = 0;
    const FloatCurve *curve = mCurve ? FindBlueprintCurve(kAiCategory, mCurve) : nullptr;
    const f32 share = mCurveRange > 0 ? ClampValue(distance / mCurveRange, 0, 1) : 1;
    const f32 chance = ClampValue(mHitChance * (curve ? EvaluateCurve(*curve, share) : 1), 0, 100);
    return chance > 100 * RandomUnitFloat(GetThreadRandom());
}

/// A near miss, as seen from the shooter: above or beside the target, or into the ground if it is prone.
static Vector3 GetPointBeside(const Actor &target, const Vector3 &point, const Vector3 &origin)
{
    RandomState &random = GetThreadRandom();
    if (target.GetPosture() == Posture::Prone)
    {
        constexpr f32 kAbove = 0.8f, kWidth = 0.4f; // metres
        const auto draw = [&] { return (2 * RandomUnitFloat(random) - 1) * kWidth; };
        const f32 x = draw();
        return point + Vector3{x, -kAbove, draw()};
    }
    const f32 angle = kPi * (1 + RandomUnitFloat(random));
    return point + ToWorld(MatrixFromDirection(point - origin), {std::cos(angle), std::sin(angle), 0});
}

Vector3 ComputeAimDirection(CharacterAiController &controller, const Vector3 &origin)
{
    const bool hasMark = controller.mAim.mMark != kNoEntity;
    const EntityId id = hasMark ? controller.mAim.mMark : controller.GetCurrentTargetId();
    const Actor *target = FindActor(id);
    Vector3 point;
    if (target)
    {
        point = GetEntityUpperPoint(*target);
        if (!controller.mAim.MayHit(Length3(target->GetPosition() - origin)))
        {
            PlayAiSpeech(controller.GetActor(), AiSpeech::kMissed);
            if (!controller.mAim.mNearMisses.ChoosePoint(controller.GetActor().GetId(), origin, point))
            {
                point = GetPointBeside(*target, point, origin);
            }
        }
    }
    else if (!GetTargetPoint(id, point))
    {
        return controller.GetHostOrientation().GetForward();
    }
    return Normalised(point - controller.GetHostPosition(BoneName::kEyes));
}
}
