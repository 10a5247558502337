#pragma once

// A lorry for eight: a driver and a second man in the cab, and six on the bed.

#include "game/objects/vehicles/dismount.h"
#include "game/objects/vehicles/passenger_vehicle.h"

namespace Kovra
{
struct TruckStateRecord : WheeledStateRecord
{
    u32 mIsDoorUsed = 0;
};
static_assert(sizeof(TruckStateRecord) == 108);

class Truck final : public PassengerVehicle
{
public:
    static constexpr u16 kClass = 0x8016;

    explicit Truck(EntityId id);

    /// Its riders get off once it has stopped and knows of an enemy.
    bool mUnloadsWhenStopped = false;

    bool IsBedSeat(u32 seat) const override { return seat > 1; }
    void Update() override;
    void SendState() override;
    void TransferFields(RecordFields &fields) const override;

protected:
    void LetRidersOff(u32 seats) override;

private:
    RearDismount mRear;
    bool mHasUnloaded = false;
};
}
