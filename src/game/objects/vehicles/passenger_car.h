#pragma once

#include "game/objects/vehicles/passenger_vehicle.h"

namespace Kovra
{
/// A car with four seats and a door for each.
class PassengerCar final : public PassengerVehicle
{
public:
    static constexpr u16 kClass = 0x801D;
    static constexpr u32 kCarSeats = 4;

    explicit PassengerCar(EntityId id);

    u32 GetRidingBit(u32 seat) const override { return 0x200u << seat; }
    void SendState() override;
    void TransferFields(RecordFields &fields) const override;
};
}
