#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/turret.h"
#include "game/weapons/item.h"
#include "physics/collision/clearance.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <new>

namespace Kovra
{
static constinit ClassInstanceTable<TurretClient> sTurrets{4};

const ClassInstanceTable<TurretClient> &GetTurretClients()
{
    return sTurrets;
}

TurretClient *FindTurretClient(EntityId id)
{
    return sTurrets.FindClassInstance(id);
}

TurretClient::TurretClient(EntityId id) : PhysicalObjectClient(Turret::kClass, id), mItems(id, this)
{
    mBlueprintCategory = kTurretCategory;
    sTurrets.AddClassInstance(*this);
}

TurretClient::~TurretClient()
{
    delete mAim;
    mItems.ForgetClient();
    sTurrets.RemoveClassInstance(*this);
}

void TurretClient::Shutdown()
{
    if (ActorClient *gunner = FindOperator())
    {
        gunner->LeaveTurret();
    }
    SetTurretOperator(kNoEntity);
    delete mAim;
    mAim = nullptr;
    mItems.RemoveAll();
    PhysicalObjectClient::Shutdown();
}

void TurretClient::ApplyBlueprint(const Blueprint &blueprint)
{
    PhysicalObjectClient::ApplyBlueprint(blueprint);
    const auto read = [&blueprint](NameHash name) { return GetBlueprintInt(&blueprint, name, 0); };
    mYawClip = read(TurretAttribute::kYawClip);
    mPitchClip = read(TurretAttribute::kPitchClip);
    mMannedClip = read(TurretAttribute::kMannedClip);
    mUnmannedClip = read(TurretAttribute::kUnmannedClip);
    mMountClip = read(TurretAttribute::kMountClip);
    mDismountClip = read(TurretAttribute::kDismountClip);
    mReach = GetBlueprintFloat(&blueprint, TurretAttribute::kReach, mReach);
    mTurnRate = GetBlueprintFloat(&blueprint, TurretAttribute::kTurnRate, 180) * kDegree;
}

void TurretClient::ReadSpawnData(Stream &stream, f32 time)
{
    PhysicalObjectClient::ReadSpawnData(stream, time);
    const f32 yaw = ReadStreamFiniteF32(stream);
    const f32 pitch = ReadStreamFiniteF32(stream);
    RecordFields fields(stream, true);
    mItems.TransferFields(fields, true);
    if (stream.HasFailed())
    {
        return;
    }
    mYawLimit = yaw;
    mPitchLimit = pitch;
    mHomeRotation = GetOrientation();
}

void TurretClient::OnModelChanged()
{
    PhysicalObjectClient::OnModelChanged();
    delete mAim;
    mAim = nullptr;
}

void TurretClient::SetTurretOperator(EntityId character)
{
    const ActorClient *gunner = FindActorClient(character);
    if (Item *weapon = gunner ? nullptr : GetCurrentWeapon())
    {
        // Releases the trigger. When a guest has left, the host takes control of his gun.
        mItems.SetAuthority(mItems.HasAuthority() || FindGamePhysicalObject(GetId()));
        weapon->RequestItemUse(false, 0);
    }
    mOperator = gunner ? character : kNoEntity;
    mItems.mUser = mOperator;
    mItems.SetAuthority(gunner && gunner->mItems.HasAuthority());
    if (Item *weapon = gunner ? GetCurrentWeapon() : nullptr; weapon && mItems.HasAuthority())
    {
        RequestItemAction(*weapon, true);
    }
}

ActorClient *TurretClient::FindOperator() const
{
    ActorClient *gunner = FindActorClient(mOperator);
    const bool mansIt = gunner && gunner->IsAlive() && !gunner->IsDowned() &&
                        (gunner->mTurret == GetId() || gunner->mPendingTurret == GetId());
    return mansIt ? gunner : nullptr;
}

Vector3 TurretClient::GetGunnerPlace(const Vector3 &aim) const
{
    // On a leaning lorry he stays on its bed.
    const Vector3 local = ToLocal(mHomeRotation, aim);
    const Vector3 place =
        GetPosition() + ToWorld(mHomeRotation, Vector3{0, 0, 1} - Normalised({local.x, 0, local.z})) * mReach;
    const PhysicalObjectClient *parent = FindPhysicalObjectClient(GetAttachParent());
    if (!parent)
    {
        return place;
    }
    // The gun sways on the lorry's springs. His body doesn't: he is only drawn so.
    return parent->PhysicalObjectClient::GetPosition() +
           ToWorld(parent->PhysicalObjectClient::GetOrientation(),
                   ToLocal(parent->GetOrientation(), place - parent->GetPosition()));
}

bool TurretClient::CanPointAt(const Vector3 &place) const
{
    constexpr f32 kStep = kPi / 6, kTolerance = 0.05f; // metres
    constexpr Bounds kGunner = {{-0.25f, 0.25f}, {-1.7f, -0.5f}, {-0.25f, 0.25f}};
    const Vector3 way = ToLocal(mHomeRotation, place - GetPosition());
    const f32 yaw = GetHeading(way);
    if (std::fabs(yaw) > mYawLimit || std::fabs(std::atan2(way.y, std::hypot(way.x, way.z))) > mPitchLimit)
    {
        return false;
    }
    f32 turned = 0;
    for (f32 left = std::fabs(yaw); left > 0.95f * kStep; left -= kStep)
    {
        turned += std::copysign(kStep, yaw);
        const Vector3 aim = ToWorld(mHomeRotation, {std::sin(turned), 0, std::cos(turned)});
        if (!IsBoxClearOfStaticTriangles(GetGunnerPlace(aim), kGunner, kTolerance))
        {
            return left < kStep; // the last step is a short one
        }
    }
    return true;
}

Vector3 TurretClient::LimitAim(const Vector3 &aim) const
{
    const Vector3 local = ToLocal(mHomeRotation, Normalised(aim));
    const f32 yaw = ClampValue(GetHeading(local), -mYawLimit, mYawLimit);
    const f32 pitch = ClampValue(std::asin(ClampValue(local.y, -1, 1)), -mPitchLimit, mPitchLimit);
    const f32 level = std::cos(pitch);
    return ToWorld(mHomeRotation, {std::sin(yaw) * level, std::sin(pitch), std::cos(yaw) * level});
}

Vector3 TurretClient::TurnAim(const Vector3 &now, const Vector3 &wanted, f32 time) const
{
    return LimitAim(LimitDirectionTurn(now, LimitAim(wanted), mTurnRate * time));
}

bool TurretClient::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ItemSelection:
    case MessageId::ItemStep:
    case MessageId::RequestWeaponAction:
    case MessageId::RequestItemUse:
        mItems.DispatchItemMessage(message);
        return true;
    default:
        return PhysicalObjectClient::HandleMessage(message);
    }
}

/// A turret on a vehicle turns with it, and so does its gunner.
void TurretClient::FollowParent()
{
    if (GetAttachParent() == kNoEntity)
    {
        return;
    }
    mHomeRotation = GetOrientation();
    if (ActorClient *gunner = FindOperator(); gunner && gunner->mTurret == GetId())
    {
        gunner->mLookLimits.mDirection = mHomeRotation.GetForward();
    }
}

void TurretClient::Update()
{
    FollowParent();
    if (mOperator != kNoEntity && !FindOperator())
    {
        SetTurretOperator(kNoEntity);
    }
    mItems.UpdateInventoryCategories();
    PhysicalObjectClient::Update();
}

void TurretClient::AdvancePose()
{
    ModelInstance *model = GetModel();
    if (!mAim && model && model->GetBoneCount() > 1)
    {
        mAim = new (std::nothrow) TurretAim(model->GetAnimationTree());
    }
    if (mAim)
    {
        mAim->mYawClip = mYawClip;
        mAim->mPitchClip = mPitchClip;
        mAim->mMannedClip = mMannedClip;
        mAim->mUnmannedClip = mUnmannedClip;
        mAim->mYawLimit = mYawLimit;
        mAim->mPitchLimit = mPitchLimit;
        const ActorClient *gunner = FindOperator();
        const bool aims = gunner && gunner->mTurret == GetId();
        const TurretAim::Operator aim = {gunner ? gunner->GetAimDirection() : Vector3(),
                                         gunner && gunner->IsLeavingGun()};
        mAim->UpdateTurretAim(aims ? &aim : nullptr, mHomeRotation, gFrameTimer.mScaledFrameTime);
    }
    PhysicalObjectClient::AdvancePose();
}
}
