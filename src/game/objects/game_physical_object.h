#pragma once

// Adds the game's part to a physical object: damage, a team, lasting effects, and the state from which its client
// halves are created.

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

/// How a hit affects its target. The rules fill it in step by step.
struct HitDecision
{
    const Blueprint *mType = nullptr; // damage type; null: defaults apply
    EntityId mCredited = kNoEntity;
    f32 mAmount = 0;
    bool mIsCounted = false; // the caller has decided that it kills
    bool mWasDown = false;
    bool mApplies = false;  // it takes health
    bool mFinishes = false; // it kills a downed character
    bool mKills = false;
    bool mLasts = true;      // the type's lasting damage follows, such as fire
    bool mIsReported = true; // the AI is told of a death
};

/// Health that regenerates or drains over time.
struct HealthChange
{
    bool mIsRunning = false;
    bool mAddsAtOnce = false; // while draining: the next step adds the whole amount instead
    bool mDrains = false;
    f32 mAmount = 0;
    f32 mDuration = 0; // seconds for the amount; 0: all of it in one frame
    f32 mElapsed = 0;
    f32 mFloor = 0; // draining stops below it
};

class GamePhysicalObject : public PhysicalObject
{
public:
    explicit GamePhysicalObject(EntityId id) : GamePhysicalObject(kClass, id) {}
    GamePhysicalObject(u16 classId, EntityId id);
    ~GamePhysicalObject() override;

    /// Applies a hit. ApplyDamageEvent calls it after the target's damage table. isCounted: the hit kills whatever the
    /// amount. The object may be gone on return.
    virtual void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal);
    virtual void SendDamageToClients(const DamageRecord &record, bool isReliable);
    /// Lowers the health, and kills at 0. Does nothing if the object isn't damageable or is already dead.
    void ApplyDamageToHealth(f32 amount);
    /// Call it each frame while mHealthChange is running.
    void RefillGauge(f32 seconds);
    HealthChange mHealthChange;

    // Rules of a hit, for characters.
    /// Lets a blast change the object instead of hurting it. Returns true if it did; the object may be gone then.
    virtual bool ChangeByBlast(NameHash /*damageType*/) { return false; }
    virtual bool AcceptsDamage(const DamageEvent &) const { return true; }
    /// Returns true for downed characters: they lose no health, and can be finished off.
    virtual bool IsDown() const { return false; }
    /// Returns true if the hit finishes off a downed character.
    virtual bool IsFinishedBy(const DamageEvent &, const Blueprint * /*type*/) const { return false; }
    /// Makes the final changes to amount and death before the hit is applied.
    virtual void DecideHit(const DamageEvent &event, HitDecision &hit);
    /// Returns true if the last attacker is recorded.
    virtual bool RemembersAttacker() const { return true; }

    // Notifications for derived classes.
    virtual void OnDamaged(const DamageRecord &) {}
    virtual void OnKilled(EntityId /*killer*/) {}

    // Identity.
    virtual bool IsPlayerSide() const { return false; }
    virtual bool IsNotPlayerSide() const { return false; }
    virtual EntityId GetPlayerId() const { return kNoEntity; }
    virtual ItemHolder *GetInventory() const { return nullptr; }
    virtual Item *GetCurrentWeapon() const { return nullptr; }
    virtual bool IsFlaggedFor(u32 /*what*/) const { return false; }
    virtual Vector3 GetAimPoint() const { return {}; }
    /// Gets the sphere that explosions test. Returns false if there is neither a model nor a body.
    virtual bool GetTargetSphere(Vector3 &outCentre, f32 &outRadius) const;
    virtual NameHash GetTeam() const { return mTeam; }
    void SetTeam(NameHash team) { mTeam = team; }
    virtual NameHash GetSurfaceMaterial() const { return mSurfaceMaterial; }
    /// Blueprint of its collision effects.
    virtual NameHash GetTypeKey() const { return mTypeKey; }
    void SetTypeKey(NameHash key) { mTypeKey = key; }

    // An effect that is shown on it, such as fire.
    NameHash GetStatusEffect() const { return mStatusEffect; }
    void SetStatusEffect(NameHash effect) { mStatusEffect = effect; }

    EntityId GetLastAttacker() const { return mLastAttacker; }
    EntityId GetOwnerId() const { return mOwnerId; }
    void SetOwnerId(EntityId owner) { mOwnerId = owner; }
    bool IsTagged() const { return mIsTagged; }

    /// Moves the client halves too.
    virtual void Teleport(const Vector3 &position, const Quaternion &rotation);
    /// Called when it has fallen out of the world.
    virtual void DestroyFallen();

    /// Writes the payload of MessageId::CreateClient. Overrides call their base first.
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
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;

protected:
    bool IsIdle() const;

    EntityId mLastAttacker = kNoEntity;

    // For SendState: the first part of the classes' records.
    ObjectStatePayload GetObjectState() const;
    FullObjectStatePayload GetFullObjectState() const;

private:
    void WriteStateBits(BitWriter &writer) const;
    void ApplyTypeRules(HitDecision &hit) const;
    void StartDamageOverTime(const HitDecision &hit, NameHash type);
    void EndDamageOverTime();
    void ApplyDamageOverTime();
    void AskForTag();
    void ApplyTag(const TagPayload &tag);
    bool HandleDamageMessage(const EntityMessage &message);

    // Its place while it has no body.
    Vector3 mVelocity;
    Vector3 mPosition;
    Vector3 mPreviousPosition;
    Matrix3 mOrientation;

    NameHash mStatusEffect = 0;
    NameHash mTypeKey = 0;
    NameHash mSurfaceMaterial = 0;
    NameHash mTeam;
    EntityId mLinkedId = 0;
    EntityId mOwnerId = kNoEntity;
    bool mIsTagged = false;
    bool mWasSolidWhenHidden = false;

    // Damage over time.
    f32 mBurnTimeLeft = 0; // seconds
    f32 mBurnRate = 0;     // health a second
    NameHash mBurnType = 0;
    EntityId mBurnCredited = kNoEntity;
};

const ClassInstanceTable<GamePhysicalObject> &GetGamePhysicalObjects();
/// Returns null if there is none.
GamePhysicalObject *FindGamePhysicalObject(EntityId id);
}
