#pragma once

// Functions of other subsystems that physical objects need. Each owner enters its own at start-up; objects do without
// those that are null.

#include "game/objects/physical_object.h"

namespace Kovra
{
class RecordFields;
class ContainerEntity;
class PhysicalObjectClient;
class Vehicle;
struct DamageEvent;

/// The AI of a physical object or a container, as the object sees it. Owned by the object.
class ObjectAi
{
public:
    virtual ~ObjectAi() = default;

    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual bool IsRunning() const = 0;
    /// The caller keeps the message. Copy it to keep it.
    virtual void QueueMessageCopy(const EntityMessage &message) = 0;
    /// Sends the running animation to the machine of a player who has just joined.
    virtual void TellAnimationTo(EntityId /*player*/) {}

    virtual void ApplyBlueprint(const Blueprint &) {}
    /// Asked before the object itself. Return false if there is no such property.
    virtual bool GetProperty(NameHash, TypedValue &, const TypedValue *) { return false; }
    virtual bool SetProperty(NameHash, const TypedValue &) { return false; }

    /// Transfers its part of the object's record.
    virtual void TransferFields(RecordFields &fields) const = 0;
};

/// Passes on messages that only an AI handles; without an AI they are dropped. Returns false for all other messages.
bool PassToAi(ObjectAi *ai, const EntityMessage &message);

struct ObjectHooks
{
    // Owner: the AI.
    ObjectAi *(*mCreateAi)(PhysicalObject &object);
    ObjectAi *(*mCreateContainerAi)(ContainerEntity &container);
    ObjectAi *(*mCreateVehicleAi)(Vehicle &vehicle);
    /// Finds the direction in which an aiming character fires from `origin`. Returns false if no AI controls it.
    bool (*mAimShot)(EntityId shooter, const Vector3 &origin, Vector3 &outDirection);
};
extern ObjectHooks gObjectHooks;

/// Set while a bullet's ray is cast, by the caller. Objects with PhysicalObject::PassesBullets then let it pass.
struct BulletTest
{
    bool mIsOn = false;
    /// Metres a second. Moving objects are hit where they will be when the bullet arrives. 0: where they are now.
    f32 mLeadSpeed = 0;
    Vector3 mMuzzle;
};
extern BulletTest gBulletTest;

/// Returns how far a moving object will have come when the bullet of gBulletTest reaches it. Zero without lead.
Vector3 FindBulletLead(const PhysicalObjectClient &object);

/// While set, nothing loses health.
extern bool gIsDamageOff;
}
