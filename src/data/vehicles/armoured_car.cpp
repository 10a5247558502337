// An armoured car of the dead: four wheels, riveted plates, a turret with a machine gun. A drum of fuel hangs at its
// back, and a smaller one on its left side.

#include "core/maths/scalar.h"
#include "data/level/plan.h"
#include "data/name_for_hash.h"
#include "data/people/figure_files.h"
#include "data/textures/noise.h"
#include "data/vehicles/vehicle_shapes.h"
#include "data/vehicles/vehicles.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/weapon_attributes.h"

#include <cmath>

namespace Kovra
{
namespace
{
enum Bone : u8
{
    Body,
    FrontLeft,
    FrontRight,
    RearLeft,
    RearRight,
    Turret,
    Gun,
    Fuel,
    SpareFuel,
    BoneCount,
};

/// How the car was destroyed.
enum class Ruin
{
    None,
    Burnt,
    TailGone,   // by the drum at the back
    TurretGone, // by the drum on the side
};

// Metres: to the side, forwards from the middle between the axles, up.
constexpr f32 kWheel = 0.48f, kFrontAxle = 1.45f, kRearAxle = -1.4f, kTrack = 0.84f;
constexpr f32 kRoof = 1.85f;
constexpr Vector3 kTurretFoot = At(0, -0.3f, kRoof);
constexpr Vector3 kTrunnion = At(0, 0.2f, 2.1f);
constexpr Vector3 kDrum = At(0, -2.58f, 1.16f);
constexpr Vector3 kSpareDrum = At(-0.9f, -1.4f, 1.4f);
constexpr f32 kMuzzle = 0.98f; // in front of the trunnion

class ArmouredCar : VehicleMaker
{
public:
    explicit ArmouredCar(Ruin ruin) : VehicleMaker(ruin != Ruin::None), mRuin(ruin) {}

    PanelMesh Make();

private:
    void AddUndercarriage();
    void AddHull();
    void AddMudguards();
    void AddTurret();
    void AddGun();
    void AddGear();
    void AddTrophies();
    void TearTail();
    void ThrowTurret(u32 first);

    const Ruin mRuin;
};
}

void ArmouredCar::AddUndercarriage()
{
    Use(Coat::Iron);
    for (const f32 side : {-0.38f, 0.38f})
    {
        mMesh.AddBar(At(side, -2.2f, 0.74f), At(side, 2.2f, 0.74f), 0.08f, 0.16f);
    }
    for (const f32 axle : {kFrontAxle, kRearAxle})
    {
        mMesh.AddPipe({At(-kTrack, axle, kWheel), At(kTrack, axle, kWheel)}, 0.06f);
        for (const f32 side : {-0.44f, 0.44f}) // leaf springs
        {
            mMesh.AddBar(At(side, axle - 0.55f, 0.68f), At(side, axle, kWheel + 0.1f), 0.08f, 0.06f);
            mMesh.AddBar(At(side, axle, kWheel + 0.1f), At(side, axle + 0.55f, 0.68f), 0.08f, 0.06f);
        }
    }
    Use(Coat::Grim);
    AddArmour(mMesh,
              {GetHullRib(2.15f, {0.3f, 0.68f}, {0.42f, 0.8f}, {0.42f, 1.06f}),
               GetHullRib(1.2f, {0.42f, 0.5f}, {0.5f, 0.62f}, {0.5f, 1.06f}),
               GetHullRib(-1.2f, {0.42f, 0.5f}, {0.5f, 0.62f}, {0.5f, 1.06f}),
               GetHullRib(-2.2f, {0.3f, 0.68f}, {0.42f, 0.8f}, {0.42f, 1.06f})});
    for (const bool isRear : {false, true})
    {
        AddWheels(mMesh,
                  {.mHub = At(kTrack, isRear ? kRearAxle : kFrontAxle, kWheel),
                   .mRadius = kWheel,
                   .mIsBurnt = mIsWreck,
                   .mLeftBone = isRear ? RearLeft : FrontLeft,
                   .mRightBone = isRear ? RearRight : FrontRight,
                   .mCoat = Coat::Grim});
    }
}

void ArmouredCar::AddHull()
{
    Use(Coat::Grim);
    AddArmour(mMesh,
              {GetHullRib(2.32f, {0.5f, 1.0f}, {0.54f, 1.06f}, {0.42f, 1.16f}),
               GetHullRib(1.95f, {0.62f, 1.02f}, {0.68f, 1.1f}, {0.52f, 1.27f}),
               GetHullRib(1.0f, {0.98f, 1.04f}, {1.05f, 1.13f}, {0.7f, 1.37f}),
               GetHullRib(0.58f, {0.98f, 1.04f}, {1.07f, 1.14f}, {0.68f, kRoof - 0.02f}),
               GetHullRib(-1.0f, {0.98f, 1.04f}, {1.07f, 1.14f}, {0.68f, kRoof}),
               GetHullRib(-1.34f, {0.94f, 1.04f}, {1.0f, 1.13f}, {0.6f, 1.54f}),
               GetHullRib(-2.36f, {0.6f, 1.02f}, {0.66f, 1.1f}, {0.5f, 1.3f})});
    // Visors for the driver and his neighbour in the front plate, and for others in the sides.
    const Vector3 front = Normalised(At(0, 0.47f, 0.42f)), side = Normalised(At(0.7f, 0, 0.39f));
    for (const f32 at : {-0.3f, 0.3f})
    {
        AddVisor(mMesh, At(at, 0.8f, 1.6f), front, 0.34f, 0.2f);
    }
    AddVisor(mMesh, At(0.86f, 0.1f, 1.52f), side, 0.28f, 0.16f);
    AddVisor(mMesh, At(-0.86f, 0.1f, 1.52f), {-side.x, side.y, side.z}, 0.28f, 0.16f);
    // Doors on both sides.
    for (const f32 at : {-1.0f, 1.0f})
    {
        const Vector3 out = {at * side.x, side.y, side.z};
        const auto place = [&](f32 ahead, f32 share)
        { return At(at * BlendValue(1.07f, 0.68f, share), ahead, BlendValue(1.14f, kRoof, share)) + out * 0.018f; };
        const Vector3 corners[4] = {
            place(-0.15f, 0.06f), place(-0.75f, 0.06f), place(-0.75f, 0.9f), place(-0.15f, 0.9f)};
        mMesh.mIsFlat = true;
        mMesh.AddPanel(corners, out);
        for (u32 corner = 0; corner < 4; ++corner)
        {
            mMesh.AddBar(corners[corner], corners[(corner + 1) % 4], 0.02f, 0.02f);
        }
        mMesh.mIsFlat = false;
        Use(Coat::Iron, Body, true);
        mMesh.AddPipe({place(-0.66f, 0.5f) + out * 0.03f, place(-0.55f, 0.5f) + out * 0.03f}, 0.014f, 5);
        for (const f32 hinge : {0.2f, 0.75f})
        {
            mMesh.AddPipe({place(-0.14f, hinge) + out * 0.01f, place(-0.14f, hinge + 0.12f) + out * 0.01f}, 0.02f, 5);
        }
        Use(Coat::Grim);
    }
    // Louvres over the engine at the back.
    Use(Coat::Iron, Body, true);
    for (i32 slot = 0; slot < 8; ++slot)
    {
        const f32 ahead = -1.55f - 0.085f * static_cast<f32>(slot);
        const f32 height = BlendValue(1.54f, 1.3f, (-1.34f - ahead) / 1.02f) + 0.012f;
        mMesh.AddBar(At(-0.36f, ahead, height), At(0.36f, ahead, height), 0.05f, 0.03f);
    }
}

void ArmouredCar::AddMudguards()
{
    Use(Coat::Grim);
    const u32 first = mMesh.GetCount();
    for (const f32 axle : {kFrontAxle, kRearAxle})
    {
        std::vector<std::vector<Vector3>> sections;
        for (i32 step = 0; step <= 7; ++step)
        {
            const f32 angle = kPi * (0.08f + 0.84f * static_cast<f32>(step) / 7);
            const f32 ahead = axle - std::cos(angle) * 0.64f, height = kWheel + 0.04f + 0.62f * std::sin(angle);
            sections.push_back({At(0.5f, ahead, height), At(1.0f, ahead, height), At(1.03f, ahead, height - 0.05f)});
        }
        mMesh.AddSheet(sections, 0.012f);
    }
    mMesh.Mirror(first, Body);
}

void ArmouredCar::AddTurret()
{
    Use(Coat::Grim, Turret);
    mMesh.mIsFlat = true;
    constexpr f32 kHeight = 0.44f;
    mMesh.AddTurned(kTurretFoot, kWorldUp, {{0.64f, -0.01f}, {0.6f, 0.05f}, {0.49f, kHeight}, {0, kHeight + 0.02f}}, 8);
    AddRivetRings(mMesh, kTurretFoot, 8, {{0.6f, 0.1f, 0.08f}, {0.515f, kHeight - 0.05f, 0.1f}}, 0.11f);
    // A hatch with two halves, slightly open, and the light that shines out of it.
    mMesh.AddBox({{-0.22f, 0.22f}, {-kRoof - kHeight - 0.05f, -kRoof - kHeight}, {-0.62f, -0.16f}});
    mMesh.mIsFlat = false;
    AddVisor(mMesh, At(0.53f, -0.3f, 2.12f), {1, -0.25f, 0}, 0.24f, 0.14f);
    AddVisor(mMesh, At(-0.53f, -0.3f, 2.12f), {-1, -0.25f, 0}, 0.24f, 0.14f);
    if (!mIsWreck)
    {
        AddSkull(mMesh, At(-0.3f, 0.2f, 2.05f), {-0.4f, 0, 1}, 1.1f);
        AddStake(mMesh, At(0.3f, -0.65f, 2.25f), At(0.34f, -0.72f, 2.78f), true);
        AddStake(mMesh, At(-0.3f, -0.65f, 2.25f), At(-0.38f, -0.72f, 2.62f), false);
    }
}

void ArmouredCar::AddGun()
{
    Use(Coat::Grim, Gun);
    mMesh.AddTurned(kTrunnion,
                    {1, 0, 0},
                    {{0, -0.17f}, {0.13f, -0.17f}, {0.14f, -0.15f}, {0.14f, 0.15f}, {0.13f, 0.17f}, {0, 0.17f}},
                    12);
    Use(Coat::Iron, Gun);
    const Vector3 ahead = {0, 0, 1};
    mMesh.AddTurned(kTrunnion,
                    ahead,
                    {{0.05f, 0.08f},
                     {0.052f, 0.12f},
                     {0.052f, 0.66f},
                     {0.044f, 0.7f},
                     {0.018f, 0.72f},
                     {0.016f, 0.86f},
                     {0.028f, 0.9f},
                     {0.034f, kMuzzle},
                     {0.014f, kMuzzle}},
                    12);
    Use(Coat::Iron, Gun, true);
    for (i32 ring = 0; ring < 7; ++ring)
    {
        const f32 at = 0.18f + 0.07f * static_cast<f32>(ring);
        mMesh.AddTurned(kTrunnion, ahead, {{0.052f, at - 0.01f}, {0.06f, at}, {0.052f, at + 0.01f}}, 12);
    }
}

void ArmouredCar::AddGear()
{
    Use(Coat::Iron);
    // An exhaust along the right side, a ram in front of the radiator, hooks.
    mMesh.AddPipe({At(0.5f, -1.7f, 1.1f), At(0.8f, -1.75f, 1.2f), At(0.86f, -1.95f, 1.2f)}, 0.035f);
    mMesh.AddPipe({At(0.86f, -1.95f, 1.2f), At(0.8f, -2.45f, 1.2f)}, 0.075f, 8);
    mMesh.AddPipe({At(0.8f, -2.45f, 1.2f), At(0.8f, -2.72f, 1.24f)}, 0.035f);
    mMesh.AddBar(At(-0.85f, 2.52f, 0.8f), At(0.85f, 2.52f, 0.8f), 0.07f, 0.14f);
    for (const f32 side : {-0.4f, 0.4f})
    {
        mMesh.AddBar(At(side, 2.1f, 0.78f), At(side, 2.5f, 0.8f), 0.07f, 0.1f);
    }
    for (const f32 side : {-0.62f, 0.62f}) // lamps, one of them without glass
    {
        const Vector3 lamp = At(side, 2.05f, 1.32f);
        Use(Coat::Grim);
        mMesh.AddTurned(
            lamp, {0, 0, 1}, {{0, -0.12f}, {0.06f, -0.1f}, {0.09f, -0.03f}, {0.1f, 0.03f}, {0.09f, 0.035f}}, 12);
        mMesh.AddPipe({lamp, At(side * 0.9f, 1.98f, 1.15f)}, 0.02f);
        Use(side < 0 && !mIsWreck ? Coat::Glow : Coat::Iron);
        mMesh.AddTurned(lamp, {0, 0, 1}, {{0.09f, 0.02f}, {0.05f, 0.034f}, {0, 0.04f}}, 12);
    }
    if (mIsWreck)
    {
        return;
    }
    Use(Coat::Iron);
    for (const f32 side : {-0.42f, 0.42f})
    {
        mMesh.AddBar(At(side, -2.3f, 1.0f), At(side, -2.82f, 0.95f), 0.05f, 0.05f);
        mMesh.AddTurned(kDrum + Vector3{side, 0, 0}, {1, 0, 0}, {{0.236f, -0.02f}, {0.236f, 0.02f}}, 16);
    }
    Use(Coat::Fuel, Fuel);
    AddDrum(mMesh, kDrum, {0.56f, 0, 0}, 0.22f);
    Use(Coat::Fuel, SpareFuel);
    AddDrum(mMesh, kSpareDrum, {0, 0, 0.32f}, 0.17f);
    Use(Coat::Iron);
    for (const f32 strap : {-0.2f, 0.2f})
    {
        mMesh.AddTurned(kSpareDrum + Vector3{0, 0, strap}, {0, 0, 1}, {{0.184f, -0.02f}, {0.184f, 0.02f}}, 14);
    }
    // Tools and a coil of rope.
    Use(Coat::Wood, Body, true);
    mMesh.AddPipe({At(-1.08f, 0.5f, 1.22f), At(-1.08f, -0.9f, 1.22f)}, 0.018f, 5);
    Use(Coat::Iron, Body, true);
    mMesh.AddBox({{-1.1f, -1.06f}, {-1.34f, -1.1f}, {0.42f, 0.6f}});
    Use(Coat::Canvas, Body);
    for (i32 turn = 0; turn < 3; ++turn)
    {
        std::vector<Vector3> loop;
        for (i32 step = 0; step <= 12; ++step)
        {
            const f32 angle = 2 * kPi * static_cast<f32>(step) / 12;
            loop.push_back(At(0.18f * std::cos(angle), 1.45f + 0.15f * std::sin(angle), 1.34f + 0.035f * f32(turn)));
        }
        mMesh.AddPipe(loop, 0.02f, 5);
    }
}

/// Skulls along the ram, bones tied to the sides, and chains.
void ArmouredCar::AddTrophies()
{
    for (const f32 side : {-0.6f, -0.2f, 0.22f, 0.64f})
    {
        AddSkull(mMesh, At(side, 2.6f, 0.93f + 0.02f * side), {0.3f * side, 0, 1}, 1.15f);
    }
    for (const f32 side : {-0.85f, 0.85f})
    {
        AddStake(mMesh, At(side, 2.5f, 0.8f), At(side * 1.12f, 2.95f, 0.95f), false);
        AddStake(mMesh, At(side * 0.55f, 2.5f, 0.76f), At(side * 0.6f, 2.98f, 0.82f), false);
    }
    Use(Coat::Bone);
    for (const f32 side : {-1.0f, 1.0f})
    {
        for (i32 bone = 0; bone < 4; ++bone)
        {
            const f32 ahead = 0.95f - 0.14f * static_cast<f32>(bone);
            const Vector3 low = At(side * 1.06f, ahead, 1.06f), high = At(side * 0.93f, ahead - 0.05f, 1.42f);
            mMesh.AddPipe({low, LerpVector3(low, high, 0.5f) + Vector3{0.02f * side, 0, 0}, high}, 0.016f, 5);
        }
    }
    Use(Coat::Iron);
    std::vector<Vector3> chain;
    for (i32 step = 0; step <= 10; ++step)
    {
        const f32 share = static_cast<f32>(step) / 10;
        chain.push_back(At(BlendValue(-0.8f, 0.8f, share), 2.57f, 0.72f - 0.2f * std::sin(kPi * share)));
    }
    mMesh.AddPipe(chain, 0.016f, 5);
}

/// Blows the plates around the drum apart and drops the car onto the remains of its rear wheels.
void ArmouredCar::TearTail()
{
    constexpr f32 kReach = 1.5f; // metres
    for (Panel &panel : mMesh.mPanels)
    {
        for (Vector3 &corner : panel.mCorners)
        {
            const Vector3 way = corner - kDrum;
            const f32 share = 1 - ClampToUnit(Length3(way) / kReach);
            const f32 torn = LandNoise(corner.x, corner.y + corner.z, 0.35f, 2, 5);
            corner += Normalised(Vector3{way.x, way.y, 0.4f * way.z}) * (share * (0.32f + 0.3f * torn));
            corner.y += 0.06f * ClampValue(0.5f - corner.z, 0, 3);
        }
    }
}

/// Throws the turret off its ring, against the undamaged side.
void ArmouredCar::ThrowTurret(u32 first)
{
    const Quaternion turn = QuaternionFromAxisAngle({0, 1, 0}, 1.1f) * QuaternionFromAxisAngle({0, 0, 1}, 0.85f);
    ThrowPanels(mMesh, first, kTurretFoot, turn, At(0.72f, 0.35f, -0.3f));
}

PanelMesh ArmouredCar::Make()
{
    AddUndercarriage();
    AddHull();
    AddMudguards();
    const u32 turret = mMesh.GetCount();
    AddTurret();
    AddGun();
    if (mRuin == Ruin::TurretGone)
    {
        ThrowTurret(turret);
    }
    AddGear();
    if (mRuin == Ruin::TailGone)
    {
        TearTail();
    }
    if (mIsWreck)
    {
        Crumple(mMesh, 0.16f, 2.2f);
    }
    else
    {
        AddTrophies();
    }
    return mMesh;
}

VehicleModel GetArmouredCarModel()
{
    return {.mName = "armoured_car",
            .mBody = {{-1.05f, 1.05f}, {-1.9f, 0}, {-2.6f, 2.6f}},
            .mWheelRadius = kWheel,
            .mWheelBones = {FrontLeft, FrontRight, RearLeft, RearRight},
            .mPartWrecks = {"armoured_car_wreck_rear", "armoured_car_wreck_side"},
            .mParts = {{VehicleAttribute::kTurret, "armoured_car_turret"},
                       {VehicleAttribute::kWeakParts[0], "armoured_car_fuel"},
                       {VehicleAttribute::kWeakParts[1], "armoured_car_spare_fuel"}},
            .mGuns = {{.mMountBone = Turret, .mGunBone = Gun, .mLowest = -12, .mHighest = 35, .mTurnRate = 65}}};
}

void WriteArmouredCar(FigureWriter &writer)
{
    PanelMesh whole = ArmouredCar(Ruin::None).Make(), burnt = ArmouredCar(Ruin::Burnt).Make();
    const std::vector<Vector3> wheels = GetWheelPlaces(0.9f, kFrontAxle, kRearAxle, kWheel);
    std::vector<ModelBone> bones = {ModelBone()};
    for (const Vector3 &hub : GetWheelPlaces(kTrack, kFrontAxle, kRearAxle, kWheel))
    {
        bones.push_back({.mParent = Body, .mReference = {hub}});
    }
    bones.push_back({.mParent = Body, .mReference = {kTurretFoot}});
    bones.push_back({.mParent = Turret, .mReference = {kTrunnion - kTurretFoot}});
    bones.push_back({.mParent = Body, .mReference = {kDrum}});
    bones.push_back({.mParent = Body, .mReference = {kSpareDrum}});
    const HashedName muzzle = NameForHash("", GunLocator::kMuzzles[0]), pivot = NameForHash("", GunLocator::kPivots[0]);
    const HashedName stowed = NameForHash("", kBackLocator);
    const Vector3 axis = {kTurretFoot.x, kTrunnion.y, kTurretFoot.z};
    WritePanels(writer,
                {.mName = "armoured_car",
                 .mMesh = &whole,
                 .mBones = bones,
                 .mLocators = {{kExhaustLocator, Body, At(0.8f, -2.74f, 1.25f), MatrixFromDirection({0, 0, -1})},
                               {kEngineLocator, Body, At(0, -1.7f, 1.45f), {}},
                               {muzzle.mText, Gun, {0, 0, kMuzzle}, {}},
                               {pivot.mText, Body, axis, {}},
                               {kLookoutLocator, Turret, At(0, 0, 0.55f), {}},
                               {"RightHand", Gun, {}, {}},
                               {stowed.mText, Gun, {}, {}}},
                 .mParts = {{"armoured_car_turret", Turret, {}},
                            {"armoured_car_gun", Gun, {{"muz", 0, {0, 0, kMuzzle}, {}}}},
                            {"armoured_car_fuel", Fuel, {}},
                            {"armoured_car_spare_fuel", SpareFuel, {}}},
                 .mGlow = kGlowOfTheDead,
                 .mWheels = wheels});
    WriteWreck(writer,
               "armoured_car_wreck",
               burnt,
               At(0, -1.7f, 1.3f),
               wheels,
               {},
               {{"armoured_car_wreck_rear", ArmouredCar(Ruin::TailGone).Make()},
                {"armoured_car_wreck_side", ArmouredCar(Ruin::TurretGone).Make()}});
}
}
