#pragma once

// Grenades and everything else that flies and explodes. Messages from the thrower's items create projectiles in his
// hand or directly in flight; only his entity half handles them. Every machine gets a client half.

#include "game/objects/explosive.h"
#include "game/objects/physical_object_client.h"
#include "game/weapons/carried_model.h"

namespace Kovra
{
class Actor;
struct ItemDefinition;
struct LaunchProjectilePayload;
struct ReleaseProjectilePayload;

class GenericProjectile : public ExplosiveObject
{
public:
    static constexpr u16 kClass = 0x800B;

    GenericProjectile(EntityId id, EntityId thrower);
    ~GenericProjectile() override;

    /// Launches it from the hand or from anywhere. fuse: seconds.
    void Launch(const Vector3 &position, const Matrix3 &orientation, const Vector3 &velocity, EntityId thrower,
                f32 damageScale, f32 fuse);
    bool IsLaunched() const { return mIsLaunched; }
    bool IsDud() const { return mIsDud; }
    const ItemDefinition *GetDefinition() const { return mDefinition; }

    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    const EntityCollisionShape *FindCollisionShape() const override;
    bool IsSaved() const override { return false; }
    void SendState() override;
    void ReplicateState(EntityId player, bool reliable) override;

private:
    Charge GetCharge() const override;
    bool CanExplode() const override { return mDefinition && !mIsDud; }
    void OnDetonated() override;
    void OnContact();
    void SetDud();
    void HitWhatItTouches();
    void FaceVelocity();
    void WarnThoseNearby() const;
    void TellBounces();
    void LinkToThrower(EntityId thrower);
    void EndDud();

    const ItemDefinition *mDefinition = nullptr;
    f32 mDamageScale = 1;
    f32 mFuse = 1;      // seconds from the launch
    f32 mTimeAlive = 0; // seconds
    bool mIsLaunched = false;
    bool mIsDud = false; // it will never explode
    bool mHasTouched = false;
    bool mFacesVelocity = true, mFacesBackwards = false;
};

class GenericProjectileClient : public PhysicalObjectClient
{
public:
    explicit GenericProjectileClient(EntityId id);
    ~GenericProjectileClient() override;

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

private:
    bool LeaveOtherHand(const EntityMessage &message);
    void StartFlight(const Vector3 &position, const Quaternion &rotation, const Vector3 &velocity, f32 time);
    void UpdateModel();
    void UpdateEffect();
    void UpdateLoopSound();
    void MarkItsWay() const;

    const ItemDefinition *mDefinition = nullptr;
    EntityId mThrower = kNoEntity;
    bool mIsLaunched = false;
    i32 mLoopSound = -1; // a SoundHandle
    u32 mEffect = 0;     // an EffectHandle
    CarriedModel mAttached;
    bool mHasClip = false;
    Vector3 mLastPosition;
};

const ClassInstanceTable<GenericProjectile> &GetProjectiles();

// Handle the thrower's messages. He must have the item.
GenericProjectile *LaunchThrownProjectile(const LaunchProjectilePayload &request, Actor &thrower);
/// Returns a projectile that he still holds. Pass kNoEntity if his machine doesn't know its id yet.
GenericProjectile *FindProjectileInHand(const Actor &thrower, EntityId id);
void ReleaseHeldProjectile(const ReleaseProjectilePayload &request, const Actor &thrower);

// Host, for characters who blow themselves up: the charge is attached to them, and explodes if it is hit.
/// Returns null if there is none.
GenericProjectile *FindCarriedCharge(const Actor &carrier);
/// Returns false if he has no such item.
bool TakeCarriedCharge(Actor &carrier);
/// Returns false if there was none. The carrier may be gone on return.
bool DetonateCarriedCharge(const Actor &carrier);
}
