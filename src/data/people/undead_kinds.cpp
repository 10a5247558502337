#include "data/people/paints.h"
#include "data/people/people.h"
#include "data/people/shapes.h"
#include "data/people/undead.h"

#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <cmath>

// The clothes of the dead, which still show who they were: diggers and porters in long brown smocks, climbers with
// nothing but breeches and a rope, sappers black with pitch, riflemen with helmets and white belts, and marksmen under
// green cloaks.

namespace Kovra
{
namespace
{
constexpr u32 kOldLeather = 0x5d4c3d;
constexpr u32 kRope = 0x9c8a68;
constexpr u32 kIron = 0x4e4d49;
constexpr u32 kRightHold = 22;
const Skin kOnHead = {{kHead}};
const Skin kOnShoulders = {{kChest, kNeck, kCollar, 11, kUpperArm, 12, kCape}, 4};

constexpr u32 Variants(std::initializer_list<u32> numbers)
{
    u32 bits = 0;
    for (const u32 number : numbers)
    {
        bits |= 1u << number;
    }
    return bits;
}

/// Makes rings around a head, measured from its joint.
struct HeadRings
{
    explicit HeadRings(const Figure &figure) : mJoint(figure.GetPlan().mJoints[kHead]) {}

    Ring operator()(f32 up, f32 width, f32 front, f32 back, f32 forward = 0) const
    {
        return LevelRing(-mJoint.y + up * 0.01f, width, front, back, mJoint.z * 100 + forward);
    }
    Vector3 mJoint;
};
}

// Heads

/// Some hair is left at the back of the head.
static void AddHair(Figure &figure, u32 colour, u32 variants)
{
    const HeadRings ring(figure);
    Surface hair({ring(19.6f, 4.6f, 4.4f, 6.4f),
                  ring(15, 7.7f, 8.6f, 10.6f),
                  ring(8, 8.2f, 8.6f, 11.6f, -0.6f),
                  ring(0, 7.6f, 7, 11.8f, -1.4f),
                  ring(-9, 7.2f, 6, 11.6f, -2)},
                 160,
                 380);
    figure.Add({.mSurface = hair,
                .mSegments = 14,
                .mRows = 6,
                .mSkin = {{kHead, kNeck, kChest}, 4},
                .mPaint =
                    [base = Rgb(colour)](const PaintSite &site)
                {
                    const f32 strand = SpaceNoise({site.u * 3, 0.1f * site.v, 0}, 40, 72);
                    const f32 end = 0.45f + 0.55f * SpaceNoise({site.u * 2, 0, 0}, 24, 73);
                    Paint paint = {.mColour = base * (0.4f + strand), .mHeight = 2 * strand, .mGloss = 0.25f};
                    paint.mAlpha = site.v > end || strand < 0.3f + 0.2f * site.v ? 0 : 1;
                    return paint;
                },
                .mIsThin = true,
                .mVariants = variants});
}

static void AddBandage(Figure &figure, u32 variants)
{
    const HeadRings ring(figure);
    Surface bandage({ring(6.2f, 7.4f, 9.2f, 11),
                     ring(6.4f, 7.9f, 9.8f, 11.4f),
                     ring(12, 8, 10, 11.6f),
                     ring(12.4f, 7.4f, 9.3f, 11)});
    bandage.mShape = [](f32, f32 v, const Vector3 &, Vector3 &place)
    { place.y += 0.55f * place.x + 0.004f * std::sin(30 * v); }; // over one eye
    figure.Add({.mSurface = bandage,
                .mSegments = 16,
                .mRows = 6,
                .mSkin = kOnHead,
                .mPaint = Leather({.mColour = 0xa39a84, .mSeam = 0, .mWraps = 0.016f}),
                .mVariants = variants});
}

/// A cap pulled down to the brows.
static void AddWoolCap(Figure &figure, u32 colour, u32 variants)
{
    const HeadRings ring(figure);
    figure.Add({.mSurface = Surface({ring(10.6f, 7.6f, 9.2f, 11.2f, 0.6f),
                                     ring(10.8f, 8.7f, 10.2f, 12.2f, 0.6f),
                                     ring(13.6f, 8.9f, 10.4f, 12.4f, 0.4f),
                                     ring(14, 8.2f, 9.6f, 11.8f, 0.4f),
                                     ring(18.5f, 7.4f, 8.2f, 10.6f),
                                     ring(22.4f, 4.4f, 4.8f, 7, -1),
                                     ring(24.4f, 0.3f, 0.3f, 0.3f, -2.4f)}),
                .mSegments = 16,
                .mRows = 9,
                .mSkin = kOnHead,
                .mPaint = Cloth({.mColour = colour, .mFolds = 0.6f, .mHem = 0, .mKnit = 0.012f}),
                .mVariants = variants});
}

static void AddHood(Figure &figure, const ClothLook &cloth, u32 variants, f32 peak = 0)
{
    Surface hood = Hood(figure.GetPlan());
    const Vector3 crown = figure.GetPlan().mJoints[kHead] + Measure(0, 0.25f, -0.06f);
    hood.mShape = [shape = hood.mShape, crown, peak](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        shape(u, v, outwards, place);
        const Vector3 way = place - crown;
        place += Measure(0, 1, -0.5f) * (peak * std::exp(-Dot3(way, way) / 0.005f));
    };
    figure.Add({.mSurface = hood,
                .mSegments = 16,
                .mRows = 14,
                .mSkin = {{kHead, kNeck, kChest}, 4.5f},
                .mPaint = Cloth(cloth),
                .mVariants = variants});
}

/// A sack over the head, with two holes for the eyes.
static void AddSack(Figure &figure, u32 variants)
{
    const HeadRings ring(figure);
    Surface sack({ring(-9, 8.4f, 10.6f, 9.4f),
                  ring(-6.4f, 6.4f, 8.4f, 7.6f, 0.6f),
                  ring(-3, 7.4f, 10, 9, 0.8f),
                  ring(4, 8.4f, 10.4f, 11, 0.8f),
                  ring(12, 8.8f, 10, 12),
                  ring(18, 8, 8.6f, 10.6f),
                  ring(21.6f, 5.4f, 5, 6.4f),
                  ring(22.6f, 0.3f, 0.3f, 0.3f)});
    sack.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.004f * std::sin(2 * kPi * u * 9) * SmoothStep(0.5f, 0, v)); };
    figure.Add({.mSurface = sack,
                .mSegments = 18,
                .mRows = 12,
                .mSkin = {{kHead, kNeck}, 5},
                .mPaint =
                    [cloth = Cloth({.mColour = 0x9a8560, .mFolds = 0.9f, .mHem = 0, .mKnit = 0.007f}),
                     joint = ring.mJoint](const PaintSite &site)
                {
                    Paint paint = cloth(site);
                    const f32 up = joint.y - site.mPlace.y;
                    const f32 hole = std::hypot((std::fabs(site.mPlace.x) - 0.033f) / 0.021f, (up - 0.083f) / 0.017f);
                    if (site.mPlace.z > joint.z)
                    {
                        paint.mAlpha = hole < 1 ? 0 : 1;
                        paint.mColour *= 0.4f + 0.6f * SmoothStep(1, 1.4f, hole);
                    }
                    const f32 cord = std::fabs(up + 0.062f); // tied round the neck
                    paint.mColour *= cord < 0.006f ? 0.45f : 1;
                    return paint;
                },
                .mTexelScale = 1.2f,
                .mIsThin = true,
                .mVariants = variants});
}

// Clothes

static void AddSleeves(Figure &figure, const ClothLook &cloth, u32 variants)
{
    figure.Add({.mSurface = Sleeve(figure.GetPlan(), {0.5f, 5.6f, 6.3f, 6.1f, 5.8f, 5.6f}, {5.6f, 5.6f, 5.3f, 5}),
                .mSegments = 10,
                .mRows = 12,
                .mSkin = {kArmBones, 8},
                .mPaint = Cloth(cloth),
                .mIsMirrored = true,
                .mIsThin = true,
                .mVariants = variants});
}

/// Dried flesh on the part of the arm that no sleeve covers.
static void AddFlesh(Figure &figure, const UndeadLook &look, u32 variants)
{
    figure.Add({.mSurface = Sleeve(figure.GetPlan(), {4.2f, 4.6f, 4.2f, 3.4f, 3.2f}, {3.2f, 3.4f, 2.6f, 2.2f}),
                .mSegments = 9,
                .mRows = 10,
                .mSkin = {kArmBones, 8},
                .mPaint =
                    [flesh = Flesh(look)](const PaintSite &site)
                {
                    Paint paint = flesh(site);
                    const f32 gone = 0.6f * SpaceNoise(site.mPlace, 11, 74) + 0.4f * SpaceNoise(site.mPlace, 30, 75) +
                                     0.25f * site.v;
                    paint.mAlpha = gone > 0.64f ? 0 : 1;
                    paint.mColour *= 1 - 0.5f * SmoothStep(0.56f, 0.64f, gone);
                    return paint;
                },
                .mIsMirrored = true,
                .mIsThin = true,
                .mVariants = variants});
}

/// The rest of a coat or smock, open at the front.
static void AddVest(Figure &figure, const ClothLook &cloth, u32 variants)
{
    Surface vest({LevelRing(1.0f, 13.8f, 9.8f, 11.2f),
                  LevelRing(1.1f, 13.6f, 10, 11.8f),
                  LevelRing(1.22f, 15.8f, 12, 13),
                  LevelRing(1.33f, 17.4f, 12.8f, 14),
                  LevelRing(1.42f, 16.4f, 10.6f, 13.4f),
                  LevelRing(1.48f, 12.4f, 8.6f, 11.6f),
                  LevelRing(1.52f, 7.4f, 6.6f, 8.4f)},
                 118,
                 422);
    figure.Add({.mSurface = vest,
                .mSegments = 20,
                .mRows = 12,
                .mSkin = {kTrunkBones, 5},
                .mPaint = Cloth(cloth),
                .mLining = 5,
                .mIsThin = true,
                .mVariants = variants});
}

static void AddSkirt(Figure &figure, f32 hem, f32 width, const ClothLook &cloth, u32 variants)
{
    figure.Add(
        {.mSurface = CoatSkirt(
             1.005f, hem, LevelRing(0, 14.8f, 10.6f, 11.6f), LevelRing(0, width, width * 0.86f, width * 0.95f), 0.024f),
         .mSegments = 30,
         .mRows = 8,
         .mSkin = {.mBones = {}, .mIsCoat = true},
         .mPaint = Cloth(cloth),
         .mLining = 4,
         .mIsThin = true,
         .mVariants = variants});
}

static void AddCape(Figure &figure, const ClothLook &cloth, u32 variants)
{
    figure.Add({.mSurface = ShortCape(),
                .mSegments = 28,
                .mRows = 8,
                .mSkin = kOnShoulders,
                .mPaint = Cloth(cloth),
                .mLining = 4,
                .mIsThin = true,
                .mVariants = variants});
}

static void AddBelt(Figure &figure, u32 colour)
{
    const Surface body(
        {LevelRing(0.96f, 16, 11, 12), LevelRing(1.0f, 14.4f, 10.2f, 11.2f), LevelRing(1.05f, 12, 8, 10)});
    figure.Add({.mSurface = Band(body, 1.0f, 0.026f, 0.011f),
                .mSegments = 18,
                .mRows = 4,
                .mSkin = {{kHips}},
                .mPaint = Leather({.mColour = colour, .mSeam = 0.005f})});
}

/// Trousers up to the belt.
static void AddTrousers(Figure &figure, const ClothLook &cloth)
{
    figure.Add({.mSurface = TrouserLeg(figure.GetPlan(), 0.9f),
                .mSegments = 11,
                .mRows = 10,
                .mSkin = {kLegBones, 7},
                .mPaint = Cloth(cloth),
                .mIsMirrored = true});
    ClothLook top = cloth;
    top.mTorn = 0;
    figure.Add({.mSurface = Surface({LevelRing(0.88f, 16.4f, 9.6f, 10.8f),
                                     LevelRing(0.94f, 16.2f, 10.2f, 11.4f),
                                     LevelRing(1.0f, 13.8f, 9.4f, 10.8f),
                                     LevelRing(1.012f, 12.4f, 8, 9.8f),
                                     LevelRing(1.006f, 9, 5, 7)}),
                .mSegments = 16,
                .mRows = 5,
                .mSkin = {{kHips, kBelly}, 5},
                .mPaint = Cloth(top)});
}

static void AddBoots(Figure &figure, u32 wraps, u32 shoes)
{
    const BodyPlan &plan = figure.GetPlan();
    figure.Add({.mSurface = BootShaft(plan, 0.34f, 0.92f),
                .mSegments = 10,
                .mRows = 9,
                .mSkin = {{kShin, kFoot}, 8},
                .mPaint = Leather({.mColour = wraps, .mSeam = 0, .mWraps = 0.026f}),
                .mIsMirrored = true});
    figure.Add({.mSurface = Shoe(plan, 0.97f),
                .mSegments = 11,
                .mRows = 10,
                .mSkin = {{kFoot, kToe}, 9},
                .mPaint = Leather({.mColour = shoes, .mSeam = 0}),
                .mIsMirrored = true});
}

// Tools and weapons in their hands

namespace
{
/// The right hand closed around a handle.
struct Fist
{
    explicit Fist(const BodyPlan &plan)
        : mOut(Normalised(plan.mJoints[kRightHold] - plan.mJoints[14])), mSide(Cross3({0, 0, 1}, mOut)),
          mPlace(plan.mJoints[kRightHold] + mSide * 0.03f)
    {
    }

    /// up: metres along the handle. out: metres towards the side that strikes.
    Vector3 At(f32 up, f32 out) const { return mPlace + Vector3{0, 0, up} + mOut * out; }

    Vector3 mOut, mSide, mPlace;
};

struct BladeSection
{
    f32 mUp, mOut;     // metres
    f32 mWide, mThick; // half sizes in centimetres
    f32 mTurn;         // degrees from up to out, for its width
};
}

static void AddToHand(Figure &figure, Surface surface, u32 segments, u32 rows, const Painter &paint, u32 variants)
{
    figure.Add({.mSurface = std::move(surface),
                .mSegments = segments,
                .mRows = rows,
                .mSkin = {{kRightHold}},
                .mPaint = paint,
                .mIsThin = true,
                .mVariants = variants});
}

static void AddTool(Figure &figure, f32 handle, std::initializer_list<BladeSection> blade, u32 variants)
{
    const Fist fist(figure.GetPlan());
    AddToHand(figure, Rod(fist.At(-0.14f, 0), fist.At(handle, 0), 0.015f), 7, 5, Wood(0x7b6246), variants);
    std::vector<Ring> rings;
    for (const BladeSection &section : blade)
    {
        const f32 turn = section.mTurn * kPi / 180;
        rings.push_back({.mCentre = fist.At(section.mUp, section.mOut),
                         .mSide = Vector3{0, 0, std::cos(turn)} + fist.mOut * std::sin(turn),
                         .mFront = fist.mSide,
                         .mWidth = section.mWide * 0.01f,
                         .mFrontDepth = section.mThick * 0.01f,
                         .mBackDepth = section.mThick * 0.01f});
    }
    AddToHand(figure, Surface(rings), 8, 9, Metal({.mColour = 0x6d6c68, .mRust = 0.4f}), variants);
}

static void AddPick(Figure &figure, u32 variants)
{
    AddTool(figure,
            0.56f,
            {{0.44f, -0.2f, 0.2f, 0.2f, 0},
             {0.48f, -0.14f, 1.4f, 0.8f, 0},
             {0.52f, -0.03f, 2, 1.6f, 0},
             {0.52f, 0.03f, 2, 1.6f, 0},
             {0.5f, 0.13f, 1.5f, 1.2f, 0},
             {0.44f, 0.25f, 0.7f, 0.6f, 0},
             {0.42f, 0.28f, 0.1f, 0.1f, 0}},
            variants);
}

static void AddSickle(Figure &figure, u32 variants)
{
    AddTool(figure,
            0.14f,
            {{0.12f, 0, 0.8f, 0.5f, 90},
             {0.2f, -0.01f, 1.4f, 0.3f, 90},
             {0.3f, 0.02f, 2.2f, 0.3f, 60},
             {0.37f, 0.09f, 2.4f, 0.3f, 20},
             {0.39f, 0.18f, 2, 0.3f, -10},
             {0.36f, 0.26f, 1.3f, 0.2f, -40},
             {0.31f, 0.31f, 0.1f, 0.1f, -50}},
            variants);
}

static void AddSpade(Figure &figure, u32 variants)
{
    AddTool(figure,
            0.6f,
            {{0.54f, 0, 1, 1.2f, 90},
             {0.59f, 0, 1.2f, 1.4f, 90},
             {0.6f, 0, 0.4f, 9, 90},
             {0.72f, 0, 0.4f, 10, 90},
             {0.82f, 0, 0.3f, 8, 90},
             {0.88f, 0, 0.2f, 3, 90},
             {0.89f, 0, 0.1f, 0.2f, 90}},
            variants);
}

// The kinds

Figure MakeDrudge()
{
    constexpr ClothLook kOchre = {.mColour = 0x544a3c, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.4f};
    constexpr ClothLook kRusset = {.mColour = 0x5c3a33, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.4f};
    constexpr u32 kInOchre = Variants({1, 3, 5, 7}), kInRusset = Variants({0, 2, 4, 6});
    constexpr u32 kCaped = Variants({0, 3, 5}), kSleeved = Variants({1, 2, 6, 7});
    Figure figure(GetBodyPlan(Build::Undead));
    const UndeadLook look;
    AddUndeadBody(figure, look);
    AddFlesh(figure, look, ~kSleeved);
    AddTrousers(figure, {.mColour = 0x5c5445, .mFolds = 1.2f, .mHem = 0, .mTorn = 0.24f, .mHoles = 0.25f});
    AddBoots(figure, 0x7c6b54, kOldLeather);
    AddBelt(figure, kOldLeather);

    const auto skirt = [](ClothLook cloth)
    {
        cloth.mTorn = 0.34f;
        cloth.mFoldsRunDown = true;
        return cloth;
    };
    AddSkirt(figure, 0.26f, 27, skirt(kOchre), kInOchre);
    AddSkirt(figure, 0.3f, 25, skirt(kRusset), kInRusset);
    AddVest(figure, kOchre, kSleeved & kInOchre);
    AddVest(figure, kRusset, kSleeved & kInRusset);
    ClothLook sleeve = kOchre;
    sleeve.mTorn = 0.3f;
    AddSleeves(figure, sleeve, kSleeved & kInOchre);
    sleeve.mColour = kRusset.mColour;
    AddSleeves(figure, sleeve, kSleeved & kInRusset);
    AddCape(figure,
            {.mColour = 0x484036, .mFolds = 1.3f, .mHem = 0, .mTorn = 0.22f, .mHoles = 0.4f, .mFoldsRunDown = true},
            kCaped);

    AddHair(figure, 0x4b3f33, Variants({0, 3, 4}));
    AddWoolCap(figure, 0x566068, Variants({1}));
    AddHood(figure, {.mColour = 0x6f6049, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.4f}, Variants({2, 5}));
    AddBandage(figure, Variants({3}));
    AddSack(figure, Variants({6}));

    // A useless breastplate.
    Surface plate({LevelRing(1.1f, 13.6f, 11.4f, 12.6f),
                   LevelRing(1.2f, 15.8f, 13.6f, 13.6f),
                   LevelRing(1.3f, 17, 14.4f, 14.4f),
                   LevelRing(1.39f, 14.6f, 12, 13.4f),
                   LevelRing(1.44f, 10.6f, 9, 12)},
                  10,
                  170);
    plate.mShape = [](f32, f32, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.012f * std::exp(-place.x * place.x / 0.0004f)); };
    figure.Add({.mSurface = plate,
                .mSegments = 14,
                .mRows = 8,
                .mSkin = {{kRibs, kChest}, 2},
                .mPaint = Metal({.mColour = kIron, .mRust = 0.6f, .mRivets = 0.05f}),
                .mLining = 4,
                .mVariants = Variants({4})});
    for (const f32 side : {-1.0f, 1.0f})
    {
        figure.Add({.mSurface = Strap({{Measure(0.085f * side, 1.4f, 0.125f), {0, -0.3f, 1}},
                                       {Measure(0.1f * side, 1.475f, 0.075f), {0, -1, 0.6f}},
                                       {Measure(0.105f * side, 1.5f, 0), {0, -1, 0}},
                                       {Measure(0.1f * side, 1.46f, -0.085f), {0, -1, -0.6f}},
                                       {Measure(0.07f * side, 1.36f, -0.14f), {0, -0.2f, -1}},
                                       {Measure(0.02f * side, 1.2f, -0.145f), {0, 0, -1}}},
                                      0.02f,
                                      0.005f),
                    .mSegments = 4,
                    .mRows = 8,
                    .mSkin = {{kRibs, kChest, kCollar, 11}, 4},
                    .mPaint = Leather({.mColour = kOldLeather, .mSeam = 0}),
                    .mVariants = Variants({4})});
    }
    AddPick(figure, Variants({0, 4}));
    AddSickle(figure, Variants({1, 6}));
    AddSpade(figure, Variants({3, 7}));
    return figure;
}

/// A coil of rope from one shoulder to the other hip, long enough for a high climb.
static Surface MakeRopeCoil()
{
    constexpr u32 kRings = 18;
    const Vector3 middle = Measure(0.015f, 1.25f, 0), along = Measure(-0.165f, 0.235f, 0), ahead = {0, 0, 1};
    std::vector<Ring> rings;
    for (u32 i = 0; i <= kRings; ++i)
    {
        const f32 angle = 2 * kPi * static_cast<f32>(i) / kRings;
        const Vector3 out = along * std::cos(angle) + ahead * (0.155f * std::sin(angle));
        const Vector3 way = Normalised(ahead * (0.155f * std::cos(angle)) - along * std::sin(angle));
        const Vector3 side = Normalised(out - way * Dot3(out, way));
        rings.push_back({.mCentre = middle + out,
                         .mSide = side,
                         .mFront = Cross3(way, side),
                         .mWidth = 0.026f,
                         .mFrontDepth = 0.044f,
                         .mBackDepth = 0.044f});
    }
    return Surface(rings);
}

Figure MakeClimber()
{
    Figure figure(GetBodyPlan(Build::Undead));
    const BodyPlan &plan = figure.GetPlan();
    const UndeadLook look = {.mPaleBone = 0xd2c9b4, .mOldBone = 0x8f826a, .mFlesh = 0xa39880}; // white with lime
    AddUndeadBody(figure, look);
    AddThighBones(figure, look);
    AddFlesh(figure, look, ~0u);
    figure.Add(
        {.mSurface = TrouserLeg(plan, 0.86f),
         .mSegments = 11,
         .mRows = 10,
         .mSkin = {kLegBones, 7},
         .mPaint =
             [cloth = Cloth({.mColour = 0x5b5a55, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.35f})](const PaintSite &site)
         {
             Paint paint = cloth(site);
             const f32 end = 0.36f + 0.26f * SpaceNoise({site.mPlace.x, 0, site.mPlace.z}, 26, 81);
             paint.mAlpha = site.v > end ? 0 : paint.mAlpha;
             paint.mColour *= 0.5f + 0.5f * SmoothStep(0, 0.03f, end - site.v);
             return paint;
         },
         .mIsMirrored = true,
         .mIsThin = true});
    AddBelt(figure, kRope);
    figure.Add({.mSurface = Shoe(plan, 0.78f), // barefoot
                .mSegments = 11,
                .mRows = 10,
                .mSkin = {{kFoot, kToe}, 9},
                .mPaint =
                    [flesh = Flesh(look), ankle = plan.mJoints[kFoot]](const PaintSite &site)
                {
                    Paint paint = flesh(site);
                    const f32 toe = std::fabs(std::remainder(site.mPlace.x - ankle.x, 0.015f)) / 0.0075f;
                    const f32 gap = SmoothStep(0.7f, 1, toe) * SmoothStep(0.1f, 0.13f, site.mPlace.z - ankle.z);
                    paint.mColour *= 1 - 0.75f * gap;
                    paint.mHeight -= 3 * gap;
                    return paint;
                },
                .mIsMirrored = true});
    figure.Add({.mSurface = MakeRopeCoil(),
                .mSegments = 8,
                .mRows = 18,
                .mSkin = {{kBelly, kRibs, kChest}, 4},
                .mPaint = Leather({.mColour = kRope, .mSeam = 0, .mWraps = 0.02f}),
                .mIsThin = true});
    // Rags around wrists and palms, for a better grip.
    const Vector3 &wrist = plan.mJoints[kPalm];
    const Vector3 up = Normalised(plan.mJoints[kForearm] - wrist);
    figure.Add(
        {.mSurface = Surface(LimbRings(wrist - up * 0.01f, wrist + up * 0.15f, {2.2f, 3, 3.1f, 3.3f, 3.6f, 2.4f})),
         .mSegments = 9,
         .mRows = 6,
         .mSkin = {{kForearm, kForearmTwist1, kForearmTwist2, kPalm}, 7},
         .mPaint = Leather({.mColour = 0x5b4a3c, .mSeam = 0, .mWraps = 0.022f}),
         .mIsMirrored = true});
    AddHair(figure, 0x8a8578, Variants({1}));
    AddBandage(figure, Variants({2}));
    return figure;
}

Figure MakeFuse()
{
    Figure figure(GetBodyPlan(Build::Undead));
    const UndeadLook look = {.mPaleBone = 0x8d8068, .mOldBone = 0x3f352a, .mFlesh = 0x3d352d}; // black with soot
    constexpr u32 kPitch = 0x35312e;
    AddUndeadBody(figure, look);
    AddFlesh(figure, look, ~0u);
    AddTrousers(figure, {.mColour = 0x4c463d, .mFolds = 1.2f, .mHem = 0, .mTorn = 0.2f, .mHoles = 0.2f});
    AddBoots(figure, 0x4a4038, kPitch);
    AddBelt(figure, 0x7a6347);
    // A leather apron, closed at the front.
    const Painter leather = Leather({.mColour = kPitch, .mSeam = 0.012f});
    figure.Add({.mSurface = Surface({LevelRing(1.0f, 14.8f, 11, 11.6f),
                                     LevelRing(1.1f, 14.6f, 11.4f, 12),
                                     LevelRing(1.22f, 15.8f, 12.8f, 13),
                                     LevelRing(1.33f, 16.4f, 13.2f, 14),
                                     LevelRing(1.42f, 13.4f, 11.4f, 13)},
                                    14,
                                    166),
                .mSegments = 16,
                .mRows = 8,
                .mSkin = {kTrunkBones, 5},
                .mPaint = leather,
                .mLining = 5});
    Surface skirt({LevelRing(1.005f, 15, 11.4f, 11.8f),
                   LevelRing(0.9f, 18.4f, 14.6f, 14),
                   LevelRing(0.7f, 21, 18, 16),
                   LevelRing(0.42f, 23, 20.5f, 18)},
                  -12,
                  192);
    figure.Add({.mSurface = skirt,
                .mSegments = 20,
                .mRows = 8,
                .mSkin = {.mBones = {}, .mIsCoat = true},
                .mPaint = leather,
                .mLining = 5});
    for (const f32 side : {-1.0f, 1.0f}) // straps for the keg
    {
        figure.Add({.mSurface = Strap({{Measure(0.12f * side, 1.02f, 0.1f), {0, -0.1f, 1}},
                                       {Measure(0.11f * side, 1.22f, 0.134f), {0, -0.1f, 1}},
                                       {Measure(0.105f * side, 1.39f, 0.13f), {0, -0.3f, 1}},
                                       {Measure(0.115f * side, 1.48f, 0.06f), {0, -1, 0.6f}},
                                       {Measure(0.12f * side, 1.5f, -0.04f), {0, -1, 0}},
                                       {Measure(0.12f * side, 1.46f, -0.14f), {0, -1, -0.4f}}},
                                      0.024f,
                                      0.01f),
                    .mSegments = 4,
                    .mRows = 9,
                    .mSkin = {{kHips, kRibs, kChest, kCollar, 11}, 4},
                    .mPaint = Leather({.mColour = kRope, .mSeam = 0, .mWraps = 0.02f})});
    }
    AddHood(figure, {.mColour = kPitch, .mFolds = 1, .mHem = 0, .mHoles = 0.2f}, Variants({0}));
    AddBandage(figure, Variants({1}));
    return figure;
}

/// Belts from each shoulder to the other hip and back, over the coat.
static void AddCrossBelts(Figure &figure)
{
    for (const f32 side : {-1.0f, 1.0f})
    {
        const auto at = [side](f32 right, f32 up, f32 forward, const Vector3 &out) {
            return StrapPoint{Measure(right * side, up, forward), {out.x * side, out.y, out.z}};
        };
        const f32 over = side > 0 ? 0.006f : 0; // one crosses over the other
        figure.Add({.mSurface = Strap({at(0.105f, 1.505f, 0, {0.1f, -1, 0}),
                                       at(0.09f, 1.45f, 0.1f, {0.1f, -0.7f, 1}),
                                       at(0.06f, 1.37f, 0.135f + over, {0, -0.2f, 1}),
                                       at(-0.01f, 1.25f, 0.137f + over, {0, 0, 1}),
                                       at(-0.09f, 1.12f, 0.12f, {-0.3f, 0, 1}),
                                       at(-0.155f, 1.03f, 0.03f, {-1, 0, 0.2f}),
                                       at(-0.11f, 1.1f, -0.115f, {-0.5f, 0, -1}),
                                       at(-0.01f, 1.25f, -0.145f - over, {0, 0, -1}),
                                       at(0.075f, 1.4f, -0.145f, {0.1f, -0.2f, -1}),
                                       at(0.105f, 1.49f, -0.07f, {0.1f, -1, -0.5f}),
                                       at(0.105f, 1.505f, 0, {0.1f, -1, 0})},
                                      0.028f,
                                      0.005f),
                    .mSegments = 4,
                    .mRows = 18,
                    .mSkin = {{kHips, kBelly, kRibs, kChest, kCollar, 11}, 4},
                    .mPaint = Leather({.mColour = 0xc9c2b0, .mSeam = 0}),
                    .mIsThin = true});
    }
}

Figure MakeRifleman()
{
    constexpr ClothLook kCoat = {.mColour = 0x636b75, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.3f};
    Figure figure(GetBodyPlan(Build::Undead));
    AddUndeadBody(figure, {});
    AddTrousers(figure, {.mColour = 0xa09880, .mFolds = 1.2f, .mHem = 0, .mTorn = 0.16f, .mHoles = 0.15f});
    AddBoots(figure, 0x3f3a36, 0x3a3430);
    AddBelt(figure, 0xb9b2a0);
    ClothLook part = kCoat;
    part.mSideHem = 0.015f;
    AddVest(figure, part, ~0u);
    part = kCoat;
    part.mTorn = 0.16f;
    AddSleeves(figure, part, ~0u);
    part.mTorn = 0.3f;
    part.mFoldsRunDown = true;
    AddSkirt(figure, 0.5f, 23, part, Variants({0, 2}));
    AddSkirt(figure, 0.62f, 22, part, Variants({1}));
    AddCrossBelts(figure);
    figure.Add({.mSurface = KettleHelmet(figure.GetPlan(), 1),
                .mSegments = 22,
                .mRows = 11,
                .mSkin = kOnHead,
                .mPaint = Metal({.mColour = kIron, .mRust = 0.55f}),
                .mLining = 0.5f,
                .mIsHat = true});
    AddBandage(figure, Variants({1}));
    AddHair(figure, 0x4b3f33, Variants({2}));

    // A box covered with hide, for everything he owns.
    const Vector3 pack = Measure(0, 1.27f, -0.235f);
    const Painter hide = Leather({.mColour = 0x6d5240, .mSeam = 0.01f});
    figure.Add({.mSurface = Box(pack, 0.15f, 0.16f, 0.07f, 0, 6),
                .mSegments = 16,
                .mRows = 8,
                .mSkin = {{kPack}},
                .mPaint = hide,
                .mVariants = Variants({0, 1})});
    const Vector3 roll = pack + Measure(0, 0.2f, 0);
    figure.Add({.mSurface = Rod(roll - Vector3{0.18f, 0, 0}, roll + Vector3{0.18f, 0, 0}, 0.05f),
                .mSegments = 11,
                .mRows = 7,
                .mSkin = {{kPack}},
                .mPaint = Cloth({.mColour = 0x8a8578, .mFolds = 1, .mHem = 0}),
                .mVariants = Variants({0})});
    return figure;
}

Figure MakeMarksman()
{
    constexpr ClothLook kCloak = {
        .mColour = 0x626b4c, .mFolds = 1.4f, .mHem = 0, .mTorn = 0.34f, .mHoles = 0.25f, .mFoldsRunDown = true};
    Figure figure(GetBodyPlan(Build::Undead));
    AddUndeadBody(figure, {});
    AddTrousers(figure, {.mColour = 0x5a5540, .mFolds = 1.2f, .mHem = 0, .mTorn = 0.2f, .mHoles = 0.25f});
    AddBoots(figure, 0x6b5f48, kOldLeather);
    AddBelt(figure, kOldLeather);
    const ClothLook shirt = {.mColour = 0x6f6a50, .mFolds = 1.2f, .mHem = 0, .mTorn = 0.2f, .mHoles = 0.35f};
    AddSleeves(figure, shirt, ~0u);
    AddVest(figure, {.mColour = shirt.mColour, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.4f}, ~0u);

    // Covers the back and both sides, down to the calves.
    Surface cloak({LevelRing(1.52f, 9, 8, 9.6f),
                   LevelRing(1.5f, 15, 11, 13.6f),
                   LevelRing(1.42f, 21, 13.6f, 17),
                   LevelRing(1.2f, 24, 15, 20),
                   LevelRing(0.9f, 26.5f, 17, 23),
                   LevelRing(0.6f, 30, 20, 27),
                   LevelRing(0.28f, 34, 23, 32)},
                  160,
                  380);
    cloak.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.022f * v * (std::sin(24 * u) + 0.5f * std::sin(41 * u))); };
    figure.Add({.mSurface = cloak,
                .mSegments = 24,
                .mRows = 12,
                .mSkin = {{kChest, kCape, kCoatBack, kCoatBackSide, 39}, 3},
                .mPaint = Cloth(kCloak),
                .mLining = 5,
                .mIsThin = true});
    ClothLook cape = kCloak;
    cape.mTorn = 0.24f;
    cape.mColour = 0x717857;
    AddCape(figure, cape, Variants({0}));
    cape.mColour = 0x766a53;
    AddCape(figure, cape, Variants({1}));
    AddSack(figure, Variants({1}));
    const ClothLook hood = {.mColour = 0x68704f, .mFolds = 1.2f, .mHem = 0, .mHoles = 0.15f};
    AddHood(figure, hood, ~0u, 0.11f);
    return figure;
}
}
