#pragma once

#include "game/objects/vehicles/vehicle_client.h"
#include "game/objects/vehicles/wheeled_rig.h"

namespace Kovra
{
/// Client half of vehicles on which only wheels and doors move. State: the kind's record of MessageId::ClassState.
template <class State>
class WheeledClient : public VehicleClient
{
public:
    using VehicleClient::VehicleClient;

    bool HandleMessage(const EntityMessage &message) override
    {
        if (message.mId != MessageId::ClassState)
        {
            return VehicleClient::HandleMessage(message);
        }
        if (const auto *state = message.GetPayload<State>())
        {
            ApplyWheeledState(*state, message.mTimeStamp);
        }
        return true;
    }

protected:
    VehicleRig *MakeRig() override { return new (std::nothrow) WheeledRig(*this); }
};
}
