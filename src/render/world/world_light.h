#pragma once

// Bakes light into the vertices of a level, for the data builder: the sky's, darker in corners, that of suns and lamps
// with their shadows, and what bounces between surfaces. WriteWorldMesh (world_mesh.h) calls it.
//
// It uses the task system's workers, if there are any. The result doesn't depend on their number.

#include "core/maths/vector.h"

namespace Kovra
{
struct LightProbe;
struct LampShare;
template <class T>
class DynamicArray;
using LightProbeSet = DynamicArray<LightProbe>;
using LampShares = DynamicArray<LampShare>;

/// A sun, or a bright part of the sky.
struct BakedSun
{
    Vector3 mColour;
    Vector3 mDirection;  // direction in which its light travels
    f32 mRadius = 0.05f; // radians: the larger, the softer its shadows
    u32 mRays = 4;
    bool mOnlyBounced = false; // its direct light is drawn at run time, with shadows: only bounces are baked
};

struct BakedLamp
{
    Vector3 mPlace;
    Vector3 mColour;        // close to it
    f32 mRange = 10;        // metres
    bool mCanGoOut = false; // its light is also stored separately, see lamp_layers.h
};

/// Tile size that keeps faces whole.
inline constexpr f32 kUncut = 1e9f;

struct WorldMeshLight
{
    Vector3 mSky = {0.42f, 0.48f, 0.58f};
    Vector3 mGround = {0.2f, 0.18f, 0.16f};
    Vector3 mLeast;     // light that even the darkest corner gets
    f32 mReach = 4;     // metres within which other surfaces block light
    u32 mRays = 48;     // for each vertex; 0: corners are as bright as all else
    u32 mSmoothing = 0; // how often the sky's light is mixed with that of the neighbours
    u32 mBounces = 0;
    f32 mTileSize = 2;  // metres between two vertices
    f32 mCellSize = 16; // metres that an instance covers
    Span<const BakedSun> mSuns;
    Span<const BakedLamp> mLamps;

    // Light for moving things (render/models/light_probes.h).
    f32 mProbeSpacing = 0;               // metres between two above a floor; 0: none
    f32 mProbeScale = 1;                 // what 1 in a vertex stands for
    LightProbeSet *mOutProbes = nullptr; // a copy of them, for things that are placed afterwards
};

/// Axes of a surface's textures, which stand upright on walls.
struct PictureAxes
{
    explicit PictureAxes(const Vector3 &normal);

    Vector3 mRight = {1, 0, 0};
    Vector3 mDown;
};

constexpr Vector3 MultiplyColours(const Vector3 &a, const Vector3 &b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

struct WorldLightPoint
{
    Vector3 mPlace;
    Vector3 mNormal;
    Vector3 mInwards; // to the middle of its tiles: away from the rim of its surface
    bool mHasOcclusion;
    Vector3 mLight; // the result
    bool mIsBuried; // likewise: inside a solid
};

/// A part of a surface that blocks light.
struct WorldLightTile
{
    u32 mPoints[4];
    Vector3 mBounce;
    bool mIsThin; // else points that see its back are inside a solid
};

/// Light that one of the lamps adds to a point, with all its bounces.
struct LampShare
{
    u32 mPoint;
    Vector3 mLight;
};

/// outShares: null, or one for each lamp. Fills those of lamps that can go out.
void BakeWorldLight(Span<WorldLightPoint> points, Span<const WorldLightTile> tiles, const WorldMeshLight &light,
                    LampShares *outShares = nullptr);
}
