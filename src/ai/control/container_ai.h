#pragma once

// Drives a container: puts it somewhere, turns it, gives it a push, switches it on and off.

#include "ai/control/ai_controller.h"

namespace Kovra
{
class ContainerEntity;
class PhysicalObject;

class ContainerAiBody final : public AiHost
{
public:
    /// The container must outlive the host.
    explicit ContainerAiBody(ContainerEntity &container) : mContainer(container) {}

    EntityId GetEntityId() const override;
    bool IsEntityValid() override;
    BlueprintRef GetBlueprintRef() const override;
    Vector3 GetPosition(NameHash bone = 0) override;
    bool MoveTo(const Vector3 &target, bool isForced) override;
    Vector3 GetAimDirection() override { return {}; }
    void SetLookDirection(const Vector3 &) override {}
    void LookAt(const Vector3 &) override {}
    /// The velocity with which its bodies start; afterwards they move by themselves.
    Vector3 GetVelocity() override;
    void SetVelocity(const Vector3 &velocity) override;
    Matrix3 GetOrientation() override;
    void SetOrientation(const Matrix3 &orientation) override;
    void SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify) override;
    bool GetAnimDisplacement(Vector3 &) override { return false; }
    bool GetAnimTurn(Vector3 &, f32 &) override { return false; }
    /// Returns kHeldHost while the container is switched on, else kNoHostBody.
    HostState GetState() const override;
    void SetState(HostState state) override;
    void SetBodyEnabled(bool) override {}
    bool GetBounds(HostBounds &) const override { return false; }
    HostBodyIds GetBodyIds() const override { return {}; }
    void PlayDialogue(NameHash) override {}
    bool IsDialoguePlaying(NameHash) override { return false; }
    void PlaySound(NameHash) override {}
    bool IsSoundPlaying(NameHash) override { return false; }
    bool ResolveClient() override;

private:
    ContainerEntity &mContainer;
};

/// Gives containers their AI from now on. Start-up.
void StartContainerMinds();
/// Returns an AI for an object that is neither a character nor a vehicle.
ObjectAi *CreateObjectMind(PhysicalObject &object);
}
