#include "tests/together/rival.h"

#include "core/input/key_codes.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/moves/player/tagging.h"
#include "game/objects/controlled_zone.h"
#include "game/objects/pickup.h"
#include "game/weapons/firearm.h"
#include "physics/collision/ray_cast.h"
#include "platform/window/scripted_input.h"
#include "play/game_settings.h"
#include "tests/support/find_way.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kChest = 1.2f; // metres

Rival &GetRival()
{
    static Rival sRival;
    return sRival;
}

static f32 GetYaw(const Vector3 &direction)
{
    return std::atan2(direction.x, direction.z);
}

static f32 GetPitch(const Vector3 &direction)
{
    return std::asin(std::clamp(direction.y, -1.0f, 1.0f));
}

static bool CanSee(const ActorClient &me, const ActorClient &other)
{
    RayQuery query;
    query.mStart = me.GetPosition() + kWorldUp * 1.6f;
    query.mDirection = other.GetPosition() + kWorldUp * kChest - query.mStart;
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit;
    return !RayTestStaticWorld(query, hit);
}

const ActorClient *Rival::ChooseTarget() const
{
    constexpr f32 kFarthest = 110;
    const ActorClient &me = *FindLocalPlayerActor();
    const ActorClient *best = nullptr;
    f32 least = kFarthest;
    for (const ActorClient *other : GetActorClients())
    {
        const f32 distance = Length3(other->GetPosition() - me.GetPosition());
        if (other != &me && IsEnemyOf(me, *other) && other->IsAlive() && distance < least && CanSee(me, *other))
        {
            least = distance;
            best = other;
        }
    }
    return best;
}

/// Objects first, then the nearest player.
Vector3 Rival::ChooseGoal() const
{
    const ActorClient &me = *FindLocalPlayerActor();
    const i32 team = me.GetActorTeam();
    const PlayerInfoRecord *record = FindPlayerRecord(me.GetPlayerId());
    const bool hasTags = record && record->mScore.mOfModes[u32(ModeCounter::TagsInHand)] != 0;
    Vector3 goal = me.GetPosition();
    f32 least = 1e9f;
    for (const PickupObjectClient *pickup : GetPickupClients())
    {
        const PickupContent &content = pickup->GetContent();
        const bool isFlag = content.mKind == PickupKind::Flag, isOwn = i32(content.mTeam) == team;
        const bool isWanted = isFlag && (gGameSettings.mMode != GameMode::KeepTheFlag ? hasTags && isOwn
                                         : me.mFlags.mCarriesFlag                     ? isOwn
                                                                                      : !isOwn || !content.mIsAtHome);
        const bool isTag = content.mKind == PickupKind::Tag && !hasTags && content.mOwner != me.GetPlayerId();
        const f32 distance = Length3(pickup->GetPosition() - me.GetPosition());
        if (!pickup->IsTaken() && (isWanted || isTag) && distance < least)
        {
            least = distance;
            goal = pickup->GetPosition();
        }
    }
    for (const ClientObject *object : WalkClientObjects())
    {
        const auto *zone = object->GetClassId() == ControlledZone::kClass && gGameSettings.mMode == GameMode::Domination
                               ? static_cast<const ControlledZoneClient *>(object)
                               : nullptr;
        const f32 distance = zone ? Length3(zone->GetData().mPosition - me.GetPosition()) : least;
        if (zone && zone->GetOwner() != team && distance < least)
        {
            least = distance;
            goal = zone->GetData().mPosition;
        }
    }
    for (const ActorClient *other : GetActorClients())
    {
        const f32 distance = 200 + Length3(other->GetPosition() - me.GetPosition());
        if (other != &me && other->IsHostile() && other->IsAlive() && distance < least)
        {
            least = distance;
            goal = other->GetPosition();
        }
    }
    return goal;
}

/// Returns a friend who needs help, otherwise the first player, so that friends don't wait for each other. Null if he
/// plays alone.
const ActorClient *Rival::FindFriend() const
{
    const ActorClient &me = *FindLocalPlayerActor();
    const ActorClient *best = nullptr;
    const auto isBefore = [](const ActorClient &one, const ActorClient &other)
    {
        const bool isDown = one.GetPosture() == Posture::Down, isOtherDown = other.GetPosture() == Posture::Down;
        return isDown != isOtherDown ? isDown : one.GetPlayerId() < other.GetPlayerId();
    };
    for (const ActorClient *other : GetActorClients())
    {
        const bool isFriend = other != &me && other->GetPlayerId() != kNoEntity && !other->IsHostile();
        if (isFriend && other->IsAlive() && (!best || isBefore(*other, *best)))
        {
            best = other;
        }
    }
    return best;
}

/// There he would be shot, or keep his friend from shooting.
static bool IsInSightsOf(const ActorClient &companion)
{
    constexpr f32 kFarthest = 12, kAside = 1.2f; // metres
    const Vector3 way = FindLocalPlayerActor()->GetPosition() - companion.GetPosition();
    const f32 ahead = Dot3(way, companion.GetFacing());
    return ahead > 0 && ahead < kFarthest && Length3(way - companion.GetFacing() * ahead) < kAside;
}

void Rival::Accompany(const ActorClient *target)
{
    constexpr f32 kHand = 1.3f, kNear = 4, kDanger = 7, kFar = 30; // metres
    const ActorClient &me = *FindLocalPlayerActor();
    const ActorClient *companion = FindFriend();
    const f32 danger = target ? Length3(target->GetPosition() - me.GetPosition()) : 1000;
    const f32 distance = companion ? Length3(companion->GetPosition() - me.GetPosition()) : 0;
    const bool helps = companion && companion->GetPosture() == Posture::Down && danger > kDanger;
    Hold('E', helps && distance < kHand);
    if (companion && !mStays && !helps && IsInSightsOf(*companion))
    {
        // Beside the friend, who would block the way to a place behind.
        const Vector3 ahead = companion->GetFacing(), right = {ahead.z, 0, -ahead.x};
        const f32 side = Dot3(me.GetPosition() - companion->GetPosition(), right) < 0 ? -2.0f : 2.0f;
        WalkTo(companion->GetPosition() + right * side);
        return;
    }
    const bool goes = !mStays && companion && (helps ? distance > kHand * 0.8f : distance > (target ? kFar : kNear));
    WalkTo(goes ? companion->GetPosition() : me.GetPosition());
}

void Rival::Hold(u32 key, bool isDown)
{
    if (std::exchange(mKeys[key], isDown) != isDown)
    {
        FeedKey(key, isDown);
    }
}

void Rival::HoldButton(u32 button, bool isDown)
{
    if (std::exchange(mButtons[button], isDown) != isDown)
    {
        FeedMouseButton(button, isDown);
    }
}

void Rival::LetGo()
{
    for (const auto &[key, isDown] : std::map(mKeys))
    {
        Hold(key, false);
    }
    for (const auto &[button, isDown] : std::map(mButtons))
    {
        HoldButton(button, false);
    }
}

void Rival::TurnTo(const Vector3 &direction)
{
    constexpr f32 kRate = 5; // radians a second
    const ActorClient &me = *FindLocalPlayerActor();
    const Vector3 look = me.GetAimDirection();
    const f32 yaw = std::remainder(GetYaw(direction) - GetYaw(look), 2 * kPi);
    const f32 pitch = GetPitch(direction) - GetPitch(look);
    const f32 angle = std::hypot(yaw, pitch);
    const f32 step = std::min(angle, std::min(kRate, angle * 12 + 0.15f) * mSeconds);
    const f32 part = angle > 0 ? step / angle : 0;
    const f32 newYaw = GetYaw(look) + yaw * part, newPitch = std::clamp(GetPitch(look) + pitch * part, -1.3f, 1.3f);
    me.GetCharacterCamera()->SetCameraLookDirection(
        {std::sin(newYaw) * std::cos(newPitch), std::sin(newPitch), std::cos(newYaw) * std::cos(newPitch)});
}

void Rival::Fight(const ActorClient &target)
{
    constexpr f32 kReaction = 0.35f, kPause = 0.9f; // seconds
    const ActorClient &me = *FindLocalPlayerActor();
    const Item *item = me.GetCurrentWeapon();
    const auto *gun = item && item->GetKind() == ItemKind::Firearm ? static_cast<const Firearm *>(item) : nullptr;
    if (target.GetId() != mTarget)
    {
        mTarget = target.GetId();
        mSeenTime = mTime;
    }
    if (gun && gun->GetClipRounds() == 0 && mTime > mReloadTime + 4)
    {
        mReloadTime = mTime;
    }
    Hold('R', mTime < mReloadTime + 0.1f && mReloadTime > 0);
    HoldButton(1, true);
    const Vector3 way =
        Normalised(target.GetPosition() + kWorldUp * kChest + mAim - me.GetCharacterCamera()->mPosition);
    TurnTo(way);
    const bool isOnIt = Dot3(me.GetAimDirection(), way) > std::cos(0.01f);
    if (isOnIt && mTime > mSeenTime + kReaction && mTime > mTriggerTime + kPause)
    {
        mTriggerTime = mTime;
        const f32 width = mError * Length3(target.GetPosition() - me.GetPosition());
        mAim = {(RandomUnitFloat(mRandom) - 0.5f) * 2 * width, (RandomUnitFloat(mRandom) - 0.5f) * 2 * width, 0};
    }
    HoldButton(0, mTime < mTriggerTime + 0.1f);
}

void Rival::WalkTo(const Vector3 &goal)
{
    const Vector3 place = FindLocalPlayerActor()->GetPosition();
    if (mTime > mPlanTime + 2)
    {
        mPlanTime = mTime;
        std::vector<Vector3> way = FindWay(place, goal);
        const bool isBlocked = way.empty() && Length3(goal - place) > 3; // something stands there: as far as he knew
        if (!isBlocked)
        {
            mWay = std::move(way);
        }
    }
    while (!mWay.empty() && std::hypot(mWay[0].x - place.x, mWay[0].z - place.z) < 0.45f)
    {
        mWay.erase(mWay.begin());
    }
    if (mTime > mStuckTime + 1)
    {
        if (Length3(place - mStuckPlace) < 0.25f)
        {
            mAsideTime = mTime + 0.6f;
            mAside = -mAside; // there may be a wall on one side
        }
        mStuckTime = mTime;
        mStuckPlace = place;
    }
    Vector3 next = (mWay.empty() ? goal : mWay[0]) - place;
    next.y = 0;
    const bool isThere = Length3(next) < 0.3f;
    next = Normalised(next);
    next = mTime < mAsideTime ? Vector3{next.z, 0, -next.x} * mAside : next;
    const f32 side = std::remainder(GetYaw(next) - GetYaw(FindLocalPlayerActor()->GetAimDirection()), 2 * kPi);
    constexpr f32 kPart = 0.38f;
    Hold('W', !isThere && std::cos(side) > kPart);
    Hold('S', !isThere && std::cos(side) < -kPart);
    Hold('D', !isThere && std::sin(side) > kPart);
    Hold('A', !isThere && std::sin(side) < -kPart);
    Hold(kKeyLeftShift, !isThere && std::cos(side) > 0.9f);
    if (!isThere && mTarget == kNoEntity)
    {
        TurnTo(next);
    }
}

void Rival::Step(f32 seconds)
{
    mSeconds = seconds;
    mTime += seconds;
    mRandom.y = mRandom.x == ~0u ? mSeed * 7919 : mRandom.y;
    const ActorClient *me = FindLocalPlayerActor();
    const bool isAlive = me && me->IsAlive() && me->GetCharacterCamera();
    mDeaths += mWasAlive && !isAlive;
    mWasAlive = isAlive;
    if (!isAlive)
    {
        LetGo();
        mTarget = kNoEntity;
        mWay.clear();
        return;
    }
    const ActorClient *target = ChooseTarget();
    if (target)
    {
        Fight(*target);
    }
    else
    {
        mTarget = kNoEntity;
        HoldButton(0, false);
        HoldButton(1, false);
    }
    if (!IsAdversarialGame())
    {
        Accompany(target);
        return;
    }
    const bool stands = target && Length3(target->GetPosition() - me->GetPosition()) > 6 && !me->mFlags.mCarriesFlag;
    WalkTo(stands ? me->GetPosition() : ChooseGoal());
}
}
