#pragma once

#include "render/glow/coronas.h"
#include "render/lights/light_animation.h"
#include "render/lights/light_definition.h"

namespace Kovra
{
/// Finds a bone or locator of an entity's model, in the world. Returns false if there is none. Set by the game.
extern bool (*gFindBoneOfEntity)(EntityId entity, NameHash bone, Vector3 *outPosition, Matrix3 *outOrientation);

/// Creates a render light from a definition and its animation, and keeps it up to date. The client half of the light
/// entity has one.
class LightObject
{
public:
    LightObject() = default;
    ~LightObject();
    LightObject(const LightObject &) = delete;
    LightObject &operator=(const LightObject &) = delete;

    /// Applies a whole definition and resets the animation.
    void ApplyLightSettings(const LightDefinition &settings);
    /// Reads a definition and the state of its animation, as the entity writes them. isPacked: as sent to other
    /// machines.
    void RestoreDynamicLight(Stream &stream, bool isPacked);
    /// It has a render light only while it is live.
    void SetLive(bool isLive);

    /// Returns true if TickDynamicLight has something to do.
    bool IsAnimated() const;
    /// Once a frame: colour and size.
    void TickDynamicLight();
    /// Once a frame, after all that may carry a light has moved.
    void RefreshMovingLightObject();
    /// Moves a light that is carried.
    void Move(const Vector3 &position, const Matrix3 &orientation);

    const LightDefinition &GetDefinition() const { return mDefinition; }
    const Vector3 &GetPosition() const { return mPosition; }
    const RenderLight *GetRenderLight() const { return mLight; }

    LightAnimation mAnimation;

private:
    void UpdateRenderLightFromObject();
    void MoveClipBoxToWorld();
    void UpdateLightObjectTransform();
    void FollowTarget();
    void ApplyLightObjectColour();
    void ApplyRenderLightColour();
    void SyncLightObjectCorona();
    void SyncLightShaftLink();

    LightDefinition mDefinition;
    RenderLight *mLight = nullptr;
    Corona *mCorona = nullptr;
    EntityId mDrivenShaft = kNoEntity;
    bool mIsLive = false;
    bool mIsCarrierGone = false;
    bool mIsOutOfDate = false; // the render light couldn't be created or changed: retried each frame
    Vector3 mPosition;
    Matrix3 mOrientation;
};
}
