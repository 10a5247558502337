#include "render/world/ground_cover.h"

#include "core/console/print.h"
#include "core/containers/resize_array.h"
#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "render/models/light_probes.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/texture_names.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kResourceType = 7;
static constexpr u32 kVersion = 2;

static GroundCover sCover;

GroundCover &GetGroundCover()
{
    return sCover;
}

void FreeGroundCover()
{
    sCover = GroundCover();
}

// Data

/// Visits the arrays of a patch in the order of the stored counts. Their contents have another order.
template <class Patch, class Visit>
static void VisitCounts(Patch &patch, Visit &&visit)
{
    visit(patch.mTriangles);
    visit(patch.mRanges);
    visit(patch.mMixes);
    visit(patch.mNodes);
    visit(patch.mStyles);
    visit(patch.mPoints);
}

template <class Patch, class Visit>
static void VisitContents(Patch &patch, Visit &&visit)
{
    visit(patch.mPoints);
    visit(patch.mTriangles);
    visit(patch.mMixes);
    visit(patch.mRanges);
    visit(patch.mNodes);
    visit(patch.mStyles);
}

static void ReadRecord(Stream &stream, GroundCoverRange &range)
{
    range = {.mFirstTriangle = ReadStreamU32(stream), .mTriangleCount = ReadStreamU32(stream)};
}

template <class Record>
static void ReadRecord(Stream &stream, Record &record)
{
    record = ReadStreamValue<Record>(stream);
}

static void WriteRecord(Stream &stream, const GroundCoverRange &range)
{
    WriteStreamU32(stream, range.mFirstTriangle);
    WriteStreamU32(stream, range.mTriangleCount);
}

template <class Record>
static void WriteRecord(Stream &stream, const Record &record)
{
    WriteStreamBytes(stream, sizeof(record), &record);
}

static bool ReadPatch(GroundCoverPatch &patch, Stream &stream)
{
    constexpr u32 kLeastSize = 8; // of a range
    patch.mTextureKey = ReadStreamU32(stream);
    patch.mBox = ReadStreamValue<Bounds>(stream);
    patch.mDrawDistance = ReadStreamFiniteF32(stream);
    bool isRead = true;
    VisitCounts(patch,
                [&](auto &array)
                {
                    const u32 count = ReadStreamCount(stream, kLeastSize);
                    isRead = isRead && ResizeArray(array, count);
                });
    VisitContents(patch,
                  [&](auto &array)
                  {
                      for (auto &record : array)
                      {
                          ReadRecord(stream, record);
                      }
                  });
    patch.mTexture = GetTextureIndex(patch.mTextureKey);
    return isRead && !stream.HasFailed() && patch.mMade.ReserveArray(patch.mRanges.GetCount());
}

/// Returns true if links only lead forward, and at most one leads to each node, so that every walk ends.
static bool IsTree(const DynamicArray<GroundCoverNode> &nodes)
{
    DynamicArray<bool> isLinked;
    if (!ResizeArray(isLinked, nodes.GetCount()))
    {
        return false;
    }
    for (u32 index = 0; index < nodes.GetCount(); ++index)
    {
        for (const u32 link : {nodes[index].mSibling, nodes[index].mChild})
        {
            if (link != GroundCoverNode::kNone &&
                (link <= index || link >= nodes.GetCount() || std::exchange(isLinked[link], true)))
            {
                return false;
            }
        }
    }
    return true;
}

/// Returns an error message, or null if the patch is valid.
static const char *FindFault(const GroundCoverPatch &patch)
{
    for (const GroundCoverTriangle &triangle : patch.mTriangles)
    {
        for (const u32 point : triangle.mPoints)
        {
            if (point >= patch.mPoints.GetCount())
            {
                return "a triangle has a point that doesn't exist";
            }
        }
    }
    for (const GroundCoverRange &range : patch.mRanges)
    {
        const u32 count = patch.mTriangles.GetCount();
        if (range.mFirstTriangle > count || range.mTriangleCount > count - range.mFirstTriangle)
        {
            return "a range has triangles that don't exist";
        }
    }
    if (patch.mStyles.GetCount() > GroundCover::kMostStyles)
    {
        return "it has too many styles";
    }
    return IsTree(patch.mNodes) ? nullptr : "its nodes are no tree";
}

bool ReadGroundCover(const Resource &resource, Stream &stream)
{
    constexpr u32 kLeastSize = 56; // of a patch
    GroundCover cover;
    const u32 count = resource.mVersion == kVersion ? ReadStreamCount(stream, kLeastSize) : 0;
    if (resource.mVersion != kVersion || !cover.mPatches.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        GroundCoverPatch patch;
        const char *fault = ReadPatch(patch, stream) ? FindFault(patch) : "it is cut off";
        if (fault)
        {
            ConsolePrint(u"The ground cover of %s is refused: %s", GetChunkFileName(), fault);
            return false;
        }
        cover.mPatches.AppendToArray(std::move(patch));
    }
    cover.mSwaySpeed = ReadStreamFiniteF32(stream);
    if (stream.HasFailed())
    {
        return false;
    }
    sCover = std::move(cover);
    return true;
}

void WriteGroundCover(Stream &file, const GroundCover &cover)
{
    const u32 body = BeginResource(file, {.mKind = ResourceKind::World, .mType = kResourceType, .mVersion = kVersion});
    WriteStreamU32(file, cover.mPatches.GetCount());
    for (const GroundCoverPatch &patch : cover.mPatches)
    {
        WriteStreamU32(file, patch.mTextureKey);
        WriteRecord(file, patch.mBox);
        WriteStreamF32(file, patch.mDrawDistance);
        VisitCounts(patch, [&](const auto &array) { WriteStreamU32(file, array.GetCount()); });
        VisitContents(patch,
                      [&](const auto &array)
                      {
                          for (const auto &record : array)
                          {
                              WriteRecord(file, record);
                          }
                      });
    }
    WriteStreamF32(file, cover.mSwaySpeed);
    EndResource(file, body);
}

void StartGroundCover()
{
    SetResourceReader(ResourceKind::World, kResourceType, ReadGroundCover);
}

// Room in the vertex buffer

/// Returns 0 if there are more than can ever have room.
static u32 CountVertices(const GroundCoverPatch &patch, const GroundCoverRange &range)
{
    u32 count = 0;
    for (u32 i = 0; i < range.mTriangleCount; ++i)
    {
        const u32 more = patch.mTriangles[range.mFirstTriangle + i].mCount;
        if (more > kGroundCoverVertices / 4 - count)
        {
            return 0;
        }
        count += more;
    }
    return 4 * count;
}

/// Finds the smallest gap that is large enough. Uses the space behind the last range only if there is no such gap.
static bool FindCoverSpace(const GroundCoverPatch &patch, u32 count, u32 &outPlace, u32 &outVertex)
{
    u32 best = ~0u;
    u32 end = 0;
    for (u32 place = 0; place < patch.mMade.GetCount(); ++place)
    {
        const GroundCoverRange &next = patch.mRanges[patch.mMade[place]];
        if (const u32 gap = next.mFirstVertex - end; gap >= count && gap < best)
        {
            best = gap;
            outPlace = place;
            outVertex = end;
        }
        end = next.mFirstVertex + next.mVertexCount;
    }
    if (best == ~0u && kGroundCoverVertices - end >= count)
    {
        best = kGroundCoverVertices - end;
        outPlace = patch.mMade.GetCount();
        outVertex = end;
    }
    return best != ~0u;
}

/// Frees only ranges that no frame in flight can still show.
static void EvictStaleCoverRanges(GroundCoverPatch &patch, u32 frame)
{
    u32 kept = 0;
    for (const u32 index : patch.mMade)
    {
        GroundCoverRange &range = patch.mRanges[index];
        if (frame - range.mLastUse >= kGroundCoverWait)
        {
            range.mVertexCount = 0;
        }
        else
        {
            patch.mMade[kept++] = index;
        }
    }
    patch.mMade.TruncateArray(kept);
}

bool AllocateCoverRange(GroundCoverPatch &patch, u32 range, u32 frame)
{
    const u32 count = CountVertices(patch, patch.mRanges[range]);
    u32 place = 0, vertex = 0;
    if (count == 0)
    {
        return false;
    }
    if (!FindCoverSpace(patch, count, place, vertex))
    {
        EvictStaleCoverRanges(patch, frame);
        if (!FindCoverSpace(patch, count, place, vertex))
        {
            return false;
        }
    }
    GroundCoverRange &made = patch.mRanges[range];
    made.mLastUse = frame;
    made.mFirstVertex = vertex;
    made.mVertexCount = count;
    return patch.mMade.InsertArrayElement(place, range) != nullptr;
}

// Plants on the ground

namespace
{
/// Always the same numbers for a seed, on every machine. 0 to 1, in 256 steps.
class CoverRandom
{
public:
    explicit CoverRandom(u32 seed) : mState(seed) {}

    f32 Next()
    {
        mState = mState * 214013 + 2531011;
        return static_cast<f32>(mState >> 16 & 255) / 255;
    }

private:
    u32 mState;
};
}

/// Returns the light that reaches the ground from all directions.
static Vector3 SampleGroundLight(const Vector3 &place)
{
    const AmbientLight light = SampleLightProbes(GetLightProbes(), place);
    const auto fromAbove = [](const Vector4 &colour) { return std::fmax(colour.w - colour.y, 0.0f); };
    return {fromAbove(light.mRed), fromAbove(light.mGreen), fromAbove(light.mBlue)};
}

static void SetHalves(Half (&out)[4], const Vector3 &v, f32 w)
{
    const f32 values[] = {v.x, v.y, v.z, w};
    std::transform(values, values + 4, out, FloatToHalf);
}

static GroundCoverVertex *GenerateCoverTriangle(const GroundCoverPatch &patch, const GroundCoverTriangle &triangle,
                                                GroundCoverVertex *out)
{
    const GroundCoverPoint &a = patch.mPoints[triangle.mPoints[0]];
    const GroundCoverPoint &b = patch.mPoints[triangle.mPoints[1]];
    const GroundCoverPoint &c = patch.mPoints[triangle.mPoints[2]];
    const Vector3 light = SampleGroundLight((a.mPosition + b.mPosition + c.mPosition) * (1.0f / 3) + kWorldUp * 0.5f);
    CoverRandom random(triangle.mSeed);
    for (u32 i = 0; i < triangle.mCount; ++i)
    {
        const u32 style = patch.mMixes[triangle.mMix].mStyles[i % 16];
        if (style >= patch.mStyles.GetCount())
        {
            continue;
        }
        f32 u = random.Next(), v = random.Next();
        if (u + v > 1)
        {
            u = 1 - u;
            v = 1 - v;
        }
        const f32 w = 1 - u - v;
        const f32 share = BlendValue(patch.mStyles[style].mLeastLight, 1, u * a.mLight + v * b.mLight + w * c.mLight);
        const u8 swing = (triangle.mSeed + i) & 15;
        GroundCoverVertex vertex = {.mFoot = u * a.mPosition + v * b.mPosition + w * c.mPosition,
                                    .mSwing = swing,
                                    .mStyle = static_cast<u8>(style)};
        SetHalves(vertex.mNormal, u * a.mNormal + v * b.mNormal + w * c.mNormal, 0.75f + static_cast<f32>(swing) / 30);
        SetHalves(vertex.mLight, light * share, share);
        for (u8 corner = 0; corner < 4; ++corner)
        {
            vertex.mCorner = corner;
            *out++ = vertex;
        }
    }
    return out;
}

u32 GenerateCoverRange(const GroundCoverPatch &patch, const GroundCoverRange &range, GroundCoverVertex *out)
{
    GroundCoverVertex *end = out;
    for (u32 i = 0; i < range.mTriangleCount; ++i)
    {
        const GroundCoverTriangle &triangle = patch.mTriangles[range.mFirstTriangle + i];
        if (triangle.mMix < patch.mMixes.GetCount())
        {
            end = GenerateCoverTriangle(patch, triangle, end);
        }
    }
    return static_cast<u32>(end - out);
}
}
