/*
 * Builds clothes, gear and hands by stacking rings, cross-sections with a centre, two axes and
 * half sizes, into a Surface. Plain makers such as Box, Rod and Strap need no body, while those
 * for a person take their joints from a BodyPlan. Finer form comes from mShape, a function that
 * moves a point of the surface by its (u, v) and outward direction. y points down, so a height
 * above the ground becomes a negative y. Rings hold metres, but many tables and the radii for
 * LimbRings and LevelRing are in centimetres.
 */
#include "data/people/shapes.h"

#include "core/maths/quaternion.h"
#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
Surface Box(const Vector3 &centre, f32 halfWidth, f32 halfHeight, f32 halfDepth, f32 yaw, f32 power)
{
    // A positive yaw turns the front from +z towards +x: 90 degrees gives front (1, 0, 0) and side
    // (0, 0, -1). Both axes stay level, so the box can't be tipped.
    const f32 angle = yaw * kPi / 180;
    const Vector3 side = {std::cos(angle), 0, -std::sin(angle)};
    const Vector3 front = {std::sin(angle), 0, std::cos(angle)};
    std::vector<Ring> rings;
    // Pairs of height and size, as shares of the half sizes. Two rings at the same height make a
    // flat end, closed down to 2 % rather than to zero. The step from 0.8 to 1 is the rounded
    // edge: with a half height of 0.1 m it is 14 mm high.
    constexpr f32 kProfile[][2] = {{-1, 0.02f}, {-1, 0.8f}, {-0.86f, 1}, {0, 1.02f}, {0.86f, 1}, {1, 0.8f}, {1, 0.02f}};
    for (const auto &[height, size] : kProfile)
    {
        rings.push_back({.mCentre = centre + kWorldUp * (height * halfHeight),
                         .mSide = side,
                         .mFront = front,
                         .mWidth = halfWidth * size,
                         .mFrontDepth = halfDepth * size,
                         .mBackDepth = halfDepth * size,
                         .mPower = power});
    }
    return Surface(rings);
}

Surface Rod(const Vector3 &from, const Vector3 &to, f32 radius, f32 farRadius)
{
    const Vector3 along = Normalised(to - from);
    // A cross product with a nearly parallel axis has almost no length and gives no usable
    // direction. So rods within about 37 degrees of the vertical (|y| of 0.8 or more) are crossed
    // with z instead of up.
    const Vector3 side = Normalised(Cross3(along, std::fabs(along.y) < 0.8f ? kWorldUp : Vector3{0, 0, 1}));
    std::vector<Ring> rings;
    const auto add = [&](f32 share, f32 size)
    {
        // A farRadius of 0 means "same as radius", so a rod that ends in a point needs a tiny
        // positive value instead.
        const f32 width = size * (farRadius > 0 ? BlendValue(radius, farRadius, share) : radius);
        rings.push_back({LerpVector3(from, to, share), side, Cross3(along, side), width, width, width});
    };
    // Two rings at share 0 make the flat end and the next one its bevel. The bevel is 2 % of the
    // length, so 2 cm on a bar of 1 m; the far end mirrors this.
    add(0, 0.02f);
    add(0, 0.9f);
    add(0.02f, 1);
    add(0.98f, 1);
    add(1, 0.9f);
    add(1, 0.02f);
    return Surface(rings);
}

Surface Carve(std::initializer_list<Slice> slices)
{
    std::vector<Ring> rings;
    for (const Slice &slice : slices)
    {
        // The ring stands upright across z: its front axis is up, so the front depth is the extent
        // above the axis and the back depth the one below. The centre is at x = 0, which makes the
        // thing symmetrical.
        rings.push_back({.mCentre = Measure(0, slice.mUp * 0.01f, slice.mAhead * 0.01f),
                         .mSide = {1, 0, 0},
                         .mFront = kWorldUp,
                         .mWidth = slice.mWidth * 0.01f,
                         .mFrontDepth = slice.mAbove * 0.01f,
                         .mBackDepth = slice.mBelow * 0.01f,
                         .mPower = slice.mPower});
    }
    return Surface(rings);
}

// Needs at least two places, and neighbours must differ: the direction at a place comes from the
// places around it, and a single one leaves a difference of zero.
Surface Strap(const std::vector<StrapPoint> &points, f32 halfWidth, f32 thickness)
{
    std::vector<Ring> rings;
    for (size_t i = 0; i < points.size(); ++i)
    {
        // The direction runs from the place before to the place after, which smooths the bends. At
        // the ends the index is clamped, so the first place uses places 0 and 1.
        const Vector3 along =
            Normalised(points[std::min(i + 1, points.size() - 1)].mPlace - points[i == 0 ? 0 : i - 1].mPlace);
        // Takes away the part of the normal that runs along the strap, so that the ring's axes are
        // perpendicular. Callers may therefore pass rough normals of any length, as long as they
        // aren't parallel to the strap.
        const Vector3 normal = Normalised(points[i].mNormal - along * Dot3(points[i].mNormal, along));
        // The inner face lies at only 0.3 of the thickness: a 5 mm strap reaches 5 mm outwards and
        // 1.5 mm inwards from its path.
        rings.push_back({.mCentre = points[i].mPlace,
                         .mSide = Cross3(normal, along),
                         .mFront = normal,
                         .mWidth = halfWidth,
                         .mFrontDepth = thickness,
                         .mBackDepth = thickness * 0.3f,
                         .mPower = 4});
    }
    return Surface(rings);
}

Surface StrapOn(const Surface &surface, std::initializer_list<Vector2> path, f32 halfWidth, f32 thickness, f32 distance)
{
    std::vector<StrapPoint> points;
    for (const Vector2 &at : path)
    {
        // The path's x is u and its y is v. Moving the place along the normal lifts the strap: at
        // a distance of 4 mm, a 5 mm strap still clears the place it was put on by 2.5 mm.
        const SurfacePoint point = surface.Find(at.x, at.y);
        points.push_back({point.mPlace + point.mNormal * distance, point.mNormal});
    }
    return Strap(points, halfWidth, thickness);
}

Surface Band(const Surface &body, f32 height, f32 halfHeight, f32 thickness)
{
    // Finds the body's own cross-section there.
    f32 from = 0;
    f32 to = 1;
    // Halves the range of v 16 times, down to 1/65536. This needs a body whose ring centres go one
    // way in height from v = 0 to 1. A height beyond its ends settles at the nearer end.
    for (u32 step = 0; step < 16; ++step)
    {
        const f32 middle = 0.5f * (from + to);
        const bool isBelow = -body.FindRing(middle).mCentre.y < height;
        // The body may be listed from the bottom up or from the top down. In a rising one, a
        // middle that is too low moves `from` up; in a falling one it moves `to`.
        const bool isRising = body.FindRing(1).mCentre.y < body.FindRing(0).mCentre.y;
        (isBelow == isRising ? from : to) = middle;
    }
    const Ring section = body.FindRing(from);
    std::vector<Ring> rings;
    // The first and last rings are sunk into the body by 0.4 of the thickness, so that no gap is
    // visible behind the edges. A 12 mm band starts 4.8 mm inside and stands out 12 mm.
    constexpr f32 kProfile[][2] = {{-1, -0.4f}, {-1, 0.8f}, {-0.8f, 1}, {0.8f, 1}, {1, 0.8f}, {1, -0.4f}};
    for (const auto &[up, out] : kProfile)
    {
        Ring ring = section;
        // Only the height is replaced. x and z stay those of the body's section, so the band
        // remains centred on a body that leans.
        ring.mCentre.y = -height - up * halfHeight;
        ring.mSide = {1, 0, 0};
        ring.mFront = {0, 0, 1};
        // The same distance is added to each half size instead of scaling them, which keeps the
        // band equally thick at the front, back and sides.
        for (f32 *size : {&ring.mWidth, &ring.mFrontDepth, &ring.mBackDepth})
        {
            *size += out * thickness;
        }
        rings.push_back(ring);
    }
    return Surface(rings);
}

// Adds a palm and five fingers for one side; mIsMirrored provides the other. `scale` changes
// widths and thicknesses but not lengths, which follow the joints or are fixed. With isBone the
// parts become thinner.
void AddHand(Figure &figure, const Painter &palm, const Painter &fingers, f32 scale, bool isBone)
{
    const BodyPlan &plan = figure.GetPlan();
    const Vector3 &wrist = plan.mJoints[kPalm];
    const Vector3 along = Normalised(wrist - plan.mJoints[kForearm]);
    // z without its part along the forearm, so that the three axes of the hand are perpendicular.
    // The forearm must not point straight along z, or nothing would be left to normalise.
    const Vector3 forward = Normalised(Vector3{0, 0, 1} - along * along.z);
    const Vector3 back = Cross3(along, forward);
    const auto ring = [&](f32 way, f32 width, f32 thickness)
    {
        return Ring{.mCentre = wrist + along * way + forward * 0.004f,
                    .mSide = forward,
                    .mFront = back,
                    .mWidth = width * scale,
                    .mFrontDepth = thickness * scale,
                    .mBackDepth = thickness * scale,
                    .mPower = 2.5f};
    };
    // Bones narrow the wrist in both directions, but the palm beyond it only in thickness: its
    // width has to hold the roots of the fingers.
    const f32 thin = isBone ? 0.6f : 1;
    figure.Add({.mSurface = Surface({ring(-0.015f, 0.024f * thin, 0.02f * thin),
                                     ring(0.015f, 0.03f * thin, 0.02f * thin),
                                     ring(0.05f, 0.04f, 0.017f * thin),
                                     ring(0.085f, 0.042f, 0.014f * thin),
                                     ring(0.097f, 0.036f, 0.01f * thin),
                                     ring(0.099f, 0.002f, 0.001f)}),
                .mSegments = 8,
                .mRows = 5,
                .mSkin = {{kForearmTwist2, kPalm}, 6},
                .mPaint = palm,
                .mTexelScale = 1.2f,
                .mIsMirrored = true});
    for (u32 finger = 0; finger < 5; ++finger)
    {
        // Each finger has two bones in a row: finger 0 uses kFingers and kFingers + 1, finger 4
        // uses kFingers + 8 and kFingers + 9. Their order in the skeleton must stay like this.
        const u32 bone = kFingers + 2 * finger;
        const f32 radius = (finger == 0 ? 1.25f : finger == 4 ? 0.95f : 1.1f) * scale * (isBone ? 0.55f : 1);
        const Vector3 &from = plan.mJoints[bone];
        const Vector3 &tip = plan.mEnds[bone + 1];
        // Starts behind the joint, by 12 % of the finger's length or 25 % for finger 0, so that
        // the root is buried in the palm and bending opens no gap.
        const Vector3 start = from - (tip - from) * (finger == 0 ? 0.25f : 0.12f);
        const Vector3 nail = LerpVector3(start, tip, 0.94f);
        std::vector<Ring> rings = LimbRings(
            start, nail, {radius, radius, radius * (isBone ? 1.25f : 1), radius * 0.95f, radius * 0.7f}, forward);
        // Only the last ring of this short limb is kept, as the first would repeat the one at
        // `nail`. The radius falls to 0.05 cm over the last 6 % of the length.
        rings.push_back(LimbRings(nail, tip, {radius, 0.05f}, forward).back()); // blunt end
        figure.Add({.mSurface = Surface(rings),
                    .mSegments = 5,
                    .mRows = 5,
                    .mSkin = {{bone, bone + 1, kPalm}, 9},
                    .mPaint = fingers,
                    .mIsMirrored = true,
                    .mIsSmall = false});
    }
}

Surface Shoe(const BodyPlan &plan, f32 scale)
{
    struct Section
    {
        f32 mAhead, mWidth, mHeight, mOutwards;
    };
    // From heel to toe. mAhead is in metres from the ankle and isn't scaled; the others are in
    // centimetres, with mHeight measured from the ground.
    constexpr Section kSections[] = {{-0.088f, 0.4f, 3, 0},
                                     {-0.084f, 2.6f, 5.5f, 0},
                                     {-0.062f, 3.5f, 8.5f, 0},
                                     {-0.02f, 3.7f, 11.5f, 0},
                                     {0.025f, 3.7f, 10.5f, 0},
                                     {0.07f, 4.1f, 7.6f, 0.2f},
                                     {0.115f, 4.6f, 5.6f, 0.4f},
                                     {0.155f, 4.3f, 4.7f, 0.3f},
                                     {0.182f, 3, 3.7f, 0},
                                     {0.192f, 0.4f, 2, -0.1f}};
    const Vector3 &ankle = plan.mJoints[kFoot];
    constexpr f32 kTurn = -0.105f; // turned outwards
    std::vector<Ring> rings;
    for (const Section &section : kSections)
    {
        const f32 x = -section.mOutwards * 0.01f;
        const Vector3 ahead = {std::sin(kTurn), 0, std::cos(kTurn)};
        const Vector3 side = {std::cos(kTurn), 0, -std::sin(kTurn)};
        // The axis runs 18 mm above the ground. That is why 18 mm are taken off the height below:
        // 11.5 cm gives a front depth of 9.7 cm. The last section is 2 cm high, so the scale must
        // stay above 0.9 for a positive depth.
        const Vector3 middle = Vector3{ankle.x, -0.018f, ankle.z} + ahead * section.mAhead + side * x;
        rings.push_back({.mCentre = middle,
                         .mSide = side,
                         .mFront = kWorldUp,
                         .mWidth = section.mWidth * 0.01f * scale,
                         .mFrontDepth = section.mHeight * 0.01f * scale - 0.018f,
                         .mBackDepth = 0.03f,
                         .mPower = 2.5f});
    }
    Surface shoe(rings);
    // The rings reach 30 mm below an axis that is 18 mm up, so 12 mm into the ground. Clamping y
    // to 0 presses that part into a flat sole.
    shoe.mShape = [](f32, f32, const Vector3 &, Vector3 &place) { place.y = std::min(place.y, 0.0f); };
    return shoe;
}

Surface TrouserLeg(const BodyPlan &plan, f32 scale)
{
    const Vector3 &hip = plan.mJoints[kThigh];
    const Vector3 &knee = plan.mJoints[kShin];
    const Vector3 &ankle = plan.mJoints[kFoot];
    const Vector3 side = {1, 0, 0};
    std::vector<Ring> rings = LimbRings(hip + Measure(0.01f, 0.03f, -0.004f),
                                        knee,
                                        {9.4f * scale, 9.6f * scale, 9 * scale, 8 * scale, 6.9f * scale},
                                        side);
    const std::vector<Ring> lower = LimbRings(
        knee, LerpVector3(knee, ankle, 0.62f), {6.9f * scale, 6.6f * scale, 5.6f * scale, 4.6f * scale}, side);
    // Both lists have a ring at the knee, with the same radius of 6.9. The second one is left out,
    // as two equal rings would make a row without length.
    rings.insert(rings.end(), lower.begin() + 1, lower.end());
    Surface leg(rings);
    leg.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        // Limits the creases to the knee: full at v = 0.6, down to 37 % at 0.16 from there. The
        // sine of 2 pi u makes them wander around the leg and still meet where u = 1 returns to 0.
        const f32 atKnee = std::exp(-std::pow((v - 0.6f) / 0.16f, 2.0f));
        place += outwards * (0.006f * atKnee * std::sin(34 * v + 2 * std::sin(2 * kPi * u)));
    };
    return leg;
}

Surface BootShaft(const BodyPlan &plan, f32 top, f32 scale)
{
    const Vector3 &knee = plan.mJoints[kShin];
    const Vector3 &ankle = plan.mJoints[kFoot];
    const Vector3 along = Normalised(knee - ankle);
    // `along` points up the shin, so its y is negative. Dividing by it turns a rise into a length
    // along a slanted shin: a rise of 0.34 m at y = -0.98 needs 0.347 m. The rim is at `top` if
    // the ankle is 0.09 m high.
    const f32 length = (top - 0.09f) / -along.y;
    std::vector<Ring> rings;
    // Shares of the length and radii in centimetres. It starts below the ankle, inside the shoe.
    // After the rim at 1 the shares go back to 0.97 while the radius shrinks to 2.5, which closes
    // the boot around the leg.
    constexpr f32 kProfile[][2] = {{-0.12f, 4.4f},
                                   {0, 4.7f},
                                   {0.2f, 4.9f},
                                   {0.5f, 6},
                                   {0.8f, 6.8f},
                                   {0.97f, 7.2f},
                                   {1, 7.1f},
                                   {0.985f, 6.3f},
                                   {0.97f, 2.5f}};
    for (const auto &[share, radius] : kProfile)
    {
        const f32 width = radius * 0.01f * scale;
        // Around the ankle the shaft is 14 % deeper than wide, to meet the longer shape of the
        // shoe.
        const f32 depth = share < 0.25f ? width * 1.14f : width;
        rings.push_back({ankle + along * (share * length), {1, 0, 0}, {0, 0, 1}, width, depth, depth * 1.03f});
    }
    Surface shaft(rings);
    shaft.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        const f32 atAnkle = std::exp(-std::pow((v - 0.17f) / 0.12f, 2.0f));
        place += outwards * (0.0035f * atAnkle * std::sin(60 * v + 1.5f * std::sin(2 * kPi * u)));
    };
    return shaft;
}

Surface Sleeve(const BodyPlan &plan, std::initializer_list<f32> upper, std::initializer_list<f32> lower)
{
    const Vector3 &shoulder = plan.mJoints[kUpperArm];
    const Vector3 &elbow = plan.mJoints[kForearm];
    const Vector3 &wrist = plan.mJoints[kPalm];
    // The negative share starts the sleeve before the shoulder joint, so that its open end is
    // hidden in the coat.
    std::vector<Ring> rings = LimbRings(LerpVector3(shoulder, elbow, -0.12f), elbow, upper);
    const std::vector<Ring> forearm = LimbRings(elbow, LerpVector3(elbow, wrist, 0.97f), lower);
    // Drops the second ring at the elbow, so the last radius of `upper` counts there. Callers
    // should pass the same value first in `lower`, as AddArms does with 5.8.
    rings.insert(rings.end(), forearm.begin() + 1, forearm.end());
    Surface sleeve(rings);
    sleeve.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        const f32 atElbow = std::exp(-std::pow((v - 0.54f) / 0.13f, 2.0f));
        place += outwards * (0.0055f * atElbow * std::sin(46 * v + 2.2f * std::sin(2 * kPi * u)));
    };
    return sleeve;
}

/// Rotates the place about the vertical axis through the ring's middle.
static void TurnAbout(Vector3 &place, f32 angle)
{
    const f32 sine = std::sin(angle);
    const f32 cosine = std::cos(angle);
    // The new vector is complete before it is assigned, so z still uses the old x. The axis is x =
    // z = 0, which fits the skirt because its rings are centred there. A positive angle turns +z
    // towards +x.
    place = {place.x * cosine + place.z * sine, place.y, place.z * cosine - place.x * sine};
}

f32 GetPleat(f32 u)
{
    const f32 angle = 2 * kPi * u;
    // Whole numbers of waves (7, 11 and 17) make the folds meet at u = 0 and 1. CoatSkirt shapes
    // the cloth with this and the soldier's paint shades it, so both stay in step.
    return std::sin(7 * angle + 0.6f) + 0.55f * std::sin(11 * angle) + 0.3f * std::sin(17 * angle + 2);
}

Surface CoatSkirt(f32 top, f32 hem, const Ring &above, const Ring &below, f32 folds)
{
    std::vector<Ring> rings;
    for (const f32 share : {0.0f, 0.12f, 0.35f, 0.65f, 1.0f})
    {
        // Below the hips the cloth hangs straight.
        const f32 out = std::pow(share, 0.75f);
        // Only the half sizes of `above` and `below` are used; their centres are replaced, so
        // callers can give them any height. The power widens the skirt early: at 12 % of the way
        // down it has 20 % of the extra width.
        const auto mix = [&](f32 Ring::*member) { return BlendValue(above.*member, below.*member, out); };
        rings.push_back({.mCentre = {0, -BlendValue(top, hem, share), 0},
                         .mWidth = mix(&Ring::mWidth),
                         .mFrontDepth = mix(&Ring::mFrontDepth),
                         .mBackDepth = mix(&Ring::mBackDepth)});
    }
    // Angles in degrees, with 90 straight ahead. From 91 round the back to 449 leaves a slit of 2
    // degrees in front, so u = 0 and 1 are the front edges and 0.5 is the back.
    Surface skirt(rings, 91, 449);
    skirt.mShape = [folds](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        place += outwards * (folds * std::pow(v, 0.9f) * GetPleat(u));
        // The front edges overlap at the belt and open below it.
        const f32 edge = std::pow(std::fabs(2 * u - 1), 3.0f);
        // Radians by which each edge is turned from the middle. At the belt -0.14 makes the edges
        // cross, at about v = 0.39 it is zero, and at the hem 0.22 parts them. The cube keeps the
        // back still.
        const f32 opening = BlendValue(-0.14f, 0.22f, v) * edge;
        TurnAbout(place, u < 0.5f ? -opening : opening);
        // One edge is raised by 6 mm where they overlap, so that the two layers don't share the
        // same place. This fades towards the hem.
        place += outwards * (u < 0.5f ? 0.006f * edge * (1 - v) : 0);
    };
    return skirt;
}

Surface ShortCape()
{
    // Static, because mShape still reads the table after this function has returned.
    static constexpr f32 kRows[][6] = {// half width, front, back; heights at the sides, in front, behind
                                       {8.8f, 8, 8.6f, 1.545f, 1.537f, 1.547f},
                                       {15, 11.4f, 12.6f, 1.546f, 1.505f, 1.52f},
                                       {21.2f, 13.6f, 15, 1.531f, 1.46f, 1.47f},
                                       {27, 15, 16.2f, 1.488f, 1.405f, 1.4f},
                                       {32.4f, 16.2f, 17, 1.428f, 1.35f, 1.325f},
                                       {36.8f, 17.2f, 17.6f, 1.362f, 1.295f, 1.25f}};
    std::vector<Ring> rings;
    for (const auto &row : kRows)
    {
        rings.push_back(LevelRing(row[3], row[0], row[1], row[2]));
    }
    Surface cape(rings);
    cape.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        const f32 at = v * 5;
        // Six rows have five steps between them. The limit of 4 lets v = 1 use rows 4 and 5 with a
        // share of 1 instead of reading past the table.
        const auto row = std::min(static_cast<u32>(at), 4u);
        const f32 share = at - static_cast<f32>(row);
        const u32 column = outwards.z > 0 ? 4 : 5;
        const f32 drop =
            BlendValue(kRows[row][3] - kRows[row][column], kRows[row + 1][3] - kRows[row + 1][column], share);
        const f32 angle = 2 * kPi * u;
        const f32 ahead = std::cos(angle); // u = 0 is the back, 0.5 the front
        // The rings are level at the height of the sides; this lowers front and back. In the last
        // row the front drops by 1.362 - 1.295 = 0.067 m. The square is zero at the sides, which
        // hides the change from the front column to the back one.
        place.y += drop * ahead * ahead;
        place += outwards * (0.012f * v * v * (std::sin(7 * angle + 1) + 0.6f * std::sin(12 * angle)));
    };
    return cape;
}

Surface Hood(const BodyPlan &plan)
{
    struct Section
    {
        f32 mAhead, mWidth, mUp, mDown;
    };
    // The sections go forwards inside the hood up to the rim at 0.136, then backwards over the
    // outside to the nape. mAhead is in metres, the rest in centimetres.
    constexpr Section kSections[] = {{-0.03f, 6, 9.5f, 9},
                                     {0.03f, 8.8f, 11, 10.5f},
                                     {0.09f, 8.2f, 11.8f, 11.6f},
                                     {0.128f, 8, 12.6f, 12.2f},
                                     {0.136f, 8.5f, 13.6f, 12.8f},
                                     {0.118f, 9.4f, 14.6f, 13.4f},
                                     {0.06f, 11, 15.6f, 14.6f},
                                     {-0.015f, 11.8f, 15.8f, 15.6f},
                                     {-0.08f, 11.4f, 14.4f, 16.3f},
                                     {-0.13f, 9.2f, 11, 16},
                                     {-0.165f, 5.4f, 6, 13},
                                     {-0.178f, 0.0005f, 0.6f, 5}};
    const Vector3 eyes = plan.mJoints[kHead] + Measure(0, 0.085f, 0);
    std::vector<Ring> rings;
    for (const Section &section : kSections)
    {
        rings.push_back({.mCentre = eyes + Measure(0, -0.012f, section.mAhead),
                         .mSide = {-1, 0, 0},
                         .mFront = kWorldUp,
                         .mWidth = section.mWidth * 0.01f,
                         .mFrontDepth = section.mUp * 0.01f,
                         .mBackDepth = section.mDown * 0.01f,
                         .mPower = 2.15f});
    }
    Surface hood(rings);
    hood.mShape = [eyes](f32, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        const f32 up = ClampToUnit(-outwards.y);
        // 1 on the outside only, 0 on the lining and at the last ring. The second SmoothStep has
        // its edges swapped, so it falls from 1 at v = 0.8 to 0 at v = 1.
        const f32 outside = SmoothStep(0.35f, 0.5f, v) * SmoothStep(1, 0.8f, v);
        place += outwards * (0.013f * outside * std::pow(up, 14.0f)); // seam along the crest
        place.z += 0.19f * (eyes.y - place.y);                        // the top leans forwards
        place += outwards * (0.005f * outside * (1 - up) * std::sin(26 * place.y + 17 * place.z));
    };
    return hood;
}

/// Tilts headgear so that the eyes are visible below it.
static void Tilt(Vector3 &place, const Vector3 &about, f32 angle)
{
    const Vector3 way = place - about;
    // A positive angle raises the front and moves the top back, as y points down: with 0.1 rad, a
    // place 10 cm ahead rises by about 1 cm.
    place = about + Vector3{way.x,
                            way.y * std::cos(angle) - way.z * std::sin(angle),
                            way.y * std::sin(angle) + way.z * std::cos(angle)};
}

/// Returns a function that makes the rings of headgear, in centimetres. Heads with flesh need larger ones.
static auto GetHatRings(const BodyPlan &plan)
{
    const Vector3 &joint = plan.mJoints[kHead];
    const f32 room = joint.z < 0.01f ? 1.2f : 0;
    // Keeps a reference to the joint inside `plan`, so the returned function must not outlive the
    // plan. Rings of width 1 or less close the top and aren't enlarged, or they would leave a
    // hole.
    return [&joint, room](f32 up, f32 width, f32 front, f32 back, f32 forward = 0)
    {
        const f32 more = width > 1 ? 0.4f * room : 0;
        return LevelRing(
            -joint.y + up * 0.01f, width + more, front + more, back + more, joint.z * 100 + forward + room);
    };
}

Surface KettleHelmet(const BodyPlan &plan, f32 wear)
{
    const Vector3 &joint = plan.mJoints[kHead];
    const auto ring = GetHatRings(plan);
    // The first two rings are 2 mm apart in height and give the brim a visible edge. The last one
    // nearly closes the crown.
    Surface helmet({ring(10.4f, 15.4f, 16.6f, 18),
                    ring(10.6f, 15.6f, 16.8f, 18.2f),
                    ring(12.4f, 11.6f, 12.6f, 13.8f),
                    ring(13.6f, 9.6f, 10.6f, 12),
                    ring(17.5f, 9.2f, 10.2f, 11.6f),
                    ring(21, 7.4f, 8.2f, 9.6f),
                    ring(23.6f, 3.8f, 4.2f, 5),
                    ring(24.2f, 0.3f, 0.3f, 0.3f)});
    helmet.mShape = [joint, wear](f32, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        const Vector3 dent = joint + Measure(0.075f, 0.19f, 0.04f);
        const f32 from = Length3(place - dent);
        // A hollow about 4 cm in radius, 26 mm deep at wear 1 and 5.2 mm at 0.2. Tilt comes last,
        // since the dent and the brim are placed on a level helmet.
        place -= outwards * (0.026f * wear * std::exp(-from * from / 0.0016f));
        place.y +=
            0.012f * wear * (1 - v) * (1 - v) * std::sin(2.4f * std::atan2(outwards.x, outwards.z) + 1); // a bent brim
        Tilt(place, joint, 0.17f);
    };
    return helmet;
}

Surface FieldCap(const BodyPlan &plan)
{
    const Vector3 &joint = plan.mJoints[kHead];
    const auto ring = GetHatRings(plan);
    Surface cap({ring(11.4f, 8.4f, 9.8f, 11.6f, 0.6f),
                 ring(14.6f, 8.5f, 9.9f, 11.7f, 0.4f),
                 ring(18.4f, 9.4f, 9.6f, 12.2f),
                 ring(20.6f, 8.2f, 8, 10.6f, -0.4f),
                 ring(21.2f, 0.3f, 0.3f, 0.3f, -0.6f)});
    cap.mShape = [joint](f32, f32, const Vector3 &, Vector3 &place) { Tilt(place, joint, 0.1f); };
    return cap;
}

Surface CapPeak(const BodyPlan &plan)
{
    const Vector3 &joint = plan.mJoints[kHead];
    const auto ring = GetHatRings(plan);
    // Only the arc from 20 to 160 degrees, centred on the front. It runs from inside the cap to 6
    // cm further out and 8 mm lower. The tilt must equal FieldCap's, or the peak would come off
    // the cap.
    Surface peak({ring(12, 8.4f, 9.6f, 9), ring(11.2f, 9.2f, 15.6f, 9)}, 20, 160);
    peak.mShape = [joint](f32, f32, const Vector3 &, Vector3 &place) { Tilt(place, joint, 0.1f); };
    return peak;
}
}
