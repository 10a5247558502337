#pragma once

// Somebody who has never driven through the valley. The texts tell him to get on, what to fetch, and how a tank is
// stopped; where, he goes by the signs.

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
        if (ride && (ride->mSpeed != 0 || getsOn || task == EscortObjective))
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
    /// On which he stands. Null: on the ground.
    const Vehicle *FindRide() const
    {
        RayQuery query = {.mStart = GetPlace() + kWorldUp * 0.5f, .mDirection = kWorldDown, .mLength = 1};
        query.mIgnoredEntity = FindLocalCharacter();
        RayHit ground;
        CastRay(query, ground);
        return FindVehicle(ground.mEntity);
    }

    /// The nearest. He walks against its boards until the picture says how he gets up.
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

    /// On the side of what he wants.
    void GetOff(const Vehicle &ride)
    {
        const Vector3 right = ride.GetOrientation().GetRight();
        const f32 side = Dot3(mSignPlace - ride.GetPosition(), right) < 0 ? -1.0f : 1.0f;
        Use(GetPlace() + right * (3 * side), 0.5f, false);
        mWalksOn = true;
        Jump(PromptId::Vault);
    }

    /// False: he doesn't know where a satchel lies, and goes to meet it.
    bool StopTank()
    {
        const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
        if (const Trap *satchel = FindSatchel())
        {
            mMark = satchel->GetPosition();
            Use(FindPlaceByRoad(mMark.z - 28, 8), 1, false); // into the woods
            mHasMark = Length3(mMark - GetPlace()) > 14 && Length3(mMark - tank) < 5;
            return true;
        }
        if (FindLocalPlayerActor()->GetItemHolder()->FindItem(HashName("satchel")))
        {
            constexpr f32 kAhead = 45; // metres
            if (Length3(tank - GetPlace()) > kAhead + 5)
            {
                return false;
            }
            LaySatchel(FindPlaceByRoad(std::min(GetPlace().z, tank.z - 25), -1.5f), 0.75f);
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
};
}
