#pragma once

// A light as the renderer sees it. Its owner takes it from the pool, fills it during the game's update and gives it
// back; the passes only read it, but for what they keep in it themselves.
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

/// Changes a light in the frames in which it is seen.
class LightModifierHook
{
public:
    virtual void ModifyLight(RenderLight &light) = 0;

protected:
    ~LightModifierHook() = default;
};

/// Of a box or a frustum. The near ones, then the far ones: top left, top right, bottom right, bottom left.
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

/// Null while the set is frozen, and without memory.
[[nodiscard]] RenderLight *AllocRenderLight();
/// While the set is frozen the light goes dark at once, and is freed afterwards. Null is fine.
void ReleaseObjectLight(RenderLight *light);

/// As a new one, but for its clip box.
void ResetRenderLight(RenderLight &light);
/// It becomes the sun.
void MakeRenderLightGlobal(RenderLight &light);
/// Does nothing while the set is frozen.
void SetRenderLightEnabled(RenderLight &light, bool on);
void SetRenderLightOrientation(RenderLight &light, const Matrix3 &orientation);
void SetRenderLightClipBox(RenderLight &light, const Bounds &box);
void SetRenderLightClipRotation(RenderLight &light, const Quaternion &rotation);
/// Full angles in radians: full strength within the inner one, none outside the outer one.
void SetRenderLightCone(RenderLight &light, f32 innerAngle, f32 outerAngle);
/// Works out the frustum of a projected light. The bounds of any light are worked out anew afterwards.
void UpdateRenderLightProjection(RenderLight &light);

/// Too weak to be worth drawing.
bool IsLightDark(const RenderLight &light);
/// `margin`: metres that the point may lie outside.
bool PointInLightFrustum(const RenderLight &light, const Vector3 &point, f32 margin);
/// The same for its clip box. False when it has none.
bool IsPointInLightBox(const RenderLight &light, const Vector3 &point, f32 margin);
/// Of a box or frustum with this half width and half height at either end.
VolumeCorners MakeVolumeCorners(const Matrix3 &orientation, const Vector3 &position, const Vector3 &nearCorner,
                                const Vector3 &farCorner);
/// 1 / the depth of a projected light's frustum. 0 when it has none.
f32 GetInverseLightDepth(const RenderLight &light);
/// From the world to a projected light's picture: divided by w, all three run from 0 to 1 within the frustum.
Matrix4 GetWorldToPicture(const RenderLight &light);
VolumeCorners ClipBoxCorners(const RenderLight &light);

// For the light tree.

const IndexPool<RenderLight> &GetRenderLightPool();
/// Whether a light has come, gone or been switched since the set was last frozen.
bool HaveLightsChanged();
bool IsLightSetFrozen();
/// Until ThawLightSet, or until the next frame if this one isn't drawn.
void FreezeLightSet();
void ThawLightSet();
/// When all owners are gone.
void FreeRenderLights();
}
