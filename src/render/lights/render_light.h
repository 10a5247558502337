#pragma once

// A light as the renderer sees it. The owner allocates it, fills it during the game's update and releases it. Passes
// only read it, except for the fields that they maintain.
//
//     RenderLight *light = AllocRenderLight();      // may be null: try again in the next update
//     light->mPosition = place;
//     UpdateRenderLightProjection(*light);          // after any change of place or size
//     ReleaseObjectLight(light);
//
// From UpdateLightTree to the end of the frame the set of lights is frozen: none is added, switched or freed.

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"
#include "core/maths/quaternion.h"
#include "core/memory/index_pool.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
struct RenderLight;

struct LightShadow
{
    enum Flags : u32
    {
        ModelCasters = 0x02,
        WorldCasters = 0x10,
        AnyCasters = ModelCasters | WorldCasters,
    };

    u32 mFlags = 0;
    f32 mStrength = 1;
    f32 mCasterOffset = 0; // metres, added to a point light's y when its casters are looked for
    f32 mParam1 = 1;
};

/// Changes a light in frames in which it is visible.
class LightModifierHook
{
public:
    virtual void ModifyLight(RenderLight &light) = 0;

protected:
    ~LightModifierHook() = default;
};

/// Corners of a box or a frustum: first the near ones, then the far ones, each top left, top right, bottom right,
/// bottom left.
struct VolumeCorners
{
    Vector3 mPoints[8];
};

/// A point lies inside where normal . point + distance is negative.
struct VolumePlane
{
    Vector3 mNormal;
    f32 mDistance = 0;
};

struct RenderLight
{
    enum Flags : u32
    {
        Enabled = 0x01,
        ClipBox = 0x04,
        FixedSize = 0x08, // parallel rays
        LimitCone = 0x10, // of a point light
        Global = 0x20,    // the sun
        Projected = 0x40, // has a frustum
        SpotCone = 0x80,  // a projected light that is round and has no picture
    };

    bool Has(Flags flag) const { return (mFlags & flag) != 0; }
    void Set(Flags flag, bool on) { mFlags = on ? mFlags | flag : mFlags & ~flag; }
    Vector3 GetDirection() const { return mOrientation.GetForward(); }
    Vector3 GetShownColour() const { return Has(Projected) ? mColour * mIntensity : mColour; }

    u32 mFlags = Enabled;
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mNearDistance = 1; // of a projected light
    f32 mRange = 20;       // its far distance, or a point light's radius
    Vector3 mColour = {1, 1, 1};
    LightShadow mShadow;
    LightModifierHook *mModifierHook = nullptr; // the owner's

    // Strength = ((1 - distance / range) x scale) ^ power, and times (cosine + offset) x scale in a cone.
    f32 mFalloffScale = 1;
    f32 mFalloffPower = 1;
    f32 mConeOffset = 0;
    f32 mConeScale = 1;

    Bounds mClipBox = {{0, 0}, {0, 0}, {0, 0}}; // in the world
    Quaternion mClipRotation;                   // about its centre

    // Metres from the camera. Projected lights always fade.
    f32 mFadeStart = 0;
    f32 mFadeLength = 0;
    bool mFadeEnabled = false;

    // Point lights.
    i32 mCubeTexture = kNoTexture;
    i32 mCubeTexture2 = kNoTexture;
    f32 mCubeLerpDistance = 0;

    // Projected lights.
    f32 mFieldOfView = 0.7855f; // from top to bottom, radians
    f32 mAspect = 1;            // width / height
    f32 mFixedHalfSize = 1;
    f32 mIntensity = 1;
    i32 mProjectorTexture = kNoTexture;
    i32 mDetailTexture = kNoTexture;
    Vector2 mDetailScale = {4, 4};
    Vector2 mDetailScrollRate;
    Vector2 mDetailScrollAmplitude; // above 0: swings instead of scrolling
    Vector2 mDetailOffset;
    VolumeCorners mFrustumCorners;
    VolumePlane mFrustumPlanes[6];

    // Kept by the pool and the passes.
    i32 mPoolIndex = kNoIndex;
    bool mIsReleased = false; // while the set was frozen
    bool mBoundsValid = false;
    Bounds mWorldBounds;
    u32 mNextOcclusionTest = 0; // frame
};

/// Returns null while the set is frozen, and if out of memory.
[[nodiscard]] RenderLight *AllocRenderLight();
/// While the set is frozen, the light goes dark immediately and is freed afterwards. Accepts null.
void ReleaseObjectLight(RenderLight *light);

/// Resets everything but its clip box.
void ResetRenderLight(RenderLight &light);
/// Makes it the sun.
void MakeRenderLightGlobal(RenderLight &light);
/// Does nothing while the set is frozen.
void SetRenderLightEnabled(RenderLight &light, bool on);
void SetRenderLightOrientation(RenderLight &light, const Matrix3 &orientation);
void SetRenderLightClipBox(RenderLight &light, const Bounds &box);
void SetRenderLightClipRotation(RenderLight &light, const Quaternion &rotation);
/// Full angles in radians: full strength within the inner one, none outside the outer one.
void SetRenderLightCone(RenderLight &light, f32 innerAngle, f32 outerAngle);
/// Updates the frustum of a projected light. For any light, the bounds are recomputed when next needed.
void UpdateRenderLightProjection(RenderLight &light);

/// Returns true if the light is too weak to be worth drawing.
bool IsLightDark(const RenderLight &light);
/// `margin`: metres that the point may lie outside.
bool PointInLightFrustum(const RenderLight &light, const Vector3 &point, f32 margin);
/// Tests the light's clip box instead. Returns false if it has none.
bool IsPointInLightBox(const RenderLight &light, const Vector3 &point, f32 margin);
/// Returns the corners of a box or frustum. nearCorner, farCorner: half width, half height and distance of either end.
VolumeCorners MakeVolumeCorners(const Matrix3 &orientation, const Vector3 &position, const Vector3 &nearCorner,
                                const Vector3 &farCorner);
/// Returns 1 / the depth of a projected light's frustum, or 0 if it has none.
f32 GetInverseLightDepth(const RenderLight &light);
/// Returns the matrix from the world to a projected light's picture: after division by w, all three run from 0 to 1
/// within the frustum.
Matrix4 GetWorldToPicture(const RenderLight &light);
VolumeCorners ClipBoxCorners(const RenderLight &light);

// For the light tree.

const IndexPool<RenderLight> &GetRenderLightPool();
/// Returns true if a light was added, removed or switched since the set was last frozen.
bool HaveLightsChanged();
bool IsLightSetFrozen();
/// Freezes the set until ThawLightSet, or until the next frame if this one isn't drawn.
void FreezeLightSet();
void ThawLightSet();
/// Call it when all owners are gone.
void FreeRenderLights();
}
