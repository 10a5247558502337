// An open car for four, with its roof folded back: two seats in front, a bench behind, four doors.

#include "core/maths/scalar.h"
#include "data/level/plan.h"
#include "data/people/figure_files.h"
#include "data/vehicles/vehicle_shapes.h"
#include "data/vehicles/vehicles.h"

#include <cmath>

namespace Kovra
{
namespace
{
// Builds the mesh of an open four-seated car from panels and writes it as a figure twice, whole
// and wrecked. Make runs the Add methods one after another; they append to the one mesh, mMesh,
// and Use sets the coat and bone for the panels that follow. Parts found on both sides are often
// built on the right and copied to the left with Mirror. GetStaffCarModel and WriteStaffCar
// describe the same car by its bones, pivots and seats, so they share the Bone numbers and the
// measures below with the mesh.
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
    LeftRearDoor,
    RightRearDoor,
    BoneCount,
};

// Metres: to the side, forwards from the middle between the axles, up.
constexpr f32 kWheel = 0.37f, kAxle = 1.36f, kTrack = 0.68f;
constexpr f32 kSide = 0.79f, kSill = 0.5f, kRim = 1.02f; // of the body
// These cut the cabin along its length: the bonnet ends at kScuttle, the doors meet at kPost and
// the rear door ends at kTail. With 3 to 5 cm left for the posts, the front door runs from 0.65 to
// -0.09 and the rear one from -0.15 to -0.89.
constexpr f32 kScuttle = 0.7f, kPost = -0.12f, kTail = -0.92f;
// Must stay ahead of kScuttle, since GetBonnetSection divides by the distance between them.
constexpr f32 kNose = 2.0f;
// Both the mesh and the bone of the steering wheel are placed here; if they differed, the wheel
// would swing about a point off its hub.
constexpr Vector3 kWheelHub = At(-0.36f, 0.38f, 1.0f); // of the steering wheel
constexpr Vector3 kColumn = At(0, 0.28f, -0.3f);       // direction of the steering column

class StaffCar : VehicleMaker
{
public:
    explicit StaffCar(bool isWreck) : VehicleMaker(isWreck) {}

    // Appends to mMesh without emptying it first and returns a copy, so call it once per object; a
    // second call would add the whole car again.
    PanelMesh Make();

private:
    void AddFrame();
    void AddNose();
    void AddWing(const std::vector<Vector2> &path);
    void AddBody();
    // front must be the larger number: the gaps at both ends and the handle's place are counted
    // inwards from front and back.
    void AddDoor(f32 front, f32 back, u8 left, u8 right);
    void AddInside();
    void AddGear();
};
}

void StaffCar::AddFrame()
{
    Use(Coat::Iron);
    for (const f32 side : {-0.36f, 0.36f})
    {
        mMesh.AddBar(At(side, -1.9f, 0.44f), At(side, 2.05f, 0.44f), 0.06f, 0.11f);
    }
    for (const f32 axle : {kAxle, -kAxle})
    {
        mMesh.AddPipe({At(-kTrack, axle, kWheel), At(kTrack, axle, kWheel)}, 0.04f);
        for (const f32 side : {-0.42f, 0.42f})
        {
            mMesh.AddBar(At(side, axle - 0.45f, 0.46f), At(side, axle + 0.45f, 0.46f), 0.05f, 0.05f);
        }
        // One hub, the right one, goes in with the bones of both sides. Its height equals the
        // radius, so the tyres just touch the ground at height 0.
        AddWheels(mMesh,
                  {.mHub = At(kTrack, axle, kWheel),
                   .mRadius = kWheel,
                   .mIsBurnt = mIsWreck,
                   .mLeftBone = axle > 0 ? FrontLeft : RearLeft,
                   .mRightBone = axle > 0 ? FrontRight : RearRight});
        // The next round starts with the axle, which must be iron again whatever AddWheels used
        // last.
        Use(Coat::Iron);
    }
    // The exhaust locator in WriteStaffCar sits 2 cm behind the end of this pipe, so move the two
    // together.
    mMesh.AddPipe({At(0.25f, 0.6f, 0.38f), At(0.3f, -1.0f, 0.34f), At(0.32f, -2.12f, 0.36f)}, 0.026f);
    Use(Coat::Paint);
    for (const f32 at : {2.16f, -2.08f})
    {
        mMesh.AddBar(At(-0.76f, at, 0.46f), At(0.76f, at, 0.46f), 0.035f, 0.11f);
    }
}

// Gives one cross-section of the bonnet as a line of points from the lower right corner over the
// top to the lower left one. AddNose relies on that order when it takes the first and last points
// as the lower corners.
static std::vector<Vector3> GetBonnetSection(f32 ahead)
{
    // 0 at the nose and 1 at the scuttle. The clamp lets AddNose ask for a place just ahead of
    // kNose and still get the nose's shape.
    const f32 back = ClampToUnit((kNose - ahead) / (kNose - kScuttle));
    // The square makes the bonnet widen slowly at first and faster towards the cabin: halfway, 0.4
    // * 0.25 + 0.6 * 0.5 = 0.4, which gives a half width of 0.29 + 0.4 * 0.33 = 0.422.
    const f32 width = BlendValue(0.29f, 0.62f, back * back * 0.4f + 0.6f * back), top = BlendValue(0.98f, 1.04f, back);
    std::vector<Vector3> section = {At(width, ahead, 0.5f), At(width, ahead, 0.8f)};
    for (i32 step = 1; step <= 5; ++step)
    {
        const f32 angle = kPi / 2 * static_cast<f32>(step) / 5;
        section.push_back(At(width * std::pow(std::cos(angle), 0.6f), ahead, 0.8f + (top - 0.8f) * std::sin(angle)));
    }
    AddOtherHalf(section);
    return section;
}

void StaffCar::AddNose()
{
    Use(Coat::Paint);
    std::vector<std::vector<Vector3>> sections;
    for (const f32 ahead : {kNose, 1.94f, 1.6f, 1.2f, kScuttle})
    {
        sections.push_back(GetBonnetSection(ahead));
    }
    mMesh.AddSkin(sections, false);
    Use(Coat::Iron);
    AddFront(mMesh, At(0, kNose - 0.02f, 0.7f), GetBonnetSection(kNose - 0.02f));
    Use(Coat::Iron, Body, true);
    for (i32 bar = -5; bar <= 5; ++bar)
    {
        const f32 side = 0.05f * static_cast<f32>(bar);
        // The tops follow the curve of the radiator: the middle bar ends at 0.93, the outermost,
        // 0.25 to the side, at 0.93 - 1.1 * 0.0625 = 0.861.
        mMesh.AddBar(
            At(side, kNose + 0.01f, 0.52f), At(side, kNose + 0.01f, 0.93f - 1.1f * side * side), 0.014f, 0.02f);
    }
    // The radiator's shell.
    Use(Coat::Paint);
    std::vector<Vector3> shell = GetBonnetSection(kNose + 0.005f);
    mMesh.AddPipe(shell, 0.032f, 7);
    // The pipe leaves the shell open at the bottom; this bar joins its two lower corners.
    mMesh.AddBar(shell.front(), shell.back(), 0.06f, 0.06f);
    mMesh.AddTurned(At(0, kNose, 1.0f), kWorldUp, {{0.035f, 0}, {0.035f, 0.04f}, {0.02f, 0.055f}, {0, 0.06f}}, 9);
    Use(Coat::Paint, Body, true);
    for (const f32 side : {-1.0f, 1.0f})
    {
        for (i32 slot = 0; slot < 8; ++slot)
        {
            const f32 ahead = 0.95f + 0.09f * static_cast<f32>(slot);
            // The last point is the lower left corner, where x is negative, hence the minus. The
            // bonnet tapers, so the width is asked for at each slot; the extra 4 mm keeps the slot
            // proud of the panel.
            const f32 width = -GetBonnetSection(ahead).back().x + 0.004f;
            mMesh.AddBar(At(side * width, ahead, 0.62f), At(side * width, ahead + 0.03f, 0.8f), 0.01f, 0.035f);
        }
        const Vector3 lamp = At(0.5f * side, 1.86f, 0.84f);
        Use(Coat::Paint);
        mMesh.AddTurned(
            lamp, {0, 0, 1}, {{0, -0.14f}, {0.05f, -0.12f}, {0.085f, -0.04f}, {0.095f, 0.03f}, {0.085f, 0.034f}}, 14);
        Use(Coat::Glass);
        mMesh.AddTurned(lamp, {0, 0, 1}, {{0.088f, 0.022f}, {0.05f, 0.036f}, {0, 0.042f}}, 14);
        // The lamp has changed the coat, and the slots of the other side come next.
        Use(Coat::Paint, Body, true);
    }
}

/// path: forwards and up.
void StaffCar::AddWing(const std::vector<Vector2> &path)
{
    Use(Coat::Paint);
    // Pairs of distance to the side and height against the path, from the outer lip to the inner
    // edge.
    constexpr Vector2 kAcross[] = {
        {0.86f, -0.1f}, {0.845f, -0.04f}, {0.79f, 0}, {0.66f, 0.015f}, {0.5f, 0}, {0.4f, -0.02f}};
    const u32 first = mMesh.GetCount();
    // The namespace is needed: inside the class, the member AddWing hides the free function of the
    // same name.
    Kovra::AddWing(mMesh, path, kAcross, 0.01f);
    mMesh.Mirror(first, Body);
}

void StaffCar::AddBody()
{
    Use(Coat::Paint);
    // Around the back, from right to left.
    constexpr Vector2 kRound[] = {
        {kSide, kTail}, {kSide, -1.45f}, {0.74f, -1.7f}, {0.6f, -1.86f}, {0.35f, -1.94f}, {0, -1.96f}};
    std::vector<std::vector<Vector3>> sections;
    // kRound holds one half only, so it is walked there and back: i = -5 takes place 0 on the
    // right, i = 0 takes place 5 in the middle, i = 5 takes place 0 again on the left.
    for (i32 i = -5; i <= 5; ++i)
    {
        const Vector2 &place = kRound[5 - std::abs(i)];
        const f32 x = i < 0 ? place.x : -place.x, in = 0.96f;
        sections.push_back(
            {At(x, place.y, kRim), At(x * 1.02f, place.y, 0.8f), At(x * in, place.y * 0.98f, kSill - 0.04f)});
    }
    mMesh.AddSheet(sections, 0.02f);
    // Counted after the sheet, which already spans both sides; mirroring it too would double it.
    const u32 first = mMesh.GetCount();
    // In a box the middle range is height with its sign turned, so this one lies between 0.42 and
    // 0.5 above the ground.
    mMesh.AddBox({{0.4f, kSide - 0.02f}, {-kSill, -kSill + 0.08f}, {kTail, kScuttle}});
    // The posts fill the gaps around the doors; the middle one stands at -0.12, between door edges
    // at -0.09 and -0.15.
    for (const f32 post : {kScuttle - 0.02f, kPost, kTail})
    {
        mMesh.AddBar(At(kSide - 0.03f, post, kSill), At(kSide - 0.03f, post, kRim - 0.01f), 0.05f, 0.05f);
    }
    // Closes the step between the bonnet, 0.62 to the side at its back end, and the wider body at
    // kSide.
    mMesh.AddSkin(
        {{At(0.62f, kScuttle + 0.02f, 0.5f), At(0.62f, kScuttle + 0.02f, 0.82f), At(0.4f, kScuttle + 0.02f, 1.0f)},
         {At(kSide, kScuttle - 0.04f, 0.5f),
          At(kSide, kScuttle - 0.04f, 0.84f),
          At(kSide - 0.06f, kScuttle - 0.04f, 1.04f)}},
        false);
    mMesh.Mirror(first, Body);
    mMesh.AddBox({{-0.76f, 0.76f}, {-1.06f, -1.0f}, {kScuttle - 0.1f, kScuttle + 0.04f}});
    mMesh.AddBox({{-0.74f, 0.74f}, {-0.46f, -0.42f}, {-1.86f, kScuttle}});
    // The windscreen, in two halves.
    Use(Coat::Iron);
    // share runs from the foot, 0, to the top, 1: from 0.66 ahead and 1.05 up to 0.54 ahead and
    // 1.43 up, so the windscreen leans back.
    const auto frame = [](f32 side, f32 share)
    { return At(side, kScuttle - 0.04f - 0.12f * share, 1.05f + 0.38f * share); };
    for (const f32 side : {-0.7f, 0.0f, 0.7f})
    {
        mMesh.AddBar(frame(side, 0), frame(side, 1), 0.025f, 0.025f);
    }
    for (const f32 share : {0.0f, 1.0f})
    {
        mMesh.AddBar(frame(-0.7f, share), frame(0.7f, share), 0.025f, 0.025f);
    }
}

/// The door's hinge is at the front.
void StaffCar::AddDoor(f32 front, f32 back, u8 left, u8 right)
{
    const u32 first = mMesh.GetCount();
    Use(Coat::Paint, right);
    std::vector<std::vector<Vector3>> sections;
    for (const f32 ahead : {front - 0.01f, (front + back) / 2, back + 0.01f})
    {
        // The exact comparison works because the list above holds the same expression. The rim
        // sinks to 0.95 in the middle of the door.
        const f32 dip = ahead == (front + back) / 2 ? 0.07f : 0.0f;
        sections.push_back({At(kSide, ahead, kRim - dip),
                            At(kSide + 0.022f, ahead, 0.84f),
                            At(kSide + 0.02f, ahead, 0.66f),
                            At(kSide, ahead, kSill + 0.01f)});
    }
    mMesh.AddSheet(sections, 0.035f);
    Use(Coat::Iron, right, true);
    mMesh.AddPipe({At(kSide + 0.02f, back + 0.13f, 0.9f),
                   At(kSide + 0.05f, back + 0.12f, 0.9f),
                   At(kSide + 0.05f, back + 0.03f, 0.9f)},
                  0.01f);
    // The hinges sit on the front edge, where WriteStaffCar puts the door's bone.
    for (const f32 height : {0.6f, 0.9f})
    {
        mMesh.AddPipe({At(kSide + 0.01f, front, height - 0.04f), At(kSide + 0.01f, front, height + 0.04f)}, 0.014f);
    }
    // The panels were built with the right door's bone; the copies get the left one, so the doors
    // open separately.
    mMesh.Mirror(first, left);
}

void StaffCar::AddInside()
{
    Use(Coat::Leather);
    for (const f32 side : {-0.36f, 0.36f})
    {
        mMesh.AddBox({{side - 0.27f, side + 0.27f}, {-0.82f, -0.58f}, {-0.2f, 0.26f}});
        mMesh.AddBox({{side - 0.27f, side + 0.27f}, {-1.26f, -0.74f}, {-0.3f, -0.18f}});
    }
    mMesh.AddBox({{-0.7f, 0.7f}, {-0.82f, -0.5f}, {-1.24f, -0.74f}});
    mMesh.AddBox({{-0.7f, 0.7f}, {-1.24f, -0.74f}, {-1.34f, -1.2f}});
    Use(Coat::Iron);
    mMesh.AddBox({{-0.7f, 0.7f}, {-1.02f, -0.86f}, {kScuttle - 0.14f, kScuttle - 0.08f}});
    // The far end is kWheelHub plus kColumn: 0.38 + 0.28 = 0.66 and 1.0 - 0.3 = 0.7. Change it
    // when either constant changes.
    mMesh.AddPipe({kWheelHub, At(kWheelHub.x, 0.66f, 0.7f)}, 0.017f);
    Use(Coat::Iron, SteeringWheel);
    AddSteeringWheel(mMesh,
                     {.mHub = kWheelHub,
                      .mColumn = kColumn,
                      .mRadius = 0.19f,
                      .mRim = 0.012f,
                      .mSpoke = 0.008f,
                      .mSpokes = 3,
                      .mFirstSpoke = 1});
}

void StaffCar::AddGear()
{
    // A wreck keeps none of what follows.
    if (mIsWreck)
    {
        return;
    }
    // The roof, folded back and strapped.
    Use(Coat::Canvas);
    std::vector<std::vector<Vector3>> sections;
    for (i32 step = -6; step <= 6; ++step)
    {
        const f32 share = static_cast<f32>(step) / 6, side = 0.78f * share;
        // The roll bends forwards at its ends: -1.62 in the middle, -1.38 at the sides.
        const f32 ahead = -1.62f + 0.24f * share * share;
        std::vector<Vector3> &section = sections.emplace_back();
        for (i32 point = 0; point < 8; ++point)
        {
            const f32 turn = 2 * kPi * static_cast<f32>(point) / 8;
            // The size swings by a tenth around the roll, and step shifts the pattern from section
            // to section, so the canvas looks creased yet comes out the same on each run.
            const f32 size = 1 + 0.1f * std::sin(3 * turn + 1.7f * static_cast<f32>(step));
            section.push_back(At(side, ahead - 0.16f * size * std::cos(turn), 1.11f + 0.1f * size * std::sin(turn)));
        }
    }
    mMesh.AddSkin(sections, true, true);
    // The spare wheel, a can, a horn.
    Use(Coat::Rubber);
    mMesh.AddTurned(At(0, -2.02f, 0.82f),
                    {0, 0, -1},
                    {{0.22f, -0.08f}, {0.33f, -0.08f}, {0.36f, -0.04f}, {0.36f, 0.04f}, {0.33f, 0.08f}, {0.22f, 0.08f}},
                    20);
    Use(Coat::Paint);
    mMesh.AddTurned(At(0, -2.02f, 0.82f), {0, 0, -1}, {{0.23f, 0.05f}, {0.15f, 0.02f}, {0.1f, 0.08f}, {0, 0.09f}}, 16);
    mMesh.AddBox({{0.7f, 0.88f}, {-0.8f, -0.44f}, {0.42f, 0.76f}});
    Use(Coat::Iron, Body, true);
    mMesh.AddPipe({At(-0.83f, kScuttle, 1.02f), At(-0.9f, kScuttle, 1.1f), At(-0.9f, kScuttle, 1.2f)}, 0.009f, 4);
    Use(Coat::Glass, Body, true);
    mMesh.AddBox({{-0.95f, -0.86f}, {-1.28f, -1.17f}, {kScuttle - 0.02f, kScuttle - 0.01f}});
}

PanelMesh StaffCar::Make()
{
    AddFrame();
    AddNose();
    // The path clears the front tyre, whose top is at 0.74, then runs flat at about 0.4 below the
    // doors.
    AddWing({{2.02f, 0.5f},
             {1.96f, 0.66f},
             {1.8f, 0.79f},
             {1.5f, 0.84f},
             {1.2f, 0.8f},
             {0.96f, 0.66f},
             {0.82f, 0.5f},
             {0.7f, 0.42f},
             {0.3f, 0.4f},
             {-0.86f, 0.4f}});
    AddWing({{-0.9f, 0.46f},
             {-1.0f, 0.66f},
             {-1.2f, 0.79f},
             {-1.42f, 0.82f},
             {-1.7f, 0.74f},
             {-1.88f, 0.56f},
             {-1.94f, 0.44f}});
    AddBody();
    AddDoor(kScuttle - 0.05f, kPost + 0.03f, LeftDoor, RightDoor);
    AddDoor(kPost - 0.03f, kTail + 0.03f, LeftRearDoor, RightRearDoor);
    AddInside();
    AddGear();
    if (mIsWreck)
    {
        // Bends the panels already in the mesh, so it has to come after the last Add call.
        Crumple(mMesh, 0.14f, 1.1f);
    }
    return mMesh;
}

VehicleModel GetStaffCarModel()
{
    // The name must match the one given to WritePanels below.
    return {.mName = "staff_car",
            .mBody = {{-0.86f, 0.86f}, {-1.15f, 0}, {-2.15f, 2.15f}},
            .mWheelRadius = kWheel,
            .mWheelBones = {FrontLeft, FrontRight, RearLeft, RearRight},
            .mSteeringWheelBone = SteeringWheel,
            .mDoorBones = {LeftDoor, RightDoor, LeftRearDoor, RightRearDoor},
            .mSeats = 4,
            .mSeatsWithDoor = 4};
}

void WriteStaffCar(FigureWriter &writer)
{
    PanelMesh whole = StaffCar(false).Make(), burnt = StaffCar(true).Make();
    const std::vector<Vector3> wheels = GetWheelPlaces(0.7f, kAxle, -kAxle, kWheel);
    // Wheels, steering wheel and doors turn about these points, so they repeat the measures used
    // in the mesh. The hinges are the front edges passed to AddDoor in Make.
    const std::vector<ModelBone> bones =
        GetCarBones(GetWheelPlaces(kTrack, kAxle, -kAxle, kWheel),
                    kWheelHub,
                    kColumn,
                    {At(kSide, kScuttle - 0.05f, 0.8f), At(kSide, kPost - 0.03f, 0.8f)});
    std::vector<ModelLocatorDesc> locators = {
        {kExhaustLocator, Body, At(0.32f, -2.14f, 0.36f), MatrixFromDirection({0, 0, -1})},
        {kEngineLocator, Body, At(0, 1.4f, 0.95f), {}},
        {kTailLocator, Body, At(0, -2, 1), MatrixFromDirection({0, 0, -1})},
        {kLeftExitLocator, Body, At(0, 0, 0.5f), MatrixFromDirection({-1, 0, 0})},
        {kRightExitLocator, Body, At(0, 0, 0.5f), MatrixFromDirection({1, 0, 0})}};
    constexpr const char *kSeats[] = {"Seat0", "Seat1", "Seat2", "Seat3"};
    for (u32 seat = 0; seat < 4; ++seat)
    {
        // Even seats are on the left, and the first two in front: seat 0 is behind the steering
        // wheel, seat 3 at the right of the bench.
        locators.push_back({kSeats[seat], Body, At(seat % 2 ? 0.36f : -0.36f, seat < 2 ? -0.02f : -1.0f, 0.36f), {}});
    }
    WritePanels(writer,
                {.mName = "staff_car", .mMesh = &whole, .mBones = bones, .mLocators = locators, .mWheels = wheels});
    // The locators can serve the wreck as well, since they all hang on Body.
    WriteWreck(writer, "staff_car_wreck", burnt, At(0, 1.4f, 0.8f), wheels, locators);
}
}
