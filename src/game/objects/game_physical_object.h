#pragma once

// What the game adds to a physical object: damage, a team, effects that last, and the state that its client halves are
// made from.

#include "game/objects/physical_object.h"

namespace Kovra
{
class BitWriter;
class Item;
class ItemHolder;
struct DamageEvent;
struct DamageRecord;
struct FullObjectStatePayload;
struct ObjectStatePayload;
struct TagPayload;

/// What becomes of a hit, while it is decided.
struct HitDecision
{
    const Blueprint *mType = nullptr; // of the damage; null: everything by default
    EntityId mCredited = kNoEntity;
    f32 mAmount = 0;
    bool mIsCounted = false; // the caller says that it kills
    bool mWasDown = false;
    bool mApplies = false;  // it costs health
    bool mFinishes = false; // it ends somebody who is down
    bool mKills = false;
    bool mLasts = true;      // what the type does afterwards, such as fire
    bool mIsReported = true; // the AI hears of a death
};

/// Health that comes back by itself, or runs out.
struct HealthChange
{
    bool mIsRunning = false;
    bool mAddsAtOnce = false; // while it drains: the next step gives the whole amount back
    bool mDrains = false;
    f32 mAmount = 0;
    f32 mDuration = 0; // seconds for the amount; 0: all of it in one frame
    f32 mElapsed = 0;
    f32 mFloor = 0; // below which it doesn't drain on
};

class GamePhysicalObject : public PhysicalObject
{
public:
    explicit GamePhysicalObject(EntityId id) : GamePhysicalObject(kClass, id) {}
    GamePhysicalObject(u16 classId, EntityId id);
    ~GamePhysicalObject() override;

    /// The object's own answer to a hit: ApplyDamageEvent calls it after the target's damage table. isCounted: it
    /// kills, whatever the amount. The object may be gone on return.
    virtual void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal);
    virtual void SendDamageToClients(const DamageRecord &record, bool isReliable);
    /// Lowers the health, and kills at 0. Only while it is damageable and alive.
    void ApplyDamageToHealth(f32 amount);
    /// Each frame, while mHealthChange runs.
    void RefillGauge(f32 seconds);
    HealthChange mHealthChange;

    // Rules of a hit, for characters.
    /// A blast that can't hurt it changes it instead. It may have gone then. False: it doesn't.
    virtual bool ChangeByBlast(NameHash /*damageType*/) { return false; }
    virtual bool AcceptsDamage(const DamageEvent &) const { return true; }
    /// Somebody who is down loses no health, and can be finished.
    virtual bool IsDown() const { return false; }
    /// Whether the hit ends somebody who is down.
    virtual bool IsFinishedBy(const DamageEvent &, const Blueprint * /*type*/) const { return false; }
    /// The last word about amount and death before anything happens.
    virtual void DecideHit(const DamageEvent &event, HitDecision &hit);
    /// Whether the last attacker is noted.
    virtual bool RemembersAttacker() const { return true; }

    // What happened, for derived classes.
    virtual void OnDamageTaken(EntityId /*instigator*/, f32 /*amount*/, NameHash /*type*/) {}
    virtual void OnDamaged(const DamageRecord &) {}
    virtual void OnKilled(EntityId /*killer*/) {}

    // Who and what it is.
    virtual bool IsPlayerSide() const { return false; }
    virtual bool IsNotPlayerSide() const { return false; }
    virtual EntityId GetPlayerId() const { return kNoEntity; }
    virtual ItemHolder *GetInventory() const { return nullptr; }
    virtual Item *GetCurrentWeapon() const { return nullptr; }
    virtual bool IsFlaggedFor(u32 /*what*/) const { return false; }
    virtual Vector3 GetAimPoint() const { return {}; }
    /// The sphere that an explosion looks at. False when it has neither model nor body.
    virtual bool GetTargetSphere(Vector3 &outCentre, f32 &outRadius) const;
    virtual NameHash GetTeam() const { return mTeam; }
    void SetTeam(NameHash team) { mTeam = team; }
    virtual NameHash GetSurfaceMaterial() const { return mSurfaceMaterial; }
    void SetSurfaceMaterial(NameHash material) { mSurfaceMaterial = material; }
    /// Blueprint of the effects of its collisions.
    virtual NameHash GetTypeKey() const { return mTypeKey; }
    void SetTypeKey(NameHash key) { mTypeKey = key; }

    // An effect that is seen on it, such as fire.
    NameHash GetStatusEffect() const { return mStatusEffect; }
    bool IsStatusOver() const { return mStatusTimeLeft == 0; }
    void SetStatusEffect(NameHash effect) { mStatusEffect = effect; }
    /// Messages do it, which wake the object.
    void SetStatusTime(f32 seconds) { mStatusDuration = mStatusTimeLeft = seconds; }

    EntityId GetLastAttacker() const { return mLastAttacker; }
    EntityId GetLinkedId() const { return mLinkedId; }
    EntityId GetOwnerId() const { return mOwnerId; }
    void SetOwnerId(EntityId owner) { mOwnerId = owner; }
    bool IsTagged() const { return mIsTagged; }

    /// With its client halves.
    virtual void Teleport(const Vector3 &position, const Quaternion &rotation);
    /// It has fallen out of the world.
    virtual void DestroyFallen();
    virtual void UpdateStatus();

    /// What MessageId::CreateClient carries. A class that adds to it calls its base first.
    virtual void WriteReplicatedState(Stream &stream) const;

    using PhysicalObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    Vector3 GetVelocity() const override;
    void SetVelocity(const Vector3 &velocity) override;
    void SetPosition(const Vector3 &position) override;
    void SetOrientation(const Matrix3 &orientation) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify) override;
    void Kill() override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;
    void ApplyBlastImpulse(const Vector3 &origin, const Vector3 &offset, const BlastDefinition &blast) override;

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void Activate() override;
    void Deactivate() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;

protected:
    bool IsIdle() const;

    EntityId mLastAttacker = kNoEntity;

    // For SendState: the forms that records of classes begin with.
    ObjectStatePayload GetObjectState() const;
    FullObjectStatePayload GetFullObjectState() const;

private:
    void WriteStateBits(BitWriter &writer) const;
    void ApplyTypeRules(HitDecision &hit) const;
    void StartDamageOverTime(const Blueprint *type);
    void ApplyDamageOverTime();
    void AskForTag();
    void ApplyTag(const TagPayload &tag);
    bool HandleDamageMessage(const EntityMessage &message);

    // Where it is when it has no body.
    Vector3 mVelocity;
    Vector3 mPosition;
    Vector3 mPreviousPosition;
    Matrix3 mOrientation;

    NameHash mStatusEffect = 0;
    f32 mStatusDuration = 0; // seconds
    f32 mStatusTimeLeft = 0;
    NameHash mTypeKey = 0;
    NameHash mSurfaceMaterial = 0;
    NameHash mTeam;
    EntityId mLinkedId = 0;
    EntityId mOwnerId = kNoEntity;
    bool mIsTagged = false;
    bool mWasSolidWhenHidden = false;

    // Damage that goes on.
    f32 mBurnTimeLeft = 0; // seconds
    f32 mBurnRate = 0;     // health a second
};

const ClassInstanceTable<GamePhysicalObject> &GetGamePhysicalObjects();
/// Null when there is none.
GamePhysicalObject *FindGamePhysicalObject(EntityId id);
}
