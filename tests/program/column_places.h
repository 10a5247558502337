#pragma once

// Where players stand for the tasks of the valley's mission, and a way to skip a part of the drive.

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "entity/messages/event_links.h"
#include "game/objects/vehicles/vehicle.h"

namespace Kovra
{
/// Returns a place on the hall's floor within reach of the can.
inline Vector3 BesideCan(u32 can)
{
    constexpr Vector3 kPlaces[kFuelCans] = {At(-40.3f, 644, 5.7f), At(-36.2f, 649, 5.7f), At(-41.6f, 636.8f, 5.7f)};
    return kPlaces[can];
}

inline Vector3 OnBed(const Vehicle &lorry)
{
    return lorry.GetPosition() - lorry.GetOrientation().GetForward() * 1.4f + kWorldUp * 1.3f;
}

/// Moves the lorries to a place `before` metres short of the bay, from where they drive there.
inline void BringLorries(ConvoyBay bay, f32 before)
{
    for (u32 number = 0; number < kConvoyLorries; ++number)
    {
        const Vector3 place = FindConvoyPlace(bay, number);
        const f32 aside = place.x - FindRoadMiddle(place.z), north = place.z - before;
        FindVehicle(kFirstConvoyLorryId + number)
            ->Teleport(FindPlaceByRoad(north, aside) + kWorldUp * 0.1f,
                       QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(north))));
    }
    EventLinkSet leave;
    AddDeparture(leave, bay);
    FireLinkSet(leave, kNoEntity);
}
}
