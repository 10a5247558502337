// Paints panels and writes them as a model. Each panel has its own place in one texture. The colour of a texel depends
// on its position on the vehicle: faded paint in the sun, dust on flat surfaces, mud behind the wheels, rust along
// edges and in dark corners.

#include "core/text/name_hash.h"
#include "core/threads/parallel_for.h"
#include "data/people/figure.h"
#include "data/people/figure_files.h"
#include "data/textures/noise.h"
#include "data/vehicles/panels.h"
#include "physics/collision/collision_mesh.h"
#include "physics/collision/collision_shape.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

namespace Kovra
{
namespace
{
constexpr u32 kBorder = 2; // texels around a panel, painted like its rim
// Cosines of the largest angle at which two panels still look like one surface: about 52 degrees
// in general, and about 6 degrees as soon as one of the two is marked flat.
constexpr f32 kRimCosine = 0.62f, kFlatCosine = 0.995f;

// The panel's area in the texture without its border. Pack keeps kBorder texels free on each side
// of it, so mX and mY are at least kBorder and subtracting the border can't go below zero.
struct Texels
{
    u32 mX, mY, mWidth, mHeight;
};

// What the painting functions know about one texel. PaintPanel fills it in; mCoat and mKind stay
// the same over a panel, the rest is computed anew for each texel. Places and normals are in the
// vehicle's axes, with y pointing down.
struct Site
{
    Vector3 mPlace, mNormal;
    Coat mCoat;
    f32 mOpenness;       // 0 in a deep corner, 1 in the open
    f32 mRim;            // metres to the next sharp edge
    f32 mAcross, mAlong; // metres on the panel, whose longer side is along
    f32 mKind;           // 0 to 1, the same for the whole panel
    f32 mMud;            // 0 to 1, from the wheels
};

// Prepares and paints the texture of one mesh. The order matters: Smooth sets the normals and
// rims, Pack finds the places in the texture, Shade uses the normals to measure openness, and
// Paint needs the results of all three. GetUv is valid once Pack has succeeded. The painter only
// refers to the file and its mesh, so both must outlive it.
class PanelPainter
{
public:
    // The file is const, but the panels behind its mesh pointer are not: Smooth writes normals and
    // rims straight into the caller's mesh.
    explicit PanelPainter(const PanelFile &file) : mFile(file), mPanels(file.mMesh->mPanels) {}

    void Smooth();
    [[nodiscard]] bool Pack();
    [[nodiscard]] bool Shade();
    FigureTexture Paint() const;
    Vector2 GetUv(u32 panel, u32 corner) const;
    const std::string &GetName() const { return mFile.mName; }

private:
    Vector3 Blend(u32 panel, const Vector3 (&values)[4], f32 s, f32 t) const;
    f32 FindOpenness(const Vector3 &place, const Vector3 &normal) const;
    f32 GetMud(const Vector3 &place) const;
    void PaintPanel(FigureTexture &texture, std::vector<f32> &heights, u32 panel) const;

    const PanelFile &mFile;
    std::vector<Panel> &mPanels;
    std::vector<Texels> mTexels;
    // Left by Pack at the scale that fitted. PaintPanel needs it as well, to turn heights into
    // slopes.
    f32 mTexelsPerMetre = 0;
    // The whole vehicle with its parts, without small panels. Only the rays of FindOpenness use
    // it; the solids that are written to the models are made separately.
    CollisionMesh mSolid;
    struct Corner
    {
        f32 mOpenness[4];
    };
    // Same order as mPanels, one openness for each corner.
    std::vector<Corner> mShades;
};
}

// The cross product of the diagonals also works for a triangle, whose third and fourth corner
// coincide, and gives a bent panel a normal in between. Two edges at one corner could be
// degenerate there.
static Vector3 GetFaceNormal(const Panel &panel)
{
    return Normalised(Cross3(panel.mCorners[2] - panel.mCorners[0], panel.mCorners[3] - panel.mCorners[1]));
}

// The longer of two opposite edges, so that a panel with unequal edges gets enough texels for the
// wider end. GetHeight does the same for the other pair.
static f32 GetWidth(const Panel &panel)
{
    const Vector3(&c)[4] = panel.mCorners;
    return std::max(Length3(c[1] - c[0]), Length3(c[2] - c[3]));
}

static f32 GetHeight(const Panel &panel)
{
    const Vector3(&c)[4] = panel.mCorners;
    return std::max(Length3(c[2] - c[1]), Length3(c[3] - c[0]));
}

/// Gives panels that meet at a blunt angle a common normal there.
void PanelPainter::Smooth()
{
    using Key = std::tuple<i32, i32, i32>;
    // Corners are matched by cells of 2 mm, because parts that meet compute their corners in
    // different ways and seldom get identical floats. For example, 0.4999 and 0.5001 both become
    // 250.
    const auto getKey = [](const Vector3 &place)
    {
        constexpr f32 kCell = 0.002f;
        return Key{static_cast<i32>(std::lround(place.x / kCell)),
                   static_cast<i32>(std::lround(place.y / kCell)),
                   static_cast<i32>(std::lround(place.z / kCell))};
    };
    std::map<Key, std::vector<u32>> around;
    std::vector<Vector3> normals;
    for (u32 i = 0; i < mPanels.size(); ++i)
    {
        normals.push_back(GetFaceNormal(mPanels[i]));
        for (const Vector3 &corner : mPanels[i].mCorners)
        {
            std::vector<u32> &panels = around[getKey(corner)];
            // A triangle has the same corner twice and would be listed twice, which would give its
            // normal double weight. Panels arrive in rising order, so looking at the last entry is
            // enough.
            if (panels.empty() || panels.back() != i)
            {
                panels.push_back(i);
            }
        }
    }
    // A second pass, since it needs the normals and the lists of the complete mesh.
    for (u32 i = 0; i < mPanels.size(); ++i)
    {
        Panel &panel = mPanels[i];
        for (u32 corner = 0; corner < 4; ++corner)
        {
            const std::vector<u32> &here = around[getKey(panel.mCorners[corner])];
            const std::vector<u32> &next = around[getKey(panel.mCorners[(corner + 1) % 4])];
            Vector3 sum;
            bool hasNeighbour = false;
            for (const u32 other : here)
            {
                // One flat panel is enough for the strict limit, so its edge stays sharp even if
                // the neighbour is a rounded one.
                const f32 sharpest = panel.mIsFlat || mPanels[other].mIsFlat ? kFlatCosine : kRimCosine;
                // A panel passes the test against itself, because the product of a unit normal
                // with itself is 1, so its own normal is part of the sum. Panels of another coat
                // never blend, even if they lie in the same plane.
                const bool isBlunt = Dot3(normals[i], normals[other]) > sharpest && mPanels[other].mCoat == panel.mCoat;
                sum += isBlunt ? normals[other] : Vector3();
                // A real neighbour shares the whole edge, so it must be listed at this corner and
                // at the next one. Touching in a single corner smooths the normal but doesn't
                // remove the rim.
                hasNeighbour |= isBlunt && other != i && std::find(next.begin(), next.end(), other) != next.end();
            }
            panel.mNormals[corner] = Normalised(sum);
            // The flag belongs to the edge from this corner to the next. Two panels at 45 degrees
            // have a cosine of 0.71 and no rim between them; at 90 degrees both get one, and the
            // paint wears off there.
            panel.mHasRim[corner] = !hasNeighbour;
        }
    }
}

// Looks for the finest scale at which the panels fit into the square texture, by trying one after
// the other. A failed attempt leaves half-filled places, which the next one overwrites. On failure
// the places are useless and nothing may be painted.
bool PanelPainter::Pack()
{
    const u32 side = mFile.mTextureSide;
    mTexels.resize(mPanels.size());
    std::vector<u32> order(mPanels.size());
    const auto tryPack = [&]
    {
        for (u32 i = 0; i < mPanels.size(); ++i)
        {
            const f32 scale = mTexelsPerMetre * (mPanels[i].mIsSmall ? 0.7f : 1);
            // At least 2 texels, so that thin bars don't vanish, and at most half the texture's
            // side, so that a long panel can't block the packing by itself. With a side of 1024, a
            // panel of 3 m at 400 texels per metre would need 1200 and gets 512, stretched along
            // its length.
            const auto count = [&](f32 metres) { return std::clamp(static_cast<u32>(metres * scale), 2u, side / 2); };
            mTexels[i] = {0, 0, count(GetWidth(mPanels[i])), count(GetHeight(mPanels[i]))};
            order[i] = i;
        }
        // Tallest first, so that the panels in a row are of similar height and little space is
        // lost above them. Equal heights are ordered by index, because std::sort doesn't keep
        // their order and the layout should be the same on each run.
        std::sort(order.begin(),
                  order.end(),
                  [&](u32 a, u32 b) {
                      return mTexels[a].mHeight != mTexels[b].mHeight ? mTexels[a].mHeight > mTexels[b].mHeight : a < b;
                  });
        u32 x = 0, y = 0, row = 0; // packs the panels in rows
        for (const u32 index : order)
        {
            Texels &texels = mTexels[index];
            const u32 width = texels.mWidth + 2 * kBorder, height = texels.mHeight + 2 * kBorder;
            // The row is full: go back to the left edge and down by the height of the tallest
            // panel in it.
            if (x + width > side)
            {
                x = 0;
                y += row;
                row = 0;
            }
            row = std::max(row, height);
            if (y + height > side)
            {
                return false;
            }
            // The place is that of the panel itself, inside its border.
            texels.mX = x + kBorder;
            texels.mY = y + kBorder;
            x += width;
        }
        return true;
    };
    constexpr f32 kFinest = 400;
    // From 400 texels per metre, or 2.5 mm each, in steps of 3 percent: 400, 388, 376 and so on,
    // about a hundred attempts down to 20. The loop is left with mTexelsPerMetre at the scale of
    // the layout just made, which PaintPanel relies on.
    for (mTexelsPerMetre = kFinest; mTexelsPerMetre > 20; mTexelsPerMetre *= 0.97f)
    {
        if (tryPack())
        {
            return true;
        }
    }
    return false;
}

/// Returns null if the panel belongs to the vehicle itself.
static const PanelPart *FindPart(const PanelFile &file, const Panel &panel)
{
    const auto found = std::find_if(
        file.mParts.begin(), file.mParts.end(), [&](const PanelPart &part) { return part.mBone == panel.mBone; });
    // Callers compare this pointer with the part they are working on, so that part has to be an
    // element of the same file's mParts. A copy of it would match no panel.
    return found != file.mParts.end() ? &*found : nullptr;
}

/// Returns the bone's position in the model at rest. None of its parents is rotated.
static Vector3 GetBonePlace(const PanelFile &file, i32 bone)
{
    Vector3 place;
    // Climbs from the bone to the root and adds up the positions. That is only right while no
    // parent is rotated, since offsets are not turned on the way.
    for (; bone != kNoBone; bone = file.mBones[static_cast<size_t>(bone)].mParent)
    {
        place += file.mBones[static_cast<size_t>(bone)].mReference.mPosition;
    }
    return place;
}

/// Makes a solid of all but the small panels. Returns false if it has too many corners.
static bool MakeSolid(const PanelFile &file, const PanelPart *part, bool isWhole, CollisionMesh &outSolid)
{
    // A part becomes a model of its own, with its bone at the origin, so its corners are moved
    // there. The vehicle itself stays where it is.
    const Vector3 origin = part ? GetBonePlace(file, part->mBone) : Vector3();
    // Turned inside out, so that the first point sets both ends of each range.
    outSolid.mBounds = {{1e9f, -1e9f}, {1e9f, -1e9f}, {1e9f, -1e9f}};
    for (const Panel &panel : file.mMesh->mPanels)
    {
        // With isWhole the parts are included, as needed for shading; otherwise only panels that
        // belong to the given part are taken, or for null those that belong to no part.
        if (panel.mIsSmall || (!isWhole && FindPart(file, panel) != part))
        {
            continue;
        }
        // The index has 16 bits and wraps in a mesh that is too large. The count is checked at the
        // end, and such a solid is refused before anyone uses it.
        const auto first = static_cast<u16>(outSolid.mVertices.GetCount());
        for (const Vector3 &corner : panel.mCorners)
        {
            const Vector3 place = corner - origin;
            outSolid.mVertices.GrowAndAppend({place.x, place.y, place.z, 1});
            outSolid.mBounds.IncludePoint(place);
        }
        outSolid.mQuads.GrowAndAppend({{first, u16(first + 1), u16(first + 2), u16(first + 3)}});
    }
    // Corners are not shared between panels, so the limit of 65535 is reached at about 16000
    // panels. The tree is only built if the indices fit.
    return outSolid.mVertices.GetCount() <= 0xFFFF && BuildCollisionMeshTree(outSolid);
}

// Sends rays in all directions and averages how far they get, weighted by angle and height. The
// result is 1 if nothing is within reach and falls towards 0 in a narrow corner. It reads mSolid
// without changing it, so many threads can call it at once.
f32 PanelPainter::FindOpenness(const Vector3 &place, const Vector3 &normal) const
{
    constexpr u32 kRays = 40;
    constexpr f32 kGoldenAngle = 2.399963f, kReach = 1.1f;
    const EntityCollisionShape shape(mSolid);
    f32 sum = 0, open = 0;
    for (u32 ray = 0; ray < kRays; ++ray)
    {
        // Even steps in height, from 0.975 for the first ray to -0.975 for the last, together with
        // the golden angle spread the rays evenly over the sphere. No height reaches 1 or -1, so
        // the radius is never 0.
        const f32 height = 1 - (2 * static_cast<f32>(ray) + 1) / kRays;
        const f32 radius = std::sqrt(1 - height * height), angle = static_cast<f32>(ray) * kGoldenAngle;
        const Vector3 way = {radius * std::cos(angle), -height, radius * std::sin(angle)};
        const f32 cosine = Dot3(way, normal);
        // Leaves out rays that go into the surface or graze it at less than about 9 degrees; they
        // would hit the neighbours of a slightly bent surface.
        if (cosine < 0.15f)
        {
            continue;
        }
        const f32 weight = cosine * (1.5f + height); // most light comes from the sky
        RayHit hit(kReach);
        // The start lies 12 mm above the surface, or the ray would hit the panel it comes from.
        // Back faces count, because sheets and panels have to block the light from either side.
        const RayQuery query{
            .mStart = place + normal * 0.012f, .mDirection = way, .mLength = kReach, .mHitsBackFaces = true};
        const bool isHit = shape.RayTest(query, {}, {}, hit);
        sum += weight;
        // A near hit darkens more than a distant one: at 0.55 m, half of the reach, the ray still
        // counts as half open.
        open += weight * (isHit ? hit.mDistance / kReach : 1);
    }
    // If no ray was counted, as with a normal of zero length, the place is taken as open instead
    // of dividing by zero.
    return sum > 0 ? open / sum : 1;
}

// Has to run after Smooth, whose normals decide where the rays go. The solid is finished before
// the threads start and is then only read.
bool PanelPainter::Shade()
{
    if (!MakeSolid(mFile, nullptr, true, mSolid))
    {
        return false;
    }
    // Sized beforehand, so that each thread writes to its own element and none of them moves the
    // memory.
    mShades.resize(mPanels.size());
    ParallelFor(static_cast<u32>(mPanels.size()),
                16,
                [&](u32 index)
                {
                    const Panel &panel = mPanels[index];
                    const Vector3 middle =
                        (panel.mCorners[0] + panel.mCorners[1] + panel.mCorners[2] + panel.mCorners[3]) / 4;
                    for (u32 corner = 0; corner < 4; ++corner)
                    {
                        // Measured 15 percent of the way towards the middle. Directly at the
                        // corner, the panels that meet there would be in the way of the rays.
                        const Vector3 place = LerpVector3(panel.mCorners[corner], middle, 0.15f);
                        mShades[index].mOpenness[corner] = FindOpenness(place, panel.mNormals[corner]);
                    }
                });
    return true;
}

/// Returns the weights of the corners. The panel is drawn as two triangles that share its first and third corner.
static void GetShares(f32 s, f32 t, f32 (&outShares)[4])
{
    // The corners are at (0, 0), (1, 0), (1, 1) and (0, 1) in s and t, and the diagonal s = t
    // splits the panel. The weights add up to 1. For s = 0.75 and t = 0.25 they are 0.25, 0.5,
    // 0.25 and 0, so the paint follows the triangles exactly as they are drawn.
    outShares[0] = s >= t ? 1 - s : 1 - t;
    outShares[1] = s >= t ? s - t : 0;
    outShares[2] = s >= t ? t : s;
    outShares[3] = s >= t ? 0 : t - s;
}

f32 PanelPainter::GetMud(const Vector3 &place) const
{
    f32 mud = 0;
    for (const Vector3 &wheel : mFile.mWheels)
    {
        const Vector3 way = place - wheel;
        // The centre of the mud lies 0.25 m behind the wheel's hub, as z points forwards. The
        // factor of 0.8 lets it reach further to the sides.
        const f32 distance = std::hypot(way.x * 0.8f, way.y, way.z + 0.25f); // more mud behind the wheel
        // Full up to 0.35 m, none from 1.3 m on. The strongest wheel counts, not the sum, so the
        // result stays between 0 and 1; without wheels it is 0.
        mud = std::max(mud, SmoothStep(1.3f, 0.35f, distance));
    }
    return mud;
}

/// Returns noise that looks the same on walls of any direction.
static f32 Noise(const Vector3 &at, f32 waveLength, u32 octaves, u32 seed)
{
    // Rotated, or the three grids would be visible.
    const Vector3 place = {
        0.79f * at.x + 0.61f * at.y, 0.47f * at.z - 0.78f * at.y + 0.41f * at.x, 0.88f * at.z + 0.47f * at.x};
    // Plane noise is taken along three pairs of axes and added up, so no direction shows it
    // stretched into lines. The seeds differ by 31 and 62 to make the three patterns independent;
    // seeds that callers choose shouldn't lie that far apart.
    return 0.65f * (LandNoise(place.x, place.y, waveLength, octaves, seed) +
                    LandNoise(place.y, place.z, waveLength, octaves, seed + 31) +
                    LandNoise(place.z, place.x, waveLength, octaves, seed + 62));
}

// Returns colour, height in millimetres and gloss for one texel of a clean surface; AddDirt comes
// afterwards. Both noises depend on the place on the vehicle, so the pattern goes on from one
// panel to the next, even though the panels are scattered over the texture.
static Kovra::Paint PaintCoat(const Site &site)
{
    constexpr Vector3 kPrimer = {0.075f, 0.046f, 0.03f}, kSteel = {0.17f, 0.165f, 0.16f},
                      kRust = {0.115f, 0.05f, 0.024f};
    const f32 fine = Noise(site.mPlace, 0.045f, 3, 401), broad = Noise(site.mPlace, 0.6f, 3, 402);
    switch (site.mCoat)
    {
    case Coat::Paint:
    {
        // 1 on surfaces that look up, where y of the normal is near -1, and 0 on walls that lean
        // downwards.
        const f32 sun = SmoothStep(0.2f, -0.9f, site.mNormal.y);
        // Squeezes the noise sideways and stretches it in height, which turns spots into upright
        // streaks. The last factor below removes them from level surfaces, where nothing runs
        // down.
        const Vector3 streaked = {site.mPlace.x * 7, site.mPlace.y * 0.8f, site.mPlace.z * 7};
        const f32 streak = Noise(streaked, 0.5f, 2, 403) * (1 - site.mNormal.y * site.mNormal.y);
        Vector3 colour =
            LerpVector3({0.088f, 0.096f, 0.052f}, {0.135f, 0.135f, 0.083f}, 0.35f * sun + 0.3f + 0.3f * broad);
        colour *= 1 + 0.07f * fine + 0.12f * streak;
        // Distance to the nearest sharp edge, made uneven by noise so that the worn strip doesn't
        // look ruled. Without a rim nearby it is about 1 m and nothing wears off.
        const f32 worn = site.mRim + 0.011f * fine + 0.006f * broad;
        const f32 chip = SmoothStep(0.0065f, 0.0035f, worn) + SmoothStep(0.78f, 0.86f, fine + 0.3f * broad) * 0.6f;
        // Steel appears closer to the edge than the primer does, so a chipped edge shows steel,
        // then a thin line of primer, then paint. The blends below need that order, as each covers
        // the one before.
        const f32 bare = SmoothStep(0.004f, 0.0015f, worn);
        colour = LerpVector3(colour, kPrimer, ClampToUnit(chip));
        colour = LerpVector3(colour, kSteel, bare * 0.8f);
        // Rust grows in dark corners and in the strongest streaks.
        const f32 rust =
            SmoothStep(0.45f, 0.15f, site.mOpenness + 0.3f * fine) * 0.5f + ClampToUnit(streak - 0.35f) * 0.4f;
        colour = LerpVector3(colour, kRust, ClampToUnit(rust));
        return {colour, 0.25f * (1 - ClampToUnit(chip)) + 0.06f * fine, 0.34f + 0.3f * bare - 0.15f * sun};
    }
    case Coat::Iron:
        return {LerpVector3({0.022f, 0.022f, 0.024f}, kRust * 0.7f, SmoothStep(-0.1f, 0.8f, fine + 0.5f * broad)),
                0.3f * fine,
                0.3f};
    case Coat::Wood:
    {
        constexpr f32 kBoard = 0.14f; // metres
        // Divides the panel into boards that run along its longer side. A texel 0.35 m across is
        // at 2.5, in the middle of the third board.
        const f32 board = site.mAcross / kBoard;
        const f32 within = board - std::floor(board);
        // One random value per board and panel, so neighbouring boards differ in colour. The kind
        // of the panel is spread to a whole number, as Scatter takes integers.
        const f32 kind = Scatter(static_cast<i32>(std::floor(board)), static_cast<i32>(997 * site.mKind), 77);
        // Dark within about 2 mm of a board's edge, fading out at 7 mm. The gap is also 3 mm deep
        // in the height, so light catches its edges.
        const f32 gap = SmoothStep(0.05f, 0.015f, std::min(within, 1 - within));
        // Fine across the board and long along it. The shift by the board's value keeps the grain
        // from running on into the next board.
        const f32 grain = LandNoise(site.mAcross * 26 + 9 * kind, site.mAlong * 1.6f, 0.5f, 3, 78);
        Vector3 colour = LerpVector3({0.15f, 0.115f, 0.075f}, {0.21f, 0.185f, 0.15f}, kind) * (0.95f + 0.3f * grain);
        const f32 painted = SmoothStep(0.05f, 0.5f, 0.4f - 0.5f * grain + 0.5f * broad - 0.3f * kind);
        colour = LerpVector3(colour, {0.098f, 0.102f, 0.06f}, 0.75f * painted); // remains of the paint
        return {colour * (1 - 0.85f * gap), 0.5f * grain - 3 * gap, 0.08f};
    }
    case Coat::Rubber:
        return {Vector3{0.028f, 0.027f, 0.026f} * (1 + 0.25f * fine), 0.2f * fine, 0.16f};
    case Coat::Canvas:
    {
        // A random value for each square of about 3 mm gives the look of coarse cloth.
        const f32 weave = Scatter(static_cast<i32>(site.mAcross * 300), static_cast<i32>(site.mAlong * 300), 5);
        return {Vector3{0.19f, 0.17f, 0.105f} * (0.82f + 0.25f * broad + 0.12f * fine + 0.12f * weave),
                0.3f * weave,
                0.04f};
    }
    case Coat::Leather:
        return {Vector3{0.07f, 0.04f, 0.024f} * (1 + 0.4f * fine), 0.5f * fine, 0.25f};
    case Coat::Glass:
        return {Vector3{0.16f, 0.17f, 0.165f} * (1 + 0.08f * fine), 0, 1};
    case Coat::Grim:
    {
        const Vector3 streaked = {site.mPlace.x * 6, site.mPlace.y * 0.7f, site.mPlace.z * 6};
        const f32 streak = Noise(streaked, 0.5f, 2, 404) * (1 - site.mNormal.y * site.mNormal.y);
        Vector3 colour = LerpVector3({0.034f, 0.037f, 0.034f}, {0.07f, 0.07f, 0.058f}, 0.4f + 0.4f * broad);
        colour *= 1 + 0.12f * fine + 0.2f * streak;
        // The less open a place is, the more it rusts, with noise and streaks to break up the
        // border.
        const f32 eaten = broad + 0.55f * fine + 0.5f * streak + 0.3f - 0.45f * site.mOpenness;
        const f32 rust = SmoothStep(0.15f, 0.55f, eaten);
        colour = LerpVector3(colour, LerpVector3(kRust * 0.6f, kRust * 1.15f, 0.5f + 0.5f * fine), 0.8f * rust);
        const f32 bare = SmoothStep(0.006f, 0.002f, site.mRim + 0.012f * fine);
        // Bare steel is held back where rust has already covered the edge.
        colour = LerpVector3(colour, kSteel * 0.8f, 0.7f * bare * (1 - rust));
        return {colour, 0.35f * fine - 0.5f * rust, 0.3f * (1 - 0.8f * rust) + 0.2f * bare};
    }
    case Coat::Bone:
        return {Vector3{0.4f, 0.35f, 0.25f} * (0.62f + 0.3f * broad + 0.25f * fine + 0.3f * site.mOpenness),
                0.3f * fine,
                0.14f};
    case Coat::Fuel:
    {
        // The two parts can add up to 2, so the sum is clamped for the colour. The height uses it
        // as it is and goes slightly below the surface in the worst places.
        const f32 worn = SmoothStep(0.25f, 0.7f, fine + 0.6f * broad) + SmoothStep(0.006f, 0.002f, site.mRim);
        return {LerpVector3({0.17f, 0.027f, 0.018f}, kRust, ClampToUnit(worn)), 0.25f * (1 - worn), 0.25f};
    }
    case Coat::Glow:
        // An even grey without height or gloss. MakeGeometry puts these panels into a group with a
        // material of their own.
        return {{0.5f, 0.5f, 0.5f}, 0, 0};
    case Coat::Burnt:
    {
        const f32 ash = SmoothStep(0.15f, 0.9f, broad + 0.6f * fine);
        // Soot gathers in corners, while open places show more of the rusty colour and some ash.
        const f32 soot = broad + 0.5f * fine + 0.5f - 0.45f * site.mOpenness;
        Vector3 colour = LerpVector3(kRust * 0.9f, {0.022f, 0.02f, 0.019f}, SmoothStep(-0.35f, 0.4f, soot));
        return {LerpVector3(colour, {0.2f, 0.19f, 0.18f}, 0.5f * ash), 0.5f * fine, 0.1f};
    }
    }
    return {};
}

/// Adds mud, dust, and shade in the corners.
static void AddDirt(const Site &site, Kovra::Paint &paint)
{
    constexpr Vector3 kMud = {0.115f, 0.085f, 0.055f}, kDust = {0.23f, 0.19f, 0.135f};
    const f32 height = -site.mPlace.y, blotch = Noise(site.mPlace, 0.22f, 4, 410);
    // Full below 0.25 m and gone above 1.25, with an uneven upper limit because of the noise.
    const f32 low = SmoothStep(1.25f, 0.25f, height + 0.25f * blotch);
    // Right behind a wheel and near the ground the sum is about 1.05, which is full mud. Low down
    // but far from the wheels it is 0.3, and only a strong blotch brings it over the threshold of
    // 0.45.
    const f32 mud = SmoothStep(0.45f, 0.8f, 0.75f * site.mMud + 0.3f * low + 0.45f * blotch);
    const f32 dust = ClampToUnit(0.42f * low + 0.3f * SmoothStep(-0.6f, -1, site.mNormal.y) + 0.1f + 0.25f * blotch);
    // Glass and rubber hold less dirt than the other coats. Without this, windows and tyres would
    // take on the colour of the dust.
    const f32 hold = site.mCoat == Coat::Glass ? 0.2f : site.mCoat == Coat::Rubber ? 0.28f : 0.5f;
    paint.mColour = LerpVector3(paint.mColour, kDust, dust * hold);
    // After the dust, so that mud covers it. The share reaches at most 0.75 on ordinary coats, so
    // some of the coat still shows through.
    paint.mColour = LerpVector3(paint.mColour, kMud * (1 + 0.3f * blotch), mud * 1.5f * hold);
    paint.mHeight += 0.8f * mud;
    paint.mGloss *= (1 - 0.6f * dust) * (1 - 0.8f * mud);
    paint.mColour *= 0.75f + 0.75f * SmoothStep(0, 0.85f, site.mOpenness); // the game's light doesn't darken corners
}

// Paints one panel with its border in three steps: the texels, then copies for the outermost ring,
// then normals from the heights. It writes only within its own rectangle, and Pack keeps those
// apart, so panels can be painted in parallel.
void PanelPainter::PaintPanel(FigureTexture &texture, std::vector<f32> &heights, u32 index) const
{
    const Panel &panel = mPanels[index];
    const Texels &texels = mTexels[index];
    const f32 width = GetWidth(panel), height = GetHeight(panel);
    const bool isWide = width > height;
    Site site{.mCoat = panel.mCoat, .mKind = Scatter(static_cast<i32>(index), 3)};
    // The outermost ring of the border is skipped here and copied later. With a height of 10
    // texels the rectangle has rows 0 to 13, and this loop paints rows 1 to 12.
    for (u32 y = 1; y < texels.mHeight + 2 * kBorder - 1; ++y)
    {
        // Measured at the middle of a texel. In the border the clamp holds it at 0 or 1, so the
        // border is painted like the panel's edge.
        const f32 t = ClampToUnit((static_cast<f32>(y) - kBorder + 0.5f) / static_cast<f32>(texels.mHeight));
        for (u32 x = 1; x < texels.mWidth + 2 * kBorder - 1; ++x)
        {
            const f32 s = ClampToUnit((static_cast<f32>(x) - kBorder + 0.5f) / static_cast<f32>(texels.mWidth));
            f32 shares[4];
            GetShares(s, t, shares);
            // The site is used again for each texel, so the sums have to start from zero.
            site.mPlace = site.mNormal = {};
            site.mOpenness = 0;
            for (u32 corner = 0; corner < 4; ++corner)
            {
                site.mPlace += panel.mCorners[corner] * shares[corner];
                site.mNormal += panel.mNormals[corner] * shares[corner];
                site.mOpenness += mShades[index].mOpenness[corner] * shares[corner];
            }
            // In the order of mHasRim: the edge from corner 0 to 1 lies at t = 0, the next at s =
            // 1, then t = 1 and s = 0.
            const f32 rims[4] = {t * height, (1 - s) * width, (1 - t) * height, s * width};
            site.mRim = 1;
            for (u32 rim = 0; rim < 4; ++rim)
            {
                site.mRim = panel.mHasRim[rim] ? std::min(site.mRim, rims[rim]) : site.mRim;
            }
            site.mAcross = isWide ? t * height : s * width;
            site.mAlong = isWide ? s * width : t * height;
            site.mMud = GetMud(site.mPlace);
            // The qualifier is needed because the method Paint hides the type of the same name
            // inside the class.
            Kovra::Paint paint = PaintCoat(site);
            AddDirt(site, paint);
            const size_t texel = (texels.mY + y - kBorder) * size_t(texture.mSide) + texels.mX + x - kBorder;
            texture.mColours[texel] = {paint.mColour.x, paint.mColour.y, paint.mColour.z, 1};
            texture.mGloss[texel] = ClampToUnit(paint.mGloss);
            // From millimetres to texels: at 400 texels per metre, 1 mm is 0.4 texels. Height and
            // distance then have the same unit, and their difference is directly a slope, whatever
            // scale Pack found.
            heights[texel] = paint.mHeight * 0.001f * mTexelsPerMetre;
        }
    }
    const u32 left = texels.mX - kBorder, top = texels.mY - kBorder;
    const u32 right = texels.mX + texels.mWidth + kBorder - 1, bottom = texels.mY + texels.mHeight + kBorder - 1;
    // The outermost texels are copies of their neighbours.
    const auto copy = [&](u32 toX, u32 toY, u32 fromX, u32 fromY)
    {
        const size_t to = toY * size_t(texture.mSide) + toX, from = fromY * size_t(texture.mSide) + fromX;
        texture.mColours[to] = texture.mColours[from];
        texture.mGloss[to] = texture.mGloss[from];
        heights[to] = heights[from];
    };
    for (u32 y = top + 1; y < bottom; ++y)
    {
        copy(left, y, left + 1, y);
        copy(right, y, right - 1, y);
    }
    // After the sides, and including both ends, so that the four corner texels are copied from
    // texels that are already filled.
    for (u32 x = left; x <= right; ++x)
    {
        copy(x, top, x, top + 1);
        copy(x, bottom, x, bottom - 1);
    }
    for (u32 y = top; y <= bottom; ++y)
    {
        for (u32 x = left; x <= right; ++x)
        {
            const auto at = [&](u32 column, u32 row) { return heights[row * size_t(texture.mSide) + column]; };
            // The neighbours are limited to the panel's own rectangle. Beyond it lies another
            // panel, whose heights have nothing to do with this one and may be changing in another
            // thread. Taking the maximum before subtracting also avoids going below zero at the
            // texture's left edge.
            const f32 slopeX = (at(std::min(x + 1, right), y) - at(std::max(x, left + 1) - 1, y)) / 2;
            const f32 slopeY = (at(x, std::min(y + 1, bottom)) - at(x, std::max(y, top + 1) - 1)) / 2;
            texture.mNormals[y * size_t(texture.mSide) + x] = Normalised({-slopeX, -slopeY, 1});
        }
    }
}

FigureTexture PanelPainter::Paint() const
{
    const size_t count = size_t(mFile.mTextureSide) * mFile.mTextureSide;
    // Texels that no panel covers keep these values: a dark olive, a level normal and no gloss.
    FigureTexture texture{.mSide = mFile.mTextureSide,
                          .mColours = std::vector<Vector4>(count, Vector4{0.1f, 0.1f, 0.08f, 1}),
                          .mNormals = std::vector<Vector3>(count, Vector3{0, 0, 1}),
                          .mGloss = std::vector<f32>(count)};
    std::vector<f32> heights(count);
    ParallelFor(static_cast<u32>(mPanels.size()), 8, [&](u32 panel) { PaintPanel(texture, heights, panel); });
    return texture;
}

Vector2 PanelPainter::GetUv(u32 panel, u32 corner) const
{
    const Texels &texels = mTexels[panel];
    const f32 side = static_cast<f32>(mFile.mTextureSide);
    // Corners 1 and 2 lie at the right, 2 and 3 at the bottom, as in GetShares. The border is left
    // out: with mX = 2, a width of 100 and a side of 1024, u goes from 2/1024 to 102/1024.
    return {static_cast<f32>(texels.mX + (corner == 1 || corner == 2 ? texels.mWidth : 0)) / side,
            static_cast<f32>(texels.mY + (corner >= 2 ? texels.mHeight : 0)) / side};
}

/// part: null for the vehicle itself.
static PackedMesh MakeGeometry(const PanelFile &file, const PanelPainter &painter, const PanelPart *part, bool isFar)
{
    PackedMesh mesh;
    const std::vector<Panel> &panels = file.mMesh->mPanels;
    const Vector3 origin = part ? GetBonePlace(file, part->mBone) : Vector3();
    // Two passes, because a group is a continuous run of indices with one material. The glowing
    // panels have to follow the others without mixing.
    for (const bool glows : {false, true})
    {
        const auto firstIndex = static_cast<u32>(mesh.mIndices.size());
        for (u32 index = 0; index < panels.size(); ++index)
        {
            const Panel &panel = panels[index];
            // Takes only panels of this part, or of the vehicle itself for null, and drops the
            // small ones from the distant mesh. Their index still counts on, since GetUv looks up
            // the panel by its place in the full list.
            if ((isFar && panel.mIsSmall) || FindPart(file, panel) != part || (panel.mCoat == Coat::Glow) != glows)
            {
                continue;
            }
            const auto first = static_cast<u16>(mesh.mVertices.size());
            // The sum of two opposite edges gives the direction in which u grows, and the binormal
            // does the same for v. The normals in the texture are relative to these two, so they
            // have to match GetUv.
            const Vector3 tangent =
                Normalised(panel.mCorners[1] - panel.mCorners[0] + panel.mCorners[2] - panel.mCorners[3]);
            const Vector3 binormal =
                Normalised(panel.mCorners[3] - panel.mCorners[0] + panel.mCorners[2] - panel.mCorners[1]);
            for (u32 corner = 0; corner < 4; ++corner)
            {
                // Panels share no vertices, as each has its own place in the texture. A part's
                // model has a single bone, so its vertices use bone 0 and positions relative to
                // it.
                mesh.mVertices.push_back({.mPosition = panel.mCorners[corner] - origin,
                                          .mNormal = panel.mNormals[corner],
                                          .mTangent = tangent,
                                          .mBinormal = binormal,
                                          .mUv = painter.GetUv(index, corner),
                                          .mBones = {part ? u8(0) : panel.mBone}});
            }
            const bool isTriangle = panel.mCorners[2] == panel.mCorners[3];
            for (const u16 corner : {0, 1, 2, 2, 3, 0})
            {
                mesh.mIndices.push_back(static_cast<u16>(first + corner));
            }
            // With the third and fourth corner in one place the second triangle has no area, so
            // its three indices are taken off again.
            if (isTriangle)
            {
                mesh.mIndices.resize(mesh.mIndices.size() - 3);
            }
        }
        // A group without indices is not written; most vehicles parts have nothing that glows.
        if (const auto count = static_cast<u32>(mesh.mIndices.size()) - firstIndex)
        {
            mesh.mGroups.push_back(
                {.mMaterial = HashName((painter.GetName() + (glows ? "_glow" : "")).c_str()), .mIndexCount = count});
        }
    }
    return mesh;
}

// Writes one model, either the vehicle with its bones or a single part, with a full mesh, a
// simpler one for the distance and, if the file asks for it, a solid.
static void WritePanelModel(FigureWriter &writer, const PanelFile &file, const PanelPainter &painter,
                            const PanelPart *part)
{
    constexpr f32 kFarOff = 30; // metres
    const std::string &name = part ? part->mName : file.mName;
    const PackedMesh near = MakeGeometry(file, painter, part, false), far = MakeGeometry(file, painter, part, true);
    // A variable of its own, because the level keeps only the pointer to its characters and that
    // has to stay valid until WriteModel is done.
    const std::string farName = name + "_1";
    const ModelLevel level = {farName.c_str(), kFarOff, far.Get()};
    std::vector<ModelLocatorDesc> locators = part ? part->mLocators : file.mLocators;
    for (const PanelPart &other : file.mParts)
    {
        if (!part)
        {
            // The vehicle gets a locator for each part, named after it and placed at its bone.
            // That is the point which MakeGeometry makes the origin of the part's model, so the
            // part fits when it is put there.
            locators.push_back({other.mName.c_str(), other.mBone, {}, {}});
        }
    }
    const std::vector<ModelBone> bones = part ? std::vector<ModelBone>{ModelBone()} : file.mBones;
    CollisionMesh solid;
    // The solid is only built for a vehicle that can be touched. Without one there is nothing that
    // could fail, so the flag is true.
    const bool isSolid = !file.mIsTouched || MakeSolid(file, part, false, solid);
    const ModelDesc model = {.mName = name.c_str(),
                             .mBones = bones,
                             .mMesh = near.Get(),
                             .mLevels = {&level, 1},
                             .mLocators = locators,
                             .mIsSkinned = false,
                             .mCollision = file.mIsTouched ? &solid : nullptr};
    // A failed solid stops the model from being written at all, because the first condition is
    // tested before WriteModel is called.
    if (!isSolid || !WriteModel(writer.GetFile(), model))
    {
        writer.GetFile().Fail("a vehicle doesn't fit together");
    }
}

// Prepares the panels once, then writes the vehicle, its parts and its other forms, which share a
// single texture. If packing or shading fails, it reports that and writes nothing.
void WritePanels(FigureWriter &writer, const PanelFile &file)
{
    PanelPainter painter(file);
    painter.Smooth();
    if (!painter.Pack() || !painter.Shade())
    {
        writer.GetFile().Fail("a vehicle has too many panels");
        return;
    }
    WritePanelModel(writer, file, painter, nullptr);
    // By reference, since FindPart returns the address of an element and the comparison with a
    // copied part would never succeed.
    for (const PanelPart &part : file.mParts)
    {
        WritePanelModel(writer, file, painter, &part);
    }
    // Another form is the same vehicle in a different shape. It takes its places in the texture
    // from the first painter by index, so its mesh needs the same panels in the same order.
    for (const PanelForm &form : file.mOtherForms)
    {
        // Copied, because the form is const and Smooth changes the normals.
        PanelMesh mesh = form.mMesh;
        PanelFile other = file;
        other.mName = form.mName;
        other.mMesh = &mesh;
        // A painter for a moment, only to smooth the copied mesh through other.mMesh. The model
        // below still uses the first painter, whose name also gives it the shared material.
        PanelPainter(other).Smooth();
        WritePanelModel(writer, other, painter, nullptr);
    }
    // Painted from the main mesh alone, so wear and shade on the other forms are those of the
    // vehicle's usual shape.
    writer.AddTextures(file.mName, painter.Paint());
    writer.AddGlow(file.mName, file.mGlow);
}
}
