#include "game/objects/vehicles/passenger_car.h"

#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"
#include "game/objects/vehicles/wheeled_client.h"

namespace Kovra
{
static constexpr u32 kVersion = 2;

PassengerCar::PassengerCar(EntityId id) : PassengerVehicle(kClass, id, kCarSeats) {}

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
    WritePassengers(stream);
}

void PassengerCar::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kVersion)
    {
        stream.Fail("a car of a later version");
        return;
    }
    Vehicle::Read(stream);
    if (version >= 2)
    {
        ReadPassengers(stream);
    }
}

namespace
{
class PassengerCarClient final : public WheeledClient<WheeledStateRecord>
{
public:
    explicit PassengerCarClient(EntityId id) : WheeledClient(PassengerCar::kClass, id) {}
};
}

extern const EntityClass DRAVIK2_ENTITYCLASS_PASSENGERCAR = {
    .mId = PassengerCar::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_PASSENGERCAR",
    .mCreate = CreateEntity<PassengerCar>,
    .mOnCreate = CreateClientFromMessage<PassengerCarClient, EntityMessage>,
};
}
