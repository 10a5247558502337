#include "render/world/occlusion.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/resize_array.h"
#include "core/maths/float4.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "render/core/view.h"
#include "render/draw2d/screen_image.h"
#include "render/world/instanced_meshes.h"
#include "render/world/visibility.h"
#include "render/world/world_culling.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <atomic>
#include <cstring>

// Each cell holds 1 / depth of the nearest occluder, 0 for none, so that the nearer one is the larger number. A cell of
// a coarser level holds the least of the four below it: how far one sees there at least.

namespace Kovra
{
namespace
{
constexpr i32 kWidth = 256;
constexpr i32 kHeight = 144;
constexpr u32 kLevels = 4;
constexpr f32 kNear = 0.3f;   // metres
constexpr f32 kMargin = 0.1f; // around boxes

enum ClipFlag : u8
{
    kBehind = 0x1,
    kLeft = 0x2,
    kRight = 0x4,
    kAbove = 0x8,
    kBelow = 0x10,
};

struct ScreenVertex
{
    f32 x = 0, y = 0; // whole cells
    f32 mDepth = 0;   // 1 / depth
};

struct OccluderMesh
{
    DynamicArray<Vector3> mVertices;
    DynamicArray<u16> mIndices;
    // Results for this frame.
    DynamicArray<u8> mClipFlags;
    DynamicArray<Vector3> mCamera;
    DynamicArray<ScreenVertex> mScreen;
};

/// The view for which the buffer was drawn.
struct OcclusionView
{
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mScaleX = 0, mScaleY = 0;

    Vector3 ToCamera(const Vector3 &place) const { return ToLocal(mOrientation, place - mPosition); }
};

enum class Drawn : u32
{
    No,
    Begun,
    Yes,
};

struct OcclusionBuffer
{
    alignas(64) f32 mCells[kWidth * kHeight * 2]; // all levels
    f32 *mLevels[kLevels];
    OcclusionView mView;
    u32 mFrame = ~0u;
    bool mIsEmpty = true;
};
}

static OccluderMesh sMesh;
static OcclusionBuffer sBuffer;
static std::atomic<Drawn> sDrawn = Drawn::Yes; // for its view
static SingleCallJob *sJob = nullptr;
static ScreenImageQuad sDebugImage;
static i32 sDebugOpacity = 0;

static ScreenVertex Project(const Vector3 &camera)
{
    const f32 depth = 1 / camera.z;
    const OcclusionView &view = sBuffer.mView;
    const f32 x = view.mScaleX * (kWidth / 2) * camera.x * depth + kWidth / 2;
    const f32 y = view.mScaleY * (kHeight / 2) * camera.y * depth + kHeight / 2;
    // Points far outside don't need an exact position, but it must fit into an integer.
    constexpr f32 kFarOutside = 1e6f;
    return {static_cast<f32>(static_cast<i32>(std::clamp(x, -kFarOutside, kFarOutside))),
            static_cast<f32>(static_cast<i32>(std::clamp(y, -kFarOutside, kFarOutside))),
            depth};
}

static void ProjectOccluders()
{
    for (u32 i = 0; i < sMesh.mVertices.GetCount(); ++i)
    {
        const Vector3 camera = sBuffer.mView.ToCamera(sMesh.mVertices[i]);
        sMesh.mCamera[i] = camera;
        if (camera.z < kNear)
        {
            sMesh.mClipFlags[i] = kBehind;
            continue;
        }
        const ScreenVertex screen = Project(camera);
        sMesh.mScreen[i] = screen;
        sMesh.mClipFlags[i] = static_cast<u8>((screen.x < 0        ? kLeft
                                               : screen.x > kWidth ? kRight
                                                                   : 0) |
                                              (screen.y < 0         ? kAbove
                                               : screen.y > kHeight ? kBelow
                                                                    : 0));
    }
}

static bool IsSeenFromBehind(const ScreenVertex &a, const ScreenVertex &b, const ScreenVertex &c)
{
    return (b.x - a.x) * (c.y - b.y) >= (c.x - b.x) * (b.y - a.y);
}

namespace
{
/// A side of a triangle: not below 0 on the inner side.
struct Edge
{
    Edge(const ScreenVertex &from, const ScreenVertex &to)
        : mStepX(to.y - from.y), mStepY(from.x - to.x), mAtZero(-mStepX * from.x - mStepY * from.y)
    {
    }
    f32 At(f32 x, f32 y) const { return mAtZero + mStepX * x + mStepY * y; }

    f32 mStepX, mStepY, mAtZero;
};

struct CellRange
{
    i32 mLeft, mRight, mTop, mBottom; // all of them included; the left one a multiple of 4
};
}

/// Returns false if the corners are all outside the buffer.
static bool FindCells(CellRange &range, Span<const ScreenVertex> corners)
{
    f32 left = 1e9f, right = -1e9f, top = 1e9f, bottom = -1e9f;
    for (const ScreenVertex &corner : corners)
    {
        left = std::min(left, corner.x);
        right = std::max(right, corner.x);
        top = std::min(top, corner.y);
        bottom = std::max(bottom, corner.y);
    }
    range = {static_cast<i32>(std::max(left, 0.0f)) & ~3,
             static_cast<i32>(std::min(right, f32(kWidth - 1))),
             static_cast<i32>(std::max(top, 0.0f)),
             static_cast<i32>(std::min(bottom, f32(kHeight - 1)))};
    return range.mLeft <= range.mRight && range.mTop <= range.mBottom;
}

/// Calls visit(cells, covered, depths) for four cells at a time, until it returns false. edges: of a triangle or a
/// quad; the depth comes from the triangle a, b, c. False: it was stopped.
template <u32 kEdges, class Visit>
static bool ScanCells(const CellRange &range, const Edge (&edges)[kEdges], const ScreenVertex &a, const ScreenVertex &b,
                      const ScreenVertex &c, Visit &&visit)
{
    const Edge ab(a, b), bc(b, c), ca(c, a);
    const f32 scale = 1 / (ab.At(c.x, c.y));
    const f32 stepX = (bc.mStepX * a.mDepth + ca.mStepX * b.mDepth + ab.mStepX * c.mDepth) * scale;
    const f32 stepY = (bc.mStepY * a.mDepth + ca.mStepY * b.mDepth + ab.mStepY * c.mDepth) * scale;
    const f32 atZero = (bc.mAtZero * a.mDepth + ca.mAtZero * b.mDepth + ab.mAtZero * c.mDepth) * scale;
    constexpr Float4 kColumns = {0, 1, 2, 3};
    for (i32 y = range.mTop; y <= range.mBottom; ++y)
    {
        const f32 left = static_cast<f32>(range.mLeft), row = static_cast<f32>(y);
        Float4 distances[kEdges];
        for (u32 i = 0; i < kEdges; ++i)
        {
            distances[i] = Splat4(edges[i].At(left, row)) + Splat4(edges[i].mStepX) * kColumns;
        }
        Float4 depths = Splat4(atZero + stepX * left + stepY * row) + Splat4(stepX) * kColumns;
        f32 *cells = sBuffer.mLevels[0] + y * kWidth + range.mLeft;
        for (i32 x = range.mLeft; x <= range.mRight; x += 4, cells += 4)
        {
            Mask4 covered = distances[0] >= Splat4(0);
            for (u32 i = 1; i < kEdges; ++i)
            {
                covered &= distances[i] >= Splat4(0);
            }
            if (GetMaskBits(covered) && !visit(cells, covered, depths))
            {
                return false;
            }
            for (u32 i = 0; i < kEdges; ++i)
            {
                distances[i] += Splat4(edges[i].mStepX * 4);
            }
            depths += Splat4(stepX * 4);
        }
    }
    return true;
}

static void FillTriangle(const ScreenVertex &a, const ScreenVertex &b, const ScreenVertex &c)
{
    CellRange range;
    const ScreenVertex corners[] = {a, b, c};
    if (IsSeenFromBehind(a, b, c) || !FindCells(range, corners))
    {
        return;
    }
    sBuffer.mIsEmpty = false;
    const Edge edges[] = {{a, b}, {b, c}, {c, a}};
    const auto fill = [](f32 *cells, Mask4 covered, Float4 depths)
    {
        Float4 &stored = *reinterpret_cast<Float4 *>(cells);
        stored = covered ? Max4(stored, depths) : stored;
        return true;
    };
    ScanCells(range, edges, a, b, c, fill);
}

/// Cuts off what lies behind the near distance.
static void FillClipped(const Vector3 (&corners)[3])
{
    ScreenVertex kept[4];
    u32 count = 0;
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector3 &from = corners[i], &to = corners[(i + 1) % 3];
        if (from.z >= kNear)
        {
            kept[count++] = Project(from);
        }
        if ((from.z >= kNear) != (to.z >= kNear))
        {
            Vector3 cut = LerpVector3(from, to, (kNear - from.z) / (to.z - from.z));
            cut.z = kNear;
            kept[count++] = Project(cut);
        }
    }
    for (u32 i = 2; i < count; ++i)
    {
        FillTriangle(kept[0], kept[i - 1], kept[i]);
    }
}

static void AddOccluder(u16 a, u16 b, u16 c)
{
    const u8 flags[] = {sMesh.mClipFlags[a], sMesh.mClipFlags[b], sMesh.mClipFlags[c]};
    if (flags[0] & flags[1] & flags[2])
    {
        return;
    }
    if ((flags[0] | flags[1] | flags[2]) & kBehind)
    {
        return FillClipped({sMesh.mCamera[a], sMesh.mCamera[b], sMesh.mCamera[c]});
    }
    FillTriangle(sMesh.mScreen[a], sMesh.mScreen[b], sMesh.mScreen[c]);
}

static void BuildOcclusionLevels()
{
    for (u32 level = 1; level < kLevels && !sBuffer.mIsEmpty; ++level)
    {
        const i32 width = kWidth >> level, height = kHeight >> level;
        const f32 *fine = sBuffer.mLevels[level - 1];
        f32 *coarse = sBuffer.mLevels[level];
        for (i32 y = 0; y < height; ++y)
        {
            const f32 *upper = fine + 2 * y * 2 * width, *lower = upper + 2 * width;
            for (i32 x = 0; x < width; ++x, upper += 2, lower += 2)
            {
                *coarse++ = std::min(std::min(upper[0], upper[1]), std::min(lower[0], lower[1]));
            }
        }
    }
}

static OcclusionView GetOcclusionView()
{
    const RenderView &view = GetCurrentView();
    return {view.mPosition, view.mOrientation, view.mHorizontal.mScale, view.mVertical.mScale};
}

static void DrawOccluders()
{
    std::memset(sBuffer.mLevels[0], 0, kWidth * kHeight * sizeof(f32));
    sBuffer.mIsEmpty = true;
    ProjectOccluders();
    const DynamicArray<u16> &indices = sMesh.mIndices;
    for (u32 i = 0; i + 3 < indices.GetCount(); i += 4)
    {
        AddOccluder(indices[i], indices[i + 1], indices[i + 2]);
        if (indices[i + 3] != Occluders::kNoCorner)
        {
            AddOccluder(indices[i + 2], indices[i + 3], indices[i]);
        }
    }
    BuildOcclusionLevels();
}

/// Thread-safe. The first caller who needs the buffer draws it, while others wait for it.
static void DrawOnce()
{
    if (sDrawn == Drawn::Yes)
    {
        return;
    }
    Drawn drawn = Drawn::No;
    if (sDrawn.compare_exchange_strong(drawn, Drawn::Begun))
    {
        DrawOccluders();
        sDrawn = Drawn::Yes;
        sDrawn.notify_all();
        return;
    }
    while (sDrawn != Drawn::Yes)
    {
        sDrawn.wait(Drawn::Begun);
    }
}

/// Returns false if there is nothing to do.
static bool BeginOcclusion()
{
    const OcclusionView view = GetOcclusionView();
    if (sMesh.mIndices.IsEmpty() ||
        (sBuffer.mFrame == gFrameTimer.mFrameCounter && std::memcmp(&sBuffer.mView, &view, sizeof(view)) == 0))
    {
        return false;
    }
    WaitJob(sJob);
    // They read it. Of a frame that isn't drawn nobody waits for them.
    WaitForWorldCulling();
    WaitForInstanceCulling();
    sBuffer.mView = view;
    sBuffer.mFrame = gFrameTimer.mFrameCounter;
    sDrawn = Drawn::No;
    return true;
}

void KickOcclusionBuffer()
{
    if (BeginOcclusion())
    {
        SubmitJob(sJob);
    }
}

void FinishOcclusionBuffer()
{
    WaitJob(sJob);
    BeginOcclusion();
    DrawOnce();
}

void UpdateOcclusionBuffer()
{
    sBuffer.mFrame = ~0u;
    FinishOcclusionBuffer();
}

namespace
{
/// A box as the camera sees it.
struct SeenBox
{
    ScreenVertex mCorners[8];
    f32 mNearest = 0;
    f32 mFarthest = 1e9f;
    i32 mLeft, mRight, mTop, mBottom; // in cells
};
}

/// Returns false if the box reaches the camera.
static bool SeeBox(SeenBox &seen, const Bounds &bounds)
{
    f32 left = 1e9f, right = -1e9f, top = 1e9f, bottom = -1e9f;
    for (u32 corner = 0; corner < 8; ++corner)
    {
        const Vector3 place = {corner & 1 ? bounds.x.mMax + kMargin : bounds.x.mMin - kMargin,
                               corner & 2 ? bounds.y.mMax + kMargin : bounds.y.mMin - kMargin,
                               corner & 4 ? bounds.z.mMax + kMargin : bounds.z.mMin - kMargin};
        const Vector3 camera = sBuffer.mView.ToCamera(place);
        if (camera.z <= kNear)
        {
            return false;
        }
        const ScreenVertex vertex = Project(camera);
        seen.mCorners[corner] = vertex;
        seen.mNearest = std::max(seen.mNearest, vertex.mDepth);
        seen.mFarthest = std::min(seen.mFarthest, vertex.mDepth);
        left = std::min(left, vertex.x);
        right = std::max(right, vertex.x);
        top = std::min(top, vertex.y);
        bottom = std::max(bottom, vertex.y);
    }
    const auto toCell = [](f32 value, i32 size) { return static_cast<i32>(std::clamp(value, 0.0f, f32(size - 1))); };
    seen.mLeft = toCell(left, kWidth);
    seen.mRight = toCell(right, kWidth);
    seen.mTop = toCell(top, kHeight);
    seen.mBottom = toCell(bottom, kHeight);
    return true;
}

/// Returns true if a side of the box is in front of the stored depths. A side that faces away is never seen.
static bool IsSideSeen(const SeenBox &box, const u8 (&side)[4])
{
    const ScreenVertex corners[] = {
        box.mCorners[side[0]], box.mCorners[side[1]], box.mCorners[side[2]], box.mCorners[side[3]]};
    CellRange range;
    if (!FindCells(range, corners))
    {
        return false;
    }
    const auto isHidden = [](f32 *cells, Mask4 covered, Float4 depths)
    { return GetMaskBits(covered & (*reinterpret_cast<const Float4 *>(cells) < depths)) == 0; };
    const auto &[a, b, c, d] = corners;
    const bool isFirst = !IsSeenFromBehind(a, b, c), isSecond = !IsSeenFromBehind(c, d, a);
    if (isFirst && isSecond)
    {
        const Edge edges[] = {{a, b}, {b, c}, {c, d}, {d, a}};
        return !ScanCells(range, edges, a, b, c, isHidden);
    }
    if (isFirst)
    {
        const Edge edges[] = {{a, b}, {b, c}, {c, a}};
        return !ScanCells(range, edges, a, b, c, isHidden);
    }
    if (isSecond)
    {
        const Edge edges[] = {{c, d}, {d, a}, {a, c}};
        return !ScanCells(range, edges, c, d, a, isHidden);
    }
    return false;
}

bool TestBoxOcclusion(const Bounds &box, bool exact)
{
    SeenBox seen;
    if (sMesh.mIndices.IsEmpty())
    {
        return true;
    }
    DrawOnce();
    if (sBuffer.mIsEmpty || !SeeBox(seen, box))
    {
        return true;
    }
    i32 left = seen.mLeft, right = seen.mRight, top = seen.mTop, bottom = seen.mBottom;
    u32 level = 0;
    for (; level + 1 < kLevels && right - left > 2 && bottom - top > 2; ++level)
    {
        left /= 2;
        right /= 2;
        top /= 2;
        bottom /= 2;
    }
    f32 least = 1e9f, most = 0;
    for (i32 y = top; y <= bottom; ++y)
    {
        const f32 *row = sBuffer.mLevels[level] + y * (kWidth >> level);
        const auto [low, high] = std::minmax_element(row + left, row + right + 1);
        least = std::min(least, *low);
        most = std::max(most, *high);
    }
    if (least > seen.mNearest)
    {
        return false;
    }
    if (!exact || seen.mRight - seen.mLeft < 3 || seen.mBottom - seen.mTop < 3 || most < seen.mFarthest)
    {
        return true;
    }
    static constexpr u8 kSides[6][4] = {
        {2, 3, 1, 0}, {7, 5, 1, 3}, {6, 2, 0, 4}, {5, 4, 0, 1}, {7, 3, 2, 6}, {6, 4, 5, 7}};
    return std::any_of(kSides, kSides + 6, [&](const u8(&side)[4]) { return IsSideSeen(seen, side); });
}

void DrawOcclusionDebug()
{
    if (sDebugOpacity == 0 || sMesh.mIndices.IsEmpty())
    {
        return;
    }
    f32 nearest = 1e9f, sum = 0;
    u32 count = 0;
    for (i32 cell = 0; cell < kWidth * kHeight; ++cell)
    {
        if (const f32 value = sBuffer.mLevels[0][cell]; value > 0)
        {
            nearest = std::min(nearest, 1 / value);
            sum += 1 / value;
            ++count;
        }
    }
    const f32 mean = count ? sum / static_cast<f32>(count) : nearest;
    sDebugImage.mIsFiltered = false;
    sDebugImage.mAlpha = static_cast<u8>(std::min(sDebugOpacity * 26, 255));
    sDebugImage.Upload(sBuffer.mLevels[0],
                       kWidth,
                       kHeight,
                       1,
                       {.mScale = 64 / (mean - nearest + 3),
                        .mOffset = nearest,
                        .mIsReciprocal = true,
                        .mIsInverted = true,
                        .mZeroColour = 118 | 182 << 8 | 255 << 16,
                        .mChannelMask = 0xFF00});
    sDebugImage.Draw();
}

/// Older data has triangles of 32-bit numbers.
static void ReadOccluderIndices(Stream &stream, OccluderMesh &mesh, u32 version, u32 stored)
{
    const bool isOld = version == 0;
    const u32 count = CheckStreamCount(stream, stored, isOld ? 4 : 2);
    if (!mesh.mIndices.ReserveArray(isOld ? count / 3 * 4 : count))
    {
        return stream.Fail("no memory");
    }
    for (u32 i = 0; i < count; ++i)
    {
        const u32 index = isOld ? ReadStreamU32(stream) : ReadStreamU16(stream);
        const bool isLast = !isOld && i % 4 == 3;
        if (index >= mesh.mVertices.GetCount() && !(isLast && index == Occluders::kNoCorner))
        {
            return stream.Fail("an index leads to no vertex");
        }
        mesh.mIndices.AppendToArray(static_cast<u16>(index));
        if (isOld && i % 3 == 2)
        {
            mesh.mIndices.AppendToArray(Occluders::kNoCorner);
        }
    }
}

bool ReadOccluderChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 vertices = ReadStreamU32(stream);
    const u32 indices = ReadStreamU32(stream);
    const u32 count = CheckStreamCount(stream, vertices, sizeof(Vector3));
    OccluderMesh mesh;
    if (count >= Occluders::kNoCorner || !mesh.mVertices.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        mesh.mVertices.AppendToArray(
            {ReadStreamFiniteF32(stream), ReadStreamFiniteF32(stream), ReadStreamFiniteF32(stream)});
    }
    ReadOccluderIndices(stream, mesh, header.mVersion, indices);
    if (stream.HasFailed() || !ResizeArray(mesh.mClipFlags, count) || !ResizeArray(mesh.mCamera, count) ||
        !ResizeArray(mesh.mScreen, count))
    {
        return ConsolePrint(u"The occluders of %s are damaged", GetChunkFileName()), false;
    }
    WaitJob(sJob);
    sMesh = std::move(mesh);
    sBuffer.mFrame = ~0u;
    return true;
}

void WriteOccluderChunk(Stream &file, const Occluders &occluders)
{
    BeginChunk(file, ChunkCode("OCMH"), 1, 0);
    WriteStreamU32(file, occluders.mVertices.mCount);
    WriteStreamU32(file, occluders.mIndices.mCount);
    WriteStreamBytes(file, occluders.mVertices.mCount * sizeof(Vector3), occluders.mVertices.mData);
    WriteStreamBytes(file, occluders.mIndices.mCount * sizeof(u16), occluders.mIndices.mData);
    EndChunk(file);
}

void StartOcclusion()
{
    f32 *cells = sBuffer.mCells;
    for (u32 level = 0; level < kLevels; ++level)
    {
        sBuffer.mLevels[level] = cells;
        cells += (kWidth >> level) * (kHeight >> level);
    }
    sBuffer.mIsEmpty = true;
    sBuffer.mFrame = ~0u;
    sDebugOpacity = 0;
    RegisterIntVariable(u"Visibility.DebugRenderOpacity", &sDebugOpacity, 0, 10);
    SetChunkReader(ChunkCode("OCMH"), ReadOccluderChunk);
    sJob = sJob ? sJob : new SingleCallJob(DrawOnce);
    gTestBoxOcclusion = TestBoxOcclusion;
}

void ReleaseOcclusionData()
{
    WaitJob(sJob);
    sMesh = OccluderMesh();
    sBuffer.mIsEmpty = true;
    sBuffer.mFrame = ~0u;
    sDrawn = Drawn::Yes;
}

void StopOcclusion()
{
    ReleaseOcclusionData();
    gTestBoxOcclusion = nullptr;
    delete sJob;
    sJob = nullptr;
    sDebugImage = {};
}
}
