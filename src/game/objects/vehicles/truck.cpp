#include "game/objects/vehicles/truck.h"

#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"
#include "game/characters/characters.h"
#include "game/characters/actor_client.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/objects/vehicles/wheeled_rig.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kVersion = 3;

Truck::Truck(EntityId id) : Vehicle(kClass, id)
{
    std::fill_n(mPassengers, kSeats, kNoEntity);
}

void Truck::SetPassengers(Span<const EntityId> characters)
{
    std::copy_n(characters.mData, std::min(characters.mCount, kSeats), mPassengers);
}

void Truck::ForgetPassenger(EntityId character)
{
    std::replace(mPassengers, mPassengers + kSeats, character, kNoEntity);
}

void Truck::LetRidersOff(u32 seats)
{
    constexpr u32 kCab = 0b11;
    Vehicle::LetRidersOff(seats & kCab);
    mRear.Update(*this, seats & ~kCab);
}

void Truck::Update()
{
    Vehicle::Update();
    if (!IsEntityLive(*this) || IsDestroyed())
    {
        return;
    }
    if (mHasBoarded)
    {
        ForgetWhoIsOff(mPassengers);
    }
    else
    {
        mHasBoarded = BoardTogether(mPassengers);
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
    state.mIsDoorUsed = mIsDoorUsed;
    SendRecord(state);
}

void Truck::Write(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    Vehicle::Write(stream);
    for (const EntityId passenger : mPassengers)
    {
        WriteStreamU32(stream, passenger);
    }
    WriteStreamBool(stream, mUnloadsWhenStopped);
    WriteStreamBool(stream, mIsDoorUsed);
}

/// Who sits where isn't stored: they board again.
void Truck::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kVersion)
    {
        stream.Fail("a lorry of a later version");
        return;
    }
    Vehicle::Read(stream);
    for (EntityId &passenger : mPassengers)
    {
        passenger = version >= 1 ? ReadStreamU32(stream) : kNoEntity;
    }
    mUnloadsWhenStopped = version > 1 && ReadStreamBool(stream);
    mIsDoorUsed = version > 2 && ReadStreamBool(stream);
}

namespace
{
class TruckClient final : public VehicleClient
{
public:
    explicit TruckClient(EntityId id) : VehicleClient(Truck::kClass, id) {}

    bool ShakesCamera() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;

protected:
    VehicleRig *MakeRig() override { return new (std::nothrow) WheeledRig(*this); }
};
}

bool TruckClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::ClassState)
    {
        return VehicleClient::HandleMessage(message);
    }
    if (const auto *state = message.GetPayload<TruckStateRecord>())
    {
        ApplyWheeledState(*state, message.mTimeStamp);
    }
    return true;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_TRUCK = {
    .mId = Truck::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_TRUCK",
    .mCreate = CreateEntity<Truck>,
    .mOnCreate = CreateClientFromMessage<TruckClient, EntityMessage>,
};
}
