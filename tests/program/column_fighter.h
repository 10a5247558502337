#pragma once

// Plays the valley's mission like a human: he fights, and does the tasks with crank, fuel, ledge and tank.

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/old_tank.h"
#include "data/column/toll_bar.h"
#include "data/column/valley.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/objectives/objective.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/players.h"
#include "game/objects/pickup.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/weapons/item.h"
#include "tests/program/column_places.h"
#include "tests/program/fighter.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
inline constexpr NameHash kSatchelItem = HashName("satchel");

inline bool IsTask(EntityId id, ObjectiveState state)
{
    const Objective *task = GetObjectives().FindClassInstance(id);
    return task && task->mContent.mState == state;
}

/// Returns a place between the road and the lorry.
inline Vector3 BesideLorry(ConvoyBay bay, u32 lorry)
{
    const Bay &place = kBays[static_cast<u32>(bay)];
    return FindPlaceByRoad(place.mNorth - kLorrySpacing * static_cast<f32>(lorry), place.mSide * 2.4f);
}

inline Vector3 BesideCrank()
{
    const Vector3 crank = GetTollCrank();
    return OnValleyGround(crank.x - 1.2f, crank.z + 1.8f);
}

class ColumnFighter : public Fighter
{
public:
    ColumnFighter(GameDriver &game, const FighterSkill &skill)
        : Fighter(game, skill,
                  {{BesideCrank(), {FindPlaceByRoad(430, 15), FindPlaceByRoad(450), FindPlaceByRoad(452, -14)}, false},
                   {OnValleyGround(57, 866), {FindPlaceByRoad(1000), FindPlaceByRoad(960), FindPlaceByRoad(900)}}})
    {
    }

    void BeginAgain()
    {
        Fighter::BeginAgain();
        mCrankTime = 0;
        mIsRiding = false;
    }

    bool IsRiding() const { return mIsRiding; }

protected:
    void Plan() override
    {
        RunFromGrenades();
        constexpr f32 kFarthest = 70; // metres: to the next lorry
        mIsAtPost = mIsAtBrake = mHasMark = false;
        // Without ammunition for his rifle he goes even if enemies see him.
        const bool mayFetch = mTime > (HasRifleRounds() ? mLastSeenTime : mNearTime) + 3;
        const bool isTankNear = IsTask(StopTankObjective, ObjectiveState::Ready) && GetPlace().z > 930;
        const bool fetches = mayFetch && (!isTankNear || !HasRifleRounds()) && FetchRounds(kFarthest);
        if (fetches)
        {
        }
        else if (IsTask(RaiseBarObjective, ObjectiveState::Ready))
        {
            mCrankTime += IsAt(BesideCrank(), 1) ? kFrame : 0;
            Stand(0, mCrankTime < 3);
            if (GetPlace().z < 398 && mCrankTime == 0)
            {
                Use(OnValleyGround(15.4f, 398.6f), 0.5f, false); // round the bar's end
            }
        }
        else if (IsTask(FindFuelObjective, ObjectiveState::Ready) && !FindLocalPlayerActor()->mFlags.mCarriesPart)
        {
            const Objective *fuel = GetObjectives().FindClassInstance(FindFuelObjective);
            if (const Actor *sleeper = FindSleeper())
            {
                Use(sleeper->GetPosition(), CanSee(*sleeper) ? 10 : 2, false); // from the door
            }
            else
            {
                Use(BesideCan(fuel->mContent.mCount), 0.7f, true);
            }
        }
        else if (IsTask(CarryFuelObjective, ObjectiveState::Ready))
        {
            Use(BesideLorry(ConvoyBay::Sawmill, 0), 1, true);
        }
        else if (IsTask(HoldQuarryObjective, ObjectiveState::Ready))
        {
            Stand(1, false);
        }
        else if (IsTask(StopTankObjective, ObjectiveState::Ready))
        {
            StopTank();
        }
        GoAlong();
        if (!fetches)
        {
            Protect();
        }
    }

private:
    void RunFromGrenades()
    {
        constexpr f32 kFar = 9, kTakes = 2; // metres, seconds
        for (const GenericProjectile *grenade : GetProjectiles())
        {
            const Vector3 way = GetPlace() - grenade->GetPosition();
            const Actor *holder = FindActor(grenade->GetAttachParent()); // the dead keep theirs, which never goes off
            const bool isDangerous = !holder || holder->GetHealth() > 0;
            if (isDangerous && Length3(way) < kFar && mTime > mRunTime + kTakes)
            {
                Note("runs from a grenade");
                mRunTime = mTime;
                mIsHiding = true;
                mHideTime = mTime - 14 + kTakes;
                mHidingPlace = GetPlace() + Normalised(Vector3{way.x, 0, way.z}) * kFar;
                mPlanTime = -10;
            }
        }
    }

    /// Goes to meet the lorries' attackers as soon as the mission tells him.
    void Protect()
    {
        if (IsTask(StopTankObjective, ObjectiveState::Ready) && HasTankStopped(FindVehicle(kOldTankId)->GetPosition()))
        {
            return; // that one hurts them more than all others
        }
        constexpr f32 kFarthest = 90, kRange = 20; // metres
        f32 health = 0;
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            health += FindVehicle(kFirstConvoyLorryId + lorry)->GetHealth();
        }
        mAlarmTime = health < mLorryHealth ? mTime : mAlarmTime;
        mLorryHealth = health;
        const Actor *nearest = nullptr;
        f32 least = mTime < mAlarmTime + 6 && mTime > 6 ? kFarthest : 0;
        for (const Actor *actor : GetActors())
        {
            const std::string name = GetEnemyName(*actor);
            const f32 distance = Length3(actor->GetPosition() - GetPlace());
            if (actor->GetHealth() > 0 && (name == "Wrecker" || name == "Fuse") && distance < least)
            {
                least = distance;
                nearest = actor;
            }
        }
        if (nearest)
        {
            mIsAtPost = false;
            Use(nearest->GetPosition(), CanSee(*nearest) ? kRange : 2, false);
        }
    }

    /// Returns a sleeper in the sawmill, or null.
    const Actor *FindSleeper() const
    {
        const Actor *nearest = nullptr;
        f32 least = 30; // metres
        for (const Actor *actor : GetActors())
        {
            const f32 distance = Length3(actor->GetPosition() - GetPlace());
            if (actor->GetHealth() > 0 && distance < least && GetEnemyName(*actor) == "Sleeper")
            {
                least = distance;
                nearest = actor;
            }
        }
        return nearest;
    }

    /// Goes to the lorries when they are about to leave, and rides on the first one left.
    void GoAlong()
    {
        for (const ConvoyBay bay : {ConvoyBay::Start, ConvoyBay::Ford, ConvoyBay::Sawmill, ConvoyBay::Quarry})
        {
            const u32 number = static_cast<u32>(bay);
            constexpr EntityId kNext[] = {RaiseBarObjective, FindFuelObjective, HoldQuarryObjective, EscortObjective};
            const EntityId board = FirstBoardObjective + number;
            const bool isOnRoad = IsTask(board, ObjectiveState::Completed) &&
                                  !IsTask(kNext[number], ObjectiveState::Completed) &&
                                  (bay == ConvoyBay::Quarry || IsTask(kNext[number], ObjectiveState::NotReady));
            const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId + FindLorry());
            const bool isAsked = IsTask(board, ObjectiveState::Ready);
            const bool getsOn = isAsked && (mIsRiding || IsAt(BesideLorry(bay, FindLorry()), 2.5f));
            if ((isOnRoad || getsOn) && !IsOnBed(lorry))
            {
                gLogicHooks.mPlaceObject(FindLocalCharacter(), OnBed(lorry), lorry.GetOrientation());
                mIsRiding = true;
            }
            else if (isAsked && !getsOn)
            {
                Use(BesideLorry(bay, FindLorry()), 1.5f, false);
            }
            if (isOnRoad || getsOn)
            {
                mHasGoal = false;
            }
            else if ((mIsRiding || IsOnBed(lorry)) && lorry.mSpeed == 0 && IsTask(board, ObjectiveState::Completed) &&
                     IsTask(kNext[number], ObjectiveState::Ready))
            {
                mIsRiding = false;
                gLogicHooks.mPlaceObject(
                    FindLocalCharacter(), BesideLorry(static_cast<ConvoyBay>(number + 1), FindLorry()), {});
            }
        }
    }

    /// After a checkpoint he may stand on a bed, from which no navigation path leads down.
    bool IsOnBed(const Vehicle &lorry) const
    {
        constexpr f32 kLength = 3.2f, kLeastHeight = 0.8f; // metres
        const Vector3 way = GetPlace() - lorry.GetPosition();
        return std::hypot(way.x, way.z) < kLength && -way.y > kLeastHeight;
    }

    /// Returns the first lorry left.
    static u32 FindLorry()
    {
        u32 lorry = 0;
        while (lorry + 1 < kConvoyLorries && FindVehicle(kFirstConvoyLorryId + lorry)->IsDestroyed())
        {
            ++lorry;
        }
        return lorry;
    }

    void Stand(u32 post, bool isUsing)
    {
        mPost = post;
        Use(mPosts[post].mPlace, 0.7f, isUsing);
        mIsAtPost = !isUsing && IsAt(mPosts[post].mPlace, 1.2f);
    }

    static bool HasTankStopped(const Vector3 &tank) { return tank.z < kStand + 2; }

    /// Returns the nearest satchel that the tank doesn't guard. He has to go round the tank to reach those behind it.
    Vector3 FindSatchelToTake(const Vector3 &tank) const
    {
        constexpr f32 kRound = 60; // metres
        Vector3 best = GetPlace();
        f32 least = 1e9f;
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            const auto *pickup =
                object->IsKindOf(PickupObject::kClass) ? static_cast<const PickupObject *>(object) : nullptr;
            if (!pickup || !pickup->IsActive() || pickup->IsTaken() || pickup->GetContent().mItem != kSatchelItem)
            {
                continue;
            }
            const Vector3 place = pickup->GetPosition();
            const f32 distance =
                Length3(place - GetPlace()) + ((place.z > tank.z) != (GetPlace().z > tank.z) ? kRound : 0);
            if (Length3(place - tank) > kItSees && distance < least)
            {
                least = distance;
                best = place;
            }
        }
        return best;
    }

    /// Runs through the woods to a goal on the tank's other side, to stay out of its sights.
    bool GoRoundTank(const Vector3 &tank, const Vector3 &goal)
    {
        constexpr f32 kPast = 12, kAside = 16; // metres
        const f32 way = goal.z > tank.z ? 1.0f : -1.0f;
        if ((GetPlace().z - tank.z) * way > kPast)
        {
            return false;
        }
        const f32 side = GetPlace().x > FindRoadMiddle(GetPlace().z) ? kAside : -kAside;
        Use(FindPlaceByRoad(tank.z + (kPast + 4) * way, side), 1.5f, false);
        return true;
    }

    /// Lays a satchel in the tank's path, retreats out of its sight, and shoots the satchel when the tank reaches it.
    /// Runs if the tank comes too near. Once it stands and shoots at the lorries, he attacks from behind.
    void StopTank()
    {
        constexpr f32 kPass = 1100, kAhead = 48, kBehind = 4.5f; // metres
        const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
        const bool stands = HasTankStopped(tank);
        const Trap *satchel = FindSatchel(tank.z + 5); // that it will still come to
        mMark = satchel ? satchel->GetPosition() : Vector3();
        mHasMark = satchel && Length3(mMark - GetPlace()) > 12 && Length3(mMark - tank) < 5.5f;
        const f32 back = stands ? 1.0f : -1.0f;
        const bool isNear = !mHasMark && Length3(tank - GetPlace()) < kItSees;
        if (satchel && !isNear)
        {
            Use(FindPlaceByRoad(mMark.z + back * (HasRifleRounds() ? 34 : 20), 6), 1, false);
            return;
        }
        const bool hasSatchel = HasSatchel();
        const f32 north = stands ? tank.z + kBehind : std::clamp(tank.z - kAhead, kStand, kPass);
        const Vector3 goal = hasSatchel ? FindPlaceByRoad(north, -2.2f) : FindSatchelToTake(tank);
        if (!satchel && GoRoundTank(tank, goal))
        {
        }
        else if (isNear && (satchel || !stands))
        {
            const f32 side = GetPlace().x > FindRoadMiddle(GetPlace().z) ? 8.0f : -8.0f;
            Use(FindPlaceByRoad(tank.z + back * (kItSees + 12), side), 1, false);
            mHidingPlace = mIsHiding ? mGoal : mHidingPlace;
        }
        else if (hasSatchel)
        {
            LaySatchel(goal, 0.75f);
        }
        else
        {
            Use(goal, 0.8f, true);
        }
    }

    static constexpr f32 kItSees = 28;           // metres
    static constexpr f32 kStand = kTanksEnd + 4; // it stops a little before its last node
    f32 mCrankTime = 0, mRunTime = 0;
    bool mIsRiding = false;
    f32 mLorryHealth = 0, mAlarmTime = -100;
};
}
