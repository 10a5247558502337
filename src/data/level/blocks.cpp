#include "data/level/blocks.h"

#include "data/level/shapes.h"
#include "data/textures/noise.h"

#include "render/world/occlusion.h"

#include <algorithm>
#include <vector>

// Each side of each box is cut into rectangles by the sides of the boxes that touch it. Just in front of and just
// behind such a rectangle everything is either solid or air, so one point each is enough to test it.

namespace Kovra
{
namespace
{
constexpr f32 kJustBeside = 0.004f; // metres
constexpr f32 kFoundationDepth = 1; // metres; pieces that reach deeper stand in the ground, and need no underside

struct Volume
{
    Bounds mBox;
    const Piece *mPiece;

    bool IsSolid() const { return mPiece->mShape == Shape::Block; }
};
using Volumes = std::vector<Volume>; // in the order of the plan
}

Bounds GetWorldBounds(const PlanBox &box)
{
    return {{box.mWest, box.mEast}, {-box.mTop, -box.mBottom}, {box.mSouth, box.mNorth}};
}

static Bounds GetSurroundings(const Vector3 &min, const Vector3 &max, f32 margin)
{
    Bounds box;
    box.IncludePoint(min - Vector3{margin, margin, margin});
    box.IncludePoint(max + Vector3{margin, margin, margin});
    return box;
}

static Volumes FindVolumes(Span<const Piece> pieces)
{
    Volumes volumes;
    for (const Piece &piece : pieces)
    {
        if (piece.mShape <= Shape::Window)
        {
            volumes.push_back({GetWorldBounds(piece.mBox), &piece});
        }
    }
    return volumes;
}

/// Returns the last volume of the plan that contains the place, because it overrides the others, or null.
static const Volume *FindVolume(const Volumes &volumes, const Vector3 &place)
{
    const Bounds point = GetSurroundings(place, place, 0);
    const auto found = std::find_if(
        volumes.rbegin(), volumes.rend(), [&](const Volume &volume) { return volume.mBox.Overlaps(point); });
    return found == volumes.rend() ? nullptr : &*found;
}

static std::vector<f32> FindCuts(const Volumes &volumes, u32 axis, const Bounds::Range &range)
{
    std::vector<f32> cuts;
    for (const Volume &volume : volumes)
    {
        cuts.push_back(ClampValue(volume.mBox[axis].mMin, range.mMin, range.mMax));
        cuts.push_back(ClampValue(volume.mBox[axis].mMax, range.mMin, range.mMax));
    }
    std::sort(cuts.begin(), cuts.end());
    cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());
    return cuts;
}

/// Covers cobbles with earth where few people walk. Before that, the opacity tells the position across all cobbles: 1
/// at the eastern end, -1 at the western one.
static void CoverCobbles(WorldCorner &corner)
{
    GetSurface(Stuff::Cobbles).mPaint(corner);
    const f32 aside = corner.mOpacity;
    corner.mOpacity =
        SmoothStep(0.55f, 0.2f, LandNoise(corner.mPlace.x, corner.mPlace.z, 4, 3, 3) + 0.57f * aside * aside);
}

static Bounds::Range FindCobbles(const Volumes &volumes)
{
    Bounds::Range all;
    for (const Volume &volume : volumes)
    {
        if (volume.IsSolid() && volume.mPiece->mStuff == Stuff::Cobbles)
        {
            all = {std::min(all.mMin, volume.mBox.x.mMin), std::max(all.mMax, volume.mBox.x.mMax)};
        }
    }
    return all;
}

static WorldSurface ChooseSurface(Stuff stuff, const Vector3 &normal)
{
    WorldSurface surface = GetSurface(stuff == Stuff::Masonry && normal == kWorldUp ? Stuff::Flagstones : stuff);
    if (stuff == Stuff::Cobbles)
    {
        surface.mSecondMaterial = GetSurface(Stuff::Earth).mMaterial;
        surface.mPaint = CoverCobbles;
    }
    return surface;
}

/// Adds a rectangle of a piece's side. Where two volumes meet, only the later one adds the face.
static void AddRectangle(WorldMesh &mesh, const Volumes &volumes, const Piece &piece, const Vector3 (&corners)[4],
                         const Vector3 &outwards)
{
    const Vector3 middle = (corners[0] + corners[2]) / 2;
    const Volume *inner = FindVolume(volumes, middle - outwards * kJustBeside);
    const Volume *outer = FindVolume(volumes, middle + outwards * kJustBeside);
    if (!inner || inner->mPiece != &piece || (outer && outer > inner) ||
        inner->IsSolid() == (outer && outer->IsSolid()))
    {
        return;
    }
    if (!outer && outwards == kWorldDown && middle.y > kFoundationDepth)
    {
        return;
    }
    const Vector3 normal = inner->IsSolid() ? outwards : -outwards;
    AddFacing(mesh, corners, normal, ChooseSurface((inner->IsSolid() ? inner : outer)->mPiece->mStuff, normal));
}

static void AddSide(WorldMesh &mesh, const Volumes &all, const Volume &volume, u32 axis, bool isAtMax)
{
    Vector3 min = volume.mBox.GetCentre() - volume.mBox.GetHalfExtents();
    Vector3 max = volume.mBox.GetCentre() + volume.mBox.GetHalfExtents();
    min[axis] = max[axis] = isAtMax ? volume.mBox[axis].mMax : volume.mBox[axis].mMin;
    const Bounds side = GetSurroundings(min, max, 2 * kJustBeside);
    Volumes near;
    std::copy_if(all.begin(),
                 all.end(),
                 std::back_inserter(near),
                 [&](const Volume &other) { return other.mBox.Overlaps(side); });

    const u32 axis1 = (axis + 1) % 3;
    const u32 axis2 = (axis + 2) % 3;
    const std::vector<f32> cuts1 = FindCuts(near, axis1, volume.mBox[axis1]);
    const std::vector<f32> cuts2 = FindCuts(near, axis2, volume.mBox[axis2]);
    const auto getPlace = [&](size_t cut1, size_t cut2)
    {
        Vector3 place = min;
        place[axis1] = cuts1[cut1];
        place[axis2] = cuts2[cut2];
        return place;
    };
    Vector3 outwards;
    outwards[axis] = isAtMax ? 1 : -1;
    for (size_t i = 1; i < cuts1.size(); ++i)
    {
        for (size_t j = 1; j < cuts2.size(); ++j)
        {
            AddRectangle(mesh,
                         near,
                         *volume.mPiece,
                         {getPlace(i - 1, j - 1), getPlace(i, j - 1), getPlace(i, j), getPlace(i - 1, j)},
                         outwards);
        }
    }
}

// Occluders

namespace
{
/// Cells between the planes of all boxes' sides. Each is either all solid or all air.
struct SolidGrid
{
    explicit SolidGrid(const Volumes &volumes);

    u32 GetIndex(const u32 (&cell)[3]) const { return (cell[2] * mSize[1] + cell[1]) * mSize[0] + cell[0]; }
    bool IsFilled(const u32 (&from)[3], const u32 (&to)[3], const std::vector<u8> &marks) const;

    std::vector<f32> mCuts[3];
    u32 mSize[3];
    std::vector<u8> mIsSolid;
};

struct OccluderBuilder
{
    void AddBox(const Bounds &box);

    std::vector<Vector3> mVertices;
    std::vector<u16> mIndices;
};
}

SolidGrid::SolidGrid(const Volumes &volumes)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        mCuts[axis] = FindCuts(volumes, axis, {-1e9f, 1e9f});
        mSize[axis] = static_cast<u32>(std::max<size_t>(mCuts[axis].size(), 1)) - 1; // there may be no blocks
    }
    for (u32 z = 0; z < mSize[2]; ++z)
    {
        for (u32 y = 0; y < mSize[1]; ++y)
        {
            for (u32 x = 0; x < mSize[0]; ++x)
            {
                const Vector3 middle = {(mCuts[0][x] + mCuts[0][x + 1]) / 2,
                                        (mCuts[1][y] + mCuts[1][y + 1]) / 2,
                                        (mCuts[2][z] + mCuts[2][z + 1]) / 2};
                const Volume *volume = FindVolume(volumes, middle);
                mIsSolid.push_back(volume && volume->IsSolid());
            }
        }
    }
}

/// Returns true if all cells of a range are marked. `to` is exclusive.
bool SolidGrid::IsFilled(const u32 (&from)[3], const u32 (&to)[3], const std::vector<u8> &marks) const
{
    for (u32 z = from[2]; z < to[2]; ++z)
    {
        for (u32 y = from[1]; y < to[1]; ++y)
        {
            for (u32 x = from[0]; x < to[0]; ++x)
            {
                if (!marks[GetIndex({x, y, z})])
                {
                    return false;
                }
            }
        }
    }
    return true;
}

void OccluderBuilder::AddBox(const Bounds &box)
{
    // Counter-clockwise, seen from outside. Bit 0 of a corner is the larger x, bit 1 y, bit 2 z.
    static constexpr u8 kSides[6][4] = {
        {0, 2, 3, 1}, {0, 4, 6, 2}, {0, 1, 5, 4}, {7, 6, 4, 5}, {7, 5, 1, 3}, {7, 3, 2, 6}};
    const auto first = static_cast<u16>(mVertices.size());
    for (u32 corner = 0; corner < 8; ++corner)
    {
        mVertices.push_back({corner & 1 ? box.x.mMax : box.x.mMin,
                             corner & 2 ? box.y.mMax : box.y.mMin,
                             corner & 4 ? box.z.mMax : box.z.mMin});
    }
    for (const auto &side : kSides)
    {
        for (const u8 corner : side)
        {
            mIndices.push_back(static_cast<u16>(first + corner));
        }
    }
}

/// Grows a box of solid cells as far as possible from its first one, and removes them from `left`.
static void TakeBox(const SolidGrid &grid, std::vector<u8> &left, const u32 (&first)[3], u32 (&outEnd)[3])
{
    std::copy(first, first + 3, outEnd);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        ++outEnd[axis];
    }
    for (const u32 axis : {0, 2, 1})
    {
        for (;;)
        {
            u32 from[3] = {first[0], first[1], first[2]}, to[3] = {outEnd[0], outEnd[1], outEnd[2]};
            from[axis] = outEnd[axis];
            to[axis] = outEnd[axis] + 1;
            if (to[axis] > grid.mSize[axis] || !grid.IsFilled(from, to, left))
            {
                break;
            }
            ++outEnd[axis];
        }
    }
    for (u32 z = first[2]; z < outEnd[2]; ++z)
    {
        for (u32 y = first[1]; y < outEnd[1]; ++y)
        {
            for (u32 x = first[0]; x < outEnd[0]; ++x)
            {
                left[grid.GetIndex({x, y, z})] = 0;
            }
        }
    }
}

/// Moves sides that border on air inwards.
static Bounds ShrinkBox(const SolidGrid &grid, const u32 (&first)[3], const u32 (&end)[3])
{
    constexpr f32 kInset = 0.1f; // metres
    Bounds box;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        u32 from[3] = {first[0], first[1], first[2]}, to[3] = {end[0], end[1], end[2]};
        from[axis] = first[axis] - 1;
        to[axis] = first[axis];
        const bool isOpenBefore = first[axis] == 0 || !grid.IsFilled(from, to, grid.mIsSolid);
        from[axis] = end[axis];
        to[axis] = end[axis] + 1;
        const bool isOpenBehind = end[axis] == grid.mSize[axis] || !grid.IsFilled(from, to, grid.mIsSolid);
        box[axis] = {grid.mCuts[axis][first[axis]] + (isOpenBefore ? kInset : 0),
                     grid.mCuts[axis][end[axis]] - (isOpenBehind ? kInset : 0)};
    }
    return box;
}

/// Small boxes hide too little to be worth their cost.
static bool IsWorthwhile(const Bounds &box)
{
    constexpr f32 kLeast = 0.8f; // metres, of the second longest side
    f32 sizes[] = {box.x.mMax - box.x.mMin, box.y.mMax - box.y.mMin, box.z.mMax - box.z.mMin};
    std::sort(sizes, sizes + 3);
    return sizes[0] > 0 && sizes[1] > kLeast;
}

void WriteOccluders(Stream &file, Span<const Piece> pieces)
{
    OccluderBuilder builder;
    const Volumes volumes = FindVolumes(pieces);
    const SolidGrid grid(volumes);
    std::vector<u8> left = grid.mIsSolid;
    for (u32 z = 0; z < grid.mSize[2]; ++z)
    {
        for (u32 y = 0; y < grid.mSize[1]; ++y)
        {
            for (u32 x = 0; x < grid.mSize[0]; ++x)
            {
                const u32 first[3] = {x, y, z};
                if (left[grid.GetIndex(first)])
                {
                    u32 end[3];
                    TakeBox(grid, left, first, end);
                    const Bounds box = ShrinkBox(grid, first, end);
                    if (IsWorthwhile(box))
                    {
                        builder.AddBox(box);
                    }
                }
            }
        }
    }
    for (const Piece &piece : pieces)
    {
        if (piece.mShape == Shape::Turret)
        {
            // A square box within the round wall.
            constexpr f32 kAside = 0.18f;
            Bounds box = GetWorldBounds(piece.mBox);
            const f32 aside = (box.x.mMax - box.x.mMin) * kAside;
            builder.AddBox({{box.x.mMin + aside, box.x.mMax - aside}, box.y, {box.z.mMin + aside, box.z.mMax - aside}});
        }
    }
    WriteOccluderChunk(file, {builder.mVertices, builder.mIndices});
}

void AddBlocks(WorldMesh &mesh, Span<const Piece> pieces)
{
    const Volumes volumes = FindVolumes(pieces);
    WorldMesh blocks;
    for (const Volume &volume : volumes)
    {
        for (u32 side = 0; side < 6; ++side)
        {
            AddSide(blocks, volumes, volume, side / 2, side % 2);
        }
    }
    const Bounds::Range cobbles = FindCobbles(volumes);
    for (WorldMesh::Face face : blocks.GetFaces())
    {
        for (WorldCorner &corner : face.mCorners)
        {
            const f32 part = (corner.mPlace.x - cobbles.mMin) / (cobbles.mMax - cobbles.mMin);
            corner.mOpacity = face.mSurface.mPaint == CoverCobbles ? 2 * part - 1 : corner.mOpacity;
        }
        mesh.AddFace(face);
    }
}
}
