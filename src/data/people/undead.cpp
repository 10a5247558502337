/*
 * Builds the bare bodies of the undead by adding painted, skinned surfaces to a Figure. Bone and
 * Flesh make the painters that the parts share, and the Add functions place their rings by the
 * joints of the figure's plan or by fixed heights. AddUndeadBody puts a torn trunk around the
 * spine, while MakeBones has a cage of separate ribs and a pelvis in its place. Heights count
 * upwards in metres but y points down, so the code negates y to get from one to the other.
 */
#include "data/people/undead.h"
#include "data/people/paints.h"
#include "data/people/people.h"
#include "data/people/shapes.h"

#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <cmath>

// The bodies of the dead who have risen from the earth around the fort. Their clothes are in undead_kinds.cpp.

namespace Kovra
{
/// Pale where it is worn, brown in the corners, with cracks.
Painter Bone(const UndeadLook &look)
{
    // The colours are captured by value, so the painter doesn't depend on `look` staying alive.
    return [pale = Rgb(look.mPaleBone), brown = Rgb(look.mOldBone)](const PaintSite &site)
    {
        Paint paint;
        const f32 old = 0.55f * SpaceNoise(site.mPlace, 14, 61) + 0.45f * SpaceNoise(site.mPlace, 46, 62);
        // Noise and corners both push towards brown: with `old` at 0.5 the share is 0.5 in the
        // open and 0.9 at an openness of 0.5.
        paint.mColour = LerpVector3(pale, brown, ClampToUnit(1.9f * old - 0.45f + 0.8f * (1 - site.mOpenness)));
        // Cracks are the thin lines where the summed noise crosses 0.66. The coarser noise below
        // limits them to patches.
        const f32 crack = SpaceNoise(site.mPlace, 38, 63) + 0.3f * SpaceNoise(site.mPlace, 120, 64) - 0.66f;
        const f32 cracked =
            (1 - SmoothStep(0, 0.022f, std::fabs(crack))) * SmoothStep(0.5f, 0.7f, SpaceNoise(site.mPlace, 9, 65));
        paint.mColour *= 1 - 0.6f * cracked;
        paint.mHeight = 0.5f * SpaceNoise(site.mPlace, 90, 66) - 1.2f * cracked;
        paint.mGloss = 0.22f;
        return paint;
    };
}

Painter Flesh(const UndeadLook &look)
{
    return [hide = Leather({.mColour = look.mFlesh, .mSeam = 0})](const PaintSite &site)
    {
        Paint paint = hide(site);
        // Scaling y by 0.4 but x and z by 3 draws the noise out into upright streaks, 7.5 times as
        // long as they are wide.
        const f32 sinew = SpaceNoise({site.mPlace.x * 3, site.mPlace.y * 0.4f, site.mPlace.z * 3}, 26, 67);
        paint.mHeight += 2 * sinew;
        paint.mColour *= 0.6f + 0.7f * sinew;
        paint.mGloss = 0.3f;
        return paint;
    };
}

/// The spine, from the hips into the skull.
static void AddSpine(Figure &figure, const UndeadLook &look)
{
    std::vector<Ring> rings;
    const Vector3 &head = figure.GetPlan().mJoints[kHead];
    constexpr u32 kKnobs = 17;
    for (u32 i = 0; i <= 2 * kKnobs; ++i)
    {
        const f32 share = static_cast<f32>(i) / (2 * kKnobs);
        const f32 up = BlendValue(0.93f, -head.y + 0.01f, share);
        // The last term below carries the spine from the back into the skull. At share 1 the sum
        // is -0.075 - 0.019 + head.z + 0.055, which is 3.9 cm behind the head joint.
        const f32 back =
            -0.075f + 0.02f * std::sin(kPi * share * 1.6f) + (head.z + 0.055f) * SmoothStep(0.78f, 1, share);
        // Alternating sizes make the knobs. The 35 rings have 34 gaps, and for 34 rows FindRows
        // returns every ring. Fewer rows would skip some and lose knobs.
        const f32 size = i % 2 ? 0.7f : 1.0f;
        rings.push_back(LevelRing(up, 2.3f * size, 2 * size, 2.9f * size, back * 100));
    }
    figure.Add({.mSurface = Surface(rings),
                .mSegments = 7,
                .mRows = 2 * kKnobs,
                .mSkin = {{kHips, kBelly, kRibs, kChest, kNeck, kHead}, 5},
                .mPaint = Bone(look),
                .mTexelScale = 0.9f});
}

static void AddTrunk(Figure &figure, const UndeadLook &look)
{
    Surface trunk({LevelRing(0.9f, 13.5f, 9, 10),
                   LevelRing(0.99f, 12.2f, 7.4f, 9),
                   LevelRing(1.07f, 9.6f, 5.2f, 8.4f),
                   LevelRing(1.2f, 13.9f, 10.1f, 11),
                   LevelRing(1.3f, 15.6f, 11.4f, 12.3f),
                   LevelRing(1.39f, 14.4f, 9.6f, 12.3f),
                   LevelRing(1.45f, 10, 6.6f, 10),
                   LevelRing(1.5f, 5, 4, 5.6f)});
    // Gives the signed distance to the nearest rib, in units of their spacing: 0 on a rib, 0.5
    // either way in the middle of a gap. Shape and paint both use it, so that ridges and holes
    // follow the same ribs.
    const auto findRib = [](const Vector3 &place)
    {
        // The ribs slope down towards the sides and end at the breastbone.
        const f32 height = -place.y + 0.055f * SmoothStep(0, 0.14f, std::fabs(place.x)) * (place.z > 0 ? 1.0f : -0.4f);
        // Where |x| reaches 0.14 the height is shifted by 0.055 in front and by -0.022 behind. The
        // difference of 0.077 is about two spacings, so the ribs nearly meet at the sides.
        return std::remainder(height, 0.037f) / 0.037f;
    };
    trunk.mShape = [findRib](f32, f32, const Vector3 &outwards, Vector3 &place)
    {
        const f32 inCage = SmoothStep(1.12f, 1.17f, -place.y) * SmoothStep(1.46f, 1.42f, -place.y);
        // A rib moves out by 0.004 * 0.5, or 2 mm, and the middle of a gap moves in by as much.
        place += outwards * (0.004f * inCage * (0.5f - 2 * std::fabs(findRib(place))));
    };
    figure.Add({.mSurface = trunk,
                .mSegments = 22,
                .mRows = 20,
                .mSkin = {kTrunkBones, 5},
                .mPaint =
                    [bone = Bone(look), flesh = Flesh(look), findRib](const PaintSite &site)
                {
                    const f32 height = -site.mPlace.y;
                    const f32 inCage = SmoothStep(1.11f, 1.14f, height) * SmoothStep(1.47f, 1.44f, height);
                    const f32 rib = std::fabs(findRib(site.mPlace));
                    const bool isBreastbone = site.mPlace.z > 0 && std::fabs(site.mPlace.x) < 0.019f && height > 1.2f;
                    const bool isSpine = site.mPlace.z < 0 && std::fabs(site.mPlace.x) < 0.035f;
                    Paint paint = Blend(flesh(site), bone(site), inCage);
                    if (inCage > 0.5f && !isSpine)
                    {
                        // A fixed 0.05 counts as lying on a rib, which keeps the breastbone solid
                        // across the gaps.
                        const f32 edge = isBreastbone ? 0.05f : rib;
                        const f32 hide = SpaceNoise(site.mPlace, 10, 68); // in places skin still covers the gaps
                        paint = hide > 0.66f && edge > 0.2f ? flesh(site) : paint;
                        paint.mHeight += 6 * (0.3f - edge);
                        paint.mColour *= edge > 0.16f ? 0.55f : 1;
                        // The opening takes in edges from 0.27 to 0.5 on both sides of a gap's
                        // middle, about 1.7 cm of each 3.7 cm. It uses the same limit of 0.66 as
                        // the skin above, so patches of skin stay opaque.
                        paint.mAlpha = edge > 0.27f && hide < 0.66f ? 0 : 1;
                    }
                    else if (height < 1.12f) // the belly has holes, too
                    {
                        const f32 hole =
                            0.6f * SpaceNoise(site.mPlace, 13, 69) + 0.4f * SpaceNoise(site.mPlace, 34, 70);
                        // The strip over the spine stays closed. Around a hole the colour darkens
                        // from 0.6 on and reaches 0.4 of its brightness at the rim.
                        paint.mAlpha = hole > 0.68f && !isSpine ? 0 : 1;
                        paint.mColour *= 1 - 0.6f * SmoothStep(0.6f, 0.68f, hole);
                    }
                    return paint;
                },
                .mTexelScale = 1.15f,
                .mLining = 9});
}

static void AddSkull(Figure &figure, const UndeadLook &look)
{
    const Vector3 &joint = figure.GetPlan().mJoints[kHead];
    // `up` and `forward` are centimetres from the head joint. LevelRing takes its height in metres
    // but `forward` in centimetres, hence the two different conversions.
    const auto ring = [&](f32 up, f32 width, f32 front, f32 back, f32 forward)
    { return LevelRing(-joint.y + up * 0.01f, width, front, back, joint.z * 100 + forward); };
    Surface skull({ring(-0.8f, 0.3f, 0.3f, 0.3f, -2),
                   ring(-0.6f, 3.4f, 3, 5, -2),
                   ring(0.4f, 4.7f, 7, 7, 0.5f),
                   ring(2.4f, 5.2f, 7.7f, 8, 1),
                   ring(4.6f, 6.1f, 7.9f, 9.2f, 1),
                   ring(7, 7, 8.1f, 10, 1),
                   ring(9.4f, 7, 8.6f, 10.6f, 1),
                   ring(12.5f, 7.4f, 8.6f, 10.8f, 1),
                   ring(16.2f, 6.7f, 7.2f, 9.2f, 0.6f),
                   ring(19.4f, 4, 4.4f, 5.8f, 0.3f),
                   ring(20.6f, 0.3f, 0.3f, 0.3f, 0)});
    skull.mShape = [joint](f32, f32, const Vector3 &outwards, Vector3 &place)
    {
        // A smooth bump: 1 at its centre and 1/e, about 0.37, at a distance of one width.
        const auto hill = [](f32 distance, f32 width) { return std::exp(-distance * distance / (width * width)); };
        const f32 up = joint.y - place.y;
        const f32 side = std::fabs(place.x);
        // `side` is |x|, so each term shapes both halves of the face at once. This one sinks the
        // eye sockets by up to 3 cm.
        f32 out = -0.03f * hill(side - 0.033f, 0.0165f) * hill(up - 0.084f, 0.0155f);
        out -= 0.018f * hill(side, 0.0105f) * hill(up - 0.05f, 0.014f);
        out += 0.008f * hill(side - 0.054f, 0.016f) * hill(up - 0.062f, 0.012f);
        out -= 0.014f * hill(side - 0.055f, 0.02f) * hill(up - 0.024f, 0.018f);
        out += 0.006f * hill(side - 0.03f, 0.03f) * hill(up - 0.107f, 0.008f);
        // The terms know only height and distance from the middle, so they would dent the back of
        // the head as well. The factor is 0 wherever `outwards` doesn't point forward.
        place += outwards * (out * SmoothStep(0, 0.45f, outwards.z));
    };
    const auto paint = [bone = Bone(look), joint](const PaintSite &site)
    {
        Paint result = bone(site);
        const f32 up = joint.y - site.mPlace.y;
        const f32 side = std::fabs(site.mPlace.x);
        const bool isFace = site.mPlace.z > joint.z + 0.03f;
        if (isFace)
        {
            // This is 1 on an ellipse of 1.7 by 1.55 cm around the centre of the socket. The nose
            // adds up absolute distances instead, which gives a diamond. Both darken to 6% inside.
            const f32 eye =
                std::sqrt(std::pow((side - 0.033f) / 0.017f, 2.0f) + std::pow((up - 0.084f) / 0.0155f, 2.0f));
            const f32 nose = std::fabs(side) / 0.0105f + std::fabs(up - 0.05f) / 0.017f;
            result.mColour *= BlendValue(0.06f, 1, SmoothStep(0.75f, 1.25f, eye)) *
                              BlendValue(0.06f, 1, SmoothStep(0.7f, 1.1f, nose));
        }
        // Teeth, above and below the gap between them.
        const f32 toGap = up - 0.0025f;
        if (isFace && side < 0.045f && std::fabs(toGap) < 0.0165f)
        {
            // Teeth are spaced by angle around an upright axis 1 cm behind the joint. A step of
            // 0.105 radians is 6 degrees, or about 9 mm at a distance of 8.5 cm. `tooth` is 0 in
            // the middle of a tooth and 1 at its edges.
            const f32 angle = std::atan2(site.mPlace.x, site.mPlace.z - joint.z + 0.01f);
            const f32 tooth = std::fabs(std::remainder(angle, 0.105f)) / 0.0525f;
            // The fourth power keeps a tooth's sides straight for most of its height and rounds it
            // off at the far end. Close to the gap the limit of 0.72 is passed at a `tooth` of
            // 0.85, so the outer 15% becomes a dark groove.
            const f32 round = tooth * tooth + std::pow(std::fabs(toGap) / 0.0165f, 4.0f);
            result.mColour = Rgb(0x9c8a64) * (0.55f + 0.6f * SpaceNoise(site.mPlace, 130, 71));
            result.mColour *= round > 0.72f || std::fabs(toGap) < 0.0012f ? 0.13f : 1;
            result.mHeight = 2.2f * (1 - std::min(round, 1.0f));
            result.mGloss = 0.5f;
        }
        return result;
    };
    figure.Add(
        {.mSurface = skull, .mSegments = 24, .mRows = 18, .mSkin = {{kHead}}, .mPaint = paint, .mTexelScale = 1.6f});
    // The rings climb to a rim at 0.1 and then turn back down with smaller sizes, which gives the
    // jaw an inner wall. The last ring must stay higher than the first, or Surface would take the
    // jaw as running down and flip its normals. It shares the skull's painter, so both rows of
    // teeth follow the same spacing.
    Surface jaw({ring(-5.6f, 0.3f, 0.3f, 0.3f, 5),
                 ring(-5.3f, 2.5f, 4, 1.4f, 4),
                 ring(-3.4f, 3.8f, 6.4f, 1, 1.8f),
                 ring(-1.4f, 4.4f, 7, 1, 1),
                 ring(0.1f, 4.7f, 7, 1.5f, 0.9f),
                 ring(-0.1f, 3.8f, 5.6f, 1, 0.9f),
                 ring(-2, 3, 4.8f, 0.5f, 1.2f)});
    figure.Add({.mSurface = jaw, .mSegments = 14, .mRows = 8, .mSkin = {{kJaw}}, .mPaint = paint, .mTexelScale = 1.3f});
    for (const f32 side : {-1.0f, 1.0f})
    {
        // These offsets nearly match the socket dents of the skull, centred 3.3 cm to the side and
        // 8.4 cm up. Change them together.
        const Vector3 eye = joint + Measure(side * 0.032f, 0.083f, 0.071f);
        figure.Add({.mSurface = Rod(eye - Vector3{0, 0, 0.005f}, eye + Vector3{0, 0, 0.005f}, 0.0068f),
                    .mSegments = 8,
                    .mRows = 4,
                    .mSkin = {{kHead}},
                    .mPaint =
                        [](const PaintSite &) {
                            return Paint{.mColour = {1, 1, 1}};
                        },
                    .mTexelScale = 0.2f,
                    .mIsThin = true,
                    .mGroup = kGlowing});
    }
}

static void AddArmBones(Figure &figure, const UndeadLook &look)
{
    const BodyPlan &plan = figure.GetPlan();
    const Vector3 &shoulder = plan.mJoints[kUpperArm];
    const Vector3 &elbow = plan.mJoints[kForearm];
    const Vector3 &wrist = plan.mJoints[kPalm];
    const Painter bone = Bone(look);
    const Skin skin = {kArmBones, 8};
    // Eight radii leave seven gaps, so seven rows are enough to keep every ring. The bones of the
    // forearm and shin pair their radii and rows likewise.
    figure.Add({.mSurface = Surface(LimbRings(shoulder, elbow, {3.6f, 2.9f, 2, 1.8f, 1.9f, 2.4f, 3, 2})),
                .mSegments = 7,
                .mRows = 7,
                .mSkin = skin,
                .mPaint = bone,
                .mIsMirrored = true});
    for (const f32 side : {-1.0f, 1.0f}) // the forearm has two bones
    {
        // The two axes lie 2.6 cm apart along z. At the elbow the radii of 1.5 cm add up to 3 cm,
        // so the bones overlap there, while the thinner middles of 0.9 cm leave room for a gap.
        const Vector3 aside = {0, 0, 0.013f * side};
        figure.Add({.mSurface = Surface(LimbRings(elbow + aside, wrist + aside, {1.5f, 1.2f, 0.9f, 0.9f, 1, 1.3f})),
                    .mSegments = 5,
                    .mRows = 5,
                    .mSkin = skin,
                    .mPaint = bone,
                    .mIsMirrored = true});
    }
    AddHand(figure, bone, bone, 0.95f, true);
}

static void AddShinBones(Figure &figure, const UndeadLook &look)
{
    const Vector3 &knee = figure.GetPlan().mJoints[kShin];
    const Vector3 &ankle = figure.GetPlan().mJoints[kFoot];
    // The share of -0.15 starts the bone beyond the knee, by 15% of the shin's length, so that it
    // overlaps the end of the thigh.
    figure.Add({.mSurface = Surface(
                    LimbRings(LerpVector3(knee, ankle, -0.15f), ankle, {3, 3.9f, 3.4f, 2.4f, 1.9f, 1.8f, 2, 2.6f})),
                .mSegments = 7,
                .mRows = 7,
                .mSkin = {{kThigh, kShin, kFoot}, 8},
                .mPaint = Bone(look),
                .mIsMirrored = true});
}

// AddUndeadBody leaves the thighs out, so a figure that shows them bare has to call this as well,
// as MakeBones does.
void AddThighBones(Figure &figure, const UndeadLook &look)
{
    const BodyPlan &plan = figure.GetPlan();
    figure.Add({.mSurface = Surface(LimbRings(
                    plan.mJoints[kThigh], plan.mJoints[kShin], {3.4f, 2.6f, 2, 1.8f, 1.9f, 2.4f, 3.6f, 2.4f})),
                .mSegments = 7,
                .mRows = 7,
                .mSkin = {kLegBones, 8},
                .mPaint = Bone(look),
                .mIsMirrored = true});
}

void AddUndeadBody(Figure &figure, const UndeadLook &look)
{
    AddTrunk(figure, look);
    // The spine shows through the holes that the trunk's paint cuts.
    AddSpine(figure, look);
    AddSkull(figure, look);
    AddArmBones(figure, look);
    AddShinBones(figure, look);
}

/// A rib on the left, from the spine around to the breastbone, or a part of it.
static Surface MakeRib(f32 height, f32 width, f32 front, f32 back, f32 from = 0, f32 to = 1)
{
    constexpr u32 kRings = 12;
    constexpr f32 kSink = 0.05f; // metres that it drops on its way to the front
    constexpr f32 kThickness = 0.7f;
    const auto getPlace = [&](f32 share)
    {
        // Runs from 10.8 to 165.6 degrees, so a rib stops short of the middle at both ends: with a
        // width of 0.118 it starts 2.2 cm from it and ends 2.9 cm from it.
        const f32 angle = kPi * (0.06f + 0.86f * share); // measured from the back
        const f32 along = -std::cos(angle);
        return Measure(-width * std::sin(angle), height - kSink * share, along * (along < 0 ? back : front));
    };
    std::vector<Ring> rings;
    for (u32 i = 0; i <= kRings; ++i)
    {
        const f32 share = from + (to - from) * static_cast<f32>(i) / kRings;
        // The direction comes from a point on either side. getPlace also works a little below 0
        // and above 1, so the ends need no special case.
        const Vector3 way = Normalised(getPlace(share + 0.01f) - getPlace(share - 0.01f));
        // Thins the first and last ring, so that broken pieces taper at the break too.
        const f32 end = i == 0 || i == kRings ? 0.3f : 1;
        rings.push_back({.mCentre = getPlace(share),
                         .mSide = kWorldDown,
                         .mFront = Cross3(way, kWorldDown),
                         .mWidth = 0.011f * kThickness * end,
                         .mFrontDepth = 0.006f * kThickness * end,
                         .mBackDepth = 0.006f * kThickness * end});
    }
    return Surface(rings);
}

Figure MakeBones()
{
    Figure figure(GetBodyPlan(Build::Undead));
    const UndeadLook look;
    AddSpine(figure, look);
    AddSkull(figure, look);
    AddArmBones(figure, look);
    AddShinBones(figure, look);
    AddThighBones(figure, look);
    const Painter bone = Bone(look);
    // Height, width, front and back for MakeRib, all in metres, unlike the centimetres of
    // LevelRing.
    constexpr f32 kCage[][4] = {{1.17f, 0.118f, 0.075f, 0.085f},
                                {1.21f, 0.13f, 0.088f, 0.09f},
                                {1.25f, 0.138f, 0.096f, 0.096f},
                                {1.29f, 0.142f, 0.1f, 0.1f},
                                {1.33f, 0.14f, 0.1f, 0.102f},
                                {1.37f, 0.132f, 0.092f, 0.1f},
                                {1.41f, 0.116f, 0.078f, 0.095f},
                                {1.445f, 0.09f, 0.06f, 0.085f}};
    for (const f32(&rib)[4] : kCage)
    {
        figure.Add({.mSurface = MakeRib(rib[0], rib[1], rib[2], rib[3]),
                    .mSegments = 5,
                    .mRows = 12,
                    .mSkin = {{kRibs, kChest}, 5},
                    .mPaint = bone,
                    .mTexelScale = 0.6f,
                    .mIsMirrored = true,
                    .mGroup = kUnbroken});
        // Broken ribs have two pieces with a gap, each rib in its own way.
        const f32 gap = 0.42f + 0.2f * std::sin(rib[0] * 90), sink = 0.012f * std::sin(rib[0] * 140);
        const f32 pieces[][3] = {{0, gap, 0}, {gap + 0.07f, 1, sink}};
        // Both versions of a rib fill the same space, so they go into separate groups. For 7 rows
        // FindRows keeps rings 0, 2, 3, 5, 7, 9, 10 and 12 of the 13, which includes the thin
        // ends.
        for (const f32(&piece)[3] : pieces)
        {
            // Only the front piece, which starts after the gap, is pulled in by 1.5 cm, so the
            // broken ends don't line up.
            const f32 inwards = piece[0] > 0 ? 0.015f : 0;
            figure.Add(
                {.mSurface = MakeRib(rib[0] + piece[2], rib[1] - inwards, rib[2] - inwards, rib[3], piece[0], piece[1]),
                 .mSegments = 5,
                 .mRows = 7,
                 .mSkin = {{kRibs, kChest}, 5},
                 .mPaint = bone,
                 .mTexelScale = 0.4f,
                 .mIsMirrored = true,
                 .mGroup = kBroken});
        }
    }
    figure.Add({.mSurface = Rod(Measure(0, 1.2f, 0.088f), Measure(0, 1.41f, 0.07f), 0.016f),
                .mSegments = 6,
                .mRows = 5,
                .mSkin = {{kRibs, kChest}, 5},
                .mPaint = bone});
    // The rings widen upwards from 5 to 13 cm and the last one isn't drawn together, which leaves
    // a bowl open at the top. The spine starts inside it, at 0.93.
    figure.Add({.mSurface = Surface({LevelRing(0.9f, 5, 4, 5), LevelRing(0.95f, 10, 6, 8), LevelRing(1.01f, 13, 7, 9)}),
                .mSegments = 14,
                .mRows = 5,
                .mSkin = {{kHips}},
                .mPaint = bone,
                .mLining = 6});
    return figure;
}
}
