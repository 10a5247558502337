/*
 * Turns a plan's pieces and lamps into faces of a WorldMesh, both for sight and for collisions.
 * AddPiece lets BuildPiece choose a builder by shape and then flags the faces that were added. A
 * Site gives the builders coordinates along the piece's heading, so they needn't care which way it
 * faces, and Parts splits lengths into stones, steps or planks. Random variation comes from the
 * place of the piece, so building twice gives the same result. Small details are often left out of
 * collisions, and some pieces get a hidden simple body in their place.
 */
#include "data/level/pieces.h"

#include "data/level/blocks.h"
#include "data/level/shapes.h"
#include "data/textures/noise.h"
#include "physics/collision/surface.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kStepHeight = 0.18f; // metres, approximately
constexpr f32 kRailHeight = 1.05f;
constexpr f32 kRoofThickness = 0.16f;

/// A piece's box as seen along its heading. Coordinates start at the middle of its floor: right, ahead, up.
struct Site
{
    Site(WorldMesh &mesh, const Piece &piece);

    // right, ahead and up are metres from the middle of the floor. World y points down, which
    // kWorldUp takes care of.
    Vector3 At(f32 right, f32 ahead, f32 up) const { return mFoot + mRight * right + mAhead * ahead + kWorldUp * up; }
    // The same two numbers give the same value for a piece each time, so details that should
    // differ independently need numbers of their own.
    f32 Scatter(i32 first, i32 second = 0) const { return Kovra::Scatter(first, second, mSeed); }
    void AddBox(const Vector2 &right, const Vector2 &ahead, const Vector2 &up, const WorldSurface &surface) const;

    WorldMesh &mMesh;
    Stuff mStuff;
    Stuff mRoof;
    WorldSurface mSurface;
    Vector3 mFoot;
    // Must stay before mRight: members are set in this order, and mRight is computed from it.
    Vector3 mAhead;
    Vector3 mRight;
    f32 mHalfWidth;
    f32 mHalfLength; // along the heading
    f32 mHeight;
    u32 mSeed;
};

/// Divides a length into equal parts of approximately this size.
struct Parts
{
    // A length of 1 m at size 0.18 gives 5.56, rounded to 6 parts of 0.167 m. There is at least
    // one part, so mSize is never a division by zero. mCount must stay declared before mSize.
    // Index mCount can be used too and gives the end.
    Parts(f32 from, f32 to, f32 size)
        : mFrom(from), mCount(std::max(static_cast<i32>(std::lround((to - from) / size)), 1)),
          mSize((to - from) / static_cast<f32>(mCount))
    {
    }

    /// Returns the start of a part.
    f32 operator[](i32 part) const { return mFrom + mSize * static_cast<f32>(part); }

    f32 mFrom;
    i32 mCount;
    f32 mSize;
};
}

// World y points down, so the box's largest y is its floor. For heading north, down crossed with
// ahead gives east as right.
Site::Site(WorldMesh &mesh, const Piece &piece)
    : mMesh(mesh), mStuff(piece.mStuff), mRoof(piece.mRoof), mSurface(GetSurface(piece.mStuff)),
      mAhead(GetDirection(piece.mHeading)), mRight(Cross3(kWorldDown, mAhead))
{
    const Bounds box = GetWorldBounds(piece.mBox);
    mFoot = {box.GetCentre().x, box.y.mMax, box.GetCentre().z};
    // Works because headings follow the axes. A box 4 m from west to east and 2 m from south to
    // north has a half width of 2 when it faces north, but 1 when it faces east.
    mHalfWidth = std::fabs(Dot3(box.GetHalfExtents(), mRight));
    mHalfLength = std::fabs(Dot3(box.GetHalfExtents(), mAhead));
    mHeight = box.y.mMax - box.y.mMin;
    // A foot at x 2 and z 3 gives 3020. Moving the piece 10 cm east gives another seed, and so
    // another scatter of its details. Negative sums wrap round, which a seed may do.
    mSeed = static_cast<u32>(std::lround(10 * mFoot.x + 1000 * mFoot.z));
}

/// Each argument is a range.
void Site::AddBox(const Vector2 &right, const Vector2 &ahead, const Vector2 &up, const WorldSurface &surface) const
{
    // A range may run backwards: AddArch and AddQuoins mirror one side by a factor of -1, which
    // turns the order of the corners round.
    AddPrism(mMesh,
             {At(right.x, ahead.x, up.x),
              At(right.y, ahead.x, up.x),
              At(right.y, ahead.y, up.x),
              At(right.x, ahead.y, up.x)},
             kWorldUp * (up.y - up.x),
             surface);
}

static WorldSurface GetUncut(Stuff stuff)
{
    WorldSurface surface = GetSurface(stuff);
    surface.mTileSize = kUncut;
    return surface;
}

/// Returns a surface for details that are too small for collisions, or for visible shadows in baked light.
static WorldSurface GetTrim(Stuff stuff)
{
    WorldSurface surface = GetUncut(stuff);
    surface.mIsTouched = false;
    return surface;
}

static void AddTimber(WorldMesh &mesh, const Vector3 &from, const Vector3 &to, f32 thickness)
{
    AddBeam(mesh, from, to, thickness, thickness, GetSurface(Stuff::Timber));
}

// Stone

static void AddArch(const Site &site)
{
    constexpr f32 kRing = 0.3f;   // metres; width of the stones around the opening
    constexpr f32 kProud = 0.04f; // metres that they protrude from the wall
    const f32 radius = site.mHalfWidth;
    // The round part is a half circle over the full width. An opening 2 m wide and 3 m high has a
    // radius of 1 and its arc starts at 2 m; the height must be more than half the width.
    const f32 spring = site.mHeight - radius;
    const f32 depth = site.mHalfLength + kProud;
    // The number of stones is odd, so one sits at the very top. A radius of 1 gives 2 * 4 + 3 = 11
    // stones.
    const Parts stones(0, kPi, kPi / (2 * std::round(3.5f * radius) + 3));
    for (i32 stone = 0; stone < stones.mCount; ++stone)
    {
        const auto onArc = [&](i32 joint, f32 distance, f32 ahead)
        { return site.At(distance * std::cos(stones[joint]), ahead, spring + distance * std::sin(stones[joint])); };
        // The stones also stick 4 cm into the opening, which covers the edge of the wall behind
        // them.
        const f32 inner = radius - kProud;
        const f32 outer = radius + kRing * (stone % 2 ? 0.75f : 1);
        AddPrism(site.mMesh,
                 {onArc(stone, inner, -depth),
                  onArc(stone + 1, inner, -depth),
                  onArc(stone + 1, outer, -depth),
                  onArc(stone, outer, -depth)},
                 site.mAhead * (2 * depth),
                 site.mSurface);
        for (const f32 face : {-site.mHalfLength, site.mHalfLength}) // closes the hollow's corners again
        {
            const Vector3 first = onArc(stone, radius, face);
            const Vector3 second = onArc(stone + 1, radius, face);
            const f32 top = site.mFoot.y - site.mHeight;
            AddFacing(site.mMesh,
                      {first, second, {second.x, top, second.z}, {first.x, top, first.z}},
                      site.mAhead * face,
                      GetSurface(Stuff::Masonry));
        }
    }
    const Parts courses(0, spring, 0.42f);
    for (i32 course = 0; course < courses.mCount; ++course)
    {
        for (const f32 side : {-1.0f, 1.0f})
        {
            // Long and short stones take turns, 0.36 and 0.21 m beyond the opening, so that the
            // jambs seem to interlock with the wall.
            const f32 outer = radius + kRing * (course % 2 ? 0.7f : 1.2f);
            site.AddBox({side * (radius - kProud), side * outer},
                        {-depth, depth},
                        {courses[course], courses[course + 1]},
                        site.mSurface);
        }
    }
}

static void AddBattlements(const Site &site)
{
    constexpr f32 kGap = 0.8f;
    const f32 depth = site.mHalfLength;
    const Parts merlons(-site.mHalfWidth, site.mHalfWidth, 2);
    for (i32 i = 0; i < merlons.mCount; ++i)
    {
        // Each part keeps half a gap at both ends. A wall of 8 m gets four merlons of 1.2 m with
        // 0.8 m between them, and gaps also stay whole where two such pieces meet.
        const f32 from = merlons[i] + kGap / 2;
        const f32 to = merlons[i + 1] - kGap / 2;
        const f32 cap = site.mHeight - 0.13f;
        site.AddBox({from, to}, {-depth, depth}, {0, cap}, site.mSurface);
        site.AddBox({from - 0.05f, to + 0.05f},
                    {-depth - 0.05f, depth + 0.05f},
                    {cap, site.mHeight},
                    GetSurface(Stuff::DressedStone));
    }
}

static void AddCorbels(const Site &site)
{
    constexpr f32 kWidth = 0.3f;
    const f32 depth = site.mHalfLength;
    // Corbels extend to the right of their place, so the last one starts one width before the end.
    // The loop includes index mCount and thereby both ends of the wall.
    const Parts corbels(-site.mHalfWidth, site.mHalfWidth - kWidth, 0.85f);
    for (i32 i = 0; i <= corbels.mCount; ++i)
    {
        const f32 x = corbels[i];
        // The profile has its full height at the rear end and just the upper 0.4 of it at the
        // front, so the underside slopes.
        AddPrism(site.mMesh,
                 {site.At(x, -depth, 0),
                  site.At(x, depth, 0.6f * site.mHeight),
                  site.At(x, depth, site.mHeight),
                  site.At(x, -depth, site.mHeight)},
                 site.mRight * kWidth,
                 site.mSurface);
    }
}

static void AddQuoins(const Site &site)
{
    constexpr f32 kProud = 0.03f;
    const Parts courses(0, site.mHeight, 0.48f);
    for (i32 i = 0; i < 4 * courses.mCount; ++i)
    {
        // i counts corners and courses together: its two lowest bits choose the corner, the rest
        // the course. 6 is course 1, left and ahead.
        const i32 course = i / 4;
        const f32 right = i & 1 ? 1 : -1;
        const f32 ahead = i & 2 ? 1 : -1;
        // Width and length add up to 0.96 m: 0.34 by 0.62 in one course, 0.62 by 0.34 in the next.
        // So the long side changes from face to face as in real masonry.
        const f32 width = course % 2 ? 0.62f : 0.34f;
        site.AddBox({right * (site.mHalfWidth - width), right * (site.mHalfWidth + kProud)},
                    {ahead * (site.mHalfLength - 0.96f + width), ahead * (site.mHalfLength + kProud)},
                    {courses[course], courses[course + 1] - 0.015f},
                    site.mSurface);
    }
}

static void AddFinial(WorldMesh &mesh, const Vector3 &tip)
{
    // Radius and height from the tip. It begins 0.35 m below, inside the roof, so no gap shows at
    // the joint.
    constexpr LatheRing kRings[] = {{0.2f, -0.35f}, {0.04f, 0.1f}, {0.12f, 0.3f}, {0.03f, 0.45f}, {0.01f, 1.3f}};
    AddLathe(mesh, tip, kRings, 6, GetTrim(Stuff::Iron));
}

static void AddTurret(const Site &site)
{
    constexpr u32 kSides = 20;
    const f32 r = site.mHalfWidth;
    // World y points down, so a foot 4 m below zero has y 4, and zero height lies 4 m above it.
    // The shaft widens by 0.7 m from 1.4 m above that level down to the foot.
    const f32 ground = site.mFoot.y; // above its foot
    const f32 top = site.mHeight;
    const f32 tip = top + 2.1f * r;
    const LatheRing shaft[] = {{r + 0.7f, 0}, {r, ground + 1.4f}, {r, top - 2.3f}};
    // Each profile starts at the ring where the one before ends, so different materials meet
    // without gaps.
    const LatheRing collar[] = {
        {r, top - 2.3f}, {r + 0.32f, top - 1.95f}, {r + 0.32f, top - 1.75f}, {r + 0.25f, top - 1.72f}};
    const LatheRing head[] = {{r + 0.25f, top - 1.72f}, {r + 0.25f, top}};
    const LatheRing eaves[] = {{r + 0.25f, top}, {r + 0.8f, top - 0.2f}, {r + 0.8f, top - 0.1f}};
    const LatheRing roof[] = {
        {r + 0.8f, top - 0.1f}, {0.85f * r, top + 0.45f * r}, {0.42f * r, top + 1.22f * r}, {0.05f, tip}};
    WorldSurface wall = site.mSurface;
    wall.mTileSize = 1.05f; // each side is one tile wide
    AddLathe(site.mMesh, site.mFoot, shaft, kSides, wall);
    AddLathe(site.mMesh, site.mFoot, collar, kSides, GetUncut(Stuff::DressedStone));
    AddLathe(site.mMesh, site.mFoot, head, kSides, wall);
    AddLathe(site.mMesh, site.mFoot, eaves, kSides, GetUncut(Stuff::Timber));
    AddLathe(site.mMesh, site.mFoot, roof, kSides, GetUncut(site.mRoof));
    AddFinial(site.mMesh, site.At(0, 0, tip));
    // Five slits, four of the 20 sides apart, so 72 degrees from one to the next, the first at 27.
    for (i32 slit = 0; slit < 5; ++slit)
    {
        const Vector3 out = GetLevelDirection(2 * kPi * (4 * static_cast<f32>(slit) + 1.5f) / kSides);
        const Vector3 sill = site.At(0, 0, top - 1.35f) + out * (r + 0.23f);
        const Vector3 half = Cross3(kWorldDown, out) * 0.11f;
        const Vector3 rise = kWorldUp * 0.8f;
        AddFacing(site.mMesh,
                  {sill - half, sill + half, sill + half + rise, sill - half + rise},
                  out,
                  GetTrim(site.Scatter(slit) < 0.55f ? Stuff::LitWindow : Stuff::Iron));
    }
}

/// Adds a stone whose corners are knocked in a little, each differently.
static void AddRoughStone(const Site &site, f32 half, const Vector2 &ahead, const Vector2 &up, i32 number,
                          const WorldSurface &surface)
{
    // Up to 3 cm. Each corner has its own number, so that they move independently, and 40 onwards
    // stays clear of the 30 that AddRuin uses for the ends.
    const auto knock = [&](i32 which) { return 0.03f * site.Scatter(number, 40 + which); };
    AddPrism(site.mMesh,
             {site.At(-half, ahead.x + knock(0), up.x - 0.01f),
              site.At(-half, ahead.y - knock(1), up.x - 0.01f),
              site.At(-half, ahead.y - knock(2), up.y - knock(3)),
              site.At(-half, ahead.x + knock(4), up.y - knock(5))},
             site.mRight * (2 * half - knock(6)),
             surface);
}

/// Built stone by stone, but of an even height: people hide behind it and climb over it. For collisions it is a single
/// box.
static void AddRuin(WorldMesh &mesh, const Piece &piece)
{
    // The stones go into a mesh of their own, so their faces can be repainted below before they
    // reach the level's mesh.
    WorldMesh parts;
    const Site site(parts, piece);
    WorldSurface stones = site.mSurface;
    stones.mIsTouched = false;
    stones.mCastsShadow = true;
    WorldSurface mortar = GetUncut(Stuff::Bark); // nothing is darker
    mortar.mIsTouched = false;
    // Seen stones don't collide and the colliding body isn't seen, so people meet an even box.
    WorldSurface body = site.mSurface;
    body.mIsSeen = false;

    constexpr f32 kRagged = 0.22f; // metres by which the broken end varies
    const Parts courses(0, site.mHeight, 0.27f);
    for (i32 course = 0; course < courses.mCount; ++course)
    {
        const f32 end = site.mHalfLength - kRagged * site.Scatter(course, 30);
        f32 from = -site.mHalfLength;
        for (i32 stone = 0; from < end - 0.01f; ++stone)
        {
            const f32 wanted = from + 0.38f + 0.4f * site.Scatter(stone, course);
            // A rest shorter than 20 cm joins this stone. With the end at 2 m, a stone wanted up
            // to 1.85 goes to 2, which also ends the loop.
            const f32 to = wanted > end - 0.2f ? end : wanted;
            const f32 half = site.mHalfWidth - 0.035f * site.Scatter(stone, course + 10);
            // The factor 31 keeps numbers apart as long as a course has no more than 31 stones.
            AddRoughStone(
                site, half, {from, to - 0.015f}, {courses[course], courses[course + 1]}, 31 * course + stone, stones);
            from = to;
        }
        // A stone's face lies at most 0.035 + 0.03 = 0.065 m behind the box, so the core at 0.075
        // stays at least 1 cm deeper.
        const f32 core = site.mHalfWidth - 0.075f; // fills the joints behind the faces of all stones
        site.AddBox({-core, core},
                    {0.05f - site.mHalfLength, end - 0.05f},
                    {courses[course] - 0.04f, courses[course + 1] - 0.04f},
                    mortar);
    }
    site.AddBox({-site.mHalfWidth, site.mHalfWidth},
                {-site.mHalfLength, site.mHalfLength - kRagged / 2},
                {0, site.mHeight},
                body);

    // Shadow maps are too coarse to keep light out of the joints. Faces in there are made dark, and lit like the wall.
    for (WorldMesh::Face face : parts.GetFaces())
    {
        // The loop works on a copy of the face, which then goes to the real mesh.
        const Vector3 &normal = face.mCorners[0].mNormal;
        const Vector3 middle = (face.mCorners[0].mPlace + face.mCorners[2].mPlace) / 2 - site.mFoot;
        // Outside are the body, faces that look to either side, and those within 4 cm of the top
        // or near the two ends. The broken end varies, so there the whole ragged length counts.
        const bool isOutside = face.mSurface.mIsTouched || std::fabs(Dot3(normal, site.mRight)) > 0.7f ||
                               Dot3(middle, kWorldUp) > site.mHeight - 0.04f ||
                               Dot3(middle, site.mAhead) < 0.04f - site.mHalfLength ||
                               Dot3(middle, site.mAhead) > site.mHalfLength - kRagged - 0.04f;
        if (face.mSurface.mMaterial == mortar.mMaterial || !isOutside)
        {
            face.mSurface.mMaterial = mortar.mMaterial;
            face.mSurface.mHasOcclusion = false; // its corners lie between stones, and would make whole joints black
            for (WorldCorner &corner : face.mCorners)
            {
                const Vector3 place = corner.mPlace - site.mFoot;
                // Joints get the normal of the nearer side, so light falls on them as on the wall
                // around.
                corner.mNormal = site.mRight * std::copysign(1.0f, Dot3(place, site.mRight));
                // Darker towards the ground: from 0.6 m up the factor is the full 2.4.
                corner.mTint = corner.mTint * (2.4f * SmoothStep(-0.5f, 0.6f, Dot3(place, kWorldUp)));
            }
        }
        mesh.AddFace(face);
    }
}

/// An even slope in the middle for people to run up, with steep sides.
static void AddRubble(const Site &site)
{
    constexpr f32 kHalfPath = 1.6f, kWider = 0.9f; // metres: at the top, and added at the foot
    constexpr f32 kSide = 1.15f;                   // slope of the sides
    const Parts rows(-site.mHalfLength, site.mHalfLength, 0.75f), columns(-site.mHalfWidth, site.mHalfWidth, 0.75f);
    const auto getPlace = [&](f32 right, f32 ahead)
    {
        // share is 0 at the foot and 1 at the top. Half way up, the path reaches 2.05 m to either
        // side; a place 3.05 m out is 1 m beside it and lies 1.15 m lower than the path.
        const f32 share = (ahead + site.mHalfLength) / (2 * site.mHalfLength);
        const f32 beside = std::max(std::fabs(right) - kHalfPath - kWider * (1 - share), 0.0f);
        // The edges are given in falling order, so roughness is full up to 0.85 of the length and
        // fades to 0 at the top, where the heap should end evenly.
        const f32 rough = SmoothStep(1, 0.85f, share) * (0.07f + 0.2f * beside);
        const Vector3 level = site.At(right, ahead, site.mHeight * share - kSide * beside);
        return level + kWorldUp * (rough * LandNoise(level.x, level.z, 1.7f, 2, 50));
    };
    WorldSurface heap = GetUncut(Stuff::Earth);
    const auto getCorner = [&](i32 column, i32 row) -> WorldCorner
    {
        constexpr f32 kStep = 0.2f;
        const f32 right = columns[column], ahead = rows[row];
        const Vector3 place = getPlace(right, ahead);
        // Takes the slope from differences 20 cm to each side. This also asks for places outside
        // the piece, which getPlace answers as well.
        const Vector3 normal = Normalised(Cross3(getPlace(right + kStep, ahead) - getPlace(right - kStep, ahead),
                                                 getPlace(right, ahead + kStep) - getPlace(right, ahead - kStep)));
        return {place, normal, ProjectPicture(place, kWorldUp) * (1 / heap.mTextureSize)};
    };
    for (i32 row = 0; row < rows.mCount; ++row)
    {
        for (i32 column = 0; column < columns.mCount; ++column)
        {
            const WorldMesh::Face face = {{getCorner(column, row),
                                           getCorner(column + 1, row),
                                           getCorner(column + 1, row + 1),
                                           getCorner(column, row + 1)},
                                          heap};
            // World y points down, so a greater y is below the foot. Faces with all four corners
            // under it can't be seen and are dropped.
            const bool isBuried =
                std::all_of(face.mCorners,
                            face.mCorners + 4,
                            [&](const WorldCorner &corner) { return corner.mPlace.y > site.mFoot.y; });
            if (!isBuried)
            {
                site.mMesh.AddFace(face);
            }
        }
    }
    // Where its edges don't reach the ground, players could creep under it.
    for (const f32 side : {-1.0f, 1.0f})
    {
        for (i32 row = 0; row < rows.mCount; ++row)
        {
            const Vector3 from = getPlace(side * site.mHalfWidth, rows[row]);
            const Vector3 to = getPlace(side * site.mHalfWidth, rows[row + 1]);
            // A skirt is needed where at least one end is above the ground. Its lower edge is at
            // the lowest of foot and both ends, so it can't turn inside out.
            if (std::min(from.y, to.y) < site.mFoot.y)
            {
                const f32 foot = std::max({site.mFoot.y, from.y, to.y});
                AddFacing(site.mMesh, {from, to, {to.x, foot, to.z}, {from.x, foot, from.z}}, site.mRight * side, heap);
            }
        }
    }
    constexpr i32 kStones = 130;
    for (i32 stone = 0; stone < kStones; ++stone)
    {
        // From -0.5 to 0.5, so stones reach 0.75 of the half width and 0.98 of the half length.
        const auto draw = [&](i32 which) { return site.Scatter(stone, 60 + which) - 0.5f; };
        const f32 right = 1.5f * site.mHalfWidth * draw(0), ahead = 1.96f * site.mHalfLength * draw(1);
        const bool isOnPath = std::fabs(right) < kHalfPath;
        const f32 size = (isOnPath ? 0.13f : 0.22f) * (1 + draw(2));
        // Stones on the path are smaller and sink in; those beside it lie on top. As trim they
        // don't collide, so nobody stumbles.
        AddStone(site.mMesh,
                 getPlace(right, ahead) + kWorldUp * (isOnPath ? -0.3f * size : 0.3f * size),
                 {(1.3f + draw(3)) * size, (0.8f + 0.5f * draw(4)) * size, size},
                 MatrixFromEulerAngles({draw(5), 2 * kPi * draw(6), draw(7)}),
                 GetTrim(site.mStuff));
    }
}

// Timber

/// Adds a railing between two places on the floor. Bullet cameras pass it; players' cameras don't.
static void AddRailing(WorldMesh &mesh, const Vector3 &from, const Vector3 &to, f32 height)
{
    constexpr u16 kPassedByBulletCams = 0x40;
    const u32 first = mesh.GetFaces().GetCount();
    // Counts in fractions of the way: a railing of 4.2 m gives a size of 1/3, so three gaps and
    // four posts. The two ends must differ, or the length is 0.
    const Parts posts(0, 1, 1.4f / Length3(to - from));
    for (i32 post = 0; post <= posts.mCount; ++post)
    {
        const Vector3 foot = LerpVector3(from, to, posts[post]);
        AddTimber(mesh, foot, foot + kWorldUp * (height + 0.05f), 0.11f);
    }
    AddTimber(mesh, from + kWorldUp * (height - 0.05f), to + kWorldUp * (height - 0.05f), 0.085f);
    AddTimber(mesh, from + kWorldUp * (height / 2), to + kWorldUp * (height / 2), 0.06f);
    // first was taken before the posts were added, so faces that were already in the mesh keep
    // their flags.
    mesh.AddTouchFlags(first, kPassedByBulletCams);
}

/// railSide: -1 left, 1 right.
static void AddStairs(const Site &site, f32 railSide)
{
    constexpr f32 kNose = 0.03f; // metres that a tread protrudes
    const f32 half = site.mHalfWidth;
    const f32 length = site.mHalfLength;
    const bool isOpen = site.mStuff == Stuff::Timber;
    const Parts rises(0, site.mHeight, kStepHeight);
    // Uses the count of the rises, so step numbers fit both. A height of 3 m gives 17 rises of
    // 0.176 m and 17 treads.
    const Parts treads(-length, length, 2 * length / static_cast<f32>(rises.mCount));
    for (i32 step = 0; step < rises.mCount; ++step)
    {
        const f32 from = treads[step];
        const f32 to = treads[step + 1];
        const f32 thickness = isOpen ? 0.06f : 0.09f;
        const f32 under = rises[step + 1] - thickness;
        const Vector3 middle = site.At(0, (from - kNose + to) / 2, under + thickness / 2);
        AddBeam(site.mMesh,
                middle - site.mRight * half,
                middle + site.mRight * half,
                treads.mSize + kNose,
                thickness,
                GetSurface(isOpen ? Stuff::Planks : Stuff::DressedStone));
        if (!isOpen)
        {
            // The riser begins at the underside of the tread before it, which closes the gap
            // behind that tread. For the first step this would be below the floor, hence the
            // limit.
            const f32 below = std::max(under - rises.mSize, 0.0f);
            AddFacing(site.mMesh,
                      {site.At(-half, from, below),
                       site.At(half, from, below),
                       site.At(half, from, under),
                       site.At(-half, from, under)},
                      -site.mAhead,
                      site.mSurface);
            for (const f32 side : {-half, half})
            {
                AddFacing(site.mMesh,
                          {site.At(side, from, 0),
                           site.At(side, to, 0),
                           site.At(side, to, under),
                           site.At(side, from, under)},
                          site.mRight * side,
                          site.mSurface);
            }
        }
    }
    // Stone stairs are closed at the back and then done. Timber ones are open below, and go on to
    // get two slanting beams and a railing.
    if (!isOpen)
    {
        const f32 top = site.mHeight - 0.09f;
        AddFacing(site.mMesh,
                  {site.At(-half, length, 0),
                   site.At(half, length, 0),
                   site.At(half, length, top),
                   site.At(-half, length, top)},
                  site.mAhead,
                  site.mSurface);
        return;
    }
    for (const f32 side : {0.06f - half, half - 0.06f})
    {
        AddBeam(site.mMesh,
                site.At(side, -length, -0.05f),
                site.At(side, length, site.mHeight - 0.1f),
                0.1f,
                0.28f,
                site.mSurface);
    }
    const f32 rail = railSide * (half - 0.04f);
    AddRailing(site.mMesh, site.At(rail, 0.1f - length, 0.1f), site.At(rail, length - 0.1f, site.mHeight), kRailHeight);
}

/// Adds the frame. The pane is one of the breakables.
static void AddWindow(const Site &site)
{
    const f32 half = site.mHalfWidth;
    // The frame sits 14 cm behind the front, so the breakable pane must be placed at the same
    // depth.
    const f32 pane = site.mHalfLength - 0.14f;
    const f32 top = site.mHeight;
    for (const f32 right : {-half, 0.0f, half})
    {
        AddTimber(site.mMesh, site.At(right, pane, 0), site.At(right, pane, top), right == 0 ? 0.07f : 0.15f);
    }
    AddTimber(site.mMesh, site.At(-half, pane, 0.62f * top), site.At(half, pane, 0.62f * top), 0.06f);
    for (const f32 up : {-0.04f, top + 0.04f})
    {
        AddBeam(site.mMesh,
                site.At(-half - 0.14f, pane + 0.06f, up),
                site.At(half + 0.14f, pane + 0.06f, up),
                0.34f,
                0.14f,
                site.mSurface);
    }
}

static void AddFraming(const Site &site)
{
    constexpr f32 kWidth = 0.22f;
    const f32 half = site.mHalfWidth;
    const f32 depth = 2 * site.mHalfLength;
    const f32 top = site.mHeight - kWidth / 2;
    // from and to are pairs of right and up. sunk makes a beam thinner than the wall: by 1 cm for
    // posts, 2.5 for braces and 3.5 for the middle rail. Otherwise crossing beams would share a
    // plane and flicker.
    const auto add = [&](const Vector2 &from, const Vector2 &to, f32 sunk)
    {
        const Vector3 start = site.At(from.x, 0, from.y);
        const Vector3 end = site.At(to.x, 0, to.y);
        const bool isTurned = from.x == to.x && site.mRight.x != 0; // see AddBeam
        AddBeam(site.mMesh,
                start,
                end,
                isTurned ? kWidth : depth - sunk,
                isTurned ? depth - sunk : kWidth - 2 * sunk,
                site.mSurface);
    };
    add({-half, kWidth / 2}, {half, kWidth / 2}, 0);
    add({-half, top}, {half, top}, 0);
    const Parts bays(kWidth / 2 - half, half - kWidth / 2, 2);
    for (i32 post = 0; post <= bays.mCount; ++post)
    {
        add({bays[post], kWidth}, {bays[post], top - kWidth / 2}, 0.01f);
    }
    if (site.mHeight > 2)
    {
        // Braces in the first and the last bay. With a single bay they cross each other as an X.
        add({bays[1], kWidth}, {bays[0], top}, 0.025f);
        add({bays[bays.mCount - 1], kWidth}, {bays[bays.mCount], top}, 0.025f);
        add({-half, 0.25f * top}, {half, 0.25f * top}, 0.035f);
    }
}

static void AddBeamPiece(const Site &site)
{
    const f32 width = 2 * site.mHalfWidth;
    const f32 length = 2 * site.mHalfLength;
    const Vector3 middle = site.At(0, 0, site.mHeight / 2);
    // The beam runs along the longest side of its box. Upright beams start at the foot; lying ones
    // run through the middle.
    if (site.mHeight > std::max(width, length))
    {
        AddBeam(site.mMesh, site.mFoot, site.At(0, 0, site.mHeight), width, length, site.mSurface);
        return;
    }
    const Vector3 half = width > length ? site.mRight * site.mHalfWidth : site.mAhead * site.mHalfLength;
    AddBeam(site.mMesh, middle - half, middle + half, std::min(width, length), site.mHeight, site.mSurface);
}

static void AddBridge(const Site &site)
{
    const f32 half = site.mHalfWidth;
    const f32 length = site.mHalfLength;
    const f32 deck = site.mHeight;
    // Collisions use one even deck instead of the uneven planks.
    WorldSurface even = GetSurface(Stuff::Planks);
    even.mIsSeen = false;
    site.AddBox({-half, half}, {-length, length}, {deck - 0.08f, deck}, even);
    WorldSurface plank = GetTrim(Stuff::Planks);
    plank.mCastsShadow = true;
    const Parts planks(-length, length, 0.3f);
    for (i32 i = 0; i < planks.mCount; ++i)
    {
        // Planks shift sideways by up to 6 cm and lie up to 12 mm lower. Their tops are thus
        // between 5 mm above and 7 mm below the even deck that feet touch.
        const Vector3 middle = site.At(0.12f * (site.Scatter(i) - 0.5f),
                                       planks[i] + planks.mSize / 2,
                                       deck - 0.035f - 0.012f * site.Scatter(i, 1));
        AddBeam(site.mMesh,
                middle - site.mRight * (half + 0.1f),
                middle + site.mRight * (half + 0.1f),
                planks.mSize - 0.02f,
                0.08f,
                plank);
    }
    for (const f32 side : {0.08f - half, half - 0.08f})
    {
        AddRailing(site.mMesh, site.At(side, 0.1f - length, deck), site.At(side, length - 0.1f, deck), kRailHeight);
        AddBeam(site.mMesh,
                site.At(side, -length, deck - 0.3f),
                site.At(side, length, deck - 0.3f),
                0.28f,
                0.42f,
                site.mSurface);
        for (const f32 end : {-length, length})
        {
            // A flat strut reaches nearly to the middle, at 0.15 of the half length, and a steep
            // one stops at 0.62.
            AddTimber(site.mMesh, site.At(side, end, 0), site.At(side, 0.15f * end, deck - 0.4f), 0.26f);
            AddTimber(site.mMesh, site.At(side, end, 0.2f), site.At(side, 0.62f * end, deck - 0.4f), 0.2f);
        }
    }
}

// Roofs

/// The underside rises from the eaves along `rise`, and is twice as long as `half`.
static void AddSlope(WorldMesh &mesh, const Vector3 &eaves, const Vector3 &half, const Vector3 &rise, Stuff stuff)
{
    const Vector3 lift = kWorldUp * kRoofThickness;
    const Vector3 under[4] = {eaves - half, eaves + half, eaves + half + rise, eaves - half + rise};
    WorldSurface tiles = GetSurface(stuff);
    WorldSurface boards = GetSurface(Stuff::Planks);
    tiles.mTileSize = boards.mTileSize = 0.9f;
    AddFacing(mesh, {under[0] + lift, under[1] + lift, under[2] + lift, under[3] + lift}, kWorldUp, tiles);
    AddFacing(mesh, under, kWorldDown, boards);
    AddBeam(mesh, under[0] + lift / 2, under[1] + lift / 2, 0.06f, kRoofThickness + 0.02f, GetSurface(Stuff::Timber));
    // The range -1 to 1 is in units of half, so the size is divided by its length: with 2.6 m,
    // rafters are 0.5 units or 1.3 m apart, five of them.
    const Parts rafters(-1, 1, 1.3f / Length3(half));
    for (i32 i = 0; i <= rafters.mCount; ++i)
    {
        // The outermost rafters are thick, sit higher and count for collisions; those between are
        // trim under the boards.
        const bool isVerge = i == 0 || i == rafters.mCount;
        const Vector3 foot = eaves + half * rafters[i] + kWorldUp * (isVerge ? 0.04f : -0.08f);
        AddBeam(mesh,
                foot,
                foot + rise,
                0.12f,
                isVerge ? 0.3f : 0.14f,
                isVerge ? GetSurface(Stuff::Timber) : GetTrim(Stuff::Timber));
    }
}

static void AddRoof(const Site &site)
{
    const Vector3 ridge = site.At(0, 0, site.mHeight);
    const Vector3 half = site.mAhead * site.mHalfLength;
    for (const f32 side : {-site.mHalfWidth, site.mHalfWidth})
    {
        AddSlope(site.mMesh, site.At(side, 0, 0), half, ridge - site.At(side, 0, 0), site.mStuff);
    }
    const Vector3 cap = ridge + kWorldUp * 0.12f;
    AddBeam(site.mMesh, cap - half * 1.01f, cap + half * 1.01f, 0.24f, 0.24f, GetSurface(Stuff::Timber));
}

static void AddGable(const Site &site)
{
    const f32 half = site.mHalfWidth;
    const f32 depth = site.mHalfLength;
    const Vector3 tip = site.At(0, -depth, site.mHeight);
    AddPrism(site.mMesh,
             {site.At(-half, -depth, 0), site.At(half, -depth, 0), tip, tip},
             site.mAhead * (2 * depth),
             site.mSurface);
    for (const f32 share : {-0.6f, -0.2f, 0.2f, 0.6f})
    {
        // At 0.6 of the half width the triangle is 0.4 of its height, which is how long the outer
        // posts are. The crossbeam at 0.38 runs just under their tops.
        AddTimber(site.mMesh,
                  site.At(share * half, depth - 0.05f, 0),
                  site.At(share * half, depth - 0.05f, site.mHeight * (1 - std::fabs(share))),
                  0.2f);
    }
    AddTimber(site.mMesh,
              site.At(-0.6f * half, depth - 0.04f, 0.38f * site.mHeight),
              site.At(0.6f * half, depth - 0.04f, 0.38f * site.mHeight),
              0.2f);
}

static void AddSpire(const Site &site)
{
    // Flatter at the eaves. For each ring of corners: fractions of the width and of the height.
    constexpr Vector2 kRings[] = {{1, 0}, {0.66f, 0.2f}, {0.01f, 1}};
    const Vector3 lift = kWorldUp * kRoofThickness;
    for (u32 side = 0; side < 4; ++side)
    {
        const Vector3 out = GetDirection(static_cast<Heading>(side));
        const auto getCorner = [&](u32 ring, f32 right)
        {
            // The half width serves in both directions, so the base is square whatever the length
            // of the box.
            return site.At(0, 0, kRings[ring].y * site.mHeight) +
                   (out + Cross3(kWorldDown, out) * right) * (kRings[ring].x * site.mHalfWidth);
        };
        // With a half width of 3 m and a height of 10, the lower part rises 2 m over 1.02 and the
        // upper 8 m over 1.95.
        for (u32 ring = 0; ring < 2; ++ring)
        {
            const Vector3 under[4] = {
                getCorner(ring, -1), getCorner(ring, 1), getCorner(ring + 1, 1), getCorner(ring + 1, -1)};
            AddFacing(
                site.mMesh, {under[0] + lift, under[1] + lift, under[2] + lift, under[3] + lift}, out, site.mSurface);
            AddFacing(site.mMesh, under, -out, GetSurface(Stuff::Planks));
            // One hip for each side, along its left edge; the neighbour supplies the other.
            AddBeam(site.mMesh, under[0] + lift / 2, under[3] + lift / 2, 0.16f, 0.3f, GetSurface(Stuff::Timber));
        }
        AddTimber(site.mMesh, getCorner(0, -1) + lift / 2, getCorner(0, 1) + lift / 2, kRoofThickness + 0.02f);
    }
    AddFinial(site.mMesh, site.At(0, 0, site.mHeight + kRoofThickness));
}

// Things

static void AddBarrel(WorldMesh &mesh, const Vector3 &foot, f32 radius, f32 height)
{
    constexpr u32 kSides = 12;
    const f32 end = 0.82f * radius;
    // The outline goes up the staves, over a rim of 4 cm and down to a lid that lies 5 cm deeper.
    const LatheRing staves[] = {{end, 0},
                                {radius, 0.33f * height},
                                {radius, 0.67f * height},
                                {end, height},
                                {end - 0.04f, height},
                                {end - 0.04f, height - 0.05f},
                                {0, height - 0.05f}};
    AddLathe(mesh, foot, staves, kSides, GetSurface(Stuff::Planks));
    for (const f32 share : {0.1f, 0.34f, 0.66f, 0.9f})
    {
        // Hoops follow the bulge: at 0.1 of the height the staves have covered 3 * 0.1 = 0.3 of
        // the way from end to full radius. The added 12 mm keeps the iron outside the wood.
        const auto getRing = [&](f32 at) {
            return LatheRing{BlendValue(end, radius, 3 * std::min(at, 1 - at)) + 0.012f, at * height};
        };
        const LatheRing hoop[] = {getRing(share - 0.03f), getRing(share + 0.03f)};
        AddLathe(mesh, foot, hoop, kSides, GetTrim(Stuff::Iron));
    }
}

static void AddWell(const Site &site)
{
    constexpr u32 kSides = 16;
    const f32 r = site.mHalfWidth;
    const LatheRing outside[] = {{r, 0}, {r, 0.8f}};
    // The rim reaches 36 cm inwards, and starts and ends at the rings of the walls, so outside,
    // rim, inside and water join up. The half width must exceed 0.36.
    const LatheRing rim[] = {{r, 0.8f}, {r + 0.06f, 0.8f}, {r + 0.06f, 0.95f}, {r - 0.36f, 0.95f}, {r - 0.36f, 0.8f}};
    const LatheRing inside[] = {{r - 0.36f, 0.8f}, {r - 0.36f, 0.1f}};
    const LatheRing water[] = {{r - 0.36f, 0.1f}, {0, 0.1f}};
    AddLathe(site.mMesh, site.mFoot, outside, kSides, site.mSurface);
    AddLathe(site.mMesh, site.mFoot, rim, kSides, GetSurface(Stuff::DressedStone));
    AddLathe(site.mMesh, site.mFoot, inside, kSides, site.mSurface);
    AddLathe(site.mMesh, site.mFoot, water, kSides, GetSurface(Stuff::Water));
    const Vector3 ridge = site.At(0, 0, site.mHeight - kRoofThickness);
    for (const f32 side : {-1.0f, 1.0f})
    {
        const Vector3 eaves = site.At(0, side * r, site.mHeight - 0.95f);
        AddTimber(site.mMesh, site.At(side * (r - 0.15f), 0, 0.95f), ridge + site.mRight * (side * (r - 0.15f)), 0.16f);
        AddSlope(site.mMesh, eaves, site.mRight * (r + 0.2f), ridge - eaves, site.mRoof);
    }
    AddTimber(site.mMesh, site.At(-r - 0.1f, 0, 1.9f), site.At(r + 0.1f, 0, 1.9f), 0.14f);
    AddBeam(site.mMesh, site.At(0, 0, 1.4f), site.At(0, 0, 1.9f), 0.025f, 0.025f, GetTrim(Stuff::Iron));
    // A small barrel serves as bucket. Its top at 1.45 covers the lower end of the rod at 1.4.
    AddBarrel(site.mMesh, site.At(0, 0, 1.15f), 0.17f, 0.3f);
}

static void AddCrate(const Site &site)
{
    constexpr f32 kBatten = 0.1f;
    // Half a batten inside the box, so the outer faces of the corner posts end at the piece's
    // bounds. The half width is used for both directions, which makes crates square.
    const f32 half = site.mHalfWidth - kBatten / 2;
    const f32 boards = site.mHalfWidth - 0.025f;
    site.AddBox({-boards, boards}, {-boards, boards}, {0, site.mHeight - 0.025f}, site.mSurface);
    for (u32 side = 0; side < 4; ++side)
    {
        const Vector3 out = GetDirection(static_cast<Heading>(side)) * half;
        // out has the length half, so its cross product leads from the middle of a side straight
        // to its corner.
        const Vector3 left = site.mFoot + out - Cross3(kWorldDown, out);
        const Vector3 right = site.mFoot + out + Cross3(kWorldDown, out);
        const Vector3 low = kWorldUp * (kBatten / 2);
        const Vector3 high = kWorldUp * (site.mHeight - kBatten / 2);
        const WorldSurface batten = GetTrim(Stuff::Timber);
        AddBeam(site.mMesh, left, left + kWorldUp * site.mHeight, kBatten, kBatten, batten);
        AddBeam(site.mMesh, left + low, right + low, 0.09f, 0.09f, batten);
        AddBeam(site.mMesh, left + high, right + high, 0.09f, 0.09f, batten);
        AddBeam(site.mMesh, left + low, right + high, 0.08f, 0.09f, batten);
    }
}

static void AddTable(const Site &site)
{
    const f32 top = site.mHeight - 0.035f;
    AddBeam(site.mMesh,
            site.At(0, -site.mHalfLength, top),
            site.At(0, site.mHalfLength, top),
            2 * site.mHalfWidth,
            0.07f,
            site.mSurface);
    for (u32 leg = 0; leg < 4; ++leg)
    {
        const f32 right = (leg & 1 ? 1 : -1) * (site.mHalfWidth - 0.08f);
        const f32 ahead = (leg & 2 ? 1 : -1) * (site.mHalfLength - 0.25f);
        AddTimber(site.mMesh, site.At(right, ahead, 0), site.At(right, ahead, top), 0.09f);
    }
}

static void AddWheel(const Site &site)
{
    constexpr u32 kParts = 16;
    const f32 width = 2 * site.mHalfLength, radius = site.mHalfWidth;
    const auto getRim = [&](u32 part, f32 distance)
    {
        // Half a part of offset puts a flat segment at the bottom: parts 11 and 12 are at 258.75
        // and 281.25 degrees, even around 270. Part 16 is part 0 again.
        const f32 angle = 2 * kPi * (static_cast<f32>(part) + 0.5f) / kParts;
        return site.At(distance * std::cos(angle), 0, site.mHeight / 2 + distance * std::sin(angle));
    };
    const Vector3 hub = site.At(0, 0, site.mHeight / 2);
    for (u32 part = 0; part < kParts; ++part)
    {
        AddBeam(
            site.mMesh, getRim(part, radius - 0.06f), getRim(part + 1, radius - 0.06f), width, 0.12f, site.mSurface);
        if (part % 2 == 0)
        {
            AddBeam(site.mMesh, hub, getRim(part, radius - 0.1f), 0.5f * width, 0.09f, GetTrim(site.mStuff));
        }
    }
    AddBeam(site.mMesh,
            hub - site.mAhead * (0.7f * width),
            hub + site.mAhead * (0.7f * width),
            0.2f,
            0.2f,
            GetTrim(Stuff::Iron));
}

static void AddPortcullis(const Site &site)
{
    const Parts bars(-site.mHalfWidth, site.mHalfWidth, 0.3f);
    // Starts at 1 and stops before the last, as the outermost bars would coincide with the edges
    // of the opening.
    for (i32 bar = 1; bar < bars.mCount; ++bar)
    {
        AddBeam(site.mMesh,
                site.At(bars[bar], 0, 0),
                site.At(bars[bar], 0, site.mHeight),
                0.06f,
                0.06f,
                GetTrim(site.mStuff));
    }
    for (f32 up = 0.25f; up < site.mHeight; up += 0.35f)
    {
        AddBeam(site.mMesh,
                site.At(-site.mHalfWidth, 0, up),
                site.At(site.mHalfWidth, 0, up),
                0.08f,
                0.06f,
                GetTrim(site.mStuff));
    }
}

static void AddHanging(const Site &site)
{
    const f32 half = site.mHalfWidth;
    const f32 top = site.mHeight;
    WorldSurface sheet = site.mSurface;
    sheet.mTileSize = 0.6f;
    AddFacing(site.mMesh,
              {site.At(-half, 0, 0), site.At(half, 0, 0), site.At(half, 0, top), site.At(-half, 0, top)},
              site.mAhead,
              sheet);
    // Ivy needs no rod; for other hangings it is 12 cm longer than the sheet at each end.
    if (site.mStuff != Stuff::Ivy)
    {
        AddBeam(site.mMesh,
                site.At(-half - 0.12f, 0, top),
                site.At(half + 0.12f, 0, top),
                0.07f,
                0.07f,
                GetTrim(Stuff::Iron));
    }
}

/// Pieces that nobody should climb over: they keep people from falling, or are out of bounds.
static u16 GetTouchFlags(Shape shape)
{
    switch (shape)
    {
    case Shape::Battlements:
    case Shape::Railing:
    case Shape::Bridge:
    case Shape::Well:
        return SurfaceNoClimbing | SurfaceNoCover;
    case Shape::Roof:
    case Shape::LeanTo:
    case Shape::Spire:
        return SurfaceNoClimbing;
    default:
        return 0;
    }
}

static void BuildPiece(WorldMesh &mesh, const Piece &piece);

void AddPiece(WorldMesh &mesh, const Piece &piece)
{
    // Counted before building, so that the flags reach just this piece's faces.
    const u32 firstFace = mesh.GetFaces().GetCount();
    BuildPiece(mesh, piece);
    mesh.AddTouchFlags(firstFace, GetTouchFlags(piece.mShape));
}

static void BuildPiece(WorldMesh &mesh, const Piece &piece)
{
    // These two add no faces of their own here, so no Site is made for them.
    if (piece.mShape == Shape::Block || piece.mShape == Shape::Hollow)
    {
        return;
    }
    const Site site(mesh, piece);
    const f32 length = site.mHalfLength;
    // No default, so compilers that check enums can warn of a shape without a case.
    switch (piece.mShape)
    {
    case Shape::Arch:
        return AddArch(site);
    case Shape::Window:
        return AddWindow(site);
    case Shape::Stairs:
        return AddStairs(site, -1);
    case Shape::Flight:
        return AddStairs(site, 1);
    case Shape::Battlements:
        return AddBattlements(site);
    case Shape::Corbels:
        return AddCorbels(site);
    case Shape::Quoins:
        return AddQuoins(site);
    case Shape::Turret:
        return AddTurret(site);
    case Shape::Roof:
        return AddRoof(site);
    case Shape::Gable:
        return AddGable(site);
    case Shape::LeanTo:
        return AddSlope(mesh,
                        site.At(0, -length, 0),
                        site.mRight * site.mHalfWidth,
                        site.mAhead * (2 * length) + kWorldUp * site.mHeight,
                        site.mStuff);
    case Shape::Spire:
        return AddSpire(site);
    case Shape::Framing:
        return AddFraming(site);
    case Shape::Railing:
        return AddRailing(mesh, site.At(0, 0.06f - length, 0), site.At(0, length - 0.06f, 0), site.mHeight);
    case Shape::Beam:
        return AddBeamPiece(site);
    case Shape::Portcullis:
        return AddPortcullis(site);
    case Shape::Ruin:
        return AddRuin(mesh, piece);
    case Shape::Rubble:
        return AddRubble(site);
    case Shape::Bridge:
        return AddBridge(site);
    case Shape::Well:
        return AddWell(site);
    case Shape::Table:
        return AddTable(site);
    case Shape::Barrel:
        return AddBarrel(mesh, site.mFoot, site.mHalfWidth, site.mHeight);
    case Shape::Crate:
        return AddCrate(site);
    case Shape::Wheel:
        return AddWheel(site);
    case Shape::Hanging:
        return AddHanging(site);
    case Shape::Block:
    case Shape::Hollow:
    case Shape::BridgeSpan:
        return;
    }
}

// Lamps

static void AddIronRod(WorldMesh &mesh, const Vector3 &from, const Vector3 &to, f32 thickness = 0.03f)
{
    AddBeam(mesh, from, to, thickness, thickness, GetTrim(Stuff::Iron));
}

static void AddBrazier(WorldMesh &mesh, const Vector3 &flame)
{
    // Heights are from the flame, so the stand's foot is 1.25 m below it. A brazier's lamp has to
    // be planned at that height above the floor.
    constexpr LatheRing kStand[] = {
        {0.3f, -1.25f}, {0.06f, -1.1f}, {0.05f, -0.55f}, {0.28f, -0.45f}, {0.38f, -0.25f}, {0, -0.35f}};
    constexpr LatheRing kEmbers[] = {{0.33f, -0.28f}, {0, -0.2f}};
    AddLathe(mesh, flame, kStand, 10, GetSurface(Stuff::Iron));
    WorldSurface embers = GetSurface(Stuff::Embers);
    // Projected from above, so the picture lies flat over the heap instead of being wound round
    // it.
    embers.mPaint = [](WorldCorner &corner) { corner.mUv = ProjectPicture(corner.mPlace, kWorldUp); };
    AddLathe(mesh, flame, kEmbers, 10, embers);
}

/// A torch that leans out of a ring on the wall.
static void AddTorch(WorldMesh &mesh, const PlanLamp &lamp)
{
    constexpr f32 kArm = 0.35f; // metres from the wall
    const Vector3 out = GetDirection(lamp.mHeading), head = lamp.mPlace + kWorldDown * 0.06f;
    const Vector3 foot = head + kWorldDown * 0.55f - out * 0.22f;
    AddBeam(mesh, foot, head, 0.045f, 0.045f, GetTrim(Stuff::Timber));
    AddBeam(mesh, LerpVector3(foot, head, 0.8f), head, 0.085f, 0.085f, GetTrim(Stuff::Iron));
    const Vector3 ring = LerpVector3(foot, head, 0.45f);
    // The torch leans, so at 0.45 of its length it is 0.35 - 0.55 * 0.22 = 0.229 m from the wall;
    // the rod's 0.23 m just reach it.
    AddIronRod(mesh, ring - out * (kArm - 0.12f), ring + out * 0.03f, 0.05f);
}

// Shared by frame and glass: with different numbers the rods wouldn't follow the edges of the
// panes.
static constexpr u32 kLanternSides = 6;

void AddLanternGlass(WorldMesh &mesh, const Vector3 &flame, Stuff glass)
{
    constexpr LatheRing kGlass[] = {{0.1f, -0.14f}, {0.14f, 0.14f}};
    AddLathe(mesh, flame, kGlass, kLanternSides, GetSurface(glass));
}

/// Adds a lantern without its glass.
static void AddLantern(WorldMesh &mesh, const Vector3 &flame)
{
    constexpr u32 kSides = kLanternSides;
    constexpr LatheRing kBase[] = {{0, -0.22f}, {0.115f, -0.17f}, {0.11f, -0.14f}};
    constexpr LatheRing kCap[] = {{0.14f, 0.14f}, {0.19f, 0.13f}, {0.02f, 0.3f}};
    AddLathe(mesh, flame, kBase, kSides, GetTrim(Stuff::Iron));
    AddLathe(mesh, flame, kCap, kSides, GetTrim(Stuff::Iron));
    for (u32 side = 0; side < kSides; ++side)
    {
        const Vector3 out = GetLevelDirection(2 * kPi * static_cast<f32>(side) / kSides);
        AddIronRod(mesh, flame + out * 0.1f + kWorldDown * 0.14f, flame + out * 0.14f + kWorldUp * 0.14f, 0.018f);
    }
}

void AddLamp(WorldMesh &mesh, const PlanLamp &lamp)
{
    constexpr f32 kArm = 0.5f;   // metres from the wall or the post
    constexpr f32 kHook = 0.42f; // above the flame
    if (lamp.mKind == LampKind::Brazier)
    {
        return AddBrazier(mesh, lamp.mPlace);
    }
    if (lamp.mKind == LampKind::Torch)
    {
        return AddTorch(mesh, lamp);
    }
    AddLantern(mesh, lamp.mPlace);
    // mHold has two meanings: for a hanging lantern how far its hook is above the flame, for one
    // on a post how far the post goes down below the flame.
    const Vector3 hook = lamp.mPlace + kWorldUp * (lamp.mKind == LampKind::Hanging ? lamp.mHold : kHook);
    AddIronRod(mesh, lamp.mPlace + kWorldUp * 0.28f, hook, 0.02f);
    if (lamp.mKind == LampKind::Hanging)
    {
        return;
    }
    const Vector3 root = hook - GetDirection(lamp.mHeading) * kArm;
    AddIronRod(mesh, root, hook);
    AddIronRod(mesh, root + kWorldDown * 0.3f, LerpVector3(root, hook, 0.6f));
    if (lamp.mKind == LampKind::OnPost)
    {
        // root is already 0.42 m above the flame, so with a hold of 2 the post goes 2.42 m down
        // from there.
        AddTimber(mesh, root + kWorldDown * (kHook + lamp.mHold), root + kWorldUp * 0.15f, 0.14f);
    }
}
}
