#include "game/objects/vehicles/truck.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "game/characters/actor_client.h"
#include "game/objects/vehicles/wheeled_client.h"

namespace Kovra
{
static constexpr u32 kVersion = 3;

Truck::Truck(EntityId id) : PassengerVehicle(kClass, id, kSeats) {}

void Truck::LetRidersOff(u32 seats)
{
    constexpr u32 kCab = 0b11;
    Vehicle::LetRidersOff(seats & kCab);
    mRear.Update(*this, seats & ~kCab);
}

void Truck::Update()
{
    PassengerVehicle::Update();
    if (!IsEntityLive(*this) || IsDestroyed())
    {
        return;
    }
    const Vector3 velocity = GetVelocity();
    if (mUnloadsWhenStopped && !mHasUnloaded && mNearestEnemy != kNoEntity && Dot3(velocity, velocity) < 1e-6f)
    {
        mHasUnloaded = true;
        EjectOccupants(kAllSeats);
    }
}

void Truck::SendState()
{
    TruckStateRecord state;
    FillWheeledState(state);
    state.mIsDoorUsed = IsDoorOpen(0);
    SendRecord(state);
}

void Truck::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    Vehicle::TransferFields(fields);
    if (version >= 1)
    {
        TransferPassengers(fields);
    }
    fields.If(version > 1, mUnloadsWhenStopped);
    if (version > 2)
    {
        fields.Value(IsDoorOpen(0)); // which Vehicle stores too
    }
}

namespace
{
class TruckClient final : public WheeledClient<TruckStateRecord>
{
public:
    explicit TruckClient(EntityId id) : WheeledClient(Truck::kClass, id) {}

    bool ShakesCamera() const override { return true; }
};
}

extern const EntityClass DRAVIK2_ENTITYCLASS_TRUCK = {
    .mId = Truck::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_TRUCK",
    .mCreate = CreateEntity<Truck>,
    .mOnCreate = CreateClientFromMessage<TruckClient, EntityMessage>,
};
}
