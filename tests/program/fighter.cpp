#include "tests/program/fighter.h"

#include "data/characters/character_names.h"
#include "data/fort/cart.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "game/moves/player/player_step.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/pickup.h"
#include "game/objects/trap.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/weapons/firearm.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
static constexpr f32 kChest = 1.25f, kHead = 1.62f; // metres above the feet
static constexpr u32 kRifle = 0, kPistol = 1, kThirdGun = 2;
static constexpr NameHash kSatchel = HashName("satchel");
static Fighter *sFighter = nullptr;
static void (*sShowHit)(const ActorClient &, const DamageRecord &) = nullptr;

std::string GetEnemyName(const Actor &actor)
{
    for (const char *name : {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain", "Wrecker", "Sleeper"})
    {
        const NameHash hash = HashName(name);
        for (const char *ending : {"", kAttackerEnding, ".Ford", ".Sawmill", ".Quarry", ".Pass", ".Road"})
        {
            if (actor.mBlueprintName == HashNameContinue(hash, ending))
            {
                return name;
            }
        }
    }
    const NameHash buried = HashNameContinue(HashName(CharacterName::kBuried), kAttackerEnding);
    return actor.mBlueprintName == buried ? "Drudge" : "nobody";
}

bool IsFriend(const Actor &actor)
{
    const Actor *me = FindActor(FindLocalCharacter());
    return me && me->GetTeam() != 0 && me->GetTeam() == actor.GetTeam();
}

static Vector3 Above(const Vector3 &place, f32 height)
{
    return place + kWorldUp * height;
}

bool IsClear(const Vector3 &from, const Vector3 &to)
{
    RayQuery query;
    query.mStart = from;
    query.mDirection = to - from;
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit;
    return !RayTestStaticWorld(query, hit);
}

static bool IsBehindVehicle(const Vector3 &eye, const Vector3 &place)
{
    RayQuery query;
    query.mStart = eye;
    query.mDirection = place - eye;
    query.mLength = NormaliseVector3(query.mDirection);
    query.mIgnoredEntity = FindLocalCharacter();
    RayHit hit;
    CastRay(query, hit);
    return FindVehicle(hit.mEntity) != nullptr;
}

static f32 GetYaw(const Vector3 &direction)
{
    return std::atan2(direction.x, direction.z);
}

static f32 GetPitch(const Vector3 &direction)
{
    return std::asin(std::clamp(direction.y, -1.0f, 1.0f));
}

static std::string Print(const char *format, auto... values)
{
    char text[256];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

static std::string Print(const Vector3 &place)
{
    return Print("(%.0f %.0f %.0f)", double(place.x), double(place.z), double(-place.y));
}

static bool IsReady(u32 objective)
{
    const Objective *found = GetObjectives().FindClassInstance(objective);
    return found && found->mContent.mState == ObjectiveState::Ready;
}

Fighter::Fighter(GameDriver &game, const FighterSkill &skill, std::vector<FighterPost> posts)
    : mGame(game), mSkill(skill), mPosts(std::move(posts))
{
    mRandom.y = skill.mSeed * 7919;
    sFighter = this;
    sShowHit = gCharacterHooks.mShowHit;
    gCharacterHooks.mShowHit = NoteHit;
}

Fighter::~Fighter()
{
    gCharacterHooks.mShowHit = sShowHit;
    sFighter = nullptr;
}

void Fighter::BeginAgain()
{
    mSeen.clear();
    mTarget = kNoEntity;
    mWay.clear();
    mHasGoal = mIsHiding = mIsAtPost = false;
    mPlanTime = -10;
    for (auto &[key, isDown] : mKeys)
    {
        isDown = false;
        SendKey(key, false);
    }
    for (const auto &[button, isDown] : mButtons)
    {
        SendButton(button, false);
    }
    mKeys.clear();
    mButtons.clear();
}

void Fighter::Note(const std::string &what)
{
    const std::string line =
        Print("%5.0f s ", double(mTime)) + Print("%3.0f ", double(GetHealth())) + Print(GetPlace()) + " " + what + "\n";
    mLog += line;
    if (mIsTalkative)
    {
        std::fputs(line.c_str(), stdout);
        std::fflush(stdout);
    }
}

void Fighter::NoteHit(const ActorClient &victim, const DamageRecord &record)
{
    sShowHit(victim, record);
    Fighter &self = *sFighter;
    if (record.mAmount <= 0)
    {
        return;
    }
    if (victim.GetId() != FindLocalCharacter())
    {
        const Actor *struck = record.mInstigator == FindLocalCharacter() ? FindActor(victim.GetId()) : nullptr;
        if (struck)
        {
            self.Note("hits " + GetEnemyName(*struck) +
                      Print(" for %.0f, %.0f m away",
                            double(record.mAmount),
                            double(Length3(struck->GetPosition() - self.GetPlace()))));
        }
        return;
    }
    const Actor *attacker = FindActor(record.mInstigator);
    const std::string name = attacker ? GetEnemyName(*attacker) : "something";
    self.mHurtBy[name] += record.mAmount;
    self.mLastHit = name;
    std::string from = "?";
    if (attacker)
    {
        const Seen seen = self.mSeen[attacker->GetId()];
        from = Print(attacker->GetPosition()) +
               Print(" %.0f m away, ", double(Length3(attacker->GetPosition() - self.GetPlace()))) +
               (seen.mLast < 0 ? "never seen" : Print("seen %.1f s ago", double(self.mTime - seen.mLast)));
        self.mSeen[attacker->GetId()].mIsNoticed = true; // he turns round
        self.mSeen[attacker->GetId()].mLast = self.mTime;
    }
    const Item *weapon = victim.GetCurrentWeapon();
    self.Note(Print("hit for %.0f by ", double(record.mAmount)) + name + " at " + from +
              Print(", has %d with %u", weapon ? weapon->mClassCode : -1, weapon ? weapon->GetUnits() : 0) +
              (IsReloadingWeapon(victim) ? ", loads" : ""));
}

f32 Fighter::Draw(f32 width)
{
    return (RandomUnitFloat(mRandom) + RandomUnitFloat(mRandom) + RandomUnitFloat(mRandom) - 1.5f) * 1.4f * width;
}

Vector3 Fighter::GetPlace() const
{
    const ActorClient *me = FindLocalPlayerActor();
    return me ? me->GetPosition() : Vector3();
}

/// place: may be an object on a table.
bool Fighter::IsAt(const Vector3 &place, f32 radius) const
{
    const Vector3 left = place - GetPlace();
    return std::hypot(left.x, left.z) < radius && std::fabs(left.y) < 1.5f;
}

f32 Fighter::GetHealth() const
{
    const Actor *me = FindActor(FindLocalCharacter());
    return me ? me->GetHealth() : 0;
}

// Input

void Fighter::Hold(u32 key, bool isDown)
{
    if (mKeys[key] != isDown)
    {
        mKeys[key] = isDown;
        SendKey(key, isDown);
    }
}

void Fighter::HoldButton(u32 button, bool isDown)
{
    if (mButtons[button] != isDown)
    {
        mButtons[button] = isDown;
        SendButton(button, isDown);
    }
}

void Fighter::SendKey(u32 key, bool isDown)
{
    FeedKey(key, isDown);
}

void Fighter::SendButton(u32 button, bool isDown)
{
    FeedMouseButton(button, isDown);
}

/// The key is released in the next frame.
void Fighter::Press(u32 key)
{
    Hold(key, true);
    mPressTime = mTime;
}

void Fighter::Crouch(bool isCrouched)
{
    const ActorClient &me = *FindLocalPlayerActor();
    if (me.IsCrouched() != isCrouched && mTime > mCrouchTime + 0.7f)
    {
        Press('C');
        mCrouchTime = mTime;
    }
}

// Sight

bool Fighter::CanSee(const Actor &actor) const
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Vector3 eye = Above(me.GetPosition(), me.IsCrouched() ? 1.1f : 1.65f);
    const auto isSeen = [&](f32 height)
    {
        const Vector3 point = Above(actor.GetPosition(), height);
        return IsClear(eye, point) && !IsBehindVehicle(eye, point);
    };
    return isSeen(kChest) || isSeen(kHead);
}

void Fighter::LookAround()
{
    constexpr f32 kInterval = 0.1f, kFarthest = 115, kWidth = 0.6f; // radians to each side
    if (mTime < mLookTime + kInterval)
    {
        return;
    }
    mLookTime = mTime;
    const ActorClient &me = *FindLocalPlayerActor();
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer != kNoEntity || actor->GetHealth() <= 0 || actor->IsDown() || IsFriend(*actor))
        {
            continue;
        }
        const Vector3 way = actor->GetPosition() - me.GetPosition();
        const f32 distance = Length3(way);
        const f32 aside = std::fabs(std::remainder(GetYaw(way) - GetYaw(me.GetAimDirection()), 2 * kPi));
        Seen &seen = mSeen[actor->GetId()];
        const bool isHeard = distance < 5; // behind him
        if (distance > kFarthest || (aside > kWidth && !isHeard && !seen.mIsNoticed) || !CanSee(*actor))
        {
            if (mTime > seen.mLast + 6)
            {
                seen.mSince = -1;
                seen.mIsNoticed = false;
            }
            continue;
        }
        seen.mSince = seen.mSince < 0 ? mTime : seen.mSince;
        seen.mLast = mTime;
        const f32 takes = mSkill.mReaction + distance / 100 + (aside > kWidth ? 0.4f : 0);
        seen.mIsNoticed = seen.mIsNoticed || mTime >= seen.mSince + takes;
    }
}

Actor *Fighter::ChooseTarget()
{
    Actor *best = nullptr;
    f32 least = 1e9f;
    for (Actor *actor : GetActors())
    {
        const auto seen = mSeen.find(actor->GetId());
        if (actor->mPlayer != kNoEntity || actor->GetHealth() <= 0 || actor->IsDown() || seen == mSeen.end() ||
            !seen->second.mIsNoticed || mTime > seen->second.mLast + 0.3f)
        {
            continue;
        }
        const f32 distance = Length3(actor->GetPosition() - GetPlace());
        const std::string name = GetEnemyName(*actor);
        const bool isShooting = name == "Rifleman" || name == "Marksman";
        f32 worth = distance * (isShooting ? 0.5f : 1) * (actor->GetId() == mTarget ? 0.7f : 1);
        worth = name == "Fuse" ? worth * 0.5f : worth;
        if (worth < least)
        {
            least = worth;
            best = actor;
        }
    }
    return best;
}

/// Counts kills by himself and by others, by distance.
void Fighter::CountDead()
{
    for (auto &[id, seen] : mSeen)
    {
        const Actor *actor = FindActor(id);
        if (!seen.mIsDead && actor && actor->GetHealth() <= 0)
        {
            seen.mIsDead = true;
            if (seen.mLast >= 0)
            {
                ++mKills;
                Note("killed " + GetEnemyName(*actor) +
                     Print(" %.0f m away", double(Length3(actor->GetPosition() - GetPlace()))));
            }
        }
    }
}

// Goals

void Fighter::Use(const Vector3 &place, f32 radius, bool isUsing)
{
    if (!mHasGoal || Length3(place - mGoal) > 0.5f)
    {
        mPlanTime = -10;
    }
    mGoal = place;
    mGoalRadius = radius;
    mIsGoalUsed = isUsing;
    mHasGoal = true;
}

/// Fetches the nearest ammo that he can take if he is short of it.
bool Fighter::FetchRounds(f32 farthest)
{
    const ActorClient &me = *FindLocalPlayerActor();
    const auto isShort = [&](u32 gun)
    {
        Item *item = me.GetInventoryWeapon(gun);
        const Firearm *firearm = item ? static_cast<Firearm *>(item) : nullptr;
        const AmmoRecord *rounds = firearm ? firearm->GetWeaponAmmoRecord() : nullptr;
        return !rounds || rounds->GetCount() + firearm->GetClipRounds() < 2 * firearm->GetTuning().mClipCapacity;
    };
    const bool isRifleShort = isShort(kRifle), isGunShort = isShort(kThirdGun);
    if (!isRifleShort && !isGunShort)
    {
        return false;
    }
    const GamePhysicalObject *best = nullptr;
    f32 least = farthest;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        if (!object->IsKindOf(PickupObject::kClass))
        {
            continue;
        }
        const PickupContent &content = static_cast<const PickupObject *>(object)->GetContent();
        const bool isForRifle = content.mMatch == HashName("rifle");
        const bool isGun = content.mKind == PickupKind::Weapon && !me.GetInventoryWeapon(kThirdGun);
        if (static_cast<const PickupObject *>(object)->IsTaken() || mOutOfReach.count(object->GetId()) ||
            !(isGun || (content.mKind == PickupKind::Rounds && (isForRifle ? isRifleShort : isGunShort))))
        {
            continue;
        }
        if (!isGun && !isForRifle &&
            (!me.GetInventoryWeapon(kThirdGun) || me.GetInventoryWeapon(kThirdGun)->GetId() != content.mMatch))
        {
            continue;
        }
        const Vector3 way = object->GetPosition() - GetPlace();
        const f32 distance = Length3(way) + 3 * std::fabs(way.y);
        if (distance < least)
        {
            least = distance;
            best = object;
        }
    }
    if (!best)
    {
        return false;
    }
    const f32 patience = std::max(10.0f, farthest / 3); // seconds, with the way there
    mFetchTime = best->GetId() == mFetched ? mFetchTime + kFrame : 0;
    mFetched = best->GetId();
    if (mFetchTime > patience)
    {
        mOutOfReach.insert(mFetched);
    }
    Use(best->GetPosition(), 0.8f, true);
    return true;
}

bool Fighter::HasRifleRounds() const
{
    Item *item = FindLocalPlayerActor()->GetInventoryWeapon(kRifle);
    const Firearm *rifle = item ? static_cast<Firearm *>(item) : nullptr;
    const AmmoRecord *rounds = rifle ? rifle->GetWeaponAmmoRecord() : nullptr;
    return rifle && rifle->GetClipRounds() + (rounds ? rounds->GetCount() : 0) > 0;
}

void Fighter::HuntSleepers()
{
    const Actor *nearest = nullptr;
    f32 least = 1e9f;
    for (const Actor *actor : GetActors())
    {
        const f32 distance = Length3(actor->GetPosition() - GetPlace());
        if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0 && distance < least &&
            (actor->mSpawner == 2300 || distance < 25))
        {
            least = distance;
            nearest = actor;
        }
    }
    if (nearest)
    {
        Use(nearest->GetPosition(), CanSee(*nearest) ? 12 : 2, false);
    }
}

bool Fighter::HelpFriend()
{
    constexpr f32 kFarthest = 60; // metres
    for (const ActorClient *other : GetActorClients())
    {
        if (other != FindLocalPlayerActor() && other->GetPlayerId() != kNoEntity && other->IsAlive() &&
            other->GetPosture() == Posture::Down && mTime > mNearTime + 1 &&
            Length3(other->GetPosition() - GetPlace()) < kFarthest)
        {
            mIsAtPost = mHasMark = false;
            Use(other->GetPosition(), 1.2f, true);
            return true;
        }
    }
    return false;
}

const Trap *FindSatchel(f32 north)
{
    const Trap *satchel = nullptr;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        const bool isThere = object->GetClassId() == Trap::kClass && object->GetPosition().z < north;
        satchel = isThere ? static_cast<const Trap *>(object) : satchel;
    }
    return satchel;
}

/// The item stays in the inventory after the last one is used.
bool Fighter::HasSatchel() const
{
    const Item *satchel = FindLocalPlayerActor()->GetItemHolder()->FindItem(kSatchel);
    return satchel && !satchel->IsEmpty();
}

void Fighter::LaySatchel(const Vector3 &place, f32 radius)
{
    Use(place, radius, false);
    const Item *item = FindLocalPlayerActor()->GetSelectedItem();
    if (IsAt(place, 2 * radius) && item && item->GetId() == kSatchel)
    {
        Press('G'); // in each frame: he holds it
    }
    else if (IsAt(place, 2 * radius) && mTime > mHealTime + 0.6f)
    {
        mHealTime = mTime;
        Press('F');
    }
}

/// Takes the satchel from the hall, lays it into the tunnel's mouth, and shoots it from the last vault.
void Fighter::BuryTunnel()
{
    const auto isAt = [&](const Vector3 &place) { return Length3(GetPlace() - place) < 1.2f; };
    if (const Trap *satchel = FindSatchel())
    {
        constexpr Vector3 kVault = At(-9.4f, 9.6f, -3.2f);
        Use(kVault, 0.8f, false);
        mHasMark = isAt(kVault);
        mMark = satchel->GetPosition();
    }
    else if (HasSatchel())
    {
        LaySatchel(At(0.7f, 10.1f, -3.2f), 0.6f);
    }
    else
    {
        Use(At(-4.3f, 9.2f, 0), 0.8f, true);
    }
}

/// Returns false if there is nothing to close, or enemies have to be fought first.
bool Fighter::ShutWays()
{
    constexpr Vector3 kArch = At(0, -13, 0);
    constexpr f32 kTowerFloor = 10; // metres: above it he first fights whoever is near
    const bool isInTower = -GetPlace().y > kTowerFloor;
    mIsAtBrake = Length3(GetPlace() - kArch) < 3;
    if (!mSkill.mShutsWays || (isInTower && mTime < mNearTime + 2))
    {
        return false;
    }
    const auto isShown = [](u32 station)
    { return GetObjectiveMarkers().FindClassInstance(GetMarkerId(HoldGateObjective, station))->IsActive(); };
    const bool isDownThere = GetPlace().y > 1, hasSatchel = HasSatchel();
    if (IsReady(HoldGateObjective) && (isShown(0) || isShown(1)) && !isDownThere && !hasSatchel)
    {
        Use(kArch, 0.7f, true); // from there he shoots through the bars, too
        return true;
    }
    if (IsReady(TunnelAttackObjective))
    {
        BuryTunnel();
        return true;
    }
    return false;
}

/// Finds the powder cart as soon as it is visible from his post.
static bool FindCart(const Vector3 &eye, Vector3 &outPlace)
{
    const ContainerEntity *cart = IsReady(StopCartObjective) ? FindContainer(kCartId) : nullptr;
    outPlace = cart ? Above(cart->GetPlace(), 0.7f) : Vector3();
    return cart && IsClear(eye, outPlace);
}

/// Lights the lamp when it is out. Otherwise stays at his post, unless a way in has to be closed.
void Fighter::Defend()
{
    mIsAtPost = false;
    if (FindSatchel() && GetPlace().y > 1)
    {
        BuryTunnel(); // he is down there: a shot, and it is done
        return;
    }
    for (u32 loss = 0; loss < 8; ++loss)
    {
        if (IsReady(FirstRelightObjective + loss))
        {
            Use(At(14, 17.4f, 17), 1, true);
            return;
        }
    }
    if (ShutWays() || (mTime > mNearTime + 3 && FetchRounds(16)))
    {
        return;
    }
    const FighterPost &post = mPosts[mPost % mPosts.size()];
    Use(post.mPlace, 0.6f, false);
    mIsAtPost = Length3(GetPlace() - post.mPlace) < 1.2f;
    mHasMark = mIsAtPost && FindCart(Above(GetPlace(), 1.65f), mMark);
}

void Fighter::Plan()
{
    mIsAtPost = mIsAtBrake = mHasMark = false;
    if (IsReady(HoldLampObjective) && GetObjectives().FindClassInstance(HoldLampObjective)->IsTimerRunning())
    {
        Defend();
    }
    else if (IsReady(CarryOilObjective))
    {
        Use(At(14.6f, 17, 17), 1, true);
    }
    else if (mTime > mLastSeenTime + 3 && FetchRounds())
    {
    }
    else if (IsReady(FindOilObjective))
    {
        Use(At(-2, 13.3f, -3.2f), 0.8f, true);
    }
    else if (IsReady(ClearYardObjective))
    {
        HuntSleepers();
    }
    else
    {
        Use(At(0, -12.5f, 0), 1, false);
    }
}

/// Hides nearby, out of sight of all enemies that he knows.
void Fighter::Hide()
{
    std::vector<Vector3> eyes;
    for (const auto &[id, seen] : mSeen)
    {
        const Actor *actor = FindActor(id);
        if (actor && actor->GetHealth() > 0 && seen.mIsNoticed && mTime < seen.mLast + 5 && eyes.size() < 5)
        {
            eyes.push_back(Above(actor->GetPosition(), kHead));
        }
    }
    f32 least = 1e9f;
    mHidingPlace = GetPlace();
    for (u32 i = 0; i < GetNavNodeCount(); ++i)
    {
        const Vector3 &place = GetNavNode(i)->mPosition;
        const f32 distance = Length3(place - GetPlace()) + 4 * std::fabs(place.y - GetPlace().y);
        const auto isSeen = [&](const Vector3 &eye)
        { return Length3(place - eye) < 5 || IsClear(eye, Above(place, 0.8f)); };
        if (distance < 14 && distance < least && std::none_of(eyes.begin(), eyes.end(), isSeen))
        {
            least = distance;
            mHidingPlace = place;
        }
    }
    mIsHiding = true;
    mHideTime = mTime;
}

void Fighter::Heal()
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Item *item = me.GetSelectedItem();
    if (mTime < mHealTime + 0.6f)
    {
        return;
    }
    mHealTime = mTime;
    if (me.GetItemHolder()->FindItem(HashName("bandage")))
    {
        Press(item && item->GetId() == HashName("bandage") ? 'G' : 'F');
    }
}

// Movement

/// Returns whether there is ground, which can be an object such as the bridge, and nothing in the way.
bool Fighter::IsFree(const Vector3 &direction) const
{
    const Vector3 chest = Above(GetPlace(), 1), next = chest + direction * 1.3f;
    RayQuery query = {.mStart = next, .mDirection = kWorldDown, .mLength = 1.9f};
    query.mIgnoredEntity = FindLocalCharacter();
    RayHit ground;
    CastRay(query, ground);
    return IsClear(chest, next) && ground.HitSomething();
}

/// Retreats while shooting, and avoids corners.
void Fighter::BackOff(const Vector3 &from)
{
    Vector3 best;
    f32 farthest = 0;
    for (u32 i = 0; i < 12; ++i)
    {
        const Vector3 way = {std::sin(0.5236f * f32(i)), 0, std::cos(0.5236f * f32(i))};
        f32 room = 0;
        for (f32 step = 1; step <= 5 && IsClear(Above(GetPlace(), 1), Above(GetPlace(), 1) + way * step); ++step)
        {
            room = step;
        }
        const f32 worth = Length3(GetPlace() + way * 1.3f - from) + 0.35f * room;
        if (worth > farthest && IsFree(way))
        {
            farthest = worth;
            best = way;
        }
    }
    Walk(best, false);
}

void Fighter::Walk(const Vector3 &direction, bool isSprinting)
{
    const bool isWalking = Length3(direction) > 0.01f && (!mIsHiding || IsFree(direction) || mTarget == kNoEntity);
    const f32 side = std::remainder(GetYaw(direction) - GetYaw(FindLocalPlayerActor()->GetAimDirection()), 2 * kPi);
    constexpr f32 kPart = 0.38f;
    Hold('W', isWalking && std::cos(side) > kPart);
    Hold('S', isWalking && std::cos(side) < -kPart);
    Hold('D', isWalking && std::sin(side) > kPart);
    Hold('A', isWalking && std::sin(side) < -kPart);
    Hold(kKeyLeftShift, isWalking && isSprinting && std::cos(side) > 0.9f);
}

std::vector<Vector3> Fighter::PlanWay(const Vector3 &goal) const
{
    return FindWay(GetPlace(), goal);
}

void Fighter::FollowWay()
{
    const Vector3 place = GetPlace();
    const Vector3 goal = mIsHiding ? mHidingPlace : mGoal;
    const f32 radius = mIsHiding ? 0.5f : mGoalRadius;
    if (IsAt(goal, radius) || (!mHasGoal && !mIsHiding))
    {
        mWay.clear();
        mPlanTime = -10;
        Walk({}, false);
        return;
    }
    if (mTime > mPlanTime + 2)
    {
        mPlanTime = mTime;
        mWay = PlanWay(goal);
    }
    while (!mWay.empty() && std::hypot(mWay[0].x - place.x, mWay[0].z - place.z) < 0.45f)
    {
        mWay.erase(mWay.begin());
    }
    Vector3 next = (mWay.empty() ? goal : mWay[0]) - place;
    next.y = 0;
    next = Normalised(next);
    if (mTime > mStuckTime + 1)
    {
        const bool isStuck = Length3(place - mStuckPlace) < 0.25f;
        mStuckCount = isStuck ? mStuckCount + 1 : 0;
        mStuckTime = mTime;
        mStuckPlace = place;
        if (isStuck)
        {
            mSidestepTime = mTime + 0.6f;
            mSidestepsRight = !mSidestepsRight;
            mPlanTime = -10;
        }
        if (mStuckCount == 8)
        {
            Note("is stuck on his way to " + Print(goal));
        }
        mDownTime = mStuckCount > 5 ? mTime + 4 : mDownTime; // off a roof
    }
    if (mTime < mDownTime)
    {
        next = Normalised(Vector3{-place.x, 0, -place.z});
    }
    else if (mTime < mSidestepTime)
    {
        next = mSidestepsRight ? Vector3{next.z, 0, -next.x} : Vector3{-next.z, 0, next.x};
    }
    Walk(next, mTarget == kNoEntity);
    if (mTarget == kNoEntity)
    {
        const Vector3 ahead = mWay.empty() ? goal : mWay[std::min<size_t>(1, mWay.size() - 1)];
        Vector3 look = Normalised(ahead - place);
        look.y *= 0.7f;
        TurnTo(Normalised(look), mSkill.mTurnRate * 0.7f);
    }
}

// Aiming and weapons

void Fighter::TurnTo(const Vector3 &direction, f32 rate)
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Vector3 look = me.GetAimDirection();
    const f32 yaw = std::remainder(GetYaw(direction) - GetYaw(look), 2 * kPi);
    const f32 pitch = GetPitch(direction) - GetPitch(look);
    const f32 angle = std::hypot(yaw, pitch);
    // Fast while it is far, and slower the nearer it comes.
    const f32 step = std::min(angle, std::min(rate, angle * 12 + 0.15f) * kFrame);
    const f32 part = angle > 0 ? step / angle : 0;
    Turn(yaw * part, pitch * part);
}

void Fighter::Turn(f32 yaw, f32 pitch)
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Vector3 look = me.GetAimDirection();
    const f32 newYaw = GetYaw(look) + yaw, newPitch = std::clamp(GetPitch(look) + pitch, -1.3f, 1.3f);
    const Vector3 now = {
        std::sin(newYaw) * std::cos(newPitch), std::sin(newPitch), std::cos(newYaw) * std::cos(newPitch)};
    me.GetCharacterCamera()->SetCameraLookDirection(now);
}

void Fighter::ChooseWeapon(f32 distance)
{
    const ActorClient &me = *FindLocalPlayerActor();
    const auto count = [&](u32 gun, bool isAll)
    {
        Item *item = me.GetInventoryWeapon(gun);
        const Firearm *firearm = item ? static_cast<Firearm *>(item) : nullptr;
        const AmmoRecord *rounds = firearm ? firearm->GetWeaponAmmoRecord() : nullptr;
        return firearm ? firearm->GetClipRounds() + (isAll && rounds ? rounds->GetCount() : 0) : 0;
    };
    const Item *third = me.GetInventoryWeapon(kThirdGun);
    const f32 reach = third && third->GetId() == HashName("shotgun") ? 12.0f : 22.0f;
    u32 wanted = kRifle;
    if (distance < reach)
    {
        // Prefers loaded weapons, then those that can be loaded.
        wanted = count(kThirdGun, false)                 ? kThirdGun
                 : distance < 9 && count(kPistol, false) ? kPistol
                 : distance > 9 && count(kRifle, false)  ? kRifle
                 : count(kThirdGun, true)                ? kThirdGun
                 : count(kPistol, true) && distance < 12 ? kPistol
                                                         : kRifle;
    }
    wanted = wanted == kRifle && !count(kRifle, true) ? kPistol : wanted;
    TakeWeapon(wanted);
}

void Fighter::TakeWeapon(u32 gun)
{
    const Item *now = FindLocalPlayerActor()->GetCurrentWeapon();
    if (mTime > mSwitchTime + 1.5f && (!now || now->mClassCode != i32(gun)))
    {
        mSwitchTime = mTime;
        Press('1' + gun);
    }
}

void Fighter::Fire(Actor &target, f32 aside)
{
    const ActorClient &me = *FindLocalPlayerActor();
    Item *item = me.GetCurrentWeapon();
    const f32 distance = Length3(target.GetPosition() - me.GetPosition());
    const bool isOnIt = aside < std::max(0.012f, 0.2f / distance); // he is wide from near by
    mSteadyTime = isOnIt ? mSteadyTime + kFrame : 0;
    const bool isAutomatic = item && item->IsAutomatic();
    const bool isPulled = mSteadyTime > 0.1f && mTime > mTriggerTime + (isAutomatic ? 0 : 0.28f);
    if (isPulled && !mButtons[0])
    {
        mTriggerTime = mTime;
    }
    HoldButton(0, isPulled && (isAutomatic || mTime == mTriggerTime));
}

/// Raises the gun, with the scope for distant targets. Returns true while he looks through it.
bool Fighter::UseScope(f32 distance)
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Item *gun = me.GetCurrentWeapon();
    const bool isScoped = me.GetPlayerController()->mViewMode == ViewMode::Scope, isLoading = IsReloadingWeapon(me);
    const bool wantsScope = gun && gun->mClassCode == i32(kRifle) && distance > 16;
    HoldButton(1, distance > 4 && !isLoading);
    if (wantsScope != isScoped && mTime > mPressTime + 0.5f && !isLoading && mButtons[1])
    {
        HoldButton(2, true);
        mPressTime = mTime;
    }
    return isScoped;
}

void Fighter::ShootAtMark()
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Vector3 way = mMark - me.GetCharacterCamera()->mPosition;
    const Item *gun = me.GetCurrentWeapon();
    TakeWeapon(Length3(way) > 16 && HasRifleRounds() ? kRifle : kPistol);
    UseScope(Length3(way));
    TurnTo(Normalised(way), mSkill.mTurnRate * 0.4f);
    const bool isOnIt = Dot3(me.GetAimDirection(), Normalised(way)) > 0.99999f;
    HoldButton(0, isOnIt && !mWaitsForMark && std::fmod(mTime, 0.7f) < 0.1f);
    if (gun && gun->GetUnits() == 0 && mTime > mReloadTime + 1.5f)
    {
        mReloadTime = mTime;
        Press('R');
    }
}

void Fighter::Aim(Actor *target)
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Item *item = me.GetCurrentWeapon();
    const Firearm *gun = item && item->GetKind() == ItemKind::Firearm ? static_cast<const Firearm *>(item) : nullptr;
    if (gun && gun->GetClipRounds() < mRounds && mRounds - gun->GetClipRounds() < 3)
    {
        mShots += mRounds - gun->GetClipRounds();
    }
    mRounds = gun ? gun->GetClipRounds() : 0;
    const bool isLoading = IsReloadingWeapon(me);
    if (!target && mHasMark)
    {
        ShootAtMark();
        return;
    }
    if (!target)
    {
        HoldButton(0, false);
        HoldButton(1, false);
        mSteadyTime = 0;
        if (gun && !isLoading && mTime > mReloadTime + 1.5f && mTime > mLastSeenTime + 0.8f &&
            gun->GetClipRounds() * 4 < gun->GetTuning().mClipCapacity * 3 && gun->CanReload())
        {
            mReloadTime = mTime;
            Press('R');
        }
        return;
    }
    const f32 distance = Length3(target->GetPosition() - me.GetPosition());
    if (target->GetId() != mTarget)
    {
        mTarget = target->GetId();
        mTargetTime = mTime;
        const Vector3 way = Normalised(target->GetPosition() - me.GetPosition());
        const f32 turn = std::fabs(std::remainder(GetYaw(way) - GetYaw(me.GetAimDirection()), 2 * kPi));
        mError = {Draw(0.02f + 0.08f * turn), Draw(0.02f + 0.03f * turn), 0};
    }
    ChooseWeapon(distance);
    if (gun && gun->GetClipRounds() == 0 && !isLoading && mTime > mReloadTime + 1.5f)
    {
        mReloadTime = mTime;
        Press('R');
    }
    const bool isScoped = UseScope(distance);
    const f32 rest = isScoped ? mSkill.mScopedError : mSkill.mError;
    const f32 fade = kFrame / 0.25f;
    mError.x += -mError.x * fade + Draw(rest * std::sqrt(2 * fade));
    mError.y += -mError.y * fade + Draw(rest * std::sqrt(2 * fade));
    const bool isChestHidden = !IsClear(me.GetCharacterCamera()->mPosition, Above(target->GetPosition(), kChest));
    const Vector3 point = Above(target->GetPosition(), isChestHidden ? kHead : kChest + (isScoped ? 0.2f : 0));
    const Vector3 way = Normalised(point - me.GetCharacterCamera()->mPosition);
    const f32 yaw = GetYaw(way) + mError.x, pitch = std::clamp(GetPitch(way) + mError.y, -1.3f, 1.3f);
    const Vector3 wanted = {std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)};
    TurnTo(wanted, isScoped ? mSkill.mTurnRate * 0.4f : mSkill.mTurnRate);
    const Vector3 look = me.GetAimDirection();
    Fire(*target, std::acos(std::clamp(Dot3(look, wanted), -1.0f, 1.0f)));
}

bool Fighter::Step()
{
    mTime += kFrame;
    if (GetLevelState() != LevelState::Play || !FindLocalPlayerActor() || GetHealth() <= 0)
    {
        return false;
    }
    // Releases keys that were pressed.
    if (mTime > mPressTime + 1.5f * kFrame)
    {
        for (const u32 key :
             {u32('R'), u32('C'), u32('F'), u32('G'), u32('1'), u32('2'), u32('3'), u32(kKeySpace), u32(kKeyTab)})
        {
            Hold(key, false);
        }
        HoldButton(2, false);
    }
    LookAround();
    CountDead();
    Actor *target = ChooseTarget();
    mLastSeenTime = target ? mTime : mLastSeenTime;
    mNearTime = target && Length3(target->GetPosition() - GetPlace()) < 15 ? mTime : mNearTime;
    const f32 health = GetHealth();
    if (!mIsHiding && health < 45)
    {
        Hide();
        Note("hides at " + Print(mHidingPlace));
    }
    else if (mIsHiding && (health > 85 || mTime > mHideTime + 14))
    {
        mIsHiding = false;
        mPlanTime = -10;
    }
    Plan();

    if (mTime > mReportTime + 20)
    {
        mReportTime = mTime;
        Note("goes to " + Print(mGoal) + Print(", %u steps", u32(mWay.size())) +
             (target ? " and aims at " + GetEnemyName(*target) + Print(target->GetPosition()) : ""));
    }
    if (mHasMark && target && Length3(target->GetPosition() - GetPlace()) > 12)
    {
        target = nullptr;
    }
    const ActorClient &me = *FindLocalPlayerActor();
    const f32 distance = target ? Length3(target->GetPosition() - me.GetPosition()) : 1000;
    const std::string name = target ? GetEnemyName(*target) : "";
    const bool isStriking = name == "Drudge" || name == "Sleeper" || name == "Climber" || name == "Fuse";
    const bool isAtGoal = IsAt(mGoal, mGoalRadius + 0.3f);
    const bool isUsing = mIsGoalUsed && isAtGoal && !mIsHiding && (!target || distance > 12 || mIsAtBrake);
    Aim(isUsing && distance > 12 ? nullptr : target); // who aims can't use anything
    if (!target)
    {
        mTarget = kNoEntity;
    }
    if (mIsHiding)
    {
        FollowWay();
        Heal();
    }
    else if (target && distance < 4.5f && isStriking)
    {
        BackOff(target->GetPosition());
    }
    else if (target && !mIsAtPost && distance < 45 && (mTime < mTargetTime + 8 || isAtGoal))
    {
        // Players who stand still are hit, or hit the same bar of a gate again and again: a step to either side now and
        // then.
        const f32 phase = std::fmod(mTime, 2.4f);
        const Vector3 way = Normalised(target->GetPosition() - me.GetPosition());
        const bool mustStep = !isStriking || mTime > mTargetTime + 8;
        const bool isStepping = mustStep && phase < 0.7f && me.GetPlayerController()->mViewMode != ViewMode::Scope;
        const Vector3 side = Normalised(Vector3{way.z, 0, -way.x}) * (std::fmod(mTime, 4.8f) < 2.4f ? 1.0f : -1.0f);
        Walk(isStepping && IsFree(side) ? side : Vector3(), false);
    }
    else if (!target || !mIsAtPost || mIsGoalUsed)
    {
        FollowWay();
    }
    else
    {
        Walk({}, false);
    }
    // The same key takes a body if there is nothing else to use. He can't shoot until he has put it down.
    Hold('E', me.mCarriesBody ? std::fmod(mTime, 1.0f) < 0.1f : isUsing);
    if (mIsAtPost)
    {
        const FighterPost &post = mPosts[mPost % mPosts.size()];
        Crouch(post.mHasCover && (IsReloadingWeapon(me) || health < 60) && distance > 6);
        if (!target && !mHasMark && !post.mWatched.empty())
        {
            const auto turn = static_cast<size_t>(mTime / 2.5f) % post.mWatched.size();
            TurnTo(Normalised(post.mWatched[turn] - Above(me.GetPosition(), 1.6f)), mSkill.mTurnRate * 0.5f);
        }
    }
    else
    {
        Crouch(mIsHiding && Length3(GetPlace() - mHidingPlace) < 1);
    }
    return mGame.Frame(kFrame);
}
}
