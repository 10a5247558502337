#pragma once

// The entity half of every object with a body, on the host:
//
//     BaseEntity -> PhysicalObject -> GamePhysicalObject -> characters, vehicles, props, pickups, projectiles
//
// Derived classes override what they answer differently. Inheritance is not virtual, so an entity found in a class's
// table can be cast down to that class. game/objects/model_client_object.h has the visible halves.
//
// Frozen objects stay in place and visible. Main thread.

#include "core/containers/dynamic_array.h"
#include "core/maths/quaternion.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
class EntityCollisionShape;
class ObjectAi;
class PhysicsComponent;
struct BlastDefinition;
struct ObjectAnimationPayload;
struct RayHit;
struct RayQuery;

/// One end of a link between two nodes of the navigation graph.
struct NavLinkPlace
{
    u16 mNode = 0;
    u16 mLink = 0;

    bool operator==(const NavLinkPlace &) const = default;
};

class PhysicalObject : public BaseEntity
{
public:
    static constexpr u16 kClass = 2;

    /// Saved and sent bits.
    enum StateFlags : u32
    {
        AnimationFollowsBody = 0x1,
        Fixed = 0x2, // nothing moves it
        CollisionsOff = 0x4,
        NeverBlocksNavigation = 0x8,
        Intangible = 0x10, // the body is off, and rays pass
        AnimationMayFollowBody = 0x20,
        Hidden = 0x40,
        Absent = 0x80, // from the level: nothing collides with it, and it is drawn with the sky, relative to the camera
        BlocksNavigation = 0x200,
        IntangibleToo = 0x400,
        PassesRays = 0x1000,
        FixedInPlace = 0x2000,   // as Fixed
        LinkedToParent = 0x4000, // the body follows its parent
        PassesBullets = 0x10000,
    };

    PhysicalObject(u16 classId, EntityId id);
    ~PhysicalObject() override;

    // Place and motion, per second. Objects without a body are at the origin and at rest.
    bool GetPosition(Vector3 &outPosition) const final;
    virtual Vector3 GetPosition() const;
    virtual Matrix3 GetOrientation() const;
    virtual Vector3 GetVelocity() const;
    virtual Vector3 GetAngularVelocity() const;
    virtual void SetPosition(const Vector3 &position);
    virtual void SetOrientation(const Matrix3 &orientation);
    /// notify: also moves the client halves, at once.
    virtual void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify);
    virtual void SetVelocity(const Vector3 &velocity);
    virtual void SetAngularVelocity(const Vector3 &velocity);
    /// isVelocityChange: independent of the mass.
    virtual void AddVelocity(const Vector3 &velocity, bool isVelocityChange = true);
    virtual void ApplyImpulse(const Vector3 &impulse, const Vector3 &point, bool isVelocityChange = false);

    /// Null for objects without a body. Owned by the object.
    PhysicsComponent *GetPhysicsComponent() const { return mPhysics; }

    virtual f32 GetHealth() const { return mHealth; }
    f32 GetMaximumHealth() const { return mMaximumHealth; }
    void SetHealth(f32 health, f32 maximum);
    virtual bool IsAlive() const { return mHealth > 0; }
    bool IsDamageable() const { return mIsDamageable; }
    void SetDamageable(bool isDamageable) { mIsDamageable = isDamageable; }
    /// Kills it without a hit.
    virtual void Kill();

    u32 GetStateFlags() const { return mStateFlags; }
    bool HasStateFlag(StateFlags flag) const { return (mStateFlags & flag) != 0; }
    /// Always change the flags with these functions: they update the body.
    void SetPhysicalObjectFlags(u32 flags);
    void SetStateFlag(StateFlags flag, bool isSet);
    void SetCollisionsOff(bool isOff) { SetStateFlag(CollisionsOff, isOff); }
    void SetBlocksNavigation(bool blocks) { SetStateFlag(BlocksNavigation, blocks); }

    // Its look. The first part is also the shape of the body.
    NameHash GetModelPart(u32 index) const { return mModelParts[index]; }
    void SetModelPartWord(NameHash part, u32 index);
    void SetModelAndAnimation(NameHash model, NameHash animation);
    void SetCollisionShapeSource(i32 source);
    /// Takes the shape from the model again.
    void RebuildCollisionShape();
    /// Never null. Objects with their own shape override it.
    virtual const EntityCollisionShape *FindCollisionShape() const;

    /// Returns the object it is attached to, or kNoEntity.
    EntityId GetAttachParent() const { return mAttachParent; }

    /// Tests a ray against the body. Rays use the client half where there is one.
    virtual bool RayTest(const RayQuery &query, RayHit &hit);

    /// Applies an explosion at `origin`. The impulse acts at `offset` from the object's position.
    virtual void ApplyBlastImpulse(const Vector3 &origin, const Vector3 &offset, const BlastDefinition &blast);
    virtual void HandleBlastRequest(const EntityMessage &message);

    // Links of the navigation graph that it blocks.
    virtual bool UpdateBlockedNavLinks();
    virtual void RefreshNavBlocking(bool suspend);

    // Null for most objects.
    ObjectAi *GetAi() const { return mAi; }
    virtual void CreateAiController();
    virtual void DestroyAiController();
    void SetAiPaused(bool isPaused);

    // Events for the level's links.
    virtual void FireDestroyedEvent();
    virtual void FireKilledEvent();
    /// Adds links that MessageId::FireKeyedLinks fires by their key, as behaviour trees can.
    void AddKeyedLinks(u32 key, u16 linkSet) { mKeyedLinkSets.GrowAndAppend({key, linkSet}); }

    /// Called when Absent changes.
    virtual void OnAbsenceChanged() {}

    void Shutdown() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool IsKindOf(u16 classId) const override { return classId == kClass || BaseEntity::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void TransferFields(RecordFields &fields) const override;
    bool HasClientClass() const override { return true; }
    bool IsToldWhenInactive() const override { return mIsFrozenInPlay; }

protected:
    void ApplyInitialState(u8 state) override;
    void OnStateChanged(u8 before, u8 now) override;

    /// Returns the new AI, or null if it has none. Vehicles and characters have their own.
    virtual ObjectAi *CreateAiControllerObject();

    /// Takes ownership of a new body and removes the old one.
    void SetPhysicsComponent(PhysicsComponent *component);
    /// Returns true if Update has nothing to do until something changes.
    bool IsIdle() const;
    /// Returns true if its flags allow an active body while the object is live.
    bool IsBodyWanted() const;
    /// Returns false if it is already attached.
    bool AttachTo(const EntityMessage &message);
    bool Detach();

    f32 mHealth = 1;
    f32 mMaximumHealth = 1;

    // The animation requested by MessageId::PlayObjectAnimation.
    NameHash mAnimation = 0;
    u32 mAnimationFlags = 0x10000;
    f32 mAnimationTime = 0; // seconds since its start
    f32 mAnimationRate = 1;

    // From MessageId::SetAnimationClock.
    u16 mClockSpeed = 100; // hundredths
    u8 mClockCycle = 0;

    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0;                // locator
    EntityMessage *mAttachRequest = nullptr; // says exactly where it hangs; for players who join

private:
    struct KeyedLinkSet
    {
        u32 mKey;
        u16 mLinkSet;
    };

    void SuspendBody();
    void ResumeBody();
    void FollowParent();
    void SetNavLinksBlocked(bool isBlocked);
    void KeepForClient(const EntityMessage &message);
    void FireKeyedLinkSets(u32 key);
    void ApplyAnimation(const ObjectAnimationPayload &request);
    void TransferAi(RecordFields &fields, bool hasAi) const;
    void TransferLinks(RecordFields &fields, u32 version) const;

    PhysicsComponent *mPhysics = nullptr;
    u32 mStateFlags = 0;
    NameHash mModelParts[3] = {};
    i32 mShapeSource = -1;
    u32 mSavedBodyKind = 2; // restored when it is detached from its parent
    bool mIsDamageable = false;
    bool mAreLinksBlocked = false;
    bool mIsBodySuspended = false; // because of its entity state
    bool mIsFrozenInPlay = false;  // and therefore still visible
    ObjectAi *mAi = nullptr;
    DynamicArray<KeyedLinkSet> mKeyedLinkSets;
    DynamicArray<NavLinkPlace> mBlockedLinks;
    EntityMessage *mPendingClientMessage = nullptr; // kept until there is a client half
};

const ClassInstanceTable<PhysicalObject> &GetPhysicalObjects();
/// Returns null if there is none.
PhysicalObject *FindPhysicalObject(EntityId id);
}
