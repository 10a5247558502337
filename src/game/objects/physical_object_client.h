#pragma once

// The client half of a GamePhysicalObject, and the base of those of characters, vehicles, props and projectiles. It
// follows the entity's body where that is on this machine, and otherwise what the host sends.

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

    /// The data of MessageId::CreateClient, as WriteReplicatedState of the entity half has written it. Read once. A
    /// class that adds to it calls its base first.
    virtual void ReadSpawnData(Stream &stream, f32 time);
    /// The end of it.
    virtual void OnSpawnFlags(u32 /*stateFlags*/) {}

    using ModelClientObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    Vector3 GetVelocity() const override;
    void SetTransform(const Vector3 &position, const Matrix3 &rotation) override;
    /// The entity half's where that lives, else the object's own.
    PhysicsComponent *GetPhysicsComponent() const override;

    // Who and what it is.
    virtual ItemHolder *GetItemHolder() const { return nullptr; }
    virtual Item *GetCurrentWeapon() const { return nullptr; }
    virtual bool IsArmed() const { return false; }
    virtual bool IsHostile() const { return false; }
    virtual bool IsTargetable(EntityId /*who*/) const { return false; }
    virtual bool IsDrivenObject() const { return false; }
    virtual bool IsPartBone(i32 /*bone*/) const { return false; }
    virtual EntityId GetControllerId() const { return kNoEntity; }
    virtual f32 GetDisplayValue() const { return 0; }
    virtual u32 GetNetPriority() const { return 3; }
    virtual NameHash GetTeam() const { return mTeam; }
    virtual NameHash GetSurfaceMaterial() const { return mSurfaceMaterial; }
    virtual NameHash GetTypeKey() const { return mTypeKey; }
    NameHash GetStatusEffect() const { return mStatusEffect; }
    /// With what is seen of it, such as fire.
    void SetStatusEffect(NameHash effect);
    /// Lets it appear or disappear as a blueprint says; 0 ends that. Null when there is none, and when a more important
    /// one runs.
    ObjectEffect *SetObjectEffectBlueprint(NameHash blueprint);
    ObjectEffect *GetObjectEffect() const { return mEffect; }
    EntityId GetLinkedId() const { return mLinkedId; }
    EntityId GetOwnerId() const { return mOwnerId; }
    bool IsTagged() const { return mIsTagged; }
    bool IsDamageable() const { return mIsDamageable; }
    u32 GetStateFlags() const { return mStateFlags; }

    // A player of this machine takes it over, and lets it go.
    virtual void BeginLocalControl(EntityId /*player*/) {}
    virtual void EndLocalControl() {}

    /// Makes the move manager with the moves that the object can do. False without memory.
    virtual bool CreateMoves();

    // A hit that the host has told about. It is dead already, or lets others show it: then only OnDamageEvent is
    // called.
    virtual bool DefersDamage() const { return false; }
    /// Before such a call.
    virtual void RunDamagePrelude() {}
    /// Whether the hit ends somebody who is down.
    virtual bool IsFinishedBy(const DamageRecord &) const { return false; }
    virtual bool AcceptsEvent(const DamageRecord &) const { return true; }
    virtual void OnDamageEvent(const DamageRecord &record, bool isFatal);
    /// After OnDamageEvent, once.
    virtual void OnKilled(const DamageRecord &) { mIsDeathHandled = true; }
    /// The mark of a shot, told by the machine that fired.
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
    // The head of the class's MessageId::ClassState. force: also the place of an object that moves.
    void ApplyClassState(const ObjectStatePayload &state, f32 time, bool force);
    void ApplyBasicClassState(const BasicObjectStatePayload &state, f32 time, bool force);
    void ApplyFullClassState(const FullObjectStatePayload &state, f32 time, bool force);
    /// Where the entity half is on another machine: a body with the model's shape that follows the object, for others
    /// to stand on and to bump into. False when there is one already, and without a model.
    bool MakeOwnBody(BodyKind kind);
    /// Gives it a body of its own. The old one goes.
    void SetClientBody(PhysicsComponent *body);
    PhysicsComponent *GetClientBody() const { return mBody; }

    bool mIsDeathHandled = false;

private:
    const PhysicsComponent *FindLeadingBody() const;
    void ReadStateBits(BitReader &reader, f32 time);
    void HandleDamageNotice(const EntityMessage &message);

    PhysicsComponent *mBody = nullptr;
    ObjectMoveManager *mObjectMoves = nullptr; // the move manager, unless a subclass has made its own
    ObjectEffect *mEffect = nullptr;
    HitReactor *mHitReactor = nullptr;  // made by the first hit
    VelocityEstimate mVelocityEstimate; // for an object without one
    NameHash mStatusEffect = 0;
    NameHash mTypeKey = 0;
    NameHash mSurfaceMaterial = 0;
    NameHash mTeam = 0;
    EntityId mLinkedId = 0;
    EntityId mOwnerId = kNoEntity;
    bool mIsCreated = false; // its creation data was read
    bool mIsDamageable = false;
    bool mIsTagged = false;
    u32 mStateFlags = 0; // PhysicalObject::StateFlags
};

/// Null when there is none.
PhysicalObjectClient *FindPhysicalObjectClient(EntityId id);
const ClassInstanceTable<PhysicalObjectClient> &GetPhysicalObjectClients();
}
