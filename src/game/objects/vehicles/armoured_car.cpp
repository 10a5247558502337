#include "game/objects/vehicles/armoured_car.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "game/objects/vehicles/vehicle_gun.h"
#include "game/objects/vehicles/wheeled_rig.h"

namespace Kovra
{
static constexpr u32 kVersion = 2;

void ArmouredCar::SendState()
{
    ArmouredCarStateRecord state;
    FillWheeledState(state);
    state.mGunTurn = mGunTurn;
    state.mTurnsLeft = mTurnsLeft;
    state.mAim = mAims[0];
    state.mAwareness = mAwareness;
    SendRecord(state);
}

void ArmouredCar::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    GunVehicle::TransferFields(fields);
    if (version > 1)
    {
        TransferGuns(fields);
    }
}

namespace
{
class ArmouredCarClient;

class ArmouredCarRig final : public WheeledRig
{
public:
    explicit ArmouredCarRig(ArmouredCarClient &owner);
    void Update(f32 time) override;

private:
    ArmouredCarClient &mCar;
    VehicleGun mGun;
};

class ArmouredCarClient final : public GunVehicleClient
{
public:
    explicit ArmouredCarClient(EntityId id) : GunVehicleClient(ArmouredCar::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;

protected:
    VehicleRig *MakeRig() override { return new (std::nothrow) ArmouredCarRig(*this); }
};
}

ArmouredCarRig::ArmouredCarRig(ArmouredCarClient &owner) : WheeledRig(owner), mCar(owner), mGun(owner, 0) {}

void ArmouredCarRig::Update(f32 time)
{
    mGun.Follow(mCar.GetAim(0), time);
    WheeledRig::Update(time);
}

bool ArmouredCarClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::ClassState)
    {
        return GunVehicleClient::HandleMessage(message);
    }
    if (const auto *state = message.GetPayload<ArmouredCarStateRecord>())
    {
        ApplyWheeledState(*state, message.mTimeStamp);
        mAims[0] = state->mAim;
        TakeAwareness(state->mAwareness);
    }
    return true;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_ARMOUREDCAR = {
    .mId = ArmouredCar::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_ARMOUREDCAR",
    .mCreate = CreateEntity<ArmouredCar>,
    .mOnCreate = CreateClientFromMessage<ArmouredCarClient, EntityMessage>,
};
}
