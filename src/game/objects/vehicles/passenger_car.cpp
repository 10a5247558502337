#include "game/objects/vehicles/passenger_car.h"

#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/objects/vehicles/wheeled_rig.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kVersion = 2;

PassengerCar::PassengerCar(EntityId id) : Vehicle(kClass, id)
{
    std::fill_n(mPassengers, kCarSeats, kNoEntity);
}

void PassengerCar::SetPassengers(Span<const EntityId> characters)
{
    std::copy_n(characters.mData, std::min(characters.mCount, kCarSeats), mPassengers);
}

void PassengerCar::ForgetPassenger(EntityId character)
{
    std::replace(mPassengers, mPassengers + kCarSeats, character, kNoEntity);
}

void PassengerCar::Update()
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
}

void PassengerCar::SendState()
{
    WheeledStateRecord state;
    FillWheeledState(state);
    SendRecord(state);
}

void PassengerCar::Write(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    Vehicle::Write(stream);
    for (const EntityId passenger : mPassengers)
    {
        WriteStreamU32(stream, passenger);
    }
}

/// Who sits where isn't stored: they get in again.
void PassengerCar::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kVersion)
    {
        stream.Fail("a car of a later version");
        return;
    }
    Vehicle::Read(stream);
    for (EntityId &passenger : mPassengers)
    {
        passenger = version >= 2 ? ReadStreamU32(stream) : kNoEntity;
    }
}

namespace
{
class PassengerCarClient final : public VehicleClient
{
public:
    explicit PassengerCarClient(EntityId id) : VehicleClient(PassengerCar::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;

protected:
    VehicleRig *MakeRig() override { return new (std::nothrow) WheeledRig(*this); }
};
}

bool PassengerCarClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::ClassState)
    {
        return VehicleClient::HandleMessage(message);
    }
    if (const auto *state = message.GetPayload<WheeledStateRecord>())
    {
        ApplyWheeledState(*state, message.mTimeStamp);
    }
    return true;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_PASSENGERCAR = {
    .mId = PassengerCar::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_PASSENGERCAR",
    .mCreate = CreateEntity<PassengerCar>,
    .mOnCreate = CreateClientFromMessage<PassengerCarClient, EntityMessage>,
};
}
