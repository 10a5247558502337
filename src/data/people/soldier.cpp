/*
 * Builds the soldier as a Figure made of many parts, each with a surface, the bones that move it
 * and a function that paints it. MakeSoldier takes the body plan and passes the figure to the Add
 * functions, which append to it. Paint functions work from the place on the body in metres, so
 * many of their numbers repeat those of the surfaces and must change with them. The bits in
 * mVariants choose which variants of the soldier wear a part: those below kFirstTeamVariant are
 * the plain ones, and from there on each team has one.
 */
#include "data/people/paints.h"
#include "data/people/people.h"
#include "data/people/shapes.h"

#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <cmath>

// A soldier of the fort: long coat, short cape and hood. The red scarf makes him recognisable as a friend at 30 metres.

namespace Kovra
{
namespace
{
constexpr u32 kCoatColour = 0x4b5763;
constexpr u32 kCapeColour = 0x484b43;
constexpr u32 kScarfColour = 0x6c4345;
constexpr u32 kSkinColour = 0x8f7164;
constexpr u32 kLeather = 0x453f3b;
constexpr u32 kBootLeather = 0x312e2d;
constexpr u32 kBrass = 0x9d875a;
// Metres above the ground. MakeHead places the eye sockets by it and PaintFace the lashes and
// brows, while the eyeballs follow the joint kEye of the body plan.
constexpr f32 kEyeHeight = 1.685f;

// Bits of the variants. The player's own one wears the hood.
constexpr u32 kHooded = 1 << 0 | 1 << 3;
constexpr u32 kHelmeted = 1 << 1;
constexpr u32 kCapped = 1 << 2;
// Read together with the masks above: variant 0 has hood and pack, 1 the helmet, 2 cap and pack, 3
// the hood alone. Bits 4 and 5 occur only here.
constexpr u32 kWithPack = 1 << 0 | 1 << 2 | 1 << 4 | 1 << 5;
}

// Used twice: as the visible coat and by AddBelt, which searches it for the cross-section at the
// belt. Its rings must therefore keep rising from first to last. Heights are in metres, half
// width, front and back in centimetres.
static Surface MakeCoatBody()
{
    Surface coat({LevelRing(0.96f, 17.6f, 13.4f, 13.6f),
                  LevelRing(1.05f, 16.3f, 12.6f, 12.2f),
                  LevelRing(1.12f, 16.6f, 13.2f, 12.2f),
                  LevelRing(1.22f, 17.8f, 14, 13),
                  LevelRing(1.33f, 18.4f, 13.6f, 13.4f),
                  LevelRing(1.42f, 17.2f, 11.2f, 12.2f),
                  LevelRing(1.48f, 13.2f, 9.8f, 11.2f),
                  LevelRing(1.53f, 7.2f, 7, 7.5f)});
    coat.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        // Creases around the waist: full at v = 0.24, 37 % at 0.1 from there. 4 pi u gives two
        // whole waves around the body, so they close without a seam.
        const f32 atWaist = std::exp(-std::pow((v - 0.24f) / 0.1f, 2.0f));
        place += outwards * (0.006f * atWaist * std::sin(52 * v + 2.4f * std::sin(4 * kPi * u)));
    };
    return coat;
}

/// Buttons down the front, with a flap over them.
static Painter CoatFront()
{
    return [cloth = Cloth({.mColour = kCoatColour, .mFolds = 1.1f, .mHem = 0}),
            brass = Metal({.mColour = kBrass})](const PaintSite &site)
    {
        Paint paint = cloth(site);
        // The same x occurs on the back, so buttons and flap are limited to the front half.
        if (site.mPlace.z > 0)
        {
            // The flap's edge is at x = 35 mm, and everything on its smaller side is raised. The
            // dark line lies 2 mm outside the edge, like a shadow beside it.
            const f32 flap = site.mPlace.x - 0.035f;
            paint.mHeight += flap < 0 ? 2.2f : 0.0f;
            paint.mColour *= 1 - 0.55f * SmoothStep(0.004f, 0, std::fabs(flap - 0.002f));
            // The remainder is the distance to the nearest multiple of 82 mm, from -41 to 41 mm,
            // so it repeats the button up the coat. At a height of 1.23 m, 15 times 82 mm, it is 0
            // and a button has its centre.
            const f32 row = std::remainder(site.mPlace.y, 0.082f);
            const f32 button = std::sqrt(std::pow(site.mPlace.x - 0.012f, 2.0f) + row * row);
            paint = button < 0.0095f ? brass(site) : paint;
            // Height is added after the choice of brass, because that replaces the whole paint,
            // with the flap's height in it.
            paint.mHeight += 3 * SmoothStep(0.011f, 0.006f, button);
            // The two steps overlap only from 7.5 to 12.5 mm, which leaves a dark ring around the
            // button's rim.
            paint.mColour *= 1 - 0.6f * SmoothStep(0.0125f, 0.0098f, button) * SmoothStep(0.0075f, 0.0095f, button);
        }
        return paint;
    };
}

static Surface MakeHead()
{
    // From the neck up to a crown that is nearly closed. The last number moves a ring forwards, in
    // centimetres: the skull sits 2 cm ahead of the neck's first ring.
    Surface head({LevelRing(1.52f, 5.2f, 5, 6),
                  LevelRing(1.575f, 5.2f, 5.8f, 6.4f, 1),
                  LevelRing(1.6f, 5, 7.4f, 7.5f, 2),
                  LevelRing(1.64f, 6.2f, 8, 9, 2),
                  LevelRing(1.685f, 7, 7.9f, 10, 2),
                  LevelRing(1.73f, 7.4f, 8, 10.2f, 2),
                  LevelRing(1.775f, 6.6f, 7, 8.8f, 1.8f),
                  LevelRing(1.802f, 4, 4.4f, 5.4f, 1.5f),
                  LevelRing(1.812f, 0.3f, 0.4f, 0.4f, 1.5f)});
    head.mShape = [](f32, f32, const Vector3 &outwards, Vector3 &place)
    {
        const f32 height = -place.y;
        const auto hill = [](f32 distance, f32 width) { return std::exp(-distance * distance / (width * width)); };
        const f32 ahead = ClampToUnit(outwards.z);
        const f32 side = std::fabs(place.x);
        // The nose: 17 mm out at the middle, full between heights of 1.65 and 1.655 m. The larger
        // of the two differences is the distance to that range, so the bell falls off above and
        // below it.
        f32 out = 0.017f * hill(place.x, 0.011f) * hill(std::max(height - 1.655f, 1.65f - height), 0.02f);
        // Eye sockets, 9 mm deep and 32 mm from the middle. `side` has no sign, so one term makes
        // both. PaintFace uses the same 32 mm.
        out -= 0.009f * hill(side - 0.032f, 0.016f) * hill(height - kEyeHeight, 0.012f);
        // The ridge of the brows, 22 mm above the eyes.
        out += 0.005f * hill(side - 0.03f, 0.03f) * hill(height - 1.707f, 0.008f);
        // `ahead` is 0 at the sides and the back, which keeps the features from appearing there
        // too.
        place += outwards * (out * ahead);
    };
    return head;
}

// Paints in layers: skin, then the cap, which returns early, then hair, eyes and brows. Later
// layers mix with the colour below, so their order matters.
static Paint PaintFace(const PaintSite &site)
{
    static const Vector3 kHair = Rgb(0x2c221c);
    Paint paint;
    const f32 height = -site.mPlace.y;
    // Distance from the middle of the nearer eye: negative towards the nose, positive towards the
    // ear.
    const f32 side = std::fabs(site.mPlace.x) - 0.032f;
    paint.mColour = Rgb(kSkinColour) * (0.75f + 0.35f * SpaceNoise(site.mPlace, 40, 51));
    paint.mColour.x *= 1 + 0.12f * SpaceNoise(site.mPlace, 25, 52);
    paint.mGloss = 0.25f;
    paint.mHeight = 0.12f * SpaceNoise(site.mPlace, 260, 53);
    // Positive above the cap's edge, which rises a little to the sides: 1.737 m in the middle and
    // about 1.740 m at x = 7 cm.
    const f32 cap = height - 1.737f - 0.6f * site.mPlace.x * site.mPlace.x; // a wool cap under the hood
    if (cap > 0)
    {
        paint.mColour = Rgb(0x3a352e) * (0.7f + 0.5f * std::fabs(std::sin(site.mAcross * 700)));
        paint.mHeight = 2;
        paint.mGloss = 0.03f;
        return paint;
    }
    // Here `cap` is 0 or less, so this darkens the last 6 mm of skin below the edge.
    paint.mColour *= 1 - 0.4f * SmoothStep(-0.006f, 0, cap);
    // Full where z is 6 mm or less, gone at 28 mm, so the face stays free. It fades in between
    // heights of 1.6 and 1.63 m, above the neck.
    const f32 hair = SmoothStep(0.016f, -0.006f, site.mPlace.z - 0.012f) * SmoothStep(1.6f, 1.63f, height);
    if (hair > 0)
    {
        // Scaling y eight times less than x and z stretches the noise along the height, which
        // turns its spots into strands.
        const f32 strand = SpaceNoise({site.mPlace.x * 4, site.mPlace.y * 0.5f, site.mPlace.z * 4}, 90, 55);
        paint.mColour = LerpVector3(paint.mColour, kHair * (0.6f + strand), hair);
        paint.mHeight += 1.5f * strand * hair;
    }
    // Without this limit, eyes and brows would also be painted on the back of the head, where x
    // and height are the same.
    if (site.mPlace.z > 0.04f)
    {
        const f32 up = height - kEyeHeight;
        const f32 lid = up / 0.0058f;
        // Below 1 inside an ellipse of 14.5 by 5.8 mm around the eye. The shade starts at 3.2 and
        // deepens inwards, so it reaches about 1.8 times as far as the ellipse.
        const f32 eye = side * side / (0.0145f * 0.0145f) + lid * lid;
        paint.mColour *= 1 - 0.45f * SmoothStep(3.2f, 1, eye);
        paint.mColour *= eye < 1 ? 0.35f : 1.0f; // lashes around the eye itself
        // Distance from an arched line, in units of 4.2 mm. The line is 19.5 mm above the eye's
        // middle and falls outwards: 20 mm towards the ear it is 15.7 mm above, 20 mm towards the
        // nose 19.7 mm.
        const f32 brow = std::fabs(up - 0.0195f + 4.5f * side * side + 0.1f * side) / 0.0042f;
        const f32 isBrow = SmoothStep(1.2f, 0.6f, brow) * SmoothStep(0.026f, 0.018f, std::fabs(side));
        paint.mColour = LerpVector3(paint.mColour, kHair, 0.85f * isBrow);
    }
    return paint;
}

/// Half a sphere around the left eye's joint, cut out of rings from ear to nose. from, to: degrees from its top or
/// bottom.
static Surface MakeLid(const Vector3 &joint, f32 radius, const Vector3 &top, f32 from, f32 to)
{
    std::vector<Ring> rings;
    for (const f32 share : {-0.97f, -0.7f, -0.3f, 0.3f, 0.7f, 0.97f})
    {
        // The radius of a sphere's slice at this share of its width: 0.97 gives 0.24 of the
        // radius. Stopping short of 1 avoids rings of size zero.
        const f32 size = radius * std::sqrt(1 - share * share);
        // The ring's side axis is `top` and its front axis is ahead, so angle 0 is the top and 90
        // degrees looks forwards. `to` = 68 thus ends the lid 22 degrees short of straight ahead.
        rings.push_back({joint + Vector3{share * radius, 0, 0}, top, {0, 0, 1}, size, size, size});
    }
    return Surface(std::move(rings), from, to);
}

/// Adds eyes that turn, with upper lids that close.
static void AddEyes(Figure &figure)
{
    constexpr f32 kRadius = 0.0125f;
    const Vector3 joint = figure.GetPlan().mJoints[kEye];
    // Holds copies, not references, because the figure keeps the painters after this function has
    // returned.
    const auto paintBall = [joint](const PaintSite &site)
    {
        constexpr f32 kOutwards = 0.0032f; // the face recedes at the sides, where more of the eyeball is visible
        // The middle of the iris is 3.2 mm towards -x from the joint. That is outwards for the
        // left eye, the one built here before mirroring.
        const f32 iris = std::hypot(site.mPlace.x - joint.x + kOutwards, site.mPlace.y - joint.y);
        Paint paint;
        paint.mColour = iris < 0.0026f ? Vector3{0.01f, 0.01f, 0.01f} : iris < 0.0062f ? Rgb(0x4a5a5c) : Rgb(0xa59c90);
        paint.mGloss = iris < 0.0062f ? 0.08f : 0.25f; // light would hide a shinier pupil
        return paint;
    };
    const auto paintLid = [](const PaintSite &site)
    {
        Paint paint;
        paint.mColour = Rgb(kSkinColour) * (0.62f + 0.25f * SpaceNoise(site.mPlace, 120, 51));
        paint.mGloss = 0.25f;
        return paint;
    };
    // Only the front half of the ball. The radii are those of a sphere of 1.25 cm at 0, 1/4, 1/2,
    // 3/4 and all of the way: halfway it is 1.25 times the root of 0.75, or 1.083. They must
    // change together with kRadius.
    figure.Add({.mSurface = Surface(
                    LimbRings(joint, joint + Vector3{0, 0, kRadius}, {1.25f, 1.21f, 1.083f, 0.827f, 0.03f}, {1, 0, 0})),
                .mSegments = 10,
                .mRows = 4,
                .mSkin = {{kEye}},
                .mPaint = paintBall,
                .mTexelScale = 2.5f,
                .mIsMirrored = true,
                .mIsSmall = true,
                .mIsThin = true});
    struct LidRow
    {
        u32 mBone;
        Vector3 mTop;
        f32 mTo;
    };
    // The upper lid hangs on kLid and can close; the lower one is fixed to the head and uses the
    // same shape upside down. At rest they leave 22 + 20 = 42 degrees open between them.
    for (const LidRow &lid : {LidRow{kLid, kWorldUp, 68}, {kHead, kWorldDown, 70}})
    {
        // The lids are 0.9 mm larger than the ball, so that it turns beneath them without showing
        // through.
        figure.Add({.mSurface = MakeLid(joint, kRadius + 0.0009f, lid.mTop, -30, lid.mTo),
                    .mSegments = 6,
                    .mRows = 6,
                    .mSkin = {{lid.mBone}},
                    .mPaint = paintLid,
                    .mIsMirrored = true,
                    .mIsSmall = true,
                    .mIsThin = true});
    }
}

// Called once for the plain variants and once per team, with the same shape and another colour.
static void AddScarf(Figure &figure, u32 colour, u32 variants)
{
    // The last ring is lower and narrower than the one before, which turns the upper edge inwards
    // over the face.
    Surface scarf({LevelRing(1.49f, 10.2f, 10.4f, 10),
                   LevelRing(1.505f, 12.2f, 12.4f, 11.6f),
                   LevelRing(1.54f, 12, 12.6f, 11.6f),
                   LevelRing(1.57f, 10, 11.4f, 10.4f, 0.5f),
                   LevelRing(1.615f, 8.4f, 10.4f, 9, 1.2f),
                   LevelRing(1.655f, 7.7f, 10.4f, 8.6f, 1.5f),
                   LevelRing(1.668f, 7.3f, 9.9f, 8.2f, 1.5f),
                   LevelRing(1.662f, 6.4f, 8.4f, 7.4f, 1.5f)});
    scarf.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        const f32 angle = 2 * kPi * u;
        // The two steps bring the folds to zero at both edges. sin(angle) and sin(3 * angle) have
        // whole waves around the neck, so the folds close.
        place += outwards * (0.006f * SmoothStep(0, 0.15f, v) * SmoothStep(1, 0.8f, v) *
                             std::sin(26 * v + 2 * std::sin(angle) + std::sin(3 * angle)));
        // Pushes the wool 12 mm forwards over the nose, at v = 0.86 and about 2 cm to either side,
        // so that the face doesn't poke through.
        const f32 nose = std::exp(-std::pow((v - 0.86f) / 0.1f, 2.0f) - place.x * place.x / 0.0004f);
        place.z += place.z > 0 ? 0.012f * nose : 0.0f;
    };
    const Painter wool =
        Cloth({.mColour = colour, .mFolds = 1.3f, .mHem = 0, .mFoldsRunDown = false, .mKnit = 0.0065f});
    figure.Add({.mSurface = scarf,
                .mSegments = 16,
                .mRows = 12,
                .mSkin = {{kChest, kNeck, kHead, kJaw}, 4.5f}, // moves when he speaks
                .mPaint = wool,
                .mTexelScale = 1.2f,
                .mVariants = variants});
    // One end hangs over the cape.
    std::vector<StrapPoint> end;
    constexpr f32 kEnd[][3] = {{0.045f, 1.53f, 0.122f},
                               {0.06f, 1.48f, 0.16f},
                               {0.066f, 1.41f, 0.183f},
                               {0.07f, 1.33f, 0.196f},
                               {0.072f, 1.25f, 0.203f},
                               {0.078f, 1.17f, 0.2f}};
    for (const auto &[right, up, forward] : kEnd)
    {
        // One rough normal, mostly forwards, serves for the whole length. Strap makes it
        // perpendicular to the path at each place.
        end.push_back({Measure(right, up, forward), {0.15f, -0.1f, 1}});
    }
    Surface tail = Strap(end, 0.043f, 0.006f);
    // The wave grows with v, so the upper end stays where it leaves the scarf and the lower end
    // flutters by up to 8 mm.
    tail.mShape = [](f32, f32 v, const Vector3 &, Vector3 &place)
    { place.z += 0.008f * v * std::sin(60 * place.x + 9 * v); };
    figure.Add(
        {.mSurface = tail,
         .mSegments = 8,
         .mRows = 8,
         .mSkin = {{kChest, kCape, kRibs}, 2},
         .mPaint = Cloth(
             {.mColour = colour, .mFolds = 1, .mHem = 0, .mTorn = 0.035f, .mFoldsRunDown = true, .mKnit = 0.0065f}),
         .mIsThin = true,
         .mVariants = variants});
}

static void AddLegs(Figure &figure)
{
    const BodyPlan &plan = figure.GetPlan();
    // The leg ends inside the boot, whose shaft closes around it just below the rim.
    figure.Add({.mSurface = TrouserLeg(plan, 0.88f),
                .mSegments = 11,
                .mRows = 9,
                .mSkin = {kLegBones, 7},
                .mPaint = Cloth({.mColour = 0x4a463d, .mFolds = 1, .mHem = 0}),
                .mTexelScale = 0.8f,
                .mIsMirrored = true});
    figure.Add({.mSurface = BootShaft(plan, 0.43f, 1),
                .mSegments = 11,
                .mRows = 10,
                .mSkin = {{kShin, kFoot}, 8},
                .mPaint = Leather({.mColour = kBootLeather, .mSeam = 0.045f}),
                .mIsMirrored = true});
    figure.Add({.mSurface = Shoe(plan, 1),
                .mSegments = 12,
                .mRows = 11,
                .mSkin = {{kFoot, kToe}, 9},
                .mPaint =
                    [leather = Leather({.mColour = kBootLeather, .mSeam = 0})](const PaintSite &site)
                {
                    Paint paint = leather(site);
                    const f32 height = -site.mPlace.y;
                    // A thin dark line at a height of 2 cm, right above the sole. The sole is
                    // whatever lies below 18 mm: darker and raised. Both rely on the shoe standing
                    // at y = 0.
                    const f32 welt = SmoothStep(0.004f, 0.001f, std::fabs(height - 0.02f));
                    paint.mColour *= (height < 0.018f ? 0.55f : 1) * (1 - 0.5f * welt);
                    paint.mHeight += height < 0.018f ? 1.5f : 0.0f;
                    return paint;
                },
                .mIsMirrored = true});
    // The same shaft as above, built again to read its cross-sections. Its arguments must equal
    // those of the visible one, or the straps would float or sink in.
    const Surface shaft = BootShaft(plan, 0.43f, 1);
    for (const f32 height : {0.4f, 0.15f})
    {
        // `height` only selects the strap; its real place is where the shaft has v = 0.78 or 0.28.
        const Ring ring = shaft.FindRing(height > 0.3f ? 0.78f : 0.28f);
        std::vector<Ring> band;
        // Height and distance from the leather, in metres. The outer rings go 3 mm into the shaft
        // so that the edges are closed; the inner ones stand out 5 mm.
        for (const auto &[up, out] : {std::pair(-0.012f, -0.003f),
                                      std::pair(-0.011f, 0.005f),
                                      std::pair(0.011f, 0.005f),
                                      std::pair(0.012f, -0.003f)})
        {
            Ring copy = ring;
            copy.mCentre.y -= up;
            copy.mWidth += out;
            copy.mFrontDepth += out;
            copy.mBackDepth += out;
            band.push_back(copy);
        }
        figure.Add({.mSurface = Surface(band),
                    .mSegments = 11,
                    .mRows = 3,
                    .mSkin = {{kShin, kFoot}, 8},
                    .mPaint = Leather({.mColour = kLeather, .mSeam = 0}),
                    .mIsMirrored = true,
                    .mIsSmall = true});
    }
}

static void AddArms(Figure &figure)
{
    const BodyPlan &plan = figure.GetPlan();
    // Both lists have 5.8 at the elbow, where Sleeve joins them and keeps only one ring.
    figure.Add({.mSurface = Sleeve(plan, {4.4f, 5, 5.2f, 5.5f, 5.9f, 5.8f}, {5.8f, 5.9f, 5.3f, 4.3f}),
                .mSegments = 11,
                .mRows = 15,
                .mSkin = {kArmBones, 7},
                .mPaint = Cloth({.mColour = kCoatColour, .mFolds = 1.2f, .mHem = 0}),
                .mIsMirrored = true});
    const Vector3 &wrist = plan.mJoints[kPalm];
    const Vector3 up = Normalised(plan.mJoints[kForearm] - wrist);
    const Painter glove = Leather({.mColour = kLeather, .mSeam = 0});
    std::vector<Ring> rings;
    // The glove's cuff, from 1 cm on the hand's side of the wrist up the forearm. It widens to 5.8
    // cm, then turns back inside to 4.8, which leaves room for the end of the sleeve at 4.3.
    for (const auto &[way, radius] : {std::pair(-0.01f, 3.1f),
                                      std::pair(0.01f, 3.2f),
                                      std::pair(0.04f, 4.4f),
                                      std::pair(0.07f, 5.2f),
                                      std::pair(0.094f, 5.8f),
                                      std::pair(0.097f, 5.6f),
                                      std::pair(0.08f, 4.8f)})
    {
        // LimbRings needs a stretch to find the ring's direction, so a second ring is made and
        // thrown away. Each stretch lies on the line of the forearm, which makes the kept rings
        // parallel.
        const std::vector<Ring> pair = LimbRings(wrist + up * way, wrist + up, {radius, radius});
        rings.push_back(pair.front());
    }
    figure.Add({.mSurface = Surface(rings),
                .mSegments = 12,
                .mRows = 7,
                .mSkin = {{kForearm, kForearmTwist1, kForearmTwist2, kPalm}, 7},
                .mPaint = Leather({.mColour = kLeather, .mSeam = 0.03f}),
                .mIsMirrored = true});
    AddHand(figure, glove, glove, 1, false);
}

static void AddPack(Figure &figure)
{
    // Puts each part into the variants with a pack, so the calls below needn't set mVariants; a
    // value set there would be overwritten.
    const auto add = [&](FigurePart part)
    {
        part.mVariants = kWithPack;
        figure.Add(std::move(part));
    };
    const Painter canvas = Cloth({.mColour = 0x676049, .mFolds = 0.8f, .mHem = 0});
    const Painter leather = Leather({.mColour = kLeather, .mSeam = 0.004f});
    // A single bone, so the pack and all that hangs on it move as one stiff thing.
    const Skin onBack = {{kPack}};
    const Vector3 middle = Measure(0, 1.235f, -0.245f);
    Surface bag = Box(middle, 0.15f, 0.165f, 0.07f);
    // Bulges of up to 1 cm make the canvas look stuffed. The product of two waves gives separate
    // bumps instead of ridges.
    bag.mShape = [](f32, f32, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.01f * std::sin(21 * place.y + 2) * std::sin(17 * place.x + 1)); };
    add({.mSurface = bag,
         .mSegments = 16,
         .mRows = 9,
         .mSkin = onBack,
         .mPaint = [canvas](const PaintSite &site)
         {
             Paint paint = canvas(site);
             // The flap that closes the pack.
             const f32 rim = -site.mPlace.y - 1.27f + 0.6f * site.mPlace.x * site.mPlace.x;
             // The back half only. `rim` is positive above the flap's edge, which hangs at 1.27 m
             // in the middle and about 1.3 cm lower at x = 15 cm.
             const bool isBack = site.mPlace.z < -0.24f;
             paint.mHeight += isBack && rim > 0 ? 3.0f : 0.0f;
             paint.mColour *= isBack ? 1 - 0.55f * SmoothStep(0.006f, 0, std::fabs(rim + 0.003f)) : 1;
             return paint;
         }});
    for (const f32 x : {-0.065f, 0.065f})
    {
        // The normals turn from upwards to backwards as the strap bends over the top of the bag
        // and runs down its back.
        add({.mSurface = Strap({{Measure(x, 1.41f, -0.26f), {0, -1, -0.5f}},
                                {Measure(x, 1.37f, -0.324f), {0, -0.2f, -1}},
                                {Measure(x, 1.25f, -0.334f), {0, 0, -1}},
                                {Measure(x, 1.16f, -0.331f), {0, 0, -1}}},
                               0.014f,
                               0.005f),
             .mSegments = 4,
             .mRows = 5,
             .mSkin = onBack,
             .mPaint = leather,
             .mIsSmall = true});
        add({.mSurface = Box(Measure(x, 1.185f, -0.337f), 0.019f, 0.013f, 0.006f),
             .mSegments = 8,
             .mRows = 4,
             .mSkin = onBack,
             .mPaint = Metal({.mColour = kBrass}),
             .mIsSmall = true});
    }
    // Side pockets, a spade and a cup.
    for (const f32 side : {-1.0f, 1.0f})
    {
        // The pocket reaches from 13.3 to 19.3 cm, so its inner part is sunk into the bag, whose
        // side is at 15 cm.
        add({.mSurface = Box(Measure(0.163f * side, 1.18f, -0.235f), 0.03f, 0.085f, 0.05f),
             .mSegments = 10,
             .mRows = 6,
             .mSkin = onBack,
             .mPaint = [canvas, leather](const PaintSite &site)
             {
                 Paint paint = canvas(site);
                 const f32 rim = -site.mPlace.y - 1.205f;
                 paint.mHeight += rim > 0 ? 2.5f : 0.0f;
                 paint.mColour *= 1 - 0.5f * SmoothStep(0.005f, 0, std::fabs(rim + 0.002f));
                 // A leather strap 14 mm wide down the pocket's middle: 0.235 repeats the depth at
                 // which the box stands.
                 return std::fabs(site.mPlace.z + 0.235f) < 0.007f ? leather(site) : paint;
             }});
    }
    const Painter steel = Metal({.mColour = 0x42454a, .mRust = 0.25f});
    // The spade's handle. It ends at 1.02 m, 5 cm below the top of the blade, so the two overlap.
    add({.mSurface = Rod(Measure(-0.005f, 1.39f, -0.352f), Measure(0.012f, 1.02f, -0.346f), 0.0125f),
         .mSegments = 7,
         .mRows = 6,
         .mSkin = onBack,
         .mPaint = Wood(0x5a4532)});
    Surface blade({LevelRing(1.07f, 0.6f, 0.3f, 0.3f, -35.2f),
                   LevelRing(1.06f, 5.4f, 0.35f, 0.35f, -35.3f),
                   LevelRing(1.0f, 7.2f, 0.35f, 0.35f, -35.6f),
                   LevelRing(0.93f, 6.4f, 0.3f, 0.3f, -35.4f),
                   LevelRing(0.89f, 3, 0.2f, 0.2f, -35),
                   LevelRing(0.88f, 0.2f, 0.1f, 0.1f, -34.9f)});
    // Bends the edges of the blade forwards, towards the pack: by about 11 mm at 7 cm from the
    // middle.
    blade.mShape = [](f32, f32, const Vector3 &, Vector3 &place) { place.z += 2.2f * place.x * place.x; };
    add({.mSurface = blade, .mSegments = 10, .mRows = 6, .mSkin = onBack, .mPaint = steel, .mTexelScale = 1.2f});
    add({.mSurface = Rod(Measure(0.135f, 1.09f, -0.285f), Measure(0.128f, 1.015f, -0.285f), 0.034f),
         .mSegments = 10,
         .mRows = 5,
         .mSkin = onBack,
         .mPaint = Metal({.mColour = 0x6b6d66, .mRust = 0.15f}),
         .mIsSmall = true});
    // With a radius of 6.4 cm the roll's underside is at 1.394 m, just within the bag's top at
    // 1.40 m, so it rests on it.
    const Vector3 roll = Measure(0, 1.458f, -0.245f);
    add({.mSurface = Rod(roll - Vector3{0.215f, 0, 0}, roll + Vector3{0.215f, 0, 0}, 0.064f),
         .mSegments = 12,
         .mRows = 8,
         .mSkin = onBack,
         .mPaint = [blanket = Cloth({.mColour = 0x565c4c, .mFolds = 1.2f, .mHem = 0})](const PaintSite &site)
         {
             Paint paint = blanket(site);
             if (std::fabs(site.mPlace.x) > 0.212f) // rolled up
             {
                 // Distance from the roll's axis. 1.458 and 0.245 repeat `roll`, with y pointing
                 // down.
                 const f32 y = site.mPlace.y + 1.458f;
                 const f32 z = site.mPlace.z + 0.245f;
                 // Constant along a spiral that gains 13 mm per turn. atan2 jumps by a whole turn
                 // at one side, but the absolute sine repeats with each whole number, so no seam
                 // appears.
                 const f32 turn = std::sqrt(y * y + z * z) / 0.013f - std::atan2(y, z) / (2 * kPi);
                 paint.mColour *= 0.45f + 0.6f * std::fabs(std::sin(kPi * turn));
             }
             return paint;
         }});
    for (const f32 x : {-0.12f, 0.12f})
    {
        // 4 mm thicker than the blanket and 26 mm wide, so it looks like a strap tied around it.
        add({.mSurface = Rod(roll + Vector3{x - 0.013f, 0, 0}, roll + Vector3{x + 0.013f, 0, 0}, 0.068f),
             .mSegments = 12,
             .mRows = 4,
             .mSkin = onBack,
             .mPaint = leather,
             .mIsSmall = true});
    }
}

// `body` must be the surface the figure wears, as the belt takes its cross-section from there.
static void AddBelt(Figure &figure, const Surface &body)
{
    const Painter leather = Leather({.mColour = kLeather, .mSeam = 0.005f});
    const Painter brass = Metal({.mColour = kBrass});
    const Skin firm = {{kHips}};
    // Covers heights from 1.015 to 1.065 m and with them the skirt's upper edge at 1.045 m.
    figure.Add({.mSurface = Band(body, 1.04f, 0.025f, 0.012f),
                .mSegments = 20,
                .mRows = 4,
                .mSkin = {{kHips}},
                .mPaint = leather});
    figure.Add({.mSurface = Box(Measure(0, 1.04f, 0.14f), 0.03f, 0.026f, 0.006f),
                .mSegments = 12,
                .mRows = 5,
                .mSkin = firm,
                .mPaint =
                    [brass](const PaintSite &site)
                {
                    Paint paint = brass(site);
                    const f32 x = std::fabs(site.mPlace.x);
                    const f32 y = std::fabs(site.mPlace.y + 1.04f);
                    // The openings of the buckle are painted dark instead of cut out. The last
                    // condition leaves a bar 6 mm wide in the middle.
                    const bool isInside = x < 0.019f && y < 0.015f && !(x < 0.003f);
                    paint.mColour *= isInside ? 0.12f : 1.0f;
                    return paint;
                },
                .mIsSmall = true});
    struct Pouch
    {
        f32 mAngle; // degrees to the right of straight ahead
        f32 mWidth, mHeight;
    };
    constexpr Pouch kPouches[] = {
        {-74, 0.045f, 0.05f}, {-43, 0.042f, 0.046f}, {45, 0.042f, 0.046f}, {76, 0.042f, 0.046f}, {133, 0.058f, 0.062f}};
    for (const Pouch &pouch : kPouches)
    {
        const f32 angle = pouch.mAngle * kPi / 180;
        // The pouches stand on an ellipse around the body, 18.7 cm to the sides and 15.2 cm to the
        // front: 45 degrees gives x = 13.2 and z = 10.7 cm. The same angle as yaw turns each one
        // outwards.
        const Vector3 middle = Measure(0.187f * std::sin(angle), 0.995f, 0.152f * std::cos(angle));
        Surface bag = Box(middle, pouch.mWidth, pouch.mHeight, 0.026f, pouch.mAngle);
        figure.Add(
            {.mSurface = bag,
             .mSegments = 12,
             .mRows = 6,
             .mSkin = firm,
             .mPaint =
                 [leather = Leather({.mColour = kLeather, .mSeam = 0}), brass, pouch, middle](const PaintSite &site)
             {
                 Paint paint = leather(site);
                 const f32 up = middle.y - site.mPlace.y;
                 paint.mColour *= 1 - 0.55f * SmoothStep(0.004f, 0, std::fabs(up + 0.002f));
                 paint.mHeight += up > 0 ? 2.0f : 0.0f;
                 const Vector3 way = site.mPlace - middle;
                 const f32 aside = Length3(Cross3(way, Normalised({middle.x, 0, middle.z})));
                 const f32 stud = std::fabs(aside - std::fabs(up + 0.012f)) + std::fabs(up + 0.012f);
                 return stud < 0.007f ? brass(site) : paint;
             },
             .mIsSmall = pouch.mAngle != 133});
    }
}

static void AddClothes(Figure &figure)
{
    // Body and cape are kept because later parts are made from them: the belt from the body, the
    // tabard and the pack's straps from the cape.
    const Surface body = MakeCoatBody();
    const Surface cape = ShortCape();
    figure.Add({.mSurface = body, .mSegments = 20, .mRows = 14, .mSkin = {kTrunkBones, 5}, .mPaint = CoatFront()});
    // The two rings give only the sizes at belt and hem, so their height of 0 has no effect. The
    // skirt has no bones of its own in the list; mIsCoat stands in for them.
    figure.Add(
        {.mSurface =
             CoatSkirt(1.045f, 0.45f, LevelRing(0, 17.4f, 13, 12.8f), LevelRing(0, 25.4f, 19.8f, 22.4f), 0.017f),
         .mSegments = 36,
         .mRows = 8,
         .mSkin = {.mBones = {}, .mIsCoat = true},
         .mPaint =
             [cloth = Cloth(
                  {.mColour = kCoatColour, .mFolds = 1, .mHem = 0.026f, .mSideHem = 0.02f, .mFoldsRunDown = true})](
                 const PaintSite &site)
         {
             Paint paint = cloth(site);
             // Lightens the crests of the folds and darkens the hollows. The small shift in u
             // moves the light to one flank, and the root of v lets it fade towards the belt,
             // where the folds are flat.
             paint.mColour *= 1 + 0.15f * std::sqrt(site.v) * GetPleat(site.u + 0.008f);
             // Wet and dark along the hem.
             const f32 wet = site.v + 0.35f * (SpaceNoise(site.mPlace, 8, 54) - 0.5f);
             paint.mColour *= 1 - 0.35f * SmoothStep(0.72f, 0.98f, wet);
             return paint;
         },
         .mLining = 6});
    figure.Add({.mSurface = cape,
                .mSegments = 30,
                .mRows = 7,
                .mSkin = {{kChest, kNeck, kCollar, 11, kUpperArm, 12, kCape}, 4},
                .mPaint = Cloth({.mColour = kCapeColour, .mFolds = 1, .mHem = 0.022f, .mFoldsRunDown = true}),
                .mLining = 5});
    // Close to the head, and down over the neck into the cape.
    Surface hood = Hood(figure.GetPlan());
    // The old shape is copied into the new function before the assignment. Reading hood.mShape
    // inside it instead would make it call itself.
    hood.mShape = [shape = hood.mShape](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        shape(u, v, outwards, place);
        // Pulls the back of the hood in by a fifth: 17.8 cm behind becomes about 14.2.
        place.z *= place.z < 0 ? 0.8f : 1;
    };
    const Skin onNeck = {{kHead, kNeck, kChest}, 4.5f};
    // Fills the space between hood and cape: wide at 1.5 m, where the cape starts, and narrow at
    // 1.66 m, inside the hood.
    Surface nape({LevelRing(1.5f, 17.5f, 9, 15),
                  LevelRing(1.535f, 15.8f, 9, 15.2f),
                  LevelRing(1.57f, 13.6f, 8.4f, 15.2f),
                  LevelRing(1.61f, 12.2f, 7, 15),
                  LevelRing(1.66f, 11, 5, 13.4f)});
    nape.mShape = [](f32, f32 v, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.005f * std::sin(16 * v + 5 * outwards.x)); };
    // Adds nape and hood as a pair, so that both have the same colour and variants. Half the texel
    // scale is used for the teams.
    const auto addHood = [&](u32 colour, f32 texelScale, u32 variants)
    {
        figure.Add({.mSurface = nape,
                    .mSegments = 18,
                    .mRows = 7,
                    .mSkin = onNeck,
                    .mPaint = Cloth({.mColour = colour, .mFolds = 1.1f, .mHem = 0, .mFoldsRunDown = true}),
                    .mTexelScale = texelScale,
                    .mVariants = variants});
        figure.Add({.mSurface = hood,
                    .mSegments = 18,
                    .mRows = 16,
                    .mSkin = onNeck,
                    .mPaint =
                        [cloth = Cloth({.mColour = colour, .mFolds = 0.9f, .mHem = 0})](const PaintSite &site)
                    {
                        Paint paint = cloth(site);
                        // 0.34 is the v of the hood's rim. Multiplying by mLength turns the share
                        // into a distance, so the worn, lighter strip is 12 mm wide whatever the
                        // hood's length.
                        const f32 rim = std::fabs(site.v - 0.34f) * site.mLength;
                        paint.mColour *= 1 + 0.4f * SmoothStep(0.012f, 0.004f, rim);
                        const f32 stitch = std::fabs(site.v * site.mLength - 0.34f * site.mLength - 0.026f);
                        // A line of stitches 26 mm from the rim: 7 mm of thread in every 12 mm.
                        const bool isStitch = stitch < 0.0013f && std::fmod(site.mAcross, 0.012f) < 0.007f;
                        paint.mColour *= isStitch ? 1.5f : 1;
                        const f32 crest = std::fabs(site.mPlace.x);
                        // The dark seam along the middle belongs on top, so surfaces that face
                        // downwards (normal y of 0.2 or more) are left out.
                        paint.mColour *= site.mNormal.y < 0.2f ? 1 - 0.45f * SmoothStep(0.003f, 0.001f, crest) : 1;
                        return paint;
                    },
                    .mTexelScale = 1.15f * texelScale,
                    .mVariants = variants});
    };
    addHood(kCapeColour, 1, kHooded);
    // In team games players wear their team's colour over the cape.
    Surface tabard = cape;
    // Runs the cape's own shape first and then lifts the result by 9 mm. The tabard thus follows
    // each fold of the cape instead of cutting through it.
    tabard.mShape = [shape = cape.mShape](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        constexpr f32 kAbove = 0.009f; // metres
        if (shape)
        {
            shape(u, v, outwards, place);
        }
        place += outwards * kAbove;
    };
    for (u32 team = 0; team < std::size(kTeamColours); ++team)
    {
        // One bit per team. kFirstTeamVariant plus the number of teams must not exceed 32, or the
        // shift would leave the mask.
        const u32 variant = 1u << (kFirstTeamVariant + team);
        addHood(kTeamColours[team], 0.5f, variant);
        // The same bones and sharpness as the cape, so that both bend alike and the cape doesn't
        // come through.
        figure.Add(
            {.mSurface = tabard,
             .mSegments = 24,
             .mRows = 6,
             .mSkin = {{kChest, kNeck, kCollar, 11, kUpperArm, 12, kCape}, 4},
             .mPaint = Cloth({.mColour = kTeamColours[team], .mFolds = 1, .mHem = 0.022f, .mFoldsRunDown = true}),
             .mTexelScale = 0.5f,
             .mVariants = variant});
    }
    AddBelt(figure, body);
    // The pack's straps, over the cape.
    for (const bool isRight : {false, true})
    {
        // The path is written for one side; 1 - u mirrors it for the other, since u = 0 is the
        // back and 0.5 the front.
        const auto at = [&](f32 u, f32 v) { return Vector2{isRight ? 1 - u : u, v}; };
        // Starts low on the back, climbs to v = 0.27 on the shoulder and runs down in front almost
        // to the cape's hem. The skin is the cape's again, so the strap stays on it when the arms
        // move.
        figure.Add({.mSurface = StrapOn(cape,
                                        {at(0.07f, 0.72f),
                                         at(0.1f, 0.45f),
                                         at(0.16f, 0.3f),
                                         at(0.24f, 0.27f),
                                         at(0.32f, 0.31f),
                                         at(0.38f, 0.46f),
                                         at(0.405f, 0.7f),
                                         at(0.4f, 0.98f)},
                                        0.02f,
                                        0.005f,
                                        0.004f),
                    .mSegments = 4,
                    .mRows = 12,
                    .mSkin = {{kChest, kNeck, kCollar, 11, kUpperArm, 12, kCape}, 4},
                    .mPaint = Leather({.mColour = kLeather, .mSeam = 0})});
    }
}

static void AddHats(Figure &figure)
{
    const BodyPlan &plan = figure.GetPlan();
    // Wear of 0.2 gives a dent of about 5 mm and a brim that is bent by 2.4 mm at most.
    figure.Add({.mSurface = KettleHelmet(plan, 0.2f),
                .mSegments = 22,
                .mRows = 11,
                .mSkin = {{kHead}},
                .mPaint = Metal({.mColour = 0x43463f, .mRust = 0.2f}),
                .mLining = 4,
                .mVariants = kHelmeted});
    figure.Add({.mSurface = FieldCap(plan),
                .mSegments = 16,
                .mRows = 8,
                .mSkin = {{kHead}},
                .mPaint = Cloth({.mColour = kCoatColour, .mFolds = 1, .mHem = 0}),
                .mLining = 4,
                .mVariants = kCapped});
    // A part of its own because it is leather; it shares the cap's bone and variant, so the two
    // belong together.
    figure.Add({.mSurface = CapPeak(plan),
                .mSegments = 8,
                .mRows = 2,
                .mSkin = {{kHead}},
                .mPaint = Leather({.mColour = 0x2c2520, .mSeam = 0}),
                .mLining = 3,
                .mVariants = kCapped});
}

Figure MakeSoldier()
{
    Figure figure(GetBodyPlan(Build::Soldier));
    AddLegs(figure);
    AddArms(figure);
    AddClothes(figure);
    // One less than a power of two sets all lower bits: if the first team variant were 6, this
    // would be 63, variants 0 to 5. With the loop below, each of these variants gets exactly one
    // scarf.
    AddScarf(figure, kScarfColour, (1u << kFirstTeamVariant) - 1);
    for (u32 team = 0; team < std::size(kTeamColours); ++team)
    {
        AddScarf(figure, kTeamColours[team], 1u << (kFirstTeamVariant + team));
    }
    // Has no mVariants, like the legs, arms and coat: the head is the same part whatever covers
    // it.
    figure.Add({.mSurface = MakeHead(),
                .mSegments = 20,
                .mRows = 16,
                .mSkin = {{kNeck, kHead}, 6},
                .mPaint = PaintFace,
                .mTexelScale = 1.3f});
    AddEyes(figure);
    AddPack(figure);
    AddHats(figure);
    return figure;
}
}
