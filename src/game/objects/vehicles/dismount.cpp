#include "game/objects/vehicles/dismount.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "physics/collision/ray_cast.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <iterator>

namespace Kovra
{
static const Actor *FindLivingRider(const Vehicle &vehicle, u32 seat)
{
    const Actor *rider = FindActor(vehicle.GetOccupant(seat));
    return rider && rider->GetHealth() > 0 ? rider : nullptr;
}

static bool TellOfEnemy(const Vehicle &vehicle, EntityId rider)
{
    return gVehicleHooks.mTellOfEnemy && gVehicleHooks.mTellOfEnemy(vehicle, rider);
}

namespace
{
// Payloads of the messages: clips and locators.
struct RearWords
{
    NameHash mStandClip, mWalkClip, mJumpClip, mLandClip, mWalkLocator, mJumpLocator;
};
struct SideWords
{
    NameHash mJumpClip, mLandClip, mLocator;
};
}

template <class Words>
static void TellToLeave(const Vehicle &vehicle, EntityId rider, MessageId way, const Words &words)
{
    if (const Actor *actor = FindActor(rider))
    {
        SendToClientObjects(*actor, CreateEntityMessage(way, words, vehicle.GetClassId()));
    }
}

/// Returns true if nothing stands where the rider would land. reach: metres, from the middle of the vehicle.
static bool HasRoom(const Vehicle &vehicle, const Actor &rider, NameHash locator, f32 reach)
{
    constexpr f32 kHeight = 1;
    static constexpr u16 kPeople[] = {kActorClass}; // they make room
    Vector3 place;
    Matrix3 heading;
    if (!GetEntityLocatorTransform(vehicle.GetId(), locator, &place, &heading))
    {
        return false;
    }
    const Vector3 ahead = heading.GetForward(), way = rider.GetPosition() - place;
    const Vector3 along = vehicle.GetOrientation().GetForward(), down = vehicle.GetOrientation().GetDown();
    const bool isSide = std::fabs(Dot3(ahead, along)) < 0.5f;
    const Vector3 start = isSide ? place + along * Dot3(way, along) : place;
    const Vector3 low = start + down * (Dot3(vehicle.GetPosition() - start, down) - kHeight);
    RayHit hit;
    return !CastRay({.mStart = low, .mDirection = ahead, .mLength = reach, .mIgnoredEntity = vehicle.GetId()},
                    hit,
                    {.mExcludedKinds = {kPeople, 1}});
}

bool LeaveByDoor(Vehicle &vehicle, u32 seat)
{
    constexpr f32 kStep = 2; // metres that the clip moves him
    const EntityId rider = vehicle.GetOccupant(seat);
    const Blueprint *data = FindVehicleSubRecord(vehicle, seat);
    const NameHash calmly = GetBlueprintInt(data, SeatAttribute::kLeavesClip, 0);
    const NameHash quickly = GetBlueprintInt(data, SeatAttribute::kLeavesFastClip, calmly);
    const Actor *actor = FindLivingRider(vehicle, seat);
    const NameHash exit = GetBlueprintInt(data, SeatAttribute::kExitLocator, 0);
    if (!actor || calmly == 0 || exit == 0 || !HasRoom(vehicle, *actor, exit, kStep))
    {
        return false;
    }
    const bool hurries = TellOfEnemy(vehicle, rider);
    vehicle.OpenDoor(seat);
    vehicle.ReleaseRider(seat);
    TellToLeave(vehicle, rider, MessageId::LeaveVehicle, WordPayload{hurries ? quickly : calmly});
    return true;
}

// Leaving the bed. Seats 2 to 4 are on its left, from the front to the tail, 5 to 7 on its right.

constexpr RearDismount::Order RearDismount::kOrders[] = {
    // Enemy on the right: over the left side, or those on the right over theirs while the others take the tail.
    {{7, Exit::Tail},
     {4, Exit::Tail},
     {3, Exit::OwnSide},
     {6, Exit::OtherSide},
     {2, Exit::OwnSide},
     {5, Exit::OtherSide}},
    {{7, Exit::Tail}, {4, Exit::Tail}, {3, Exit::Tail}, {6, Exit::OwnSide}, {2, Exit::Tail}, {5, Exit::OwnSide}},
    // Enemy on the left: mirrored.
    {{7, Exit::Tail},
     {4, Exit::Tail},
     {6, Exit::OwnSide},
     {3, Exit::OtherSide},
     {5, Exit::OwnSide},
     {2, Exit::OtherSide}},
    {{7, Exit::Tail}, {4, Exit::Tail}, {6, Exit::Tail}, {3, Exit::OwnSide}, {5, Exit::Tail}, {2, Exit::OwnSide}},
    // No enemy, or dead passengers.
    {{7, Exit::Tail}, {4, Exit::Tail}, {6, Exit::Tail}, {3, Exit::Tail}, {5, Exit::Tail}, {2, Exit::Tail}},
};

const RearDismount::Order &RearDismount::ChooseOrder(const Vehicle &lorry)
{
    constexpr u32 kEnemyIsLeft = 2, kInPeace = 4;
    const GamePhysicalObject *enemy = FindGamePhysicalObject(lorry.mNearestEnemy); // or what he drives
    bool hasDead = false;
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        hasDead |= FindActor(lorry.GetOccupant(seat)) && !FindLivingRider(lorry, seat);
    }
    if (!enemy || hasDead)
    {
        return kOrders[kInPeace];
    }
    const bool isLeft = Dot3(lorry.GetPosition() - enemy->GetPosition(), lorry.GetOrientation().GetRight()) > 0;
    return kOrders[(isLeft ? kEnemyIsLeft : 0) + (RandomUnitFloat() > 0.5f ? 1 : 0)];
}

bool RearDismount::LetOff(Vehicle &lorry, const Step &step)
{
    constexpr u32 kLandings = 6;
    const EntityId id = lorry.GetOccupant(step.mSeat);
    const Actor *rider = FindLivingRider(lorry, step.mSeat);
    const Blueprint *data = FindVehicleSubRecord(lorry, step.mSeat);
    const auto get = [data](NameHash name, i32 place = 0) { return GetBlueprintInt(data, name + u32(place), 0); };
    const NameHash locators[] = {
        get(SeatAttribute::kJumpLocator), get(SeatAttribute::kExitLocator), get(SeatAttribute::kAcrossLocator)};
    constexpr f32 kLeap = 2.6f; // metres
    const auto hasRoom = [&](Exit exit) { return HasRoom(lorry, *rider, locators[u32(exit)], kLeap); };
    Exit exit = step.mExit;
    for (const Exit other : {Exit::Tail, Exit::OwnSide, Exit::OtherSide})
    {
        exit = hasRoom(exit) ? exit : other;
    }
    if (!hasRoom(exit))
    {
        return false;
    }
    TellOfEnemy(lorry, id);
    lorry.ReleaseRider(step.mSeat);
    const NameHash landing = get(SeatAttribute::kLandClip, RandomIntInRange(0, kLandings));
    if (exit == Exit::Tail)
    {
        const RearWords words = {get(SeatAttribute::kStandClip),
                                 get(SeatAttribute::kWalkClip),
                                 get(SeatAttribute::kJumpClip, RandomIntInRange(0, 1)),
                                 landing,
                                 get(SeatAttribute::kWalkLocator),
                                 locators[0]};
        TellToLeave(lorry, id, MessageId::LeaveTruckRear, words);
        return true;
    }
    const NameHash clip = exit == Exit::OwnSide ? get(SeatAttribute::kJumpSideClip, RandomIntInRange(0, 2))
                                                : get(SeatAttribute::kJumpAcrossClip, RandomIntInRange(0, 1));
    TellToLeave(lorry, id, MessageId::LeaveTruckRearNext, SideWords{clip, landing, locators[u32(exit)]});
    return true;
}

void RearDismount::Update(Vehicle &lorry, u32 seats)
{
    mPause -= gFrameTimer.mScaledFrameTime;
    mOrder = mOrder ? mOrder : &ChooseOrder(lorry);
    if (mPause > 0)
    {
        return;
    }
    for (const Step *step = std::begin(*mOrder); step != std::end(*mOrder); ++step)
    {
        if ((seats >> step->mSeat & 1) && FindLivingRider(lorry, step->mSeat) && LetOff(lorry, *step))
        {
            const bool leapsNext = step + 1 != std::end(*mOrder) && step[1].mExit == Exit::OwnSide;
            mPause = leapsNext ? RandomFloatInRange(1, 1.4f) : RandomFloatInRange(0.6f, 1.5f);
            return;
        }
    }
}
}
