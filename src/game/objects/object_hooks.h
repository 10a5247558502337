#pragma once

// What physical objects ask of other parts of the game. Each owner enters its functions at start-up; null: the
// object does without.

#include "game/objects/physical_object.h"

namespace Kovra
{
class ContainerEntity;
class PhysicalObjectClient;
class Vehicle;
struct DamageEvent;

/// What drives a physical object or a container, as that sees it. It belongs to the object.
class ObjectAi
{
public:
    virtual ~ObjectAi() = default;

    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual bool IsRunning() const = 0;
    /// The message stays the caller's: who wants to keep it takes a copy.
    virtual void QueueMessageCopy(const EntityMessage &message) = 0;
    /// To the machine of a player who has come while it has its body play one.
    virtual void TellAnimationTo(EntityId /*player*/) {}

    virtual void ApplyBlueprint(const Blueprint &) {}
    /// False: no such property. They answer before the object does.
    virtual bool GetProperty(NameHash, TypedValue &, const TypedValue *) { return false; }
    virtual bool SetProperty(NameHash, const TypedValue &) { return false; }

    // Within the object's record.
    virtual void Read(Stream &stream) = 0;
    virtual void Write(Stream &stream) const = 0;
};

/// False: not one of the messages that only an AI answers. Without AI nobody does.
bool PassToAi(ObjectAi *ai, const EntityMessage &message);

struct ObjectHooks
{
    // Owner: the AI.
    ObjectAi *(*mCreateAi)(PhysicalObject &object);
    ObjectAi *(*mCreateContainerAi)(ContainerEntity &container);
    ObjectAi *(*mCreateVehicleAi)(Vehicle &vehicle);
    /// Where a character that aims sends a shot from there. False: nobody drives it.
    bool (*mAimShot)(EntityId shooter, const Vector3 &origin, Vector3 &outDirection);
};
extern ObjectHooks gObjectHooks;

/// Set by whoever casts the ray of a bullet, for that time. Objects with PhysicalObject::PassesBullets let it pass.
struct BulletTest
{
    bool mIsOn = false;
    /// Metres a second. Moving objects are then hit where they will be when the bullet has come so far. 0: where they
    /// are.
    f32 mLeadSpeed = 0;
    Vector3 mMuzzle;
};
extern BulletTest gBulletTest;

/// How far an object that moves has come when the bullet of gBulletTest reaches it. Zero without lead.
Vector3 FindBulletLead(const PhysicalObjectClient &object);

/// While it is set, nothing loses health.
extern bool gIsDamageOff;
}
