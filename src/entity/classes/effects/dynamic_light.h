#pragma once

// A lamp or the sun. To place one when building level data:
//
//     DynamicLight lamp(id);
//     LightDefinition light;
//     light.mPosition = {4, -2.5f, 10};
//     light.mColour = {1, 0.6f, 0.3f};
//     light.mShape.mRadius = 8;
//     lamp.SetDefinition(light);
//     WriteEntityChunk(lamp, 0, file);
//
// Activate and Deactivate switch it at once. BlendLight changes it gradually; Trigger and Untrigger run its curves.

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "render/lights/light_object.h"

namespace Kovra
{
class DynamicLight : public BaseEntity
{
public:
    static constexpr u16 kClass = 71;

    explicit DynamicLight(EntityId id);

    /// Call before the client half exists. The animation is stopped.
    void SetDefinition(const LightDefinition &definition);
    const LightDefinition &GetDefinition() const { return mDefinition; }
    const LightAnimation &GetAnimation() const { return mAnimation; }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool GetPosition(Vector3 &outPosition) const override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;

private:
    LightDefinition mDefinition;
    LightAnimation mAnimation;
};

/// Exists while the entity is active.
class DynamicLightClient : public ClientObject
{
public:
    explicit DynamicLightClient(EntityId id);
    ~DynamicLightClient() override;

    const LightObject &GetLight() const { return mLight; }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override { mLight.TickDynamicLight(); }
    void Activate() override;
    void Deactivate() override;
    void MarkForDestroy() override;
    bool GetPosition(Vector3 &outPosition) const override;

private:
    friend void RefreshMovingLights();
    friend void MoveDynamicLight(EntityId, const Vector3 &, const Matrix3 &);

    void JoinUpdateListIfAnimated();

    LightObject mLight;
};

/// Update task. Runs after everything that may carry a light has moved.
void RefreshMovingLights();
/// Moves the light on this machine only.
void MoveDynamicLight(EntityId id, const Vector3 &position, const Matrix3 &orientation);
}
