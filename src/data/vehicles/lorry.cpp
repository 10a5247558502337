// A three-ton lorry: a cab for two, a bed with benches for six, and hoops for a cover.

#include "data/level/plan.h"
#include "data/people/figure_files.h"
#include "data/textures/noise.h"
#include "data/vehicles/vehicle_shapes.h"
#include "data/vehicles/vehicles.h"

#include <cmath>

namespace Kovra
{
namespace
{
// The values are indices into the bone list that WriteLorry passes along with the mesh, so their
// order has to agree with the order in which GetCarBones returns the bones. A change here without
// one there would make panels follow the wrong bone.
enum Bone : u8
{
    Body,
    FrontLeft,
    FrontRight,
    RearLeft,
    RearRight,
    SteeringWheel,
    LeftDoor,
    RightDoor,
    BoneCount,
};

// Metres: to the side, up, and forwards from the middle between the axles.
constexpr f32 kWheel = 0.46f;
// The axles lie equally far from the origin, so the wheelbase is 3.44 m. kTrack is half of the
// track: the wheels stand at -0.87 and 0.87.
constexpr f32 kFrontAxle = 1.72f, kRearAxle = -1.72f, kTrack = 0.87f;
// Heights are measured from the ground, and kCabSide is half of the cab's width. The cab's back at
// 0.12 and the bed's front at 0.02 leave a gap of 0.1 m between the two.
constexpr f32 kFloor = 0.86f, kRoof = 2.2f, kCabBack = 0.12f, kCabFront = 1.08f, kCabSide = 0.96f;
constexpr f32 kSill = 1.5f; // of the windows
constexpr f32 kNose = 2.36f;
// kBed is the height of the upper face of the bed's floor. The bed is 3 m long, and its side walls
// rise 0.64 m above the floor, from 1.14 to 1.78.
constexpr f32 kBed = 1.14f, kBedSide = 1.06f, kBedFront = 0.02f, kBedBack = -2.98f, kBedTop = 1.78f;
// Only the right door's hinge is given. It is the same point as the first corner of the window
// frame in AddDoor; if one moves without the other, the door turns about a line beside its own
// front edge.
constexpr Vector3 kHinge = At(kCabSide - 0.02f, kCabFront - 0.04f, kSill);
// Left of the middle, in line with Seat0 at -0.45. The steering wheel's mesh, its bone and the
// still column in AddCab all start from this point.
constexpr Vector3 kWheelHub = At(-0.45f, 0.83f, 1.42f); // of the steering wheel
constexpr Vector3 kColumn = At(0, 0.27f, -0.3f);        // direction of the steering column

// Builds the lorry's panels piece by piece. Each Add method appends to the inherited mMesh, after
// Use has chosen the coat and the bone for the panels that follow. Parts that occur on both sides
// are mostly built on the right, where x is positive, and then copied by Mirror. Make runs the
// methods once and returns the mesh; a second call on the same object would add each part again.
class Lorry : VehicleMaker
{
public:
    // The flag comes back as mIsWreck. A wreck has burnt wheels and lacks the tailboard, the upper
    // side boards, the bench seats, the cover, the mirror's glass and the spade, and Make crumples
    // it at the end.
    explicit Lorry(bool isWreck) : VehicleMaker(isWreck) {}

    PanelMesh Make();

private:
    void AddFrame();
    void AddWheels();
    void AddNose();
    void AddWings();
    void AddCab();
    void AddDoor();
    void AddBed();
    void AddHoops();
    void AddGear();
};
}

void Lorry::AddFrame()
{
    Use(Coat::Iron);
    // The two rails fall slightly towards the front, from 0.76 to 0.72 m. The cross members below
    // lie at the mean height, 0.74, and end in the middle of the rails.
    for (const f32 side : {-0.4f, 0.4f})
    {
        mMesh.AddBar(At(side, -2.9f, 0.76f), At(side, 2.5f, 0.72f), 0.07f, 0.16f);
    }
    for (const f32 ahead : {-2.6f, -0.9f, 0.6f, 2.1f})
    {
        mMesh.AddBar(At(-0.4f, ahead, 0.74f), At(0.4f, ahead, 0.74f), 0.08f, 0.1f);
    }
    for (const f32 axle : {kFrontAxle, kRearAxle})
    {
        mMesh.AddPipe({At(-kTrack, axle, kWheel), At(kTrack, axle, kWheel)}, 0.055f);
        for (const f32 side : {-0.46f, 0.46f}) // leaf springs
        {
            // Each spring is two bars that sag from 0.64 m at the ends to 0.55 above the axle. The
            // 0.09 over the axle's middle leaves room for the axle's own radius of 0.055 and half
            // the thickness of the spring.
            mMesh.AddBar(At(side, axle - 0.6f, 0.64f), At(side, axle, kWheel + 0.09f), 0.07f, 0.05f);
            mMesh.AddBar(At(side, axle, kWheel + 0.09f), At(side, axle + 0.6f, 0.64f), 0.07f, 0.05f);
        }
    }
    // The differential, turned about the axle's direction. The pairs are radius and distance along
    // the axis; the profile begins and ends with radius 0, so the body is closed at both ends.
    mMesh.AddTurned(
        At(0, kRearAxle, kWheel), {1, 0, 0}, {{0, -0.2f}, {0.13f, -0.12f}, {0.17f, 0}, {0.13f, 0.12f}, {0, 0.2f}}, 10);
    // The drive shaft climbs from the axle's height, 0.46, to 0.72 m, and ends between the rails.
    mMesh.AddPipe({At(0, kRearAxle, kWheel), At(0, 0.7f, 0.72f)}, 0.04f);
    // The exhaust ends in front of the left rear wheel.
    mMesh.AddPipe({At(0.2f, 1.2f, 0.68f), At(0.15f, 0.4f, 0.52f), At(-0.25f, -0.3f, 0.5f)}, 0.03f);
    // The silencer is a thicker pipe that starts exactly where the last one ended, and the outlet
    // goes on from its other end. Move these points together, or the exhaust falls apart.
    mMesh.AddPipe({At(-0.25f, -0.3f, 0.5f), At(-0.3f, -0.75f, 0.5f)}, 0.09f, 8);
    // The last point is the open end of the exhaust. GetLocators places kExhaustLocator 2 cm
    // beyond it, so the two have to move together.
    mMesh.AddPipe({At(-0.3f, -0.75f, 0.5f), At(-0.6f, -1, 0.5f), At(-1, -1.08f, 0.47f)}, 0.03f);
    // Bumper
    Use(Coat::Paint);
    mMesh.AddBar(At(-1, 2.62f, 0.62f), At(1, 2.62f, 0.62f), 0.05f, 0.19f);
    for (const f32 side : {-0.4f, 0.4f})
    {
        // The brackets start inside the rails, which reach 2.5, and end just inside the bumper at
        // 2.62, so neither joint shows a gap.
        mMesh.AddBar(At(side, 2.4f, 0.68f), At(side, 2.61f, 0.64f), 0.07f, 0.12f);
    }
}

void Lorry::AddWheels()
{
    // The qualifier is needed: inside the class the name AddWheels finds this method, which takes
    // no arguments, and hides the function of the namespace. One call makes both wheels of an axle
    // from the hub on the right and the two bones.
    Kovra::AddWheels(mMesh,
                     {.mHub = At(kTrack, kFrontAxle, kWheel),
                      .mIsBurnt = mIsWreck,
                      .mLeftBone = FrontLeft,
                      .mRightBone = FrontRight});
    // The rear wheels are twins, which is why the mudguards in AddBed reach inwards as far as 0.5
    // m.
    Kovra::AddWheels(mMesh,
                     {.mHub = At(kTrack, kRearAxle, kWheel),
                      .mIsTwin = true,
                      .mIsBurnt = mIsWreck,
                      .mLeftBone = RearLeft,
                      .mRightBone = RearRight});
}

/// Returns a section of the bonnet, between radiator and windscreen: half widths and heights.
static std::vector<Vector3> GetBonnetSection(f32 ahead)
{
    // 0 at the radiator and 1 at the cab, with a soft start and end. Half way, at 1.72, it is 0.5,
    // which gives a half width of 0.53, a height of 1.525 and a corner radius of 0.19.
    const f32 back = SmoothStep(kNose, kCabFront, ahead);
    const f32 width = BlendValue(0.4f, 0.66f, back), top = BlendValue(1.47f, 1.58f, back);
    const f32 round = BlendValue(0.16f, 0.22f, back);
    std::vector<Vector3> section = {At(width, ahead, 0.84f), At(width, ahead, 1.1f), At(width, ahead, top - round)};
    // A quarter circle for the upper edge. Step 0 would repeat the last point of the side, so the
    // loop starts at 1. The extra 0.012 per step lets the arc climb towards the middle: at the
    // radiator, step 4 lies 0.24 m from the middle and 1.518 m high, just under the middle point
    // at 1.54.
    for (i32 step = 1; step <= 4; ++step)
    {
        const f32 angle = kPi / 2 * static_cast<f32>(step) / 4;
        section.push_back(At(width - round * (1 - std::cos(angle)),
                             ahead,
                             top - round * (1 - std::sin(angle)) + 0.012f * static_cast<f32>(step)));
    }
    // The point on the centre line comes last in the right half, so AddOtherHalf can go on from
    // there to the left. The number of points doesn't depend on ahead, and AddSkin relies on that
    // when it joins one section to the next.
    section.push_back(At(0, ahead, top + 0.07f));
    AddOtherHalf(section);
    return section;
}

void Lorry::AddNose()
{
    Use(Coat::Paint);
    std::vector<std::vector<Vector3>> sections;
    // From front to back. The bonnet starts 0.08 m behind the nose, where the radiator's shell,
    // whose last ring lies at kNose - 0.1, covers its front edge.
    for (const f32 ahead : {kNose - 0.08f, 2.0f, 1.7f, 1.4f, kCabFront})
    {
        sections.push_back(GetBonnetSection(ahead));
    }
    mMesh.AddSkin(sections, false);
    // The radiator's shell, slightly larger and with a round edge.
    sections.clear();
    // For each ring, x is a shift forwards and y a shift outwards. The rings start inside the
    // opening, come forwards around the rim, which is furthest ahead at 0.03, and run back over
    // the outside of the bonnet.
    for (const Vector2 &ring : {Vector2{-0.05f, -0.045f},
                                {0.02f, -0.035f},
                                {0.03f, -0.005f},
                                {0.012f, 0.02f},
                                {-0.03f, 0.024f},
                                {-0.1f, 0.012f}})
    {
        // Each ring starts from an unchanged section, since the shifts are measured from the
        // bonnet's outline and not from the ring before.
        std::vector<Vector3> section = GetBonnetSection(kNose);
        for (Vector3 &place : section)
        {
            // Points away from the middle of the radiator at a height of 1.15 m; y grows
            // downwards, hence the plus. The top point at 1.54 moves straight up, a point at 1.15
            // straight to the side. With z at 0 the shift stays within the section's plane.
            const Vector3 out = Normalised(Vector3{place.x, place.y + 1.15f, 0});
            place += out * ring.y;
            place.z += ring.x;
        }
        sections.push_back(section);
    }
    mMesh.AddSkin(sections, false);
    mMesh.AddBar(At(-0.4f, kNose - 0.02f, 0.86f), At(0.4f, kNose - 0.02f, 0.86f), 0.08f, 0.09f);
    Use(Coat::Iron);
    // Closes the opening 0.09 m behind the nose. The bars of the grille stand 0.05 m in front of
    // it, so there is some depth between them.
    AddFront(mMesh, At(0, kNose - 0.09f, 0.84f), GetBonnetSection(kNose - 0.09f));
    // The third argument marks the panels that follow as small. Such panels get fewer texels and
    // are left out of the collision solid and of the mesh for distant views, so it must not be set
    // for parts that shape the outline.
    Use(Coat::Iron, Body, true);
    // Thirteen bars, 0.056 m apart, reach 0.336 m to each side and so stay within the half width
    // of 0.4. Their upper ends follow the round top of the radiator: 1.49 m in the middle, about
    // 1.42 at the outermost bars.
    for (i32 bar = -6; bar <= 6; ++bar)
    {
        const f32 side = 0.056f * static_cast<f32>(bar);
        mMesh.AddBar(
            At(side, kNose - 0.04f, 0.88f), At(side, kNose - 0.04f, 1.49f - 0.6f * side * side), 0.016f, 0.03f);
    }
    // Louvres, hinge and catches.
    Use(Coat::Paint, Body, true);
    for (const f32 side : {-1.0f, 1.0f})
    {
        for (i32 slot = 0; slot < 9; ++slot)
        {
            const f32 ahead = 1.32f + 0.085f * static_cast<f32>(slot);
            // The same blend as in GetBonnetSection, plus 4 mm, so that the louvres stay just
            // outside the bonnet's side while it narrows towards the front. If the widths change
            // there, they have to change here.
            const f32 width = BlendValue(0.4f, 0.66f, SmoothStep(kNose, kCabFront, ahead)) + 0.004f;
            mMesh.AddBar(At(side * width, ahead, 1.02f), At(side * width, ahead + 0.02f, 1.22f), 0.012f, 0.04f);
        }
    }
    // The hinge runs along the ridge of the bonnet, 5 to 10 mm above it: the ridge is 1.65 m high
    // at the cab and 1.54 at the radiator.
    mMesh.AddBar(At(0, kCabFront, 1.655f), At(0, kNose - 0.05f, 1.55f), 0.025f, 0.014f);
    // The radiator's cap. Its profile starts at full radius and so has no bottom, but that end is
    // sunk into the shell.
    mMesh.AddTurned(
        At(0, kNose - 0.03f, 1.56f), kWorldUp, {{0.045f, -0.03f}, {0.045f, 0.03f}, {0.03f, 0.045f}, {0, 0.05f}}, 10);
    // Lamps
    for (const f32 side : {-0.68f, 0.68f})
    {
        const Vector3 lamp = At(side, 2.14f, 1.24f);
        Use(Coat::Paint);
        // The housing starts in a point at the back and ends in an open rim with a radius of
        // 0.108. The glass below closes it: it begins with 0.11 a little behind that rim, so no
        // gap shows between the two.
        mMesh.AddTurned(lamp,
                        {0, 0, 1},
                        {{0, -0.15f}, {0.06f, -0.13f}, {0.1f, -0.06f}, {0.118f, 0}, {0.122f, 0.03f}, {0.108f, 0.035f}},
                        14);
        // The stalk ends at a height of 1.0 m, about 0.1 below the wing's surface at that place,
        // so it seems to stand on the wing.
        mMesh.AddPipe({lamp + kWorldDown * 0.1f, At(side * 0.96f, 2.1f, 1.0f)}, 0.022f);
        Use(Coat::Glass);
        mMesh.AddTurned(lamp, {0, 0, 1}, {{0.11f, 0.022f}, {0.07f, 0.038f}, {0, 0.046f}}, 14);
    }
}

void Lorry::AddWings()
{
    // The wing's path: forwards, up.
    constexpr Vector2 kPath[] = {{2.45f, 0.74f},
                                 {2.42f, 0.9f},
                                 {2.32f, 1.02f},
                                 {2.12f, 1.1f},
                                 {1.85f, 1.115f},
                                 {1.55f, 1.09f},
                                 {1.3f, 0.99f},
                                 {1.12f, 0.83f},
                                 {1.0f, 0.66f},
                                 {0.9f, 0.575f},
                                 {0.75f, 0.55f},
                                 {0.1f, 0.55f}};
    // Distance from the middle and height relative to the path, from the outer lip to the edge at
    // the frame. The function given to AddWing is 1 ahead of 1.1 and falls to 0.5 behind 0.85.
    constexpr Vector2 kAcross[] = {
        {1.035f, -0.11f}, {1.01f, -0.05f}, {0.95f, -0.012f}, {0.82f, 0.01f}, {0.62f, 0.012f}, {0.44f, -0.01f}};
    Use(Coat::Paint);
    // The count has to be taken before the first panel of the right side. Mirror copies whatever
    // was added since, so a part added earlier stays single and one added later is doubled.
    const u32 first = mMesh.GetCount();
    // The wing runs into the running board, which is flatter.
    AddWing(mMesh, kPath, kAcross, 0.012f, [](f32 ahead) { return 1 - 0.5f * SmoothStep(1.1f, 0.85f, ahead); });
    // Between wing and frame.
    mMesh.AddPanel({At(0.45f, 2.4f, 0.72f), At(0.45f, 1.05f, 0.72f), At(0.45f, 1.2f, 1.1f), At(0.45f, 2.3f, 1.05f)},
                   {1, 0, 0});
    // Fills the space between the running board at 0.55 m and the cab's floor at 0.86.
    mMesh.AddPanel({At(0.45f, 0.9f, 0.55f), At(0.45f, 0.1f, 0.55f), At(0.45f, 0.1f, kFloor), At(0.45f, 0.9f, kFloor)},
                   {1, 0, 0});
    mMesh.Mirror(first, Body);
}

// Builds the right door on its own bone and mirrors it onto the left door's bone. No panel of the
// doors belongs to Body, so both can swing while the cab stands still.
void Lorry::AddDoor()
{
    const u32 first = mMesh.GetCount();
    Use(Coat::Paint, RightDoor);
    constexpr f32 kFront = kCabFront - 0.04f, kBack = kCabBack + 0.07f;
    std::vector<std::vector<Vector3>> sections;
    // Three upright sections make two panels along the door. Each goes from the window's sill down
    // to 2 cm above the cab's floor and bulges up to 26 mm outwards on the way, so the door isn't
    // a plain board.
    for (const f32 ahead : {kFront, (kFront + kBack) / 2, kBack})
    {
        sections.push_back({At(kCabSide, ahead, kSill),
                            At(kCabSide + 0.022f, ahead, kSill - 0.06f),
                            At(kCabSide + 0.026f, ahead, 1.2f),
                            At(kCabSide + 0.01f, ahead, kFloor + 0.02f)});
    }
    mMesh.AddSheet(sections, 0.035f);
    // The window frame.
    const Vector3 corners[] = {At(kCabSide - 0.02f, kFront, kSill),
                               At(kCabSide - 0.07f, kFront - 0.14f, kRoof - 0.13f),
                               At(kCabSide - 0.07f, kBack, kRoof - 0.13f),
                               At(kCabSide - 0.02f, kBack, kSill)};
    // Three bars join four corners. The fourth side of the window needs none, because the upper
    // edge of the door's sheet already runs there.
    for (u32 i = 0; i < 3; ++i)
    {
        mMesh.AddBar(corners[i], corners[i + 1], 0.035f, 0.04f);
    }
    Use(Coat::Iron, RightDoor, true);
    // The handle sits near the rear edge, since the door is hinged at the front.
    mMesh.AddPipe({At(kCabSide + 0.03f, kBack + 0.16f, 1.33f),
                   At(kCabSide + 0.06f, kBack + 0.15f, 1.33f),
                   At(kCabSide + 0.06f, kBack + 0.04f, 1.33f)},
                  0.011f);
    for (const f32 height : {1.0f, 1.4f})
    {
        mMesh.AddPipe({At(kCabSide + 0.012f, kFront + 0.01f, height - 0.05f),
                       At(kCabSide + 0.012f, kFront + 0.01f, height + 0.05f)},
                      0.016f);
    }
    mMesh.Mirror(first, LeftDoor);
}

// Works in two stages: first the right half, which Mirror copies, then the parts that lie on the
// centre line or span the whole cab. Boxes are given as ranges in x, y and z. As y grows
// downwards, heights appear negated with the larger one first: the sill from 0.76 to 0.86 m is
// {-0.86, -0.76}.
void Lorry::AddCab()
{
    Use(Coat::Paint);
    const u32 first = mMesh.GetCount();
    // Sill, pillars, scuttle.
    mMesh.AddBox({{0.3f, kCabSide}, {-kFloor, -kFloor + 0.1f}, {kCabBack, kCabFront + 0.05f}});
    mMesh.AddBar(
        At(kCabSide - 0.03f, kCabBack + 0.03f, kFloor), At(kCabSide - 0.03f, kCabBack + 0.03f, kSill), 0.06f, 0.07f);
    mMesh.AddBar(At(kCabSide - 0.03f, kCabBack + 0.03f, kSill),
                 At(kCabSide - 0.08f, kCabBack + 0.03f, kRoof - 0.08f),
                 0.06f,
                 0.07f);
    mMesh.AddBar(
        At(kCabSide - 0.05f, kCabFront, kSill), At(kCabSide - 0.1f, kCabFront - 0.15f, kRoof - 0.08f), 0.05f, 0.05f);
    // The scuttle widens from the bonnet to the cab. Its front edge reaches 0.14 m into the end of
    // the bonnet, so the two overlap and nothing shows between them.
    mMesh.AddSkin({{At(0.64f, kCabFront + 0.14f, 0.84f),
                    At(0.665f, kCabFront + 0.14f, 1.36f),
                    At(0.5f, kCabFront + 0.12f, 1.62f),
                    At(0, kCabFront + 0.12f, 1.66f)},
                   {At(kCabSide, kCabFront, 0.84f),
                    At(kCabSide, kCabFront, 1.36f),
                    At(kCabSide - 0.05f, kCabFront, kSill + 0.02f),
                    At(0, kCabFront, kSill + 0.12f)}},
                  false);
    mMesh.AddBar(At(0, kCabFront, kSill + 0.08f), At(kCabSide - 0.04f, kCabFront, kSill + 0.02f), 0.05f, 0.1f);
    mMesh.AddBar(
        At(0, kCabFront - 0.16f, kRoof - 0.1f), At(kCabSide - 0.1f, kCabFront - 0.16f, kRoof - 0.1f), 0.05f, 0.06f);
    // The cab's back wall, with a window.
    constexpr f32 kWindow = 0.36f, kLow = 1.56f, kHigh = 1.92f;
    // Three boxes leave a hole for the window: one below it, one beside it and one above. The
    // first and the last start at the middle and meet their mirrored copies there, while the one
    // beside starts at 0.36, so the window is 0.72 m wide and 0.36 high.
    mMesh.AddBox({{0, kCabSide - 0.02f}, {-kLow, -kFloor}, {kCabBack, kCabBack + 0.03f}});
    mMesh.AddBox({{kWindow, kCabSide - 0.06f}, {-kHigh, -kLow}, {kCabBack, kCabBack + 0.03f}});
    mMesh.AddBox({{0, kCabSide - 0.06f}, {-kRoof + 0.2f, -kHigh}, {kCabBack, kCabBack + 0.03f}});
    // This has to come before the middle pillar, the roof and the seats. Mirrored too, they would
    // lie twice in the same place.
    mMesh.Mirror(first, Body);
    mMesh.AddBar(At(0, kCabFront, kSill + 0.1f), At(0, kCabFront - 0.16f, kRoof - 0.1f), 0.035f, 0.035f);
    // The roof has round edges and extends over the windscreen.
    std::vector<std::vector<Vector3>> sections;
    for (const Vector2 &rib : {Vector2{kCabFront + 0.0f, -0.045f},
                               {kCabFront - 0.1f, -0.012f},
                               {kCabFront - 0.3f, 0.02f},
                               {0.5f, 0.03f},
                               {kCabBack + 0.12f, 0.01f},
                               {kCabBack - 0.01f, -0.07f}})
    {
        std::vector<Vector3> &section = sections.emplace_back();
        for (i32 step = -5; step <= 5; ++step)
        {
            const f32 share = static_cast<f32>(step) / 5;
            // The first term is a gentle crown, the second bends only the outer edges down. At a
            // share of 0.6 the drop is about 0.019 m, at 1 it is 0.125. The ninth power is odd, so
            // without fabs the left edge would bend upwards.
            const f32 drop = 0.05f * share * share + 0.075f * std::pow(std::fabs(share), 9.0f);
            section.push_back(At(0.925f * share, rib.x, kRoof + rib.y - drop));
        }
        // Turns the points to run from right to left, as in the bonnet's sections, which are also
        // listed from front to back. The order of the points decides which way the panels face.
        std::reverse(section.begin(), section.end());
    }
    mMesh.AddSheet(sections, 0.02f);
    const std::vector<Vector3> rear = sections.back();
    // The rear edge of the roof is curved, but the back wall ends flat at 2.0 m. These panels hang
    // from each pair of roof points down to 1.99, so they overlap the wall by 1 cm.
    for (size_t i = 0; i + 1 < rear.size(); ++i)
    {
        const auto below = [](const Vector3 &place) { return At(place.x, kCabBack, kRoof - 0.21f); };
        mMesh.AddPanel({rear[i], rear[i + 1], below(rear[i + 1]), below(rear[i])}, {0, 0, -1});
    }
    // Inside
    Use(Coat::Leather);
    mMesh.AddBox({{-0.86f, 0.86f}, {-1.3f, -1.14f}, {kCabBack + 0.06f, 0.6f}});
    mMesh.AddBox({{-0.86f, 0.86f}, {-1.72f, -1.3f}, {kCabBack + 0.04f, kCabBack + 0.15f}});
    Use(Coat::Iron);
    mMesh.AddBox({{-0.86f, 0.86f}, {-1.14f, -kFloor}, {kCabBack + 0.08f, 0.56f}});
    mMesh.AddBox({{-0.9f, 0.9f}, {-1.56f, -1.36f}, {kCabFront - 0.12f, kCabFront - 0.02f}});
    // Takes the hub apart again: z is the distance ahead and -y the height. The column belongs to
    // Body and stays still while the steering wheel turns on its own bone.
    mMesh.AddPipe({At(kWheelHub.x, kWheelHub.z, -kWheelHub.y), At(kWheelHub.x, kCabFront + 0.05f, 1.12f)}, 0.02f);
    Use(Coat::Iron, SteeringWheel);
    // Hub and column are the same values that WriteLorry gives to GetCarBones, so the rim turns
    // about its own middle.
    AddSteeringWheel(mMesh,
                     {.mHub = kWheelHub,
                      .mColumn = kColumn,
                      .mRadius = 0.21f,
                      .mRim = 0.014f,
                      .mSpoke = 0.009f,
                      .mSpokes = 4,
                      .mFirstSpoke = 2});
}

void Lorry::AddBed()
{
    Use(Coat::Wood);
    constexpr f32 kBoard = 0.035f;
    mMesh.AddBox({{-kBedSide, kBedSide}, {-kBed, -kBed + 0.05f}, {kBedBack, kBedFront}});
    mMesh.AddBox({{-kBedSide, kBedSide}, {-kBedTop, -kBed}, {kBedFront - kBoard, kBedFront}});
    if (!mIsWreck)
    {
        // The tailboard hangs down, because people get on and off there.
        mMesh.AddBox(
            {{-kBedSide, kBedSide}, {-kBed + 0.04f, -kBed + 0.6f}, {kBedBack - kBoard - 0.02f, kBedBack - 0.02f}});
    }
    // The floor, the front wall and the tailboard span the whole width and are already in the
    // mesh. From here on only the right side is built.
    const u32 first = mMesh.GetCount();
    // A float, so that board / kBoards is a fraction. The four boards are 0.16 m high each, less a
    // gap of 12 mm: the lowest goes from 1.14 to 1.288.
    constexpr f32 kBoards = 4;
    for (f32 board = 0; board < kBoards; ++board)
    {
        const f32 low = BlendValue(kBed, kBedTop, board / kBoards),
                  high = BlendValue(kBed, kBedTop, (board + 1) / kBoards);
        // A wreck keeps the two lower boards, which end at about 1.45 m.
        if (!mIsWreck || board < 2)
        {
            mMesh.AddBox({{kBedSide - kBoard, kBedSide}, {-high + 0.012f, -low}, {kBedBack, kBedFront - kBoard}});
        }
    }
    if (!mIsWreck) // a bench
    {
        mMesh.AddBox({{kBedSide - 0.57f, kBedSide - kBoard},
                      {-kBed - 0.45f, -kBed - 0.41f},
                      {kBedBack + 0.08f, kBedFront - 0.08f}});
    }
    Use(Coat::Iron);
    // The first and the last place are also those of the hoops in AddHoops, so each hoop rises
    // from a post. The inner bar is the bench's leg; it ends at 1.55 m, the underside of the seat.
    for (const f32 ahead : {kBedBack + 0.05f, -1.98f, -0.98f, kBedFront - 0.09f})
    {
        mMesh.AddBar(
            At(kBedSide + 0.015f, ahead, kBed - 0.06f), At(kBedSide + 0.015f, ahead, kBedTop + 0.02f), 0.03f, 0.06f);
        mMesh.AddBar(At(kBedSide - 0.4f, ahead, kBed), At(kBedSide - 0.4f, ahead, kBed + 0.41f), 0.03f, 0.03f);
    }
    // Mudguards of the twin wheels.
    Use(Coat::Paint);
    std::vector<std::vector<Vector3>> sections;
    for (i32 step = 0; step <= 6; ++step)
    {
        // From about 22 to 158 degrees, from behind the axle over the top to the front. The radius
        // of 0.6 leaves 0.14 m around the wheel, and the highest point, 1.06 m, stays below the
        // bed's floor, whose underside is at 1.09.
        const f32 angle = kPi * (0.12f + 0.76f * static_cast<f32>(step) / 6);
        const f32 ahead = kRearAxle - std::cos(angle) * 0.6f, height = kWheel + 0.6f * std::sin(angle);
        sections.push_back({At(0.5f, ahead, height), At(1.03f, ahead, height)});
    }
    mMesh.AddSheet(sections, 0.01f);
    mMesh.Mirror(first, Body);
    Use(Coat::Iron);
    // The cross beams go from side to side, so they are added after Mirror. Use is needed again
    // because the mudguards left the coat at Paint.
    for (const f32 ahead : {-2.6f, -1.9f, -1.2f, -0.4f})
    {
        mMesh.AddBar(At(-kBedSide, ahead, kBed - 0.1f), At(kBedSide, ahead, kBed - 0.1f), 0.07f, 0.1f);
    }
}

static f32 GetHoopRise(f32 angle)
{
    // A power below 1 makes the arch fuller than a circle: at 30 degrees the sine is 0.5 and the
    // result about 0.61. The clamp matters at the end of the arch, where the rounded kPi gives a
    // tiny negative sine, and pow of a negative number with this exponent is not a number.
    return std::pow(ClampToUnit(std::sin(angle)), 0.72f);
}

void Lorry::AddHoops()
{
    Use(Coat::Iron);
    constexpr f32 kLow = 2.36f, kTop = 2.93f;
    for (const f32 ahead : {kBedBack + 0.05f, kBedFront - 0.09f}) // those between would bar the view on rides
    {
        // Each leg starts 0.3 m below the top of the side wall and climbs straight up to kLow,
        // where the arch begins. At step 2, or 30 degrees, the arch is 0.91 m from the middle and
        // about 2.71 high.
        std::vector<Vector3> hoop = {At(kBedSide - 0.01f, ahead, kBedTop - 0.3f)};
        for (i32 step = 0; step <= 12; ++step)
        {
            const f32 angle = kPi * static_cast<f32>(step) / 12;
            const f32 side = std::cos(angle), up = GetHoopRise(angle);
            hoop.push_back(At((kBedSide - 0.01f) * side, ahead, BlendValue(kLow, kTop, up)));
        }
        hoop.push_back(At(-kBedSide + 0.01f, ahead, kBedTop - 0.3f));
        mMesh.AddPipe(hoop, 0.017f, 5);
    }
    // A burnt lorry keeps the bare hoops. Whatever is added below this line is missing from the
    // wreck.
    if (mIsWreck)
    {
        return;
    }
    // The cover, rolled up at the first hoop.
    Use(Coat::Canvas);
    std::vector<std::vector<Vector3>> sections;
    for (i32 step = 0; step <= 14; ++step)
    {
        // The roll follows the same arch, but stops 9 degrees short of either end, so it doesn't
        // run down into the legs.
        const f32 angle = kPi * (0.05f + 0.9f * static_cast<f32>(step) / 14);
        const f32 side = std::cos(angle), up = GetHoopRise(angle);
        const Vector3 middle =
            At((kBedSide - 0.03f) * side, kBedFront - 0.2f, BlendValue(kLow - 0.03f, kTop - 0.02f, up));
        // Away from a point 2 m high in the middle of the lorry. Both points are equally far
        // ahead, so the direction lies across the lorry and is perpendicular to the z axis, as the
        // circle below needs.
        const Vector3 out = Normalised(middle - At(0, kBedFront - 0.2f, 2));
        std::vector<Vector3> &section = sections.emplace_back();
        for (i32 point = 0; point < 8; ++point)
        {
            const f32 turn = 2 * kPi * static_cast<f32>(point) / 8;
            // Three folds around the roll, turned a little further at each step, and a slower
            // change of thickness along it. The radius stays between 0.055 and 0.115 m, so the
            // skin can't turn inside out.
            const f32 radius = 0.085f + 0.018f * std::sin(3 * turn + static_cast<f32>(step)) +
                               0.012f * std::sin(1.7f * static_cast<f32>(step));
            // A circle in the plane of out and the z axis, so the roll lies across the lorry along
            // the hoop.
            section.push_back(middle + (out * std::cos(turn) + Vector3{0, 0, 1} * std::sin(turn)) * radius);
        }
    }
    mMesh.AddSkin(sections, true, true);
}

void Lorry::AddGear()
{
    // The fuel tank under the cab's right side, and a toolbox on the left.
    Use(Coat::Paint);
    // The tank reaches from -1.17 to -0.33. That leaves about 0.09 m to the rear wheel, whose
    // front edge is at -1.26.
    mMesh.AddTurned(At(0.72f, -0.75f, 0.78f),
                    {0, 0, 1},
                    {{0, -0.42f}, {0.17f, -0.4f}, {0.19f, -0.36f}, {0.19f, 0.36f}, {0.17f, 0.4f}, {0, 0.42f}},
                    14);
    mMesh.AddBox({{-0.98f, -0.56f}, {-0.94f, -0.62f}, {-0.6f, -0.1f}});
    Use(Coat::Iron, Body, true);
    for (const f32 ahead : {-1.0f, -0.5f})
    {
        // The straps have a radius of 0.196 against 0.19 for the tank. Those 6 mm keep them
        // visible instead of flickering in the tank's surface.
        mMesh.AddTurned(At(0.72f, ahead, 0.78f), {0, 0, 1}, {{0.196f, -0.02f}, {0.196f, 0.02f}}, 14);
    }
    // Cans on the running board, a spade and a mirror.
    Use(Coat::Paint, Body, true);
    for (const f32 ahead : {0.3f, 0.5f})
    {
        // The cans stand from 0.56 m upwards, just above the running board at 0.55.
        mMesh.AddBox({{-1.02f, -0.68f}, {-1.0f, -0.56f}, {ahead - 0.08f, ahead + 0.08f}});
        mMesh.AddPipe(
            {At(-0.95f, ahead, 1.0f), At(-0.95f, ahead, 1.04f), At(-0.75f, ahead, 1.04f), At(-0.75f, ahead, 1.0f)},
            0.011f,
            4);
    }
    Use(Coat::Iron, Body, true);
    // One mirror, on the driver's side. The arm is there on a wreck as well; its glass is added
    // below for a whole lorry only, centred on the arm's end.
    mMesh.AddPipe({At(-kCabSide + 0.02f, kCabFront, 1.6f),
                   At(-1.2f, kCabFront + 0.06f, 1.66f),
                   At(-1.2f, kCabFront + 0.06f, 1.78f)},
                  0.01f,
                  4);
    for (const f32 side : {-0.5f, 0.5f})
    {
        mMesh.AddPipe(
            {At(side, 2.62f, 0.72f), At(side, 2.72f, 0.72f), At(side, 2.74f, 0.64f), At(side, 2.66f, 0.6f)}, 0.017f, 5);
    }
    if (!mIsWreck)
    {
        Use(Coat::Glass, Body, true);
        mMesh.AddBox({{-1.25f, -1.15f}, {-1.86f, -1.7f}, {kCabFront + 0.05f, kCabFront + 0.065f}});
        Use(Coat::Wood, Body, true);
        // The spade's handle lies outside the side wall, at 1.1 m from the middle, and its end is
        // covered by the blade that starts at the same place.
        mMesh.AddPipe({At(1.1f, -2.6f, 1.34f), At(1.1f, -1.6f, 1.34f)}, 0.016f, 5);
        Use(Coat::Iron, Body, true);
        mMesh.AddBox({{1.095f, 1.105f}, {-1.45f, -1.24f}, {-1.6f, -1.32f}});
    }
    // Mudflaps and tail lamp
    Use(Coat::Rubber);
    for (const f32 side : {-0.77f, 0.77f})
    {
        // Each flap is 0.52 m wide, hangs behind the twin wheels and ends 0.36 m above the ground.
        mMesh.AddBox({{side - 0.26f, side + 0.26f}, {-0.9f, -0.36f}, {kRearAxle - 0.66f, kRearAxle - 0.645f}});
    }
}

PanelMesh Lorry::Make()
{
    AddFrame();
    AddWheels();
    AddNose();
    AddWings();
    AddCab();
    AddDoor();
    AddBed();
    AddHoops();
    AddGear();
    // Crumple comes last, so that it bends the finished mesh as a whole. A part added after it
    // would stay straight and stick out of the dented body.
    if (mIsWreck)
    {
        Crumple(mMesh, 0.17f, 1);
    }
    return mMesh;
}

/// Returns a box that is centred from side to side.
static Bounds Across(f32 half, f32 from, f32 to, f32 back, f32 front)
{
    // The heights are negated and swapped, which keeps the smaller value first: from 0.4 to 1.14
    // becomes {-1.14, -0.4}.
    return {{-half, half}, {-to, -from}, {back, front}};
}

// A few boxes stand in for the detailed mesh: one for each axle with its wheels, the bed, the cab
// and the bonnet. On the bed, walls and benches are separate rows along the sides, so the space
// between them stays free.
static std::vector<Bounds> GetSolids()
{
    constexpr f32 kSide = 1.05f, kBack = kBedBack, kFront = 2.6f, kThick = 0.08f, kBench = 0.41f;
    std::vector<Bounds> solids = {Across(kSide, 0, 0.8f, kRearAxle - 0.46f, kRearAxle + 0.46f),
                                  Across(kSide, 0, 0.8f, kFrontAxle - 0.46f, kFrontAxle + 0.46f),
                                  Across(kSide, 0.4f, kBed, kBack, kCabBack),
                                  Across(kCabSide, 0.4f, kRoof, kCabBack, kCabFront),
                                  Across(0.9f, 0.4f, kSill, kCabFront, kFront)};
    for (const f32 side : {-1.0f, 1.0f})
    {
        // Mirrors a row by hand. For the right the range is inner to kSide, for the left the
        // negated values in reverse order: a wall with an inner edge of 0.97 becomes {-1.05,
        // -0.97} there.
        const auto addRow = [&](f32 inner, f32 height) {
            solids.push_back(
                {{side < 0 ? -kSide : inner, side < 0 ? -inner : kSide}, {-height, -kBed}, {kBack, kCabBack}});
        };
        addRow(kSide - kThick, kBedTop);
        // The bench begins 0.57 m inside the outer edge, at 0.48, and reaches 1.55 m, lower than
        // the wall beside it.
        addRow(kSide - 0.57f, kBed + kBench);
    }
    return solids;
}

// The bones and the number of seats have to agree with the model that WriteLorry writes: eight
// seats here, and the locators Seat0 to Seat7 in GetLocators. The last two door bones are -1,
// since the lorry has only two doors. The body's box ends at the cab's roof; the hoops rise above
// it.
VehicleModel GetLorryModel()
{
    return {.mName = "lorry",
            .mBody = {{-1.05f, 1.05f}, {-2.2f, 0}, {kBedBack, 2.6f}},
            .mSolids = GetSolids(),
            .mWheelRadius = kWheel,
            .mWheelBones = {FrontLeft, FrontRight, RearLeft, RearRight},
            .mSteeringWheelBone = SteeringWheel,
            .mDoorBones = {LeftDoor, RightDoor, -1, -1},
            .mSeats = 8};
}

/// Seats are located where their riders' feet stand.
static std::vector<ModelLocatorDesc> GetLocators()
{
    std::vector<ModelLocatorDesc> locators = {
        {kExhaustLocator, Body, At(-1.02f, -1.09f, 0.46f), MatrixFromDirection({-1, 0, -0.3f})},
        {kEngineLocator, Body, At(0, 1.7f, 1.35f), {}}};
    // The names are literals, so pointers to them stay valid after the function returns.
    constexpr const char *kSeats[] = {"Seat0", "Seat1", "Seat2", "Seat3", "Seat4", "Seat5", "Seat6", "Seat7"};
    for (u32 seat = 0; seat < 8; ++seat)
    {
        // Two seats in the cab. On the bed three on the left, from front to back, and three on the right.
        const bool isInCab = seat < 2;
        // Seats 0, 2, 3 and 4 are on the left, seats 1, 5, 6 and 7 on the right.
        const f32 side = seat == 1 || seat > 4 ? 1.0f : -1.0f;
        // Seats 5, 6 and 7 start again at row 0, so both benches have places at -0.5, -1.45 and
        // -2.4. For the seats in the cab the unsigned subtraction wraps around, which does no harm
        // because their row isn't used.
        const f32 row = static_cast<f32>((seat - 2) % 3);
        // In the cab the riders keep the default direction; on the bed they look across to the
        // other bench.
        locators.push_back(
            {kSeats[seat],
             Body,
             isInCab ? At(0.45f * side, 0.38f, kFloor - 0.17f) : At(side * 0.66f, -0.5f - 0.95f * row, kBed),
             isInCab ? Matrix3() : MatrixFromDirection({-side, 0, 0})});
    }
    // These face the way in which people get off.
    locators.push_back({kLeftExitLocator, Body, At(0, -1.5f, kBed), MatrixFromDirection({-1, 0, 0})});
    locators.push_back({kRightExitLocator, Body, At(0, -1.5f, kBed), MatrixFromDirection({1, 0, 0})});
    locators.push_back({kTailLocator, Body, At(0, -2.5f, kBed), MatrixFromDirection({0, 0, -1})});
    locators.push_back({kGunnerLocator, Body, At(0, -1.75f, kBed), {}});
    return locators;
}

void WriteLorry(FigureWriter &writer)
{
    // Two separate makers, because the missing parts of a wreck are decided while it is built and
    // can't be derived from the whole mesh.
    PanelMesh whole = Lorry(false).Make(), burnt = Lorry(true).Make();
    // These places, slightly further out than the hubs at kTrack, only tell the painter where mud
    // comes from and are handed to the wreck. The bones use kTrack.
    const std::vector<Vector3> wheels = GetWheelPlaces(0.9f, kFrontAxle, kRearAxle, kWheel);
    // The file holds a pointer to the local mesh, and WritePanels writes smoothed normals into it.
    // The mesh therefore has to live until the call returns and can't be const.
    WritePanels(
        writer,
        {.mName = "lorry",
         .mMesh = &whole,
         .mBones = GetCarBones(GetWheelPlaces(kTrack, kFrontAxle, kRearAxle, kWheel), kWheelHub, kColumn, {kHinge}),
         .mLocators = GetLocators(),
         .mWheels = wheels});
    WriteWreck(writer, "lorry_wreck", burnt, At(0, 1.7f, 1.2f), wheels, GetLocators());
}
}
