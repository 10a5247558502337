#pragma once

// The client half of a GamePhysicalObject, and the base of those of characters, vehicles, props and projectiles. It
// follows the entity half's body if that is on this machine, or else the host's messages.

#include "game/objects/model_client_object.h"
#include "game/objects/velocity_estimate.h"

namespace Kovra
{
template <class T>
class ClassInstanceTable;
class BitReader;
class Item;
class ItemHolder;
class HitReactor;
class ObjectEffect;
class ObjectMoveManager;
enum class BodyKind : u32;
struct DamageRecord;
struct EntityImpactRecord;
struct BasicObjectStatePayload;
struct FullObjectStatePayload;
struct ObjectStatePayload;

class PhysicalObjectClient : public ModelClientObject
{
public:
    explicit PhysicalObjectClient(EntityId id);
    PhysicalObjectClient(u16 classId, EntityId id);
    ~PhysicalObjectClient() override;

    /// Reads the data of MessageId::CreateClient, written by the entity half's WriteReplicatedState. Called once.
    /// Overrides call their base first.
    virtual void ReadSpawnData(Stream &stream, f32 time);
    /// Called at the end of the base's data.
    virtual void OnSpawnFlags(u32 /*stateFlags*/) {}

    using ModelClientObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    Vector3 GetVelocity() const override;
    void SetTransform(const Vector3 &position, const Matrix3 &rotation) override;
    /// Returns the entity half's body if that is on this machine, or else the object's own.
    PhysicsComponent *GetPhysicsComponent() const override;

    // Identity.
    virtual ItemHolder *GetItemHolder() const { return nullptr; }
    virtual Item *GetCurrentWeapon() const { return nullptr; }
    virtual bool IsArmed() const { return false; }
    virtual bool IsHostile() const { return false; }
    virtual bool IsDrivenObject() const { return false; }
    virtual NameHash GetTeam() const { return mTeam; }
    virtual NameHash GetSurfaceMaterial() const { return mSurfaceMaterial; }
    virtual NameHash GetTypeKey() const { return mTypeKey; }
    NameHash GetStatusEffect() const { return mStatusEffect; }
    /// Also shows the effect, such as fire.
    void SetStatusEffect(NameHash effect);
    /// Starts the effect that makes it appear or disappear as a blueprint says; 0 ends the current one. Returns null if
    /// there is no such blueprint, or if a more important effect is running.
    ObjectEffect *SetObjectEffectBlueprint(NameHash blueprint);
    ObjectEffect *GetObjectEffect() const { return mEffect; }
    EntityId GetOwnerId() const { return mOwnerId; }
    bool IsTagged() const { return mIsTagged; }
    bool IsDamageable() const { return mIsDamageable; }
    u32 GetStateFlags() const { return mStateFlags; }

    // Called when a player of this machine takes control of it, and when he releases it.
    virtual void BeginLocalControl(EntityId /*player*/) {}
    virtual void EndLocalControl() {}

    /// Creates the move manager with the object's moves. Returns false if out of memory.
    virtual bool CreateMoves();

    // Hits reported by the host. If the object is already dead, or DefersDamage is true, only OnDamageEvent is called.
    virtual bool DefersDamage() const { return false; }
    /// Returns true if the hit finishes off a downed character.
    virtual bool IsFinishedBy(const DamageRecord &) const { return false; }
    virtual void OnDamageEvent(const DamageRecord &record, bool isFatal);
    /// Called once, after OnDamageEvent.
    virtual void OnKilled(const DamageRecord &) { mIsDeathHandled = true; }
    /// Shows the mark of a shot, reported by the machine that fired.
    virtual void OnHitEvent(const EntityImpactRecord &impact);

    void ApplyHit(const DamageRecord &record, f32 time) override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;
    bool IsDrawn() const override;
    void UpdatePose() override;
    void OnModelChanged() override;
    void Shutdown() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

protected:
    bool IsIdle() const;
    // Apply the first part of the class's MessageId::ClassState. Without `force`, moving objects keep their place.
    void ApplyClassState(const ObjectStatePayload &state, f32 time);
    void ApplyBasicClassState(const BasicObjectStatePayload &state, f32 time, bool force);
    void ApplyFullClassState(const FullObjectStatePayload &state, f32 time);
    /// If the entity half is on another machine: creates a body with the model's shape that follows the object, so that
    /// others can stand on it and collide with it. Returns false if there already is one, or no model.
    bool MakeOwnBody(BodyKind kind);
    /// Takes ownership of a body for the client half and removes the old one.
    void SetClientBody(PhysicsComponent *body);
    PhysicsComponent *GetClientBody() const { return mBody; }

    bool mIsDeathHandled = false;

private:
    const PhysicsComponent *FindLeadingBody() const;
    void ReadStateBits(BitReader &reader, f32 time);
    void HandleDamageNotice(const EntityMessage &message);

    PhysicsComponent *mBody = nullptr;
    ObjectMoveManager *mObjectMoves = nullptr; // the move manager, unless a subclass has created its own
    ObjectEffect *mEffect = nullptr;
    HitReactor *mHitReactor = nullptr;  // created by the first hit
    VelocityEstimate mVelocityEstimate; // for objects without a leading body
    NameHash mStatusEffect = 0;
    NameHash mTypeKey = 0;
    NameHash mSurfaceMaterial = 0;
    NameHash mTeam = 0;
    EntityId mOwnerId = kNoEntity;
    bool mIsCreated = false; // its creation data has been read
    bool mIsDamageable = false;
    bool mIsTagged = false;
    u32 mStateFlags = 0; // PhysicalObject::StateFlags
};

/// Returns null if there is none.
PhysicalObjectClient *FindPhysicalObjectClient(EntityId id);
const ClassInstanceTable<PhysicalObjectClient> &GetPhysicalObjectClients();
}
