#pragma once

// The entity half of everything that has a body in the world, on the host:
//
//     BaseEntity -> PhysicalObject -> GamePhysicalObject -> characters, vehicles, props, pickups, projectiles
//
// Whoever derives from these overrides what it answers differently; the bases are plain, so a found entity can be cast
// down when its class's table has it. game/objects/model_client_object.h has the halves that are seen.
//
// A frozen object stays where it is and is still seen. Main thread.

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

/// Half of a connection between two nodes of the navigation graph.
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
        Absent = 0x80, // from the level: nothing meets it, and it is drawn with the sky, relative to the camera
        BlocksNavigation = 0x200,
        IntangibleToo = 0x400,
        PassesRays = 0x1000,
        FixedInPlace = 0x2000,   // as Fixed
        LinkedToParent = 0x4000, // the body follows whom it is attached to
        PassesBullets = 0x10000,
    };

    PhysicalObject(u16 classId, EntityId id);
    ~PhysicalObject() override;

    // Where it is and how it moves, per second. Without a body it is at the origin and at rest.
    bool GetPosition(Vector3 &outPosition) const final;
    virtual Vector3 GetPosition() const;
    virtual Matrix3 GetOrientation() const;
    virtual Vector3 GetVelocity() const;
    virtual Vector3 GetAngularVelocity() const;
    virtual void SetPosition(const Vector3 &position);
    virtual void SetOrientation(const Matrix3 &orientation);
    /// notify: its client halves too, at once.
    virtual void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify);
    virtual void SetVelocity(const Vector3 &velocity);
    virtual void SetAngularVelocity(const Vector3 &velocity);
    /// isVelocityChange: whatever the mass.
    virtual void AddVelocity(const Vector3 &velocity, bool isVelocityChange = true);
    virtual void ApplyImpulse(const Vector3 &impulse, const Vector3 &point, bool isVelocityChange = false);

    /// Null for an object without one. The object owns it.
    PhysicsComponent *GetPhysicsComponent() const { return mPhysics; }

    virtual f32 GetHealth() const { return mHealth; }
    f32 GetMaximumHealth() const { return mMaximumHealth; }
    void SetHealth(f32 health, f32 maximum);
    virtual bool IsAlive() const { return mHealth > 0; }
    bool IsDamageable() const { return mIsDamageable; }
    void SetDamageable(bool isDamageable) { mIsDamageable = isDamageable; }
    /// Lets it die without a hit.
    virtual void Kill();

    u32 GetStateFlags() const { return mStateFlags; }
    bool HasStateFlag(StateFlags flag) const { return (mStateFlags & flag) != 0; }
    /// The only way to change them: the body follows.
    void SetPhysicalObjectFlags(u32 flags);
    void SetStateFlag(StateFlags flag, bool isSet);
    void SetCollisionsOff(bool isOff) { SetStateFlag(CollisionsOff, isOff); }
    void SetBlocksNavigation(bool blocks) { SetStateFlag(BlocksNavigation, blocks); }

    // What it looks like. The first part also is the shape of the body.
    NameHash GetModelPart(u32 index) const { return mModelParts[index]; }
    void SetModelPartWord(NameHash part, u32 index);
    void SetModelAndAnimation(NameHash model, NameHash animation);
    void SetCollisionShapeSource(i32 source);
    /// Takes the shape anew from the model.
    void RebuildCollisionShape();
    /// Never null. An object with a shape of its own overrides it.
    virtual const EntityCollisionShape *FindCollisionShape() const;

    /// Whom it hangs on, or kNoEntity.
    EntityId GetAttachParent() const { return mAttachParent; }

    /// The body as rays see it. They ask the client half where there is one.
    virtual bool RayTest(const RayQuery &query, RayHit &hit);

    /// An explosion at `origin`. The impulse acts at `offset` from its position.
    virtual void ApplyBlastImpulse(const Vector3 &origin, const Vector3 &offset, const BlastDefinition &blast);
    virtual void HandleBlastRequest(const EntityMessage &message);

    // Links of the navigation graph that it stands in the way of.
    virtual bool UpdateBlockedNavLinks();
    virtual void RefreshNavBlocking(bool suspend);

    // Who drives it. Null for most objects.
    ObjectAi *GetAi() const { return mAi; }
    virtual void CreateAiController();
    virtual void DestroyAiController();
    void SetAiPaused(bool isPaused);

    // What it tells the level's links.
    virtual void FireDestroyedEvent();
    virtual void FireKilledEvent();

    // Hooks of MessageId::HideByOwner, and of a change of Absent.
    virtual void OnHiddenByOwner(bool /*isHidden*/) {}
    virtual void OnAbsenceChanged() {}

    void Shutdown() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool IsKindOf(u16 classId) const override { return classId == kClass || BaseEntity::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool HasClientClass() const override { return true; }

protected:
    void ApplyInitialState(u8 state) override;
    void OnStateChanged(u8 before, u8 now) override;

    /// The new AI, or null when it has none. Vehicles and characters have their own.
    virtual ObjectAi *CreateAiControllerObject();

    /// Gives it a body, or another one. The old one goes.
    void SetPhysicsComponent(PhysicsComponent *component);
    /// Whether Update has nothing to do before something changes.
    bool IsIdle() const;
    /// Whether its flags let the body take part while the object is live.
    bool IsBodyWanted() const;
    /// False when it hangs on something already.
    bool AttachTo(const EntityMessage &message);
    bool Detach();

    f32 mHealth = 1;
    f32 mMaximumHealth = 1;

    // The animation that MessageId::PlayObjectAnimation asked for.
    NameHash mAnimation = 0;
    u32 mAnimationFlags = 0x10000;
    f32 mAnimationTime = 0; // seconds since then
    f32 mAnimationRate = 1;

    // From MessageId::SetAnimationClock.
    u16 mClockSpeed = 100; // hundredths
    u8 mClockCycle = 0;

    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0; // locator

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
    void ReadBlockedLinks(Stream &stream, u32 count);
    void ReadKeyedLinkSets(Stream &stream, u32 version);
    void ReadAi(Stream &stream, bool hasAi);

    PhysicsComponent *mPhysics = nullptr;
    u32 mStateFlags = 0;
    NameHash mModelParts[3] = {};
    i32 mShapeSource = -1;
    u32 mSavedBodyKind = 2; // for the end of a link to a parent
    bool mIsDamageable = false;
    bool mAreLinksBlocked = false;
    bool mIsBodySuspended = false; // by its state
    bool mIsFrozenInPlay = false;  // and so still seen
    ObjectAi *mAi = nullptr;
    DynamicArray<KeyedLinkSet> mKeyedLinkSets;
    DynamicArray<NavLinkPlace> mBlockedLinks;
    EntityMessage *mPendingClientMessage = nullptr; // until there is a client half
};

const ClassInstanceTable<PhysicalObject> &GetPhysicalObjects();
/// Null when there is none.
PhysicalObject *FindPhysicalObject(EntityId id);
}
