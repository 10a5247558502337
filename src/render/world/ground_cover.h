#pragma once

// Grass, weeds and small debris near the camera: pictures that stand on the ground and sway. A level only stores their
// number for each triangle of ground; their positions follow from a seed. They are generated when the camera comes
// near, and their space in the vertex buffer is reused when it has left.
//
//   ground_cover.h            the data, its reader and its writer
//   ground_cover_drawing.h    the pass
//
// The reader fills the store on the loader thread while no world is drawn.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "core/maths/half.h"
#include "core/text/name_hash.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct Resource;

// Same layout as in data files, except for what is generated while drawing.

struct GroundCoverPoint
{
    f32 mLight = 1; // 0 to 1
    Vector3 mNormal;
    Vector3 mPosition;
};
static_assert(sizeof(GroundCoverPoint) == 28);

struct GroundCoverTriangle
{
    u32 mUnused[2] = {};
    u32 mCount = 0; // number of plants and pieces on it
    u32 mSeed = 0;
    u32 mMix = 0;
    u32 mPoints[3] = {};
};
static_assert(sizeof(GroundCoverTriangle) == 32);

/// Styles, which are used in turn. An index without a style leaves a gap.
struct GroundCoverMix
{
    u32 mStyles[16];
};

/// Triangles that are generated together.
struct GroundCoverRange
{
    u32 mFirstTriangle = 0;
    u32 mTriangleCount = 0;
    u32 mLastUse = 0; // by the pass's own count of frames
    u32 mFirstVertex = 0;
    u32 mVertexCount = 0; // 0: not generated
};
static_assert(sizeof(GroundCoverRange) == 20);

struct GroundCoverNode
{
    static constexpr u32 kNone = ~0u;

    Bounds mBox; // around all that its child and the child's siblings have
    u32 mRange = kNone;
    u32 mSibling = kNone;
    u32 mChild = kNone;
};
static_assert(sizeof(GroundCoverNode) == 36);

struct GroundCoverStyle
{
    f32 mWidth = 0.3f; // metres
    f32 mHeight = 0.3f;
    f32 mLeft = 0, mRight = 1, mTop = 0, mBottom = 1; // of the texture
    f32 mLeastLight = 0;                              // where the ground has none
    f32 mFadeEnd = 30;                                // metres from the camera, where it is gone
    u32 mUnused = 0;
    f32 mFadeLength = 0.00001f; // over which it sinks into the ground
    f32 mSway = 1;
};
static_assert(sizeof(GroundCoverStyle) == 44);

struct GroundCoverPatch
{
    NameHash mTextureKey = 0; // HashNameNoExtension
    Bounds mBox;
    f32 mDrawDistance = 30;
    DynamicArray<GroundCoverPoint> mPoints;
    DynamicArray<GroundCoverTriangle> mTriangles;
    DynamicArray<GroundCoverMix> mMixes;
    DynamicArray<GroundCoverRange> mRanges;
    DynamicArray<GroundCoverNode> mNodes;
    DynamicArray<GroundCoverStyle> mStyles;

    // Used while drawing.
    i32 mTexture = -1;
    Ref<GraphicsBuffer> mVertices;
    DynamicArray<u32> mMade; // generated ranges, in the order of their vertices
};

struct GroundCover
{
    static constexpr u32 kMostStyles = 100;

    DynamicArray<GroundCoverPatch> mPatches;
    f32 mSwaySpeed = 1;
};

/// Returns the level's ground cover; empty without a level.
GroundCover &GetGroundCover();

bool ReadGroundCover(const Resource &resource, Stream &stream);
void WriteGroundCover(Stream &file, const GroundCover &cover);

/// Start-up: registers the reader.
void StartGroundCover();
/// Call it when a level is unloaded and at shut-down.
void FreeGroundCover();

// Vertices that the pass generates.

struct GroundCoverVertex
{
    Vector3 mFoot;
    Half mNormal[4]; // of the ground; w: how large it is, about 1
    Half mLight[4];  // w: how much of the lamps and the sun it gets
    u8 mCorner = 0;
    u8 mSwing = 0; // 0 to 15
    u8 mStyle = 0;
    u8 mUnused = 0;
};
static_assert(sizeof(GroundCoverVertex) == 32);

inline constexpr u32 kGroundCoverVertices = 1u << 17; // limit for each patch at a time
inline constexpr u32 kGroundCoverWait = 3;            // frames before the vertices of unseen ranges are overwritten

/// Finds room for a range. Returns false if there is none, or if the range is empty. frame: of this use.
bool AllocateCoverRange(GroundCoverPatch &patch, u32 range, u32 frame);
/// Returns the number of vertices, at most that of the range.
u32 GenerateCoverRange(const GroundCoverPatch &patch, const GroundCoverRange &range, GroundCoverVertex *out);
}
