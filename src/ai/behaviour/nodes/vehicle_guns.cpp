// The guns of tanks and armoured cars: 1022 aims the first gun and fires its heavy weapon, 1033 also fires bursts, 1024
// controls the second gun. None of them ends by itself. The vehicle chooses its targets
// (ai/perception/vehicle_sight.h), unless level logic has named a place.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/control/vehicle_controller.h"
#include "ai/tasks/task_families.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/messages/event_links.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/vehicles/gun_vehicle.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/item.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kMainGun = 1022, kSecondGun = 1024, kTwinGun = 1033;
constexpr u16 kAimedEvent = 10001;

template <u32 kId>
struct VehicleGunAction final : NodeWithFields<ActionNode, kId, 1>
{
    using NodeWithFields<ActionNode, kId, 1>::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mOnlyAims, mUnused); }

    bool mOnlyAims = false;
    bool mUnused = false;
};

using VehicleTrackAction = NodeWithFields<ActionNode, kSecondGun>;

/// Controls one gun for any of the tasks.
class Gunner
{
public:
    Gunner(AiController &controller, u32 gun) : mController(controller), mGun(gun) {}

    /// Returns false if the body has no guns.
    bool FindVehicle();
    /// Points the gun at the target. Without one, points it at where the target was lost, then looks around. Returns
    /// true if it may fire.
    bool Aim();
    void FireHeavy() const { Fire(kVehicleGroup); }
    void FireBursts(f32 step);
    /// Returns true when a target comes into its sights, once until it has another or none.
    bool TakesNewAim(bool isAimed);
    void TransferState(RecordFields &state) const { state(mStartsBurst, mBurstDelay, mAimedAt); }

private:
    const PerceptionRecord &GetRecord() const;
    bool FindTarget(Vector3 &outPlace, bool &outIsSeen) const;
    bool Points(const Vector3 &target) const;
    bool Fire(NameHash group) const;
    Item *FindReadyWeapon(NameHash group) const;

    AiController &mController;
    const u32 mGun;
    GunVehicle *mVehicle = nullptr;
    Vector3 mMuzzle, mPivot;
    Matrix3 mBarrel, mRest;
    bool mStartsBurst = true;
    f32 mBurstDelay = 0; // seconds
    EntityId mAimedAt = kNoEntity;
};
}

bool Gunner::FindVehicle()
{
    Vehicle *vehicle = Kovra::FindVehicle(mController.GetHost().GetEntityId());
    const bool hasGuns = vehicle && vehicle->IsFlaggedFor(0) && !vehicle->IsDestroyed();
    mVehicle = hasGuns ? static_cast<GunVehicle *>(vehicle) : nullptr;
    return mVehicle && GetEntityLocatorTransform(mVehicle->GetId(), GunLocator::kMuzzles[mGun], &mMuzzle, &mBarrel) &&
           GetEntityLocatorTransform(mVehicle->GetId(), GunLocator::kPivots[mGun], &mPivot, &mRest);
}

const PerceptionRecord &Gunner::GetRecord() const
{
    const auto &mind = static_cast<const VehicleAiController &>(mController);
    return mGun == 0 ? mind.GetPrimaryTargetRecord() : mind.GetSecondaryTargetRecord();
}

/// Aims at the middle of vehicles, and at where people were last seen.
bool Gunner::FindTarget(Vector3 &outPlace, bool &outIsSeen) const
{
    const PerceptionRecord &record = GetRecord();
    if (record.mEntity == kNoEntity)
    {
        return false;
    }
    if (record.mClass == ShootAtTarget::kClass) // level logic has named a place
    {
        outPlace = record.mPerceivedPosition;
        outIsSeen = true;
        return true;
    }
    outIsSeen = record.mState == PerceptionState::Perceived;
    const GamePhysicalObject *target = FindGamePhysicalObject(record.mEntity);
    const bool isVehicle = Kovra::FindVehicle(record.mEntity) != nullptr;
    outPlace = !outIsSeen || !target ? record.mPerceivedPosition
               : isVehicle           ? target->GetPosition() + kWorldUp * 1.2f
                                     : GetEntityMiddlePoint(*target);
    return true;
}

static f32 GetGap(Vector3 a, Vector3 b)
{
    const Vector3 way = Normalised(a) - Normalised(b);
    return Dot3(way, way);
}

static Vector3 GetLevel(const Vector3 &way)
{
    return {way.x, 0, way.z};
}

/// True if the barrel points at the target's middle, or at the upper body of a person too near for lowering the gun.
bool Gunner::Points(const Vector3 &target) const
{
    constexpr f32 kLevelGap = 0.002f, kGap = 0.02f; // squares of distances between directions
    const Vector3 barrel = mBarrel.GetForward();
    const Actor *actor = FindActor(GetRecord().mEntity);
    return GetGap(GetLevel(barrel), GetLevel(target - mPivot)) < kLevelGap &&
           (GetGap(barrel, target - mMuzzle) < kGap ||
            (actor && GetGap(barrel, GetEntityUpperPoint(*actor) - mMuzzle) < kGap));
}

bool Gunner::Aim()
{
    constexpr f32 kSweep = 0.9f, kSweepRate = 0.35f; // radians, radians a second
    Vector3 target;
    bool isSeen = false;
    if (!FindTarget(target, isSeen))
    {
        const f32 side = kSweep * std::sin(gFrameTimer.mScaledTime * kSweepRate + static_cast<f32>(mVehicle->GetId()));
        mVehicle->mAims[mGun] = mRest.GetForward() * std::cos(side) + mRest.GetRight() * std::sin(side);
        mVehicle->mGunTurn = mGun == 0 ? 0 : mVehicle->mGunTurn;
        return false;
    }
    mVehicle->mAims[mGun] = target - mPivot;
    if (mGun == 0)
    {
        const f32 cosine = Dot3(Normalised(GetLevel(target - mPivot)), Normalised(GetLevel(mBarrel.GetForward())));
        mVehicle->mGunTurn = std::acos(ClampValue(cosine, -1, 1)) / kPi;
        mVehicle->mTurnsLeft = Dot3(mBarrel.GetRight(), mPivot - target) > 0;
    }
    return isSeen && Points(target);
}

bool Gunner::TakesNewAim(bool isAimed)
{
    const EntityId target = GetRecord().mEntity;
    const bool isNew = isAimed && target != mAimedAt;
    mAimedAt = isAimed || target == mAimedAt ? target : kNoEntity;
    return isNew;
}

Item *Gunner::FindReadyWeapon(NameHash group) const
{
    Item *weapon = mVehicle->GetInventory()->GetCurrentCategoryItem(group);
    return weapon && weapon->IsWeaponStateUsable(weapon->GetState(), true) ? weapon : nullptr;
}

bool Gunner::Fire(NameHash group) const
{
    constexpr u8 kSingle = 3; // a shot, or a burst
    Item *weapon = FindReadyWeapon(group);
    return weapon && weapon->RequestWeaponAction(kSingle, 0);
}

/// Waits between bursts, for a random time.
void Gunner::FireBursts(f32 step)
{
    if (!FindReadyWeapon(kWeaponGroup))
    {
        mStartsBurst = true;
        return;
    }
    if (mStartsBurst)
    {
        const Vector2 pause = mController.GetBurstPause(GetRecord().mEntity);
        mBurstDelay = RandomFloatInRange(GetThreadRandom(), pause.x, pause.y);
        mStartsBurst = false;
    }
    mBurstDelay -= step;
    if (mBurstDelay <= 0)
    {
        Fire(kWeaponGroup);
    }
}

namespace
{
template <u32 kId>
class VehicleGunTask final : public TaskWithState<ActionTask, kId, 4>
{
public:
    explicit VehicleGunTask(AiController &controller)
        : TaskWithState<ActionTask, kId, 4>(controller), mGunner(controller, kId == kSecondGun ? 1 : 0)
    {
    }

    bool Start() override
    {
        StartTask(*this);
        if constexpr (kId != kSecondGun)
        {
            const auto *node = this->template GetNode<VehicleGunAction<kId>>();
            mOnlyAims = node && node->mOnlyAims;
        }
        return true;
    }
    void TransferState(RecordFields &state) const override
    {
        state(mOnlyAims);
        mGunner.TransferState(state);
    }
    void Think(f32 step) override
    {
        if (step <= 0 || !mGunner.FindVehicle())
        {
            return;
        }
        const bool isAimed = mGunner.Aim();
        if (isAimed && !mOnlyAims)
        {
            Fire(step);
        }
        if (kId != kSecondGun && mGunner.TakesNewAim(isAimed))
        {
            FireEntityEvent(*Kovra::FindVehicle(this->GetController().GetHost().GetEntityId()), kAimedEvent);
        }
    }
    bool HandleMessage(const EntityMessage &message) override
    {
        const bool isOrder = kId != kSecondGun && message.mId == MessageId::FireNow;
        if (isOrder && mGunner.FindVehicle())
        {
            Fire(0);
        }
        return isOrder;
    }

private:
    void Fire(f32 step)
    {
        if constexpr (kId != kSecondGun)
        {
            mGunner.FireHeavy();
        }
        if constexpr (kId != kMainGun)
        {
            mGunner.FireBursts(step);
        }
    }

    Gunner mGunner;
    bool mOnlyAims = false;
};
}

const NodeType kVehicleMainGunNodeType{
    kMainGun, MakeNode<VehicleGunAction<kMainGun>>, {}, MakeTask<VehicleGunTask<kMainGun>>()};
const NodeType kVehicleSecondGunNodeType{
    kSecondGun, MakeNode<VehicleTrackAction>, {}, MakeTask<VehicleGunTask<kSecondGun>>()};
const NodeType kVehicleTwinGunNodeType{
    kTwinGun, MakeNode<VehicleGunAction<kTwinGun>>, {}, MakeTask<VehicleGunTask<kTwinGun>>()};
}
