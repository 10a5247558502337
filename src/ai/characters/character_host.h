#pragma once

// The bodies that AI controllers drive.

#include "ai/control/ai_host.h"
#include "game/characters/character_types.h"

namespace Kovra
{
class Actor;
class ActorClient;
class ModelClientObject;
class ModelInstance;
class PhysicalObject;

/// Any object with a body.
class ObjectAiHost : public AiHost
{
public:
    /// The object must outlive the host.
    explicit ObjectAiHost(PhysicalObject &entity) : mEntity(entity) {}

    EntityId GetEntityId() const override;
    bool IsEntityValid() override;
    BlueprintRef GetBlueprintRef() const override;
    Vector3 GetPosition(NameHash bone = 0) override;
    bool MoveTo(const Vector3 &target, bool isForced) override;
    Vector3 GetAimDirection() override { return {}; }
    void SetLookDirection(const Vector3 &) override {}
    void LookAt(const Vector3 &) override {}
    Vector3 GetVelocity() override;
    void SetVelocity(const Vector3 &velocity) override;
    Matrix3 GetOrientation() override;
    void SetOrientation(const Matrix3 &orientation) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify) override;
    bool GetAnimDisplacement(Vector3 &outVelocity) override;
    bool GetAnimTurn(Vector3 &outAxis, f32 &outAngle) override;
    HostState GetState() const override;
    void SetState(HostState state) override;
    void SetBodyEnabled(bool isEnabled) override;
    bool GetBounds(HostBounds &outBounds) const override;
    HostBodyIds GetBodyIds() const override;
    void PlayDialogue(NameHash event) override;
    bool IsDialoguePlaying(NameHash event) override;
    void PlaySound(NameHash event) override;
    bool IsSoundPlaying(NameHash event) override;
    bool ResolveClient() override;

private:
    ModelInstance *FindModel() const;
    bool IsWayClear(const Vector3 &way) const;

    PhysicalObject &mEntity;
};

class CharacterAiHost final : public ObjectAiHost
{
public:
    explicit CharacterAiHost(Actor &actor);

    Vector3 GetAimDirection() override;
    TagQuery GetTags() const override;
    // A move may hold the body too. That isn't reported here, and SetState doesn't release it.
    HostState GetState() const override;
    void SetState(HostState state) override;
    /// Call each frame: holds the body again if a move that has ended released it.
    void KeepHold();
    void SetLookDirection(const Vector3 &direction) override;
    void LookAt(const Vector3 &point) override;

    /// Sets the walking direction, a unit vector, and the speed. SpeedClass::Idle: it stands.
    void SetHeading(const Vector3 &direction, SpeedClass speedClass);

    Actor &GetActor() const { return mActor; }
    /// Returns null if it has none on this machine.
    ActorClient *FindClient() const;

private:
    Actor &mActor;
    bool mIsHolding = false; // the body, for the AI
};
}
