#include "ai/control/vehicle_controller.h"

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/control/tick_scheduler.h"
#include "ai/perception/character_brain.h"
#include "ai/tasks/tank_drive.h"
#include "core/streams/record_fields.h"
#include "entity/core/friend_place.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/objects/vehicles/tank.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{

VehicleBodyHolder::VehicleBodyHolder(Vehicle &vehicle) : mBody(vehicle) {}

VehicleAiController::VehicleAiController(Vehicle &vehicle)
    : VehicleBodyHolder(vehicle), AiController(mBody), mVehicle(vehicle), mBrain(vehicle)
{
}

TaskType VehicleAiController::GetTaskType(u32 type) const
{
    if (type == kDriveTask)
    {
        return mVehicle.GetClassId() == Tank::kClass ? MakeTask<TankDriveTask>() : MakeTask<VehicleDriveTask>();
    }
    const NodeType *row = FindNodeType(type);
    return row ? row->mVehicleTask : TaskType{};
}

void VehicleAiController::ApplyBlueprint(const Blueprint &vehicle)
{
    mBrain.ApplyTuning(vehicle);
    mBurstPause = {GetBlueprintFloat(&vehicle, VehicleMindAttribute::kShortestPause, 1),
                   GetBlueprintFloat(&vehicle, VehicleMindAttribute::kLongestPause, 2)};
}

void VehicleAiController::ScheduleTick()
{
    constexpr f32 kPeriod = 0.5f; // seconds
    AiController::ScheduleTick();
    if (mBrainTick == -1)
    {
        const auto update = [](void *controller, f32 step)
        {
            auto &self = *static_cast<VehicleAiController *>(controller);
            self.mBrain.Update(step, self.mTargets[0], self.mTargets[1]);
        };
        mBrainTick = gBrainScheduler.RegisterTick(kPeriod, {update, this});
    }
}

void VehicleAiController::UnscheduleTick()
{
    gBrainScheduler.UnregisterTick(mBrainTick);
    mBrainTick = -1;
    AiController::UnscheduleTick();
}

bool VehicleAiController::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::SetTargetFilter)
    {
        if (const auto *filter = message.GetPayload<TargetFilterPayload>())
        {
            mBrain.SetTargetFilter(*filter);
        }
        return true;
    }
    if (message.mId != MessageId::SetShootAt)
    {
        return AiController::HandleMessage(message);
    }
    if (const auto *order = message.GetPayload<EntityFlagPayload>())
    {
        mTargets[order->mFlag ? 0 : 1] = order->mEntity;
    }
    return true;
}

void VehicleAiController::TransferFields(RecordFields &fields) const
{
    fields.Expect(4);
    if (!fields.HasFailed())
    {
        AiController::TransferFields(fields);
        fields(mLastNode, mTargets, mBrain);
    }
}

static VehicleAiController *FindDriver(const Vehicle &vehicle)
{
    return static_cast<VehicleAiController *>(FindAiControllerById(vehicle.GetId()));
}

static void NoticeAttacker(const Vehicle &vehicle, const GamePhysicalObject &attacker)
{
    if (VehicleAiController *driver = FindDriver(vehicle))
    {
        driver->GetBrain().GetTargetMemory().MergeAttackerRecord(attacker);
    }
}

static bool TellOfEnemy(const Vehicle &vehicle, EntityId rider)
{
    const VehicleAiController *driver = FindDriver(vehicle);
    const Actor *actor = FindActor(rider);
    CharacterPerceptionBrain *brain = actor ? GetCharacterBrain(*actor) : nullptr;
    if (!driver || !brain || driver->GetNearestTargetRecord().mEntity == kNoEntity)
    {
        return false;
    }
    brain->GetTargetMemory().MergeReportedRecord(driver->GetNearestTargetRecord());
    return true;
}

static VehicleAwareness GetAwareness(const Vehicle &vehicle)
{
    VehicleAwareness awareness;
    const VehicleAiController *driver = FindDriver(vehicle);
    if (!driver)
    {
        return awareness;
    }
    const VehicleTargetMemory &memory = driver->GetBrain().GetTargetMemory();
    for (const PerceptionRecord &record : memory.GetRecords())
    {
        const Actor *actor = FindActor(record.mEntity);
        const u32 player = GetFriendPlace(actor ? actor->GetPlayerId() : kNoEntity);
        if (player < VehicleAwareness::kPlayers)
        {
            const bool doubts = record.mState == PerceptionState::Noticed;
            awareness.mDoubts[player] = doubts ? std::fmin(record.mCountdown / memory.GetReactionTime(), 0.98f) : 0;
        }
    }
    return awareness;
}

void StartVehicleMinds()
{
    gCharacterHooks.mFindTankHatch = FindTankHatch;
    gVehicleHooks = {.mGetAwareness = GetAwareness, .mNoticeAttacker = NoticeAttacker, .mTellOfEnemy = TellOfEnemy};
    gObjectHooks.mCreateVehicleAi = [](Vehicle &vehicle) -> ObjectAi *
    { return new (std::nothrow) VehicleAiController(vehicle); };
}
}
