#pragma once

#include "game/objects/vehicles/vehicle.h"

namespace Kovra
{
/// A vehicle whose passengers are named by the level. They get in together, each to his own seat.
class PassengerVehicle : public Vehicle
{
public:
    /// Sets the passengers from the level. They get in as soon as all of them exist.
    void SetPassengers(Span<const EntityId> characters);

    void ForgetPassenger(EntityId character) override;
    void Update() override;

protected:
    /// places: the number of seats, up to kSeats.
    PassengerVehicle(u16 classId, EntityId id, u32 places);

    /// Occupied seats aren't stored: the passengers get in again.
    void TransferPassengers(RecordFields &fields) const;

private:
    Span<const EntityId> GetPassengers() const { return {mPassengers, mPlaces}; }

    EntityId mPassengers[kSeats]; // by their seats
    const u32 mPlaces;
    bool mHasBoarded = false;
};
}
