/*
 * Builds one armoured figure from a body plan. MakeHeavy passes the figure through AddBody,
 * AddHelmet, AddArms and AddLegs, then adds the cape; each step adds parts made of a surface, a
 * grid size, bones with a blending power, and a painter. Many surfaces are stacks of rings, bent
 * further by mShape, and several painters add details to a ready-made metal. Heights are written
 * upwards in metres, but places have y pointing down, hence the many minus signs. The figure is
 * returned unpacked, so Pack must follow before a mesh or texture is made.
 */
#include "data/people/paints.h"
#include "data/people/people.h"
#include "data/people/shapes.h"

#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <cmath>

// The captain of the dead. Without a neck he looks like a brute.

namespace Kovra
{
namespace
{
// Shared between parts so that they match: the quilt by trunk and sleeves, the plate colour by all
// the armour, the straps by belt, collar and boots.
constexpr u32 kQuilt = 0x524a3b;
constexpr u32 kPlate = 0x484743;
constexpr u32 kStraps = 0x43362b;
}

static void AddBody(Figure &figure)
{
    // Rings run from the lowest to the highest, so v grows upwards here. Each has a height in
    // metres, then width, front and back in centimetres. The belt below is made from this surface
    // too.
    Surface trunk({LevelRing(1.0f, 20.5f, 16, 17),
                   LevelRing(1.1f, 19.6f, 16.5f, 15.6f),
                   LevelRing(1.24f, 21.4f, 18, 16.6f),
                   LevelRing(1.38f, 24.4f, 18.4f, 18.6f),
                   LevelRing(1.52f, 25.6f, 16, 19),
                   LevelRing(1.61f, 21, 12, 16),
                   LevelRing(1.68f, 11, 9.6f, 11, 1)});
    // With power 5 a bone twice as far away as the nearest gets 1/32 of its share, so each ring
    // follows mostly one bone.
    figure.Add({.mSurface = trunk,
                .mSegments = 22,
                .mRows = 13,
                .mSkin = {kTrunkBones, 5},
                .mPaint = Cloth({.mColour = kQuilt, .mFolds = 0.5f, .mHem = 0, .mQuilt = 0.046f})});
    // Breast and back plate, with a ridge.
    Surface plate({LevelRing(1.2f, 21.6f, 19, 17.4f),
                   LevelRing(1.21f, 22.4f, 19.8f, 18.2f),
                   LevelRing(1.3f, 24, 20.8f, 19.6f),
                   LevelRing(1.42f, 25.6f, 20.4f, 20.6f),
                   LevelRing(1.53f, 24.8f, 17, 20),
                   LevelRing(1.59f, 20.4f, 13.6f, 17.4f),
                   LevelRing(1.595f, 19.4f, 12.4f, 16.4f)});
    plate.mShape = [](f32, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        // The ridge stands out 14 mm in the middle and 3 mm at 3 cm to either side. The factor
        // with outwards.z fades it out towards the sides and leaves the back flat.
        place += outwards * (0.014f * std::exp(-place.x * place.x / 0.0006f) * ClampToUnit(outwards.z));
        // Makes room for the arms.
        const f32 side = SmoothStep(0.55f, 0.95f, std::fabs(outwards.x));
        // Adding to y moves downwards: the upper edge drops by up to 10 cm at the sides, while
        // front and back keep their height.
        place.y += 0.1f * side * SmoothStep(0.6f, 1, v);
    };
    figure.Add({.mSurface = plate,
                .mSegments = 26,
                .mRows = 12,
                .mSkin = {{kRibs, kChest}, 2},
                .mPaint = [metal = Metal({.mColour = kPlate, .mRust = 0.58f, .mRivets = 0.052f})](const PaintSite &site)
                {
                    // This runs when the texture is painted, long after AddBody has returned, so
                    // metal has to be captured by value.
                    Paint paint = metal(site);
                    for (const f32 height : {1.32f, 1.43f}) // overlapping hoops
                    {
                        // from is the height above a hoop's upper edge. Each hoop is raised by 1.6
                        // mm over the 11 cm below that edge: at 1.4 m, from is -0.03 for the
                        // second hoop, which applies, and 0.08 for the first, which doesn't.
                        const f32 from = -site.mPlace.y - height;
                        paint.mHeight += from < 0 && from > -0.11f ? 1.6f : 0.0f;
                        // The limits are in falling order, so the line is darkest within 1 mm of
                        // the edge, at 0.35 of the colour, and gone beyond 5 mm.
                        paint.mColour *= 1 - 0.65f * SmoothStep(0.005f, 0.001f, std::fabs(from));
                    }
                    return paint;
                }});
    figure.Add({.mSurface = Band(trunk, 1.1f, 0.038f, 0.014f),
                .mSegments = 20,
                .mRows = 4,
                .mSkin = {{kHips, kBelly}, 3},
                .mPaint = Leather({.mColour = kStraps, .mSeam = 0.007f})});
    // The bone list may be empty because mIsCoat makes FindWeights use the coat panels instead.
    // Being thin, the skirt doesn't darken the legs in the texture.
    figure.Add(
        {.mSurface = CoatSkirt(1.09f, 0.5f, LevelRing(0, 20.6f, 17, 16.6f), LevelRing(0, 29, 26, 27), 0.028f),
         .mSegments = 32,
         .mRows = 8,
         .mSkin = {.mBones = {}, .mIsCoat = true},
         .mPaint = Cloth(
             {.mColour = 0x57533f, .mFolds = 1.3f, .mHem = 0, .mTorn = 0.34f, .mHoles = 0.4f, .mFoldsRunDown = true}),
         .mLining = 5,
         .mIsThin = true});
}

static void AddHelmet(Figure &figure)
{
    const Vector3 &joint = figure.GetPlan().mJoints[kHead];
    // up is in centimetres above the head joint, so the helmet moves with the body plan. The
    // lambda refers to locals and must not outlive this function, unlike those stored in parts,
    // which copy joint.
    const auto ring = [&](f32 up, f32 width, f32 front, f32 back)
    { return LevelRing(-joint.y + up * 0.01f, width, front, back, joint.z * 100 + 0.8f, 2.2f); };
    // The first ring lies inside the second and slightly higher, which turns the lower rim
    // inwards. The last is almost a point and closes the top.
    Surface helmet({ring(-7, 8, 9.4f, 8.6f),
                    ring(-7.4f, 9, 10.6f, 9.6f),
                    ring(-2, 9.3f, 11.4f, 10.4f),
                    ring(6, 9.5f, 11.8f, 11),
                    ring(13, 9.3f, 11, 11),
                    ring(18, 7.8f, 9, 9.4f),
                    ring(21.6f, 4.8f, 5.6f, 6),
                    ring(23, 0.3f, 0.3f, 0.3f)});
    helmet.mShape = [joint](f32, f32, const Vector3 &outwards, Vector3 &place)
    {
        const f32 up = joint.y - place.y;
        const f32 ahead = ClampToUnit(outwards.z);
        // A ridge all round, 12 mm in front and under 5 mm behind, then a brow of 10 mm centred 3
        // cm above the joint. up was taken before either shift.
        place += outwards * (0.012f * std::exp(-place.x * place.x / 0.00025f) * (0.4f + 0.6f * ahead));
        place += outwards * (0.01f * ahead * std::exp(-std::pow((up - 0.03f) / 0.05f, 2.0f)));
    };
    // Returns less than 1 inside an eye slit and grows with the distance outside it. The slits are
    // centred 8.2 cm above the joint and 3.9 cm to each side, 2.1 cm high and 5.8 cm wide. For x =
    // 0.05 and a height of 0.087 the terms are 0.48 and 0.38, so the result is 0.48: inside.
    // Behind the joint, 9 means no slit.
    const auto findSlit = [joint](const Vector3 &place)
    {
        const f32 up = std::fabs(joint.y - place.y - 0.082f) / 0.0105f;
        const f32 side = std::fabs(std::fabs(place.x) - 0.039f) / 0.029f;
        return place.z > joint.z ? std::max(up, side) : 9.0f;
    };
    figure.Add({.mSurface = helmet,
                .mSegments = 26,
                .mRows = 16,
                .mSkin = {{kHead}},
                .mPaint =
                    [metal = Metal({.mColour = kPlate, .mRust = 0.5f, .mRivets = 0.04f}), findSlit, joint](
                        const PaintSite &site)
                {
                    Paint paint = metal(site);
                    const f32 slit = findSlit(site.mPlace);
                    paint.mHeight += 2.5f * SmoothStep(1.6f, 1.2f, slit);
                    // The product of a falling and a rising step leaves a dark line around the
                    // raised rim, strongest between 1.5 and 1.55.
                    paint.mColour *= 1 - 0.5f * SmoothStep(1.7f, 1.55f, slit) * SmoothStep(1.3f, 1.5f, slit);
                    if (slit < 1)
                    {
                        return Paint{.mColour = {0.004f, 0.004f, 0.004f}, .mHeight = -3, .mGloss = 0, .mAlpha = 1};
                    }
                    // Breathing holes.
                    const f32 up = joint.y - site.mPlace.y;
                    const f32 side = std::fabs(site.mPlace.x);
                    if (site.mPlace.z > joint.z && up < 0.05f && up > -0.035f && side > 0.015f && side < 0.07f)
                    {
                        // remainder gives the distance to the nearest multiple of 12.5 mm, which
                        // repeats one hole as a grid: a side of 0.026 becomes 0.001. Holes are
                        // darkest within 2.8 mm and end at 4 mm.
                        const f32 x = std::remainder(side, 0.0125f);
                        const f32 y = std::remainder(up, 0.0125f);
                        const f32 hole = std::sqrt(x * x + y * y);
                        paint.mColour *= BlendValue(0.05f, 1, SmoothStep(0.0028f, 0.004f, hole));
                    }
                    return paint;
                },
                .mTexelScale = 1.4f});
    // A crest of horsehair from ear to ear, which his men recognise from afar.
    std::vector<Ring> crest;
    constexpr u32 kCrestRings = 14;
    for (u32 i = 0; i <= kCrestRings; ++i)
    {
        const f32 share = static_cast<f32>(i) / kCrestRings;
        const f32 angle = (160 * share - 80) * kPi / 180;
        const Vector3 out = {std::sin(angle), -std::cos(angle), 0};
        // Largest in the middle, at 8.5 cm, and about 3 cm at the ends, where 0.04 and 0.92 keep
        // the sine above 0. Since the centre moves out by the same height, the lower edge stays on
        // an arc of 8.5 cm radius.
        const f32 height = 0.085f * std::sqrt(std::sin(kPi * (0.04f + 0.92f * share)));
        crest.push_back({.mCentre = joint + Measure(0, 0.11f, 0.01f) + out * (0.085f + height),
                         .mSide = {0, 0, 1},
                         .mFront = out,
                         .mWidth = 0.022f,
                         .mFrontDepth = height,
                         .mBackDepth = height,
                         .mPower = 3});
    }
    figure.Add({.mSurface = Surface(crest),
                .mSegments = 8,
                .mRows = kCrestRings,
                .mSkin = {{kHead}},
                .mPaint =
                    [](const PaintSite &site)
                {
                    // Scaling y by 0.3 stretches the noise vertically into strands. The same value
                    // sets colour and height, so lighter strands stand higher.
                    const f32 hair = SpaceNoise({site.mPlace.x, 0.3f * site.mPlace.y, site.mPlace.z}, 130, 82);
                    return Paint{.mColour = Rgb(0x703a34) * (0.45f + 0.9f * hair), .mHeight = 2 * hair};
                },
                .mIsThin = true});
    for (const f32 side : {-1.0f, 1.0f})
    {
        // A strip of light behind each slit.
        const SurfacePoint middle = helmet.Find(0.5f + 0.07f * side, 0.47f);
        // The position repeats the slit centre from findSlit, so both must change together. Only
        // the depth comes from the helmet's surface.
        const Vector3 eye = {-side * 0.039f, joint.y - 0.082f, middle.mPlace.z + 0.001f};
        Surface strip = Box(eye, 0.024f, 0.0055f, 0.004f, -18 * side);
        figure.Add({.mSurface = strip,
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
    // The collar ends 5 cm below the joint and the helmet's rim lies at 7.4 cm, so they overlap.
    // Blending chest, neck and head lets it follow when the head turns.
    figure.Add({.mSurface = Surface({ring(-13, 13, 12, 12), ring(-9, 11.4f, 11.4f, 11), ring(-5, 9.6f, 10.2f, 10)}),
                .mSegments = 16,
                .mRows = 4,
                .mSkin = {{kChest, kNeck, kHead}, 3},
                .mPaint = Leather({.mColour = kStraps, .mSeam = 0, .mWraps = 0.022f})});
}

static void AddArms(Figure &figure)
{
    const BodyPlan &plan = figure.GetPlan();
    const Vector3 &shoulder = plan.mJoints[kUpperArm];
    const Vector3 &elbow = plan.mJoints[kForearm];
    const Vector3 &wrist = plan.mJoints[kPalm];
    // Built for one arm; mIsMirrored adds the other, which shares its texture. Colour and quilting
    // repeat those of the trunk.
    figure.Add({.mSurface = Sleeve(plan, {7.6f, 10, 10.4f, 9.8f, 8.8f}, {8.8f, 8.8f, 7.6f, 6.2f}),
                .mSegments = 14,
                .mRows = 14,
                .mSkin = {kArmBones, 6},
                .mPaint = Cloth({.mColour = kQuilt, .mFolds = 0.5f, .mHem = 0, .mQuilt = 0.046f}),
                .mIsMirrored = true});
    // A dome over each shoulder, with a turned rim.
    const Vector3 out = Normalised(Measure(-1, 0.75f, 0));
    const Vector3 middle = shoulder + Measure(0.03f, -0.03f, 0);
    std::vector<Ring> rings;
    constexpr f32 kDome[][2] = {
        {-0.01f, 13.4f}, {-0.012f, 14.8f}, {0.02f, 14.6f}, {0.07f, 12.8f}, {0.11f, 9.4f}, {0.135f, 5}, {0.142f, 0.3f}};
    for (const auto &[way, radius] : kDome)
    {
        // Takes just the first ring of a limb that starts at this point; the second point merely
        // sets the axis. way is in metres along out, radius in centimetres.
        rings.push_back(LimbRings(middle + out * way, middle + out, {radius, radius}).front());
    }
    Surface dome(rings);
    // Sinks a band 6 mm deep into the dome: the second step lowers it from v = 0.25 to 0.31, and
    // the first raises it again from 0.5 to 0.56.
    dome.mShape = [](f32, f32 v, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.006f * SmoothStep(0.5f, 0.56f, v) - 0.006f * SmoothStep(0.25f, 0.31f, v)); };
    figure.Add({.mSurface = dome,
                .mSegments = 18,
                .mRows = 10,
                .mSkin = {{kChest, kCollar, kUpperArm}, 2.5f},
                .mPaint = Metal({.mColour = kPlate, .mRust = 0.58f, .mRivets = 0.05f}),
                .mIsMirrored = true});
    const Vector3 up = Normalised(elbow - wrist);
    std::vector<Ring> guard;
    constexpr f32 kGuard[][2] = {{-0.005f, 5}, {0, 5.8f}, {0.08f, 7.6f}, {0.17f, 9.4f}, {0.175f, 9.2f}, {0.16f, 8}};
    for (const auto &[way, radius] : kGuard)
    {
        guard.push_back(LimbRings(wrist + up * way, wrist + up, {radius, radius}).front());
    }
    // The twist bones let the guard turn with the forearm. Its last ring lies lower and narrower
    // than the one before, which folds the wide edge inwards.
    figure.Add({.mSurface = Surface(guard),
                .mSegments = 13,
                .mRows = 7,
                .mSkin = {{kForearm, kForearmTwist1, kForearmTwist2}, 6},
                .mPaint = Metal({.mColour = kPlate, .mRust = 0.55f, .mRivets = 0.045f}),
                .mIsMirrored = true});
    const Painter glove = Leather({.mColour = 0x4e443a, .mSeam = 0});
    AddHand(figure, glove, glove, 1.35f, false);
}

static void AddLegs(Figure &figure)
{
    const BodyPlan &plan = figure.GetPlan();
    figure.Add({.mSurface = TrouserLeg(plan, 1.45f),
                .mSegments = 12,
                .mRows = 10,
                .mSkin = {kLegBones, 6},
                .mPaint = Cloth({.mColour = 0x3f3c31, .mFolds = 1.2f, .mHem = 0}),
                .mTexelScale = 0.9f,
                .mIsMirrored = true});
    // One surface carries two materials: the painter chooses metal or leather for each texel at v
    // = 0.42, so both move and join without a gap.
    figure.Add({.mSurface = BootShaft(plan, 0.54f, 1.42f),
                .mSegments = 13,
                .mRows = 10,
                .mSkin = {{kShin, kFoot}, 8},
                .mPaint = [metal = Metal({.mColour = kPlate, .mRust = 0.56f, .mRivets = 0.05f}),
                           leather = Leather({.mColour = kStraps, .mSeam = 0})](const PaintSite &site)
                { return site.v > 0.42f ? metal(site) : leather(site); },
                .mIsMirrored = true});
    figure.Add({.mSurface = Shoe(plan, 1.22f),
                .mSegments = 12,
                .mRows = 10,
                .mSkin = {{kFoot, kToe}, 9},
                .mPaint = Leather({.mColour = kStraps, .mSeam = 0}),
                .mIsMirrored = true});
}

Figure MakeHeavy()
{
    Figure figure(GetBodyPlan(Build::Heavy));
    AddBody(figure);
    AddHelmet(figure);
    AddArms(figure);
    AddLegs(figure);
    // A cape on his back, wide enough to be visible from the front.
    Surface cape({LevelRing(1.69f, 11, 10, 12.6f),
                  LevelRing(1.68f, 21, 14, 19),
                  LevelRing(1.6f, 31, 17, 23),
                  LevelRing(1.3f, 36, 17, 25),
                  LevelRing(0.95f, 40, 17, 29),
                  LevelRing(0.6f, 45, 18, 33),
                  LevelRing(0.26f, 50, 20, 37)},
                 172,
                 368);
    // The cape's rings run downwards, so v = 0 is at the shoulders, which stay smooth, and the
    // folds grow to at most 3 cm at the hem. Two frequencies keep them from looking regular.
    cape.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.02f * v * (std::sin(21 * u) + 0.5f * std::sin(37 * u))); };
    // Uses the back bones of the coat, but without mIsCoat, so weights depend on distance and the
    // upper part holds to the chest. As a thin part it leaves no shade on the back plate.
    figure.Add(
        {.mSurface = cape,
         .mSegments = 24,
         .mRows = 12,
         .mSkin = {{kChest, kCape, kCoatBack, kCoatBackSide, 39}, 3},
         .mPaint = Cloth(
             {.mColour = 0x6d3f38, .mFolds = 1.4f, .mHem = 0, .mTorn = 0.4f, .mHoles = 0.25f, .mFoldsRunDown = true}),
         .mLining = 5,
         .mIsThin = true});
    return figure;
}
}
