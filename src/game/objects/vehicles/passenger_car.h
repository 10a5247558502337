#pragma once

#include "game/objects/vehicles/vehicle.h"

namespace Kovra
{
/// A car for four. Each has a door of his own.
class PassengerCar final : public Vehicle
{
public:
    static constexpr u16 kClass = 0x801D;
    static constexpr u32 kCarSeats = 4;

    explicit PassengerCar(EntityId id);

    /// Who gets in as soon as all of them are there. From the level.
    void SetPassengers(Span<const EntityId> characters);

    u32 GetRidingBit(u32 seat) const override { return 0x200u << seat; }
    void ForgetPassenger(EntityId character) override;
    void Update() override;
    void SendState() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

private:
    EntityId mPassengers[kCarSeats]; // by their seats
    bool mHasBoarded = false;
};
}
