#include "game/objects/vehicles/passenger_car.h"

#include "core/streams/record_fields.h"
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

void PassengerCar::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    Vehicle::TransferFields(fields);
    if (version >= 2)
    {
        TransferPassengers(fields);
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
