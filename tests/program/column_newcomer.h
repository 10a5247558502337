#pragma once

// A first-time player of the valley's mission. The texts tell him to get on, what to fetch, and how to stop a tank. He
// finds the places by the signs.

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/old_tank.h"
#include "data/column/valley.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/prompts.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/players.h"
#include "game/objects/pickup.h"
#include "game/objects/trap.h"
#include "game/objects/vehicles/vehicle.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/newcomer.h"

namespace Kovra
{
class ColumnNewcomer : public Newcomer
{
public:
    ColumnNewcomer(GameDriver &game, const FighterSkill &skill, Device device)
        : Newcomer(game, skill, device,
                   {{OnValleyGround(57, 866), {FindPlaceByRoad(1000), FindPlaceByRoad(960), FindPlaceByRoad(900)}}})
    {
    }

protected:
    bool IsToldToHunt() const override { return false; }

    bool MakesSense(EntityId objective) const override
    {
        return objective == CarryFuelObjective  ? gHUD.mCarriesPart
               : objective == FindFuelObjective ? !gHUD.mCarriesPart
                                                : true;
    }

    bool DoAsTold() override
    {
        const EntityId task = GetTask();
        const bool getsOn = task >= FirstBoardObjective && task < ProtectObjective;
        const Vehicle *ride = FindRide();
        if (ride && (ride->mSpeed != 0 || getsOn || task == EscortObjective || task == kNoEntity))
        {
            mHasGoal = false;
            return true;
        }
        if (ride)
        {
            GetOff(*ride);
            return true;
        }
        if (getsOn)
        {
            GetOn();
            return true;
        }
        return (task == StopTankObjective || task == FetchSatchelObjective) && StopTank();
    }

private:
    /// Returns the vehicle that he stands on, or null.
    const Vehicle *FindRide() const
    {
        RayQuery query = {.mStart = GetPlace() + kWorldUp * 0.5f, .mDirection = kWorldDown, .mLength = 1};
        query.mIgnoredEntity = FindLocalCharacter();
        RayHit ground;
        CastRay(query, ground);
        return FindVehicle(ground.mEntity);
    }

    /// Gets on the nearest lorry: walks against its boards until the screen shows how to climb up.
    void GetOn()
    {
        Vector3 bed;
        f32 least = 1e9f;
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            const Vehicle &vehicle = *FindVehicle(kFirstConvoyLorryId + lorry);
            const Vector3 place = vehicle.GetPosition() - vehicle.GetOrientation().GetForward() * 1.5f;
            const f32 distance = Length3(place - GetPlace());
            if (!vehicle.IsDestroyed() && distance < least)
            {
                least = distance;
                bed = place + kWorldUp * 1.3f;
            }
        }
        Use(bed, 0.5f, false);
        mWalksOn = least < 6;
    }

    /// Gets off on the side where his goal is.
    void GetOff(const Vehicle &ride)
    {
        const Vector3 right = ride.GetOrientation().GetRight();
        const f32 side = Dot3(mSignPlace - ride.GetPosition(), right) < 0 ? -1.0f : 1.0f;
        Use(GetPlace() + right * (3 * side), 0.5f, false);
        mWalksOn = true;
        Jump(PromptId::Vault);
    }

    /// Also tests places slightly beside him.
    static bool CanShootAt(const Vector3 &mark, const Vector3 &from)
    {
        for (const f32 aside : {-0.9f, 0.0f, 0.9f})
        {
            RayQuery query = {.mStart = from + Vector3{aside, -1.5f, 0}};
            query.mDirection = mark + kWorldUp * 0.2f - query.mStart;
            query.mLength = NormaliseVector3(query.mDirection);
            RayHit hit;
            if (RayTestStaticWorld(query, hit))
            {
                return false;
            }
        }
        return true;
    }

    /// Returns a place in the woods that the tank can't see.
    static Vector3 FindHidingPlace(const Vector3 &mark)
    {
        for (const f32 back : {22.0f, 25.0f, 28.0f, 31.0f})
        {
            for (const f32 aside : {8.0f, -8.0f, 6.0f, -6.0f, 4.0f, -4.0f})
            {
                const Vector3 place = FindPlaceByRoad(mark.z - back, aside);
                if (CanShootAt(mark, place))
                {
                    return place;
                }
            }
        }
        return FindPlaceByRoad(mark.z - 25);
    }

    /// Returns false if he follows the sign, to a satchel or to where he should lay one.
    bool StopTank()
    {
        const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
        const Trap *satchel = FindSatchel(tank.z + 4); // that it will still come to
        mHasMark = false;
        constexpr f32 kHasTime = 50; // metres
        if (!HasRifleRounds() && Length3(tank - GetPlace()) > kHasTime && TakeRounds(90))
        {
            return true; // from where the tank doesn't see him no pistol hits a satchel
        }
        if (satchel)
        {
            mMark = satchel->GetPosition() + kWorldUp * 0.12f;
            if (Length3(mMark - mHiddenFrom) > 1)
            {
                mHiddenFrom = mMark;
                mHidden = FindHidingPlace(mMark);
            }
            Use(mHidden, 1, false);
            const f32 left = Length3(mMark - tank);
            mHasMark = Length3(mMark - GetPlace()) > 14 && left < 12;
            mWaitsForMark = left > 5;
            return true;
        }
        constexpr f32 kItSees = 21; // metres
        if (Length3(tank - GetPlace()) < kItSees && !FindVehicle(kOldTankId)->IsDestroyed())
        {
            Use(FindPlaceByRoad(tank.z - kItSees - 17, GetPlace().x > FindRoadMiddle(GetPlace().z) ? 8.0f : -8.0f),
                1,
                false);
            return true;
        }
        if (HasSatchel())
        {
            constexpr f32 kAhead = 50, kLeast = 27; // metres
            const bool isTankShown =
                Length3(tank - mSignPlace) < 5 || GetDistanceToRoad(mSignPlace.x, mSignPlace.z) > 6;
            if (GetTask() != StopTankObjective || (isTankShown && Length3(tank - GetPlace()) > kAhead + 15))
            {
                return false;
            }
            mLaysAt = mLaysAt > tank.z - kLeast ? std::min(GetPlace().z, tank.z - kAhead) : mLaysAt;
            LaySatchel(isTankShown ? FindPlaceByRoad(mLaysAt, -1.5f) : OnValleyGround(mSignPlace.x, mSignPlace.z),
                       0.75f);
            return true;
        }
        constexpr f32 kFarthest = 40; // metres: a fire burns beside it
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            const auto *thing =
                object->IsKindOf(PickupObject::kClass) ? static_cast<const PickupObject *>(object) : nullptr;
            if (thing && !thing->IsTaken() && thing->IsActive() && thing->GetContent().mItem == HashName("satchel") &&
                Length3(thing->GetPosition() - GetPlace()) < kFarthest)
            {
                Use(thing->GetPosition(), 0.8f, true);
                return true;
            }
        }
        return false;
    }

    Vector3 mHiddenFrom, mHidden;
    f32 mLaysAt = 1e9f; // metres north
};
}
