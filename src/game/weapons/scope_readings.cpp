#include "game/weapons/scope_readings.h"

#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/characters/item_holder.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/wind.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static ScopeReadings sReadings;

const ScopeReadings &GetScopeReadings()
{
    return sReadings;
}

/// Stores a range, unless it is close to a known one.
static void AddRange(f32 range)
{
    constexpr NameHash kScopes = 0xA4A1F279, kLeastStep = 0xC34F627D; // metres
    const f32 least = GetBlueprintFloat(FindBlueprint(kTuningCategory, kScopes), kLeastStep, 0.5f);
    const Span<const f32> known = {sReadings.mRanges, sReadings.mRangeCount};
    const bool isKnown =
        std::any_of(known.begin(), known.end(), [&](f32 other) { return std::abs(other - range) < least; });
    if (!isKnown)
    {
        sReadings.mLast = sReadings.mRangeCount == 0 ? 0 : (sReadings.mLast + 1) % ScopeReadings::kMostRanges;
        sReadings.mRanges[sReadings.mLast] = range;
        sReadings.mRangeCount = std::min(sReadings.mRangeCount + 1, ScopeReadings::kMostRanges);
        sReadings.mReadingTime = gFrameTimer.mScaledTime;
    }
}

/// Simulates a bullet that does nothing. Returns how far it flew.
static f32 PredictShot(const Firearm &weapon)
{
    constexpr f32 kStep = 50; // metres
    const RenderView &view = GetCurrentView();
    const f32 range = weapon.GetShotRange();
    const EntityId shooter = weapon.GetHolder().GetOwnerId();
    Vector3 position = view.mPosition, direction = view.mOrientation.GetForward();
    f32 speed = weapon.GetTuning().mBulletSpeed, travelled = 0;
    sReadings.mHits = false;
    sReadings.mFlightTime = 0;
    while (!sReadings.mHits && travelled < range)
    {
        RayHit hit;
        const f32 before = speed;
        const f32 way =
            StepBullet(weapon, shooter, position, direction, std::min(kStep, range - travelled), speed, hit);
        travelled += way;
        sReadings.mFlightTime += way / before;
        sReadings.mHits = hit.HitSomething();
    }
    sReadings.mImpact = position;
    return travelled;
}

static f32 MeasureRange(const Firearm &weapon)
{
    const RenderView &view = GetCurrentView();
    RayQuery query;
    query.mStart = view.mPosition;
    query.mDirection = view.mOrientation.GetForward();
    query.mLength = weapon.GetShotRange();
    query.mIgnoredEntity = weapon.GetHolder().GetOwnerId();
    RayHit hit;
    CastRay(query, hit);
    return hit.mDistance;
}

void UpdateScopeReadings(const Firearm &weapon)
{
    const ActorClient *owner = weapon.GetHolder().GetActorClient();
    const PlayerController *controller = owner ? owner->GetPlayerController() : nullptr;
    if (!controller)
    {
        return;
    }
    const bool isScoped = controller->mViewMode == ViewMode::Scope;
    if (!isScoped && controller->mViewMode != ViewMode::Binoculars)
    {
        sReadings = {};
        return;
    }
    constexpr f32 kPause = 0.25f; // seconds between two readings
    const f32 flight = isScoped ? PredictShot(weapon) : 0;
    const Vector3 wind = IsWindEnabled() ? GetWindVector() : Vector3();
    sReadings.mCrosswind = Dot3(wind, GetCurrentView().mOrientation.GetRight());
    if (sReadings.mRangeCount > 0 && gFrameTimer.mScaledTime < sReadings.mReadingTime + kPause)
    {
        return;
    }
    const bool isStraight = !isScoped || gFrameTimer.mFrameCounter & 1;
    const f32 range = isStraight ? MeasureRange(weapon) : flight;
    if (range > 0 && range < weapon.GetShotRange())
    {
        AddRange(range);
    }
}
}
