#include "game/objects/vehicles/passenger_vehicle.h"

#include "core/streams/record_fields.h"

#include <algorithm>

namespace Kovra
{
PassengerVehicle::PassengerVehicle(u16 classId, EntityId id, u32 places) : Vehicle(classId, id), mPlaces(places)
{
    std::fill_n(mPassengers, kSeats, kNoEntity);
}

void PassengerVehicle::SetPassengers(Span<const EntityId> characters)
{
    std::copy_n(characters.mData, std::min(characters.mCount, mPlaces), mPassengers);
}

void PassengerVehicle::ForgetPassenger(EntityId character)
{
    std::replace(mPassengers, mPassengers + mPlaces, character, kNoEntity);
}

void PassengerVehicle::Update()
{
    Vehicle::Update();
    if (!IsEntityLive(*this))
    {
        return;
    }
    if (mHasBoarded)
    {
        ForgetWhoIsOff(GetPassengers());
    }
    else
    {
        mHasBoarded = BoardTogether(GetPassengers());
    }
}

void PassengerVehicle::TransferPassengers(RecordFields &fields) const
{
    for (u32 seat = 0; seat < mPlaces; ++seat)
    {
        fields(mPassengers[seat]);
    }
}
}
