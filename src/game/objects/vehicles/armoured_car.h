#pragma once

#include "game/objects/vehicles/gun_vehicle.h"

namespace Kovra
{
struct ArmouredCarStateRecord : WheeledStateRecord
{
    f32 mGunTurn = 0; // fraction of half a turn
    u32 mTurnsLeft = 0;
    Vector3 mAim;
    VehicleAwareness mAwareness;
    i32 mUnusedKind = 0;
};
static_assert(sizeof(ArmouredCarStateRecord) == 144);

/// An armoured car with a turret and an invisible crew of two. It fires in bursts while driving.
class ArmouredCar final : public GunVehicle
{
public:
    static constexpr u16 kClass = 0x801E;

    explicit ArmouredCar(EntityId id) : GunVehicle(kClass, id) {}

    void SendState() override;
    void TransferFields(RecordFields &fields) const override;
};
}
