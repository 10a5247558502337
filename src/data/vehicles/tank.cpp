// A tank of the dead: riveted plates, a round turret with a short cannon, a machine gun beside the driver. Its fuel is
// on the engine behind the turret, where players can hit it from the rear.

#include "core/maths/scalar.h"
#include "data/level/plan.h"
#include "data/name_for_hash.h"
#include "data/people/figure_files.h"
#include "data/vehicles/tracks.h"
#include "data/vehicles/vehicle_shapes.h"
#include "data/vehicles/vehicles.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/weapon_attributes.h"

#include <cmath>

namespace Kovra
{
namespace
{
namespace T = TankTrackAttribute;
using T::kStretches;
using T::kWheels;

// Builds a tank's mesh from panels and writes it with its bones, locators and loose parts,
// followed by three wrecks. TankShape::Make adds the running gear and hull first and the turret
// with its cannon after them, so that ThrowTurret can move all panels from the turret's first one
// on. AddRunningGear, GetTankModel and GetBones each lay the same belt with LayTrack and number
// wheels by GetTrackWheels, which keeps the mesh, the bones and the figures for the moving tracks
// in step. The model's names for parts and wrecks have to match those that WriteTank writes.
enum Bone : u8
{
    Body,
    Turret,
    Cannon,
    FrontMount, // of the machine gun
    FrontGun,
    Hatch,
    Commander,
    DriversHatch,
    LeftFuel,
    RightFuel,
    LeftTrack,
    // Tracks and wheels take a run of bones each, one per stretch or wheel. AddRunningGear turns a
    // right bone into its left one by subtracting the length of the run, so each left run must
    // stand directly before its right one.
    RightTrack = LeftTrack + kStretches,
    LeftWheels = RightTrack + kStretches,
    RightWheels = LeftWheels + kWheels,
    BoneCount = RightWheels + kWheels,
};

// Metres: to the side, forwards, up.
constexpr f32 kInside = 0.94f, kOutside = 1.34f, kLinkLength = 0.135f; // of the tracks
constexpr f32 kDeck = 1.66f;                                           // the turret turns on it
constexpr Vector3 kTurretFoot = At(0, 0.25f, kDeck);
// The cannon's bone lies here, so the cannon tilts about this point.
constexpr Vector3 kTrunnion = At(0, 1.05f, 1.98f);
// Measured along each barrel from its own pivot: the cannon's mouth is at 1.05 + 1.95 = 3 m ahead,
// that of the machine gun at 1.66 + 0.55 = 2.21 m.
constexpr f32 kMuzzle = 1.95f, kFrontMuzzle = 0.55f;
constexpr Vector3 kFrontPivot = At(0.5f, 1.66f, 1.51f); // on the front plate, like the hatch
constexpr Vector3 kDriver = At(-0.48f, 1.66f, 1.51f);
constexpr Vector3 kCupola = At(-0.26f, -0.02f, 2.24f);
// 0.28 behind the middle of the cupola and 0.2 above its foot, which is the back edge of the
// closed lid.
constexpr Vector3 kHinge = At(-0.26f, -0.3f, 2.44f);
// The left drum, its bone included, is made from this by turning the sign of x.
constexpr Vector3 kRightDrum = At(0.98f, -1.75f, 1.7f);

/// The track's wheels in order: those on the ground from the front, idler, sprocket.
const std::vector<TrackWheel> kBelt = {{{1.62f, 0.39f}, 0.345f},
                                       {{0.81f, 0.39f}, 0.345f},
                                       {{0, 0.39f}, 0.345f},
                                       {{-0.81f, 0.39f}, 0.345f},
                                       {{-1.62f, 0.39f}, 0.345f},
                                       {{-2.32f, 0.78f}, 0.3f},
                                       {{2.36f, 0.84f}, 0.32f}};
/// Returns the wheels by number: sprocket, idler, those on the ground.
std::vector<TrackWheel> GetTrackWheels()
{
    // The belt names the sprocket last and the idler before it, while wheel bones start with them.
    // AddRunningGear counts on that: wheel 0 gets teeth, and those from 2 on get tyres and spring
    // arms.
    std::vector<TrackWheel> wheels = {kBelt[6], kBelt[5]};
    wheels.insert(wheels.end(), kBelt.begin(), kBelt.begin() + T::kGroundWheels);
    return wheels;
}

/// How the tank was destroyed: from the middle, or by the drum on one side.
enum class Ruin
{
    None,
    Burnt,
    LeftGone,
    RightGone,
};

class TankShape : VehicleMaker
{
public:
    // The base class learns only whether this is a wreck; mRuin keeps which side went, for
    // ThrowTurret.
    explicit TankShape(Ruin ruin) : VehicleMaker(ruin != Ruin::None), mRuin(ruin) {}

    // Adds to mMesh without clearing it, so make a new TankShape for each mesh.
    PanelMesh Make();

private:
    void AddRunningGear();
    void AddHull();
    void AddFront();
    void AddTurret();
    void AddCannon();
    void AddLoad();
    void AddTrophies();
    // first is the number of the turret's first panel; panels from there to the end of the mesh
    // are moved.
    void ThrowTurret(u32 first);

    const Ruin mRuin;
};
}

void TankShape::AddRunningGear()
{
    const u32 first = mMesh.GetCount();
    const std::vector<TrackWheel> wheels = GetTrackWheels();
    for (u32 i = 0; i < kWheels; ++i)
    {
        // 3 cm less than the radius the belt is laid with, so that the discs stay inside the
        // links.
        const f32 radius = wheels[i].mRadius - 0.03f;
        // Wheels are centred between the track's edges, (0.94 + 1.34) / 2 = 1.14 to the side. A
        // TrackWheel's hub is flat: its x is forwards, its y up.
        const Vector3 hub = At((kInside + kOutside) / 2, wheels[i].mHub.x, wheels[i].mHub.y), out = {1, 0, 0};
        const u8 bone = static_cast<u8>(RightWheels + i);
        Use(i < 2 ? Coat::Grim : Coat::Rubber, bone);
        for (const f32 side : {-0.11f, 0.11f}) // the links' horns run between the two discs
        {
            mMesh.AddTurned(hub + out * side,
                            out,
                            {{0.8f * radius, -0.06f}, {radius, -0.055f}, {radius, 0.055f}, {0.8f * radius, 0.06f}},
                            18);
        }
        Use(Coat::Grim, bone);
        mMesh.AddTurned(hub,
                        out,
                        {{0.8f * radius, 0.17f},
                         {0.74f * radius, 0.13f},
                         {0.4f * radius, 0.12f},
                         {0.34f * radius, 0.18f},
                         {0.2f * radius, 0.2f},
                         {0, 0.2f}},
                        18);
        mMesh.AddTurned(hub, out, {{0, -0.16f}, {0.8f * radius, -0.16f}}, 12);
        Use(Coat::Iron, bone, true);
        for (u32 bolt = 0; bolt < 8; ++bolt)
        {
            const f32 angle = 2 * kPi * static_cast<f32>(bolt) / 8;
            // Points from the hub towards this bolt, in the plane of the wheel; only for the first
            // bolt is it along one axis.
            const Vector3 up = {0, std::cos(angle), std::sin(angle)};
            mMesh.AddTurned(
                hub + up * (0.57f * radius) + out * 0.122f, out, {{0.022f, 0}, {0.018f, 0.02f}, {0, 0.02f}}, 5);
            if (i == 0) // teeth
            {
                // The teeth share the bolts' eight angles. With a disc of 0.29 they reach from
                // 0.27 to 0.33, past its rim and into the belt.
                mMesh.AddBar(hub + up * (0.92f * radius), hub + up * (1.13f * radius), 0.05f, 0.05f);
            }
        }
        // Spring arms
        Use(Coat::Iron);
        if (i >= 2)
        {
            // Joins a ground wheel's inner side to the hull, 0.3 further forwards and higher up.
            mMesh.AddBar(hub - out * 0.2f, At(kInside - 0.02f, wheels[i].mHub.x + 0.3f, 0.66f), 0.08f, 0.1f);
        }
    }
    Use(Coat::Iron);
    AddTrack(mMesh, LayTrack(kBelt, kLinkLength), kBelt, kInside, kOutside, kLinkLength, RightTrack);
    // Mirror gives all panels the same bone, so find the right one for each again.
    const u32 end = mMesh.GetCount();
    mMesh.Mirror(first, Body);
    for (u32 i = first; i < end; ++i)
    {
        // The copies follow in the same order, so panel i has its copy at end + i - first: with
        // first = 0 and end = 100, panel 3 is copied to 103. Wheels are tested first, because
        // their numbers are above RightTrack too. For instance, RightWheels + 2 becomes LeftWheels
        // + 2, and Body stays as it is.
        const u8 bone = mMesh.mPanels[i].mBone;
        mMesh.mPanels[end + i - first].mBone = bone >= RightWheels  ? static_cast<u8>(bone - kWheels)
                                               : bone >= RightTrack ? static_cast<u8>(bone - kStretches)
                                                                    : bone;
    }
}

void TankShape::AddHull()
{
    Use(Coat::Grim);
    // The lower hull fits between the tracks: it is 0.92 to the side at its widest, and the tracks
    // begin at kInside, 0.94.
    AddArmour(mMesh,
              {GetHullRib(2.62f, {0.86f, 0.66f}, {0.9f, 0.78f}, {0.9f, 1.0f}),
               GetHullRib(2.15f, {0.88f, 0.42f}, {0.92f, 0.55f}, {0.92f, 1.22f}),
               GetHullRib(-2.2f, {0.88f, 0.42f}, {0.92f, 0.55f}, {0.92f, 1.22f}),
               GetHullRib(-2.66f, {0.86f, 0.62f}, {0.9f, 0.76f}, {0.9f, 1.18f})});
    // The upper hull reaches out over the tracks. It is flat at kDeck from 1.5 to -0.95, which
    // leaves room for the turret's ring, 1 m around a middle at 0.25.
    AddArmour(mMesh,
              {GetHullRib(2.1f, {0.9f, 1.14f}, {0.94f, 1.18f}, {0.88f, 1.24f}),
               GetHullRib(1.86f, {1.22f, 1.22f}, {1.26f, 1.26f}, {1.0f, 1.32f}),
               GetHullRib(1.5f, {1.22f, 1.22f}, {1.28f, 1.28f}, {1.08f, kDeck}),
               GetHullRib(-0.95f, {1.22f, 1.22f}, {1.28f, 1.28f}, {1.08f, kDeck}),
               GetHullRib(-1.15f, {1.22f, 1.22f}, {1.26f, 1.28f}, {1.1f, 1.46f}),
               GetHullRib(-2.62f, {1.1f, 1.2f}, {1.14f, 1.24f}, {1.0f, 1.36f})});
    // The wings over the tracks.
    const u32 first = mMesh.GetCount();
    Use(Coat::Grim);
    std::vector<std::vector<Vector3>> sections;
    // Each rib gives forwards and up. The wings reach past the belt at both ends: the sprocket
    // ends at 2.36 + 0.32 = 2.68, the wing at 2.78.
    for (const Vector2 &rib : {Vector2{2.78f, 1.02f}, {2.6f, 1.16f}, {2.3f, 1.22f}, {-2.3f, 1.22f}, {-2.72f, 1.1f}})
    {
        sections.push_back({At(1.41f, rib.x, rib.y - 0.05f), At(1.4f, rib.x, rib.y), At(0.88f, rib.x, rib.y)});
    }
    mMesh.AddSheet(sections, 0.014f);
    Use(Coat::Iron, Body, true);
    for (const f32 ahead : {1.9f, 0.9f, -0.1f, -1.1f, -2.1f})
    {
        mMesh.AddBar(At(1.24f, ahead, 1.36f), At(1.39f, ahead, 1.23f), 0.02f, 0.03f);
    }
    // first was counted after the armour, so just the wings and their brackets are copied.
    mMesh.Mirror(first, Body);
    // Grilles over the engine, and an exhaust at the back.
    Use(Coat::Iron, Body, true);
    for (i32 slot = 0; slot < 12; ++slot)
    {
        const f32 ahead = -1.32f - 0.09f * static_cast<f32>(slot);
        // The bars follow the slope of the engine deck, which falls from 1.46 at -1.15 to 1.36 at
        // -2.62, or 0.068 a metre. The first bar lies at 1.458, the last at 1.391.
        mMesh.AddBar(At(-0.6f, ahead, 1.47f + 0.068f * (ahead + 1.15f)),
                     At(0.6f, ahead, 1.47f + 0.068f * (ahead + 1.15f)),
                     0.045f,
                     0.04f);
    }
    Use(Coat::Iron);
    mMesh.AddPipe({At(-0.7f, -2.78f, 1.16f), At(0.55f, -2.78f, 1.16f)}, 0.11f, 10);
    // The exhaust locator in WriteTank is 4 cm above the end of this pipe.
    mMesh.AddPipe({At(0.55f, -2.78f, 1.16f), At(0.78f, -2.8f, 1.2f), At(0.8f, -2.86f, 1.42f)}, 0.045f);
}

/// The driver's hatch is on the left. On the right is a machine gun in a ball mount, or a lid on its ring.
void TankShape::AddFront()
{
    // Square to the front plate, which in AddHull climbs from 1.32 at 1.86 ahead to 1.66 at 1.5.
    // The plate therefore runs 0.36 forwards for 0.34 down, as in the vector down, and out swaps
    // the two. If those ribs change, change both vectors.
    const Vector3 out = Normalised(At(0, 0.34f, 0.36f));
    Use(Coat::Grim, DriversHatch);
    const Vector3 down = Normalised(At(0, 0.36f, -0.34f));
    mMesh.mIsFlat = true;
    for (const f32 side : {-0.24f, 0.24f})
    {
        const Vector3 at = kDriver + Vector3{side, 0, 0};
        mMesh.AddBar(at - down * 0.17f + out * 0.03f, at + down * 0.17f + out * 0.03f, 0.05f, 0.08f);
    }
    for (const f32 row : {-0.17f, 0.17f})
    {
        mMesh.AddBar(kDriver + down * row + out * 0.03f - Vector3{0.26f, 0, 0},
                     kDriver + down * row + out * 0.03f + Vector3{0.26f, 0, 0},
                     0.05f,
                     0.08f);
    }
    // The switch stays on in the mesh until it is turned off, and the round parts below need it
    // off.
    mMesh.mIsFlat = false;
    AddVisor(mMesh, kDriver + out * 0.01f, out, 0.44f, 0.3f);
    Use(Coat::Grim);
    mMesh.AddTurned(kFrontPivot,
                    out,
                    {{0.22f, -0.02f}, {0.21f, 0.05f}, {0.16f, 0.07f}, {0.15f, 0.035f}, {0.06f, 0.05f}, {0, 0.05f}},
                    14);
    Use(Coat::Iron, Body, true);
    for (i32 bolt = 0; bolt < 6; ++bolt)
    {
        const f32 angle = kPi * static_cast<f32>(bolt) / 3;
        // The circle of bolts is laid out along the plate, with one axis to the side and the other
        // down the slope, so the bolts sit flush with the ring.
        const Vector3 at = kFrontPivot + Vector3{0.105f * std::cos(angle), 0, 0} + down * (0.105f * std::sin(angle));
        mMesh.AddTurned(at + out * 0.035f, out, {{0.018f, 0}, {0.015f, 0.022f}, {0, 0.022f}}, 6);
    }
    // FrontMount gets no panels at all: it turns to the side, and FrontGun tilts on it and carries
    // the whole gun.
    Use(Coat::Iron, FrontGun);
    // The barrel points straight forwards and not square to the sloping plate, so the gun is
    // modelled at zero tilt.
    const Vector3 ahead = {0, 0, 1};
    mMesh.AddTurned(kFrontPivot,
                    ahead,
                    {{0, -0.15f}, {0.11f, -0.1f}, {0.15f, 0}, {0.12f, 0.09f}, {0.05f, 0.14f}, {0.034f, 0.15f}},
                    12);
    mMesh.AddTurned(kFrontPivot,
                    ahead,
                    {{0.034f, 0.14f},
                     {0.034f, 0.4f},
                     {0.016f, 0.42f},
                     {0.016f, 0.5f},
                     {0.026f, kFrontMuzzle},
                     {0.01f, kFrontMuzzle}},
                    10);
}

void TankShape::AddTurret()
{
    Use(Coat::Grim, Turret);
    constexpr f32 kHeight = 0.58f;
    // Shared with the rivets, so that their rings have the same twelve sides as the wall.
    constexpr u32 kSides = 12;
    mMesh.mIsFlat = true;
    // The profile starts 1 cm below the deck, so no gap shows under the ring.
    mMesh.AddTurned(
        kTurretFoot,
        kWorldUp,
        {{1.0f, -0.01f}, {1.0f, 0.04f}, {0.94f, 0.06f}, {0.8f, kHeight - 0.04f}, {0.7f, kHeight}, {0, kHeight + 0.03f}},
        kSides);
    // The radii follow the sloping wall, which narrows from 0.94 at 0.06 up to 0.8 at 0.54: at
    // 0.12 it is about 0.92, at 0.44 about 0.83. Work them out again if the profile changes.
    AddRivetRings(mMesh, kTurretFoot, kSides, {{0.92f, 0.12f, 0.06f}, {0.83f, 0.44f, 0.06f}}, 0.12f);
    // The box behind the turret, and the front that holds the cannon.
    AddArmour(mMesh,
              {GetHullRib(-0.45f, {0.5f, 1.76f}, {0.52f, 1.8f}, {0.46f, 2.16f}),
               GetHullRib(-1.08f, {0.46f, 1.82f}, {0.48f, 1.86f}, {0.42f, 2.12f})});
    // Wide enough for the cannon's cross drum: that reaches 0.33 to each side, and this front is
    // 0.34 at its narrowest.
    AddArmour(mMesh,
              {GetHullRib(1.2f, {0.36f, 1.8f}, {0.38f, 1.84f}, {0.34f, 2.14f}),
               GetHullRib(0.8f, {0.46f, 1.72f}, {0.48f, 1.78f}, {0.42f, 2.22f})});
    // The cupola, with slits all around.
    mMesh.mIsFlat = false;
    // The profile climbs the outside, crosses the rim and goes down the inside again, so there is
    // an opening to see when the lid is up.
    mMesh.AddTurned(
        kCupola, kWorldUp, {{0.34f, -0.02f}, {0.33f, 0.17f}, {0.3f, 0.2f}, {0.25f, 0.2f}, {0.25f, 0.05f}}, 14);
    for (i32 slit = 0; slit < 6; ++slit)
    {
        // Half a step is added so that a slit looks straight ahead: the angles are 30, 90, 150
        // degrees and so on, and 90 is forwards.
        const f32 angle = 2 * kPi * (static_cast<f32>(slit) + 0.5f) / 6;
        const Vector3 out = At(std::cos(angle), std::sin(angle), 0);
        AddVisor(mMesh, kCupola + kWorldUp * 0.09f + out * 0.31f, out, 0.14f, 0.08f);
    }
    AddVisor(mMesh, At(0.9f, 0.25f, 1.98f), {1, -0.25f, 0}, 0.26f, 0.16f);
    AddVisor(mMesh, At(-0.9f, 0.25f, 1.98f), {-1, -0.25f, 0}, 0.26f, 0.16f);
    // The lid opens backwards.
    Use(Coat::Grim, Hatch);
    mMesh.AddTurned(
        kCupola + kWorldUp * 0.2f, kWorldUp, {{0.31f, -0.004f}, {0.3f, 0.03f}, {0.2f, 0.045f}, {0, 0.05f}}, 14);
    // The underside of the lid, which shows once the hatch opens.
    mMesh.AddTurned(kCupola + kWorldUp * 0.2f, kWorldUp, {{0, -0.005f}, {0.31f, -0.004f}}, 14);
}

void TankShape::AddCannon()
{
    Use(Coat::Grim, Cannon);
    const Vector3 ahead = {0, 0, 1};
    // Turned about an axis from side to side, the same one the cannon tilts about, so its outline
    // stays put as the gun rises.
    mMesh.AddTurned(kTrunnion,
                    {1, 0, 0},
                    {{0, -0.33f}, {0.2f, -0.33f}, {0.22f, -0.3f}, {0.22f, 0.3f}, {0.2f, 0.33f}, {0, 0.33f}},
                    14);
    // After the muzzle the profile turns inwards and runs back to 1.6, which leaves a bore 0.35 m
    // deep.
    mMesh.AddTurned(kTrunnion,
                    ahead,
                    {{0.15f, 0.1f},
                     {0.14f, 0.4f},
                     {0.1f, 0.46f},
                     {0.09f, 1.0f},
                     {0.072f, 1.04f},
                     {0.066f, 1.66f},
                     {0.1f, 1.7f},
                     {0.1f, kMuzzle},
                     {0.05f, kMuzzle},
                     {0.045f, 1.6f},
                     {0, 1.6f}},
                    14);
    Use(Coat::Iron, Cannon, true);
    for (const f32 at : {0.55f, 1.02f, 1.76f, 1.86f})
    {
        mMesh.AddTurned(kTrunnion,
                        ahead,
                        {{0.08f, at - 0.02f}, {0.108f, at - 0.012f}, {0.108f, at + 0.012f}, {0.08f, at + 0.02f}},
                        14);
    }
}

/// Drums, and a coffin on the engine.
void TankShape::AddLoad()
{
    // A wreck has lost its fuel and its load.
    if (mIsWreck)
    {
        return;
    }
    for (const f32 side : {-1.0f, 1.0f})
    {
        // kRightDrum already went through At, so y and z are taken over as they are.
        const Vector3 drum = {side * kRightDrum.x, kRightDrum.y, kRightDrum.z};
        // Each drum has a bone of its own, since the model lists them as two separate weak parts.
        Use(Coat::Fuel, side < 0 ? LeftFuel : RightFuel);
        AddDrum(mMesh, drum, {0, 0, 0.44f}, 0.235f);
        Use(Coat::Iron);
        for (const f32 strap : {-0.3f, 0.3f})
        {
            mMesh.AddTurned(drum + Vector3{0, 0, strap}, {0, 0, 1}, {{0.25f, -0.02f}, {0.25f, 0.02f}}, 16);
        }
    }
    Use(Coat::Wood);
    std::vector<std::vector<Vector3>> coffin;
    // Each rib gives the place forwards and half the width, so the coffin is widest, 0.33, at its
    // second rib. The corners go round without repeating the first.
    for (const Vector2 &rib : {Vector2{-1.3f, 0.2f}, {-1.85f, 0.33f}, {-2.62f, 0.17f}})
    {
        coffin.push_back({At(rib.y, rib.x, 1.5f),
                          At(rib.y + 0.02f, rib.x, 1.84f),
                          At(-rib.y - 0.02f, rib.x, 1.84f),
                          At(-rib.y, rib.x, 1.5f)});
    }
    mMesh.mIsFlat = true;
    mMesh.AddSkin(coffin, true, true);
    mMesh.mIsFlat = false;
    Use(Coat::Iron);
    for (const f32 ahead : {-1.5f, -2.3f})
    {
        // The strap passes 3 cm above the lid, which is at 1.84, and ends on the deck at both
        // sides.
        mMesh.AddPipe(
            {At(-0.6f, ahead, 1.44f), At(-0.3f, ahead, 1.87f), At(0.3f, ahead, 1.87f), At(0.6f, ahead, 1.44f)},
            0.016f,
            5);
    }
}

/// Stakes and skulls, bones on the wings, a torn flag.
void TankShape::AddTrophies()
{
    // Make calls this after the turret has been thrown, so trophies added to a wreck would hang in
    // the air where the turret used to be.
    if (mIsWreck)
    {
        return;
    }
    for (i32 i = 0; i < 7; ++i)
    {
        const f32 side = 0.27f * static_cast<f32>(i - 3);
        // Seven stakes from -0.81 to 0.81 to the side. The tips fan out by 1.12, and every second
        // one is 6 cm higher.
        AddStake(mMesh, At(side, 2.58f, 0.94f), At(1.12f * side, 3.0f, 1.04f + 0.06f * f32(i % 2)), i % 2 == 1);
    }
    // Set directly, without Use, because just the bone has to change here.
    mMesh.mBone = Turret;
    for (i32 i = 0; i < 5; ++i)
    {
        // From 1.15 to 1.85 times pi, which is the back half of the turret; the middle stake, i =
        // 2, points straight backwards.
        const f32 angle = kPi * (1.15f + 0.175f * static_cast<f32>(i));
        // At 0.5 up the wall is about 0.81 from the middle, so a foot at 0.78 is sunk into the
        // armour.
        const Vector3 foot = kTurretFoot + At(0.78f * std::cos(angle), 0.78f * std::sin(angle), 0.5f);
        AddStake(mMesh,
                 foot,
                 foot + At(0.16f * std::cos(angle), 0.16f * std::sin(angle), 0.42f + 0.1f * f32(i % 2)),
                 i % 2 == 0);
    }
    AddSkull(mMesh, At(-0.62f, 0.92f, 1.98f), {-0.5f, 0, 1}, 1.5f);
    AddSkull(mMesh, At(0.62f, 0.92f, 1.98f), {0.5f, 0, 1}, 1.5f);
    // The flag hangs from a pole at the back.
    Use(Coat::Iron, Turret);
    mMesh.AddPipe({At(0.42f, -0.98f, 2.1f), At(0.44f, -1.1f, 3.1f)}, 0.016f, 5);
    Use(Coat::Canvas, Turret);
    std::vector<std::vector<Vector3>> cloth;
    for (i32 column = 0; column <= 6; ++column)
    {
        // The wave is zero at column 0, so the cloth stays on its pole there.
        const f32 along = 0.11f * static_cast<f32>(column), wave = 0.05f * std::sin(1.9f * static_cast<f32>(column));
        // The remainder runs 0, 1, 2, 3, 0, 1, 2, so the columns hang 0.5, 0.37, 0.24 and 0.11 m
        // down and then begin again, which gives a torn edge without random numbers.
        const f32 ragged = 0.5f - 0.13f * static_cast<f32>((column * 5) % 4);
        std::vector<Vector3> &row = cloth.emplace_back();
        for (i32 step = 0; step <= 3; ++step)
        {
            row.push_back(At(0.44f + wave, -1.1f - along, 3.06f - 0.06f * along - ragged * static_cast<f32>(step) / 3));
        }
    }
    mMesh.AddSheet(cloth, 0.006f);
    Use(Coat::Bone);
    const u32 first = mMesh.GetCount();
    for (i32 bone = 0; bone < 9; ++bone)
    {
        // Nine ribs on each side, from 1.25 back to -0.67.
        const f32 ahead = 1.25f - 0.24f * static_cast<f32>(bone);
        mMesh.AddPipe(
            {At(1.24f, ahead, 1.33f), At(1.21f, ahead + 0.02f, 1.47f), At(1.13f, ahead + 0.05f, 1.6f)}, 0.017f, 5);
    }
    mMesh.Mirror(first, Body);
}

/// Tilts the turret on its ring, or throws it off against the side that was destroyed.
void TankShape::ThrowTurret(u32 first)
{
    // -1, 1 or 0; at 0 the terms with side drop out and the turret is merely turned a little in
    // its place.
    const f32 side = mRuin == Ruin::LeftGone ? -1 : mRuin == Ruin::RightGone ? 1 : 0;
    // In radians. Burnt gives 0.5, 0.05 and -0.12 about the three axes; RightGone gives 1.2, 0.8
    // and -0.12, so the turret lies far over.
    const Quaternion turn = QuaternionFromAxisAngle({0, 1, 0}, 0.5f + 0.7f * side) *
                            QuaternionFromAxisAngle({0, 0, 1}, side * 0.75f + 0.05f) *
                            QuaternionFromAxisAngle({1, 0, 0}, -0.12f);
    // A turret thrown off moves 0.95 m towards the destroyed side and 0.28 m down; a burnt one is
    // lifted 3 cm.
    ThrowPanels(mMesh, first, kTurretFoot, turn, At(0.95f * side, -0.25f, side == 0 ? 0.03f : -0.28f));
}

PanelMesh TankShape::Make()
{
    AddRunningGear();
    AddHull();
    AddFront();
    // Taken between hull and turret: panels below this number stay where they are. The cannon
    // comes after it and so flies off with the turret.
    const u32 turret = mMesh.GetCount();
    AddTurret();
    AddCannon();
    if (mIsWreck)
    {
        ThrowTurret(turret);
        // After the throw, so that hull and turret are bent where they finally lie.
        Crumple(mMesh, 0.05f, 3.5f);
    }
    AddLoad();
    AddTrophies();
    return mMesh;
}

VehicleModel GetTankModel()
{
    // The four wheel bones are the first and last ground wheels of each side, since 0 and 1 are
    // the sprocket and the idler. The guns stand in the same order as the muzzles and pivots in
    // WriteTank: the cannon, then the machine gun.
    VehicleModel model = {
        .mName = "tank",
        .mBody = {{-1.35f, 1.35f}, {-2.25f, 0}, {-2.7f, 2.7f}},
        .mWheelRadius = 0.34f,
        .mWheelBones = {LeftWheels + 2, RightWheels + 2, LeftWheels + 6, RightWheels + 6},
        .mSeats = 2,
        .mHasTyres = false,
        .mPartWrecks = {"tank_wreck_left", "tank_wreck_right"},
        .mSeatClip = "undead_hatch_waits",
        .mDiesClip = "undead_hatch_dies",
        .mDeadClip = "undead_hatch_dead",
        .mParts = {{VehicleAttribute::kTurret, "tank_turret"},
                   {VehicleAttribute::kHatch, "tank_hatch"},
                   {VehicleAttribute::kWeakParts[0], "tank_left_fuel"},
                   {VehicleAttribute::kWeakParts[1], "tank_right_fuel"}},
        .mGuns = {{.mMountBone = Turret, .mGunBone = Cannon, .mLowest = -8, .mHighest = 18, .mTurnRate = 26},
                  {.mMountBone = FrontMount,
                   .mGunBone = FrontGun,
                   .mMostYaw = 22,
                   .mLowest = -14,
                   .mHighest = 14,
                   .mTurnRate = 60}}};
    const std::vector<TrackStretch> stretches = LayTrack(kBelt, kLinkLength);
    const std::vector<TrackWheel> wheels = GetTrackWheels();
    const auto addFloat = [&](NameHash name, f32 value) { model.mFloats.push_back({name, value}); };
    const auto addBone = [&](NameHash name, u32 bone) { model.mBones.push_back({name, static_cast<i32>(bone)}); };
    for (u32 i = 0; i < kStretches; ++i)
    {
        const TrackStretch &stretch = stretches[i];
        const f32 links = static_cast<f32>(stretch.mLinks);
        // What one link covers. On a straight stretch it is a share of the way: 1.35 m with 10
        // links would give 0.135 m. On a bend the step is zero, and mTurn / links below carries
        // the movement instead.
        const Vector2 step = stretch.mTurn == 0 ? stretch.mWay * (1 / links) : Vector2();
        addFloat(T::kAhead + i, step.x);
        // LayTrack measures upwards and this value downwards, hence the minus.
        addFloat(T::kDown + i, -step.y);
        addFloat(T::kTurn + i, -stretch.mTurn / links); // forwards over the top
        addFloat(T::kLinks + i, links);
        addBone(T::kFirstBone + i, LeftTrack + i);
        // The right side's names follow directly on the left side's, kStretches further on; the
        // wheels below do the same with kWheels.
        addBone(T::kFirstBone + kStretches + i, RightTrack + i);
    }
    for (u32 i = 0; i < kWheels; ++i)
    {
        addFloat(T::kWheelRadius + i, wheels[i].mRadius);
        addBone(T::kFirstWheelBone + i, LeftWheels + i);
        addBone(T::kFirstWheelBone + kWheels + i, RightWheels + i);
    }
    addFloat(T::kLink, kLinkLength);
    addBone(VehicleAttribute::kHatchBone, Hatch);
    addBone(VehicleAttribute::kCommanderBone, Commander);
    return model;
}

static std::vector<ModelBone> GetBones()
{
    // One entry for each number in Bone; Body is not placed below and keeps its default.
    std::vector<ModelBone> bones(BoneCount);
    // A bone's reference is relative to its parent, so a parent other than Body must come with its
    // own place. The cannon, for example, ends up 1.05 - 0.25 = 0.8 ahead of the turret's foot and
    // 1.98 - 1.66 = 0.32 above it.
    const auto place = [&](u32 bone, const Vector3 &at, u32 parent = Body, const Vector3 &parentsPlace = {})
    { bones[bone] = {.mParent = static_cast<i32>(parent), .mReference = {at - parentsPlace}}; };
    place(Turret, kTurretFoot);
    place(Cannon, kTrunnion, Turret, kTurretFoot);
    place(FrontMount, kFrontPivot);
    // Mount and gun share one pivot, so the offset is zero and the ball turns and tilts about its
    // middle.
    place(FrontGun, kFrontPivot, FrontMount, kFrontPivot);
    place(Hatch, kHinge, Turret, kTurretFoot);
    // Puts the commander's origin at 2.24 - 1.12 = 1.12 above the ground, under the cupola, and
    // lets it turn with the turret.
    place(Commander, kCupola + kWorldDown * 1.12f, Turret, kTurretFoot);
    place(DriversHatch, kDriver);
    place(LeftFuel, {-kRightDrum.x, kRightDrum.y, kRightDrum.z});
    place(RightFuel, kRightDrum);
    const std::vector<TrackStretch> stretches = LayTrack(kBelt, kLinkLength);
    const std::vector<TrackWheel> wheels = GetTrackWheels();
    for (const bool isRight : {false, true})
    {
        const f32 aside = (isRight ? 0.5f : -0.5f) * (kInside + kOutside);
        for (u32 i = 0; i < kStretches; ++i)
        {
            // A stretch's bone lies where the stretch starts. The mesh takes its stretches from
            // the same LayTrack call, so a change of belt or link length reaches both.
            place((isRight ? RightTrack : LeftTrack) + i, At(aside, stretches[i].mStart.x, stretches[i].mStart.y));
        }
        for (u32 i = 0; i < kWheels; ++i)
        {
            place((isRight ? RightWheels : LeftWheels) + i, At(aside, wheels[i].mHub.x, wheels[i].mHub.y));
        }
    }
    return bones;
}

void WriteTank(FigureWriter &writer)
{
    PanelMesh whole = TankShape(Ruin::None).Make();
    const std::vector<Vector3> mud = GetWheelPlaces(1.1f, 1.6f, -1.6f, 0.3f);
    const HashedName muzzles[] = {NameForHash("", GunLocator::kMuzzles[0]), NameForHash("", GunLocator::kMuzzles[1])};
    // Index 0 is the cannon and 1 the machine gun, as in the model's mGuns.
    const HashedName pivots[] = {NameForHash("", GunLocator::kPivots[0]), NameForHash("", GunLocator::kPivots[1])};
    const HashedName stowed = NameForHash("", kBackLocator);
    // Places are relative to the bone they hang on, so a muzzle is simply its barrel length ahead
    // of the gun's pivot. The cannon's pivot hangs on Body, on the turret's axis and at the height
    // of the trunnion, so it stays still while the turret turns.
    WritePanels(writer,
                {.mName = "tank",
                 .mMesh = &whole,
                 .mBones = GetBones(),
                 .mLocators = {{kExhaustLocator, Body, At(0.8f, -2.86f, 1.46f), MatrixFromDirection({0, -1, -0.3f})},
                               {kEngineLocator, Body, At(0, -1.8f, 1.5f), {}},
                               {muzzles[0].mText, Cannon, {0, 0, kMuzzle}, {}},
                               {muzzles[1].mText, FrontGun, {0, 0, kFrontMuzzle}, {}},
                               {pivots[0].mText, Body, {kTurretFoot.x, kTrunnion.y, kTurretFoot.z}, {}},
                               {pivots[1].mText, Body, kFrontPivot, {}},
                               {kLookoutLocator, Turret, At(0, 0.2f, 0.75f), {}},
                               {"RightHand", Cannon, {}, {}},
                               {stowed.mText, Cannon, {}, {}},
                               {kSecondGunLocator, FrontGun, {}, {}},
                               {"Seat1", Commander, {}, {}}},
                 .mParts = {{"tank_turret", Turret, {}},
                            {"tank_cannon", Cannon, {{"muz", 0, {0, 0, kMuzzle}, {}}}},
                            {"tank_gun", FrontGun, {{"muz", 0, {0, 0, kFrontMuzzle}, {}}}},
                            {"tank_hatch", DriversHatch, {}},
                            {"tank_left_fuel", LeftFuel, {}},
                            {"tank_right_fuel", RightFuel, {}}},
                 .mGlow = kGlowOfTheDead,
                 .mWheels = mud});
    PanelMesh burnt = TankShape(Ruin::Burnt).Make();
    // The two wrecks with a side blown out go in under the names that the model lists in
    // mPartWrecks, left before right.
    WriteWreck(writer,
               "tank_wreck",
               burnt,
               At(0, -1.6f, 1.4f),
               mud,
               {},
               {{"tank_wreck_left", TankShape(Ruin::LeftGone).Make()},
                {"tank_wreck_right", TankShape(Ruin::RightGone).Make()}});
}
}
