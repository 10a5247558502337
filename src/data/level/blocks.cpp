#include "data/level/blocks.h"

#include "data/level/shapes.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <vector>

// Each side of each box is cut into rectangles by the sides of the boxes that touch it. Just before and just behind
// such a rectangle everything is either solid or air, so one place tells for all of it.

namespace Kovra
{
namespace
{
constexpr f32 kJustBeside = 0.004f; // metres
constexpr f32 kFoundationDepth = 1; // what reaches deeper stands in the ground, and needs no underside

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

/// The one that counts there, or null.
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

/// Earth has covered the cobbles where few people walk.
static void CoverCobbles(WorldCorner &corner)
{
    GetSurface(Stuff::Cobbles).mPaint(corner);
    const f32 aside = std::abs(corner.mPlace.x) / 16;
    corner.mOpacity =
        SmoothStep(0.55f, 0.2f, LandNoise(corner.mPlace.x, corner.mPlace.z, 4, 3, 3) + 0.6f * aside * aside);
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

/// A rectangle of `volume`'s side. Of the two volumes that meet there the later one makes the face, so it is made once.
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

void AddBlocks(WorldMesh &mesh, Span<const Piece> pieces)
{
    Volumes volumes;
    for (const Piece &piece : pieces)
    {
        if (piece.mShape <= Shape::Window)
        {
            volumes.push_back({GetWorldBounds(piece.mBox), &piece});
        }
    }
    for (const Volume &volume : volumes)
    {
        for (u32 side = 0; side < 6; ++side)
        {
            AddSide(mesh, volumes, volume, side / 2, side % 2);
        }
    }
}
}
