#include "game/objects/vehicles/tank.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/player_spawn.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/object_hooks.h"
#include "game/objects/vehicles/tank_rig.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kVersion = 6;

static Tank *FindTank(EntityId id)
{
    Vehicle *vehicle = FindVehicle(id);
    return vehicle && vehicle->GetClassId() == Tank::kClass ? static_cast<Tank *>(vehicle) : nullptr;
}

bool FindTankHatch(EntityId vehicle, bool &outIsOpen)
{
    const Tank *tank = FindTank(vehicle);
    outIsOpen = tank && tank->IsHatchOpen();
    return tank && !tank->IsDestroyed(); // its destruction opens everything
}

NameHash Tank::GetSeatMove() const
{
    return MoveId::kTankCommanderIdle;
}

void Tank::ForgetPassenger(EntityId character)
{
    mCommander = mCommander == character ? kNoEntity : mCommander;
}

/// Lets a strong blast break a track. The left one is wheel 0, the right one wheel 1.
void Tank::TearTrack(const DamageEvent &event)
{
    constexpr f32 kStrong = 320; // a mine or a satchel, no grenade
    if (event.mType == kBlastDamage && event.mAmount >= kStrong)
    {
        BreakWheel(Dot3(event.mDirection, GetOrientation().GetRight()) > 0 ? 0 : 1); // away from the blast
    }
}

void Tank::TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal)
{
    constexpr f32 kShutsFor = 9; // seconds
    if (!IsDestroyed() && event.mPart == static_cast<i32>(VehicleAttribute::kHatch) && !mIsDriverDead)
    {
        mIsDriverDead = true;
        SendEntityMessage(*this, CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    }
    mShutTime = kShutsFor;
    if (!IsDestroyed())
    {
        TearTrack(event);
        // Its own side doesn't count: their fire doesn't hurt it, so it would never burn out.
        const GamePhysicalObject *attacker = FindGamePhysicalObject(event.mInstigator);
        if (attacker && attacker->GetTeam() != GetTeam())
        {
            mStoppedBy = event.mInstigator;
            mStoppedByPlayer = attacker->GetPlayerId();
        }
    }
    GunVehicle::TakeDamage(event, isCounted, isLocal);
}

/// The commander looks out of the hatch until somebody shoots.
void Tank::UpdateCommander()
{
    const ActorClient *client = FindActorClient(mCommander);
    EntityId seats[kCommandersSeat + 1] = {kNoEntity, mCommander};
    mHasBoarded = mHasBoarded || (mCommander != kNoEntity && BoardTogether(seats));
    if (!mHasBoarded)
    {
        return;
    }
    mShutTime = std::max(mShutTime - gFrameTimer.mScaledFrameTime, 0.0f);
    const bool isOpen = client && client->IsAlive() && mShutTime == 0 && !mStaysShut;
    if (isOpen != mIsHatchOpen && (isOpen || !client || client->IsAlive())) // a dead commander leaves it open
    {
        mIsHatchOpen = isOpen;
        SendToClientObjects(*this, isOpen ? MessageId::OpenHatch : MessageId::CloseHatch);
    }
}

/// Destroys a tank that has been unable to move for long: it would stay a danger that nobody has to fear.
void Tank::BurnOut()
{
    const f32 delay = GetBlueprintFloat(FindObjectBlueprint(*this), TankAttribute::kBurnsOutAfter, 0);
    mStuckTime = GetSpeedOnRims() == 0 ? mStuckTime + gFrameTimer.mScaledFrameTime : 0;
    if (delay > 0 && mStuckTime > delay)
    {
        const EntityId stoppedBy = FindPresentCharacter(mStoppedBy, mStoppedByPlayer);
        GunVehicle::TakeDamage(MakeDamageEvent(kBlastDamage, GetId(), 1e6f, stoppedBy), true, true);
    }
}

void Tank::Update()
{
    GunVehicle::Update();
    if (IsEntityLive(*this) && !IsDestroyed())
    {
        UpdateCommander();
        BurnOut();
    }
}

bool Tank::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::OpenHatch || message.mId == MessageId::CloseHatch)
    {
        mStaysShut = message.mId == MessageId::CloseHatch;
        mShutTime = 0;
        return true;
    }
    return GunVehicle::HandleMessage(message);
}

void Tank::SendState()
{
    TankStateRecord state;
    FillState(state);
    state.mGunTurn = mGunTurn;
    state.mTurnsLeft = mTurnsLeft;
    std::copy_n(mAims, kGuns, state.mAims);
    state.mIsDriverDead = mIsDriverDead;
    state.mAwareness = mAwareness;
    SendRecord(state);
}

void Tank::WriteReplicatedState(Stream &stream) const
{
    GunVehicle::WriteReplicatedState(stream);
    WriteStreamBool(stream, mIsHatchOpen); // for players who join later
}

void Tank::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    GunVehicle::TransferFields(fields);
    fields.Value(mCommander != kNoEntity);
    fields.If(version > 1, mCommander);
    fields.Unused(version == 3 || version == 4 ? 1 : 0);
    fields.If(version > 3, mIsDriverDead);
    fields.If(version > 4, mStaysShut);
    if (version > 5)
    {
        fields(mIsHatchOpen, mShutTime);
        TransferGuns(fields);
    }
}

namespace
{
class TankClient final : public GunVehicleClient
{
public:
    explicit TankClient(EntityId id) : GunVehicleClient(Tank::kClass, id) {}

    bool ShakesCamera() const override { return true; }
    bool IsHatchOpen() const override { return mIsHatchOpen; }
    void ReadSpawnData(Stream &stream, f32 time) override;
    bool HandleMessage(const EntityMessage &message) override;

protected:
    VehicleRig *MakeRig() override { return new (std::nothrow) TankRig(*this, mIsHatchOpen); }

private:
    bool mIsHatchOpen = false;
};
}

void TankClient::ReadSpawnData(Stream &stream, f32 time)
{
    GunVehicleClient::ReadSpawnData(stream, time);
    mIsHatchOpen = ReadStreamBool(stream);
}

bool TankClient::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ClassState:
        if (const auto *state = message.GetPayload<TankStateRecord>())
        {
            ApplyVehicleState(*state, message.mTimeStamp);
            std::copy_n(state->mAims, GunVehicle::kGuns, mAims);
            TakeAwareness(state->mAwareness);
        }
        return true;
    case MessageId::OpenHatch:
    case MessageId::CloseHatch:
        mIsHatchOpen = message.mId == MessageId::OpenHatch;
        return true;
    default:
        return GunVehicleClient::HandleMessage(message);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_TANK = {
    .mId = Tank::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_TANK",
    .mCreate = CreateEntity<Tank>,
    .mOnCreate = CreateClientFromMessage<TankClient, EntityMessage>,
};
}
