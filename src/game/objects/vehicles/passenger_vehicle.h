#pragma once

#include "game/objects/vehicles/vehicle.h"

namespace Kovra
{
/// A vehicle whose passengers the level names: they get in together, each onto his seat.
class PassengerVehicle : public Vehicle
{
public:
    /// Who gets in as soon as all of them are there. From the level.
    void SetPassengers(Span<const EntityId> characters);

    void ForgetPassenger(EntityId character) override;
    void Update() override;

protected:
    /// places: for so many of them, up to kSeats.
    PassengerVehicle(u16 classId, EntityId id, u32 places);

    /// Who sits where isn't stored: they get in again.
    void WritePassengers(Stream &stream) const;
    void ReadPassengers(Stream &stream);

private:
    Span<const EntityId> GetPassengers() const { return {mPassengers, mPlaces}; }

    EntityId mPassengers[kSeats]; // by their seats
    const u32 mPlaces;
    bool mHasBoarded = false;
};
}
