// What vehicles are made of, and what they can do.

#include "ai/perception/vehicle_sight.h"
#include "data/data_set.h"
#include "data/level/breakables.h"
#include "data/level/shapes.h"
#include "data/name_for_hash.h"
#include "data/sounds/surfaces.h"
#include "data/trees/minds.h"
#include "data/vehicles/vehicles.h"
#include "game/characters/actor_attributes.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

namespace Kovra
{
using Attribute = BlueprintAttributeData;

namespace
{
struct VehicleRow
{
    const char *mName; // of its blueprint
    VehicleModel mModel;
    const char *mTeam;
    f32 mHealth, mMass; // kilograms
    f32 mTopSpeed, mAcceleration;
    bool mIsCareful; // stops for people of its side, and for things
};

constexpr char kBlastName[] = "Vehicle.Blast", kTree[] = "Vehicle.Drives";
constexpr char kSeatClip[] = "soldier_sits", kEyesName[] = "Vehicle.Eyes";
}

static Attribute Named(NameHash name, Attribute attribute)
{
    attribute.mName = name;
    return attribute;
}
static Attribute Float(NameHash name, f32 value)
{
    return Named(name, Attribute::Float("", value));
}
static Attribute Hash(NameHash name, NameHash value)
{
    return Named(name, Attribute::Hash("", value));
}
static Attribute Integer(NameHash name, i32 value)
{
    return Named(name, Attribute::Integer("", value));
}
static Attribute Bool(NameHash name, bool value)
{
    return Named(name, Attribute::Bool("", value));
}

/// Which side a seat is on, and how its rider gets off.
static std::vector<Attribute> GetSeatAttributes(u32 seat)
{
    using namespace SeatAttribute;
    const std::string locator = "Seat" + std::to_string(seat);
    const bool isInCab = seat < 2, isRight = seat == 1 || seat > 4;
    const NameHash left = HashName(kLeftExitLocator), right = HashName(kRightExitLocator);
    std::vector<Attribute> attributes = {Hash(kLocator, HashName(locator.c_str())),
                                         Hash(kClip, HashName(kSeatClip)),
                                         Hash(kExitLocator, isRight ? right : left)};
    const auto add = [&](NameHash name, const char *clip, u32 count = 1)
    {
        for (u32 i = 0; i < count; ++i)
        {
            attributes.push_back(Hash(name + i, HashName(clip)));
        }
    };
    if (isInCab)
    {
        add(kLeavesClip, "soldier_leaves_cab");
        add(kLeavesFastClip, "soldier_leaves_cab_fast");
        add(kDiesClip, "soldier_dies_sitting_0");
        add(kDeadClip, "soldier_dead_sitting_0");
        return attributes;
    }
    attributes.push_back(Hash(kAcrossLocator, isRight ? left : right));
    attributes.push_back(Hash(kWalkLocator, HashName(kTailLocator)));
    attributes.push_back(Hash(kJumpLocator, HashName(kTailLocator)));
    add(kStandClip, "soldier_rises");
    add(kWalkClip, "soldier_carry_walk_0");
    add(kJumpClip, "soldier_leaves_tail", 2);
    add(kJumpSideClip, "soldier_leaves_side", 3);
    add(kJumpAcrossClip, "soldier_leaves_across", 2);
    for (u32 i = 0; i < 4; ++i)
    {
        add(kBedDiesClip + i, ("soldier_dies_sitting_" + std::to_string(i)).c_str());
        add(kBedDeadClip + i, ("soldier_dead_sitting_" + std::to_string(i)).c_str());
    }
    for (u32 i = 0; i < 7; ++i)
    {
        add(kLandClip + i, i % 2 ? "soldier_land_3" : "soldier_land_2");
    }
    return attributes;
}

static void AddSeats(DataSet &data, const char *category, const VehicleRow &row, NameHash set)
{
    std::vector<Attribute> seats;
    for (u32 seat = 0; seat < row.mModel.mSeats; ++seat)
    {
        const NameHash name = HashName((row.mName + (".Seat" + std::to_string(seat))).c_str());
        const std::vector<Attribute> attributes = GetSeatAttributes(seat);
        data.AddBlueprint(category, {name, 0, {attributes.data(), static_cast<u32>(attributes.size())}});
        seats.push_back(Hash(kFirstSeat + seat, name));
    }
    data.AddBlueprint(category, {set, 0, {seats.data(), static_cast<u32>(seats.size())}});
}

/// Far ahead, and less far all around.
static void AddEyes(DataSet &data)
{
    using namespace VehicleSightAttribute;
    const auto &ahead = kPlaces[0], &around = kPlaces[2];
    const Attribute eyes[] = {Hash(ahead.mLocator, HashName(kEngineLocator)),
                              Float(ahead.mRange, 90),
                              Float(ahead.mSide, 45),
                              Float(ahead.mDown, 25),
                              Float(ahead.mUp, 30),
                              Hash(around.mLocator, HashName(kTailLocator)),
                              Float(around.mRange, 55),
                              Float(around.mDown, 50),
                              Float(around.mUp, 40),
                              Float(kReactionTime, 1)};
    data.AddBlueprint("AI", {HashName(kEyesName), 0, eyes});
}

static void AddVehicle(DataSet &data, const VehicleRow &row)
{
    namespace A = VehicleAttribute;
    const HashedName category = NameForHash("", kVehicleCategory);
    const VehicleModel &model = row.mModel;
    const std::string name = model.mName, body = name + ".Body";
    WorldMesh solid;
    const auto addBox = [&](const Bounds &box) {
        solid.AddBox(
            {box.x.mMin, box.y.mMin, box.z.mMin}, {box.x.mMax, box.y.mMax, box.z.mMax}, GetSurface(Stuff::Iron));
    };
    std::for_each(model.mSolids.begin(), model.mSolids.end(), addBox);
    if (model.mSolids.empty())
    {
        addBox(model.mBody);
    }
    WriteSolid(data.File(Names::kLevelsFile), body, solid, !model.mSolids.empty());

    const NameHash seats = HashName((name + ".Seats").c_str());
    std::vector<Attribute> attributes = {Bool(A::kIsDamageable, true),
                                         Float(A::kMaximumHealth, row.mHealth),
                                         Float(A::kTopSpeed, row.mTopSpeed),
                                         Float(A::kAcceleration, row.mAcceleration),
                                         Float(A::kMass, row.mMass),
                                         Float(A::kWheelRadius, model.mWheelRadius),
                                         Bool(A::kIsCareful, row.mIsCareful),
                                         Hash(A::kModel, HashName(model.mName)),
                                         Hash(A::kBody, HashName(body.c_str())),
                                         Hash(A::kSeats, seats),
                                         Hash(VehicleSightAttribute::kEyes, HashName(kEyesName)),
                                         Hash(A::kWreckModel, HashName((name + "_wreck").c_str())),
                                         Hash(A::kFire, HashName(kVehicleFireEffect)),
                                         Hash(A::kFireLocator, HashName(kEngineLocator)),
                                         Hash(A::kBlast, HashName(kBlastName)),
                                         Hash(A::kBlastEffect, HashName(Names::kLargeBlast)),
                                         Hash(A::kShake, HashName("Vehicle")),
                                         Hash(A::kExhaust, HashName(kExhaustEffect)),
                                         Hash(A::kExhaustLocator, HashName(kExhaustLocator)),
                                         Hash(A::kStartPuff, HashName(kEngineStartEffect)),
                                         Hash(A::kDust, HashName(kWheelDustEffect)),
                                         Hash(A::kSplash, HashName(kWheelSplashEffect)),
                                         Hash(A::kWetGround, GetSurface(Stuff::Water).mMaterial),
                                         Hash(A::kIdleSound, HashName(kIdleEngineSound)),
                                         Hash(A::kEngineSound, HashName(kEngineSound)),
                                         Hash(A::kWheelSound, HashName(kRollingSound)),
                                         Integer(A::kSteeringWheelBone, model.mSteeringWheelBone),
                                         Hash(ActorAttribute::kTeam, HashName(row.mTeam)),
                                         Hash(ActorAttribute::kSurfaceMaterial, GetPhysicalClass(Stuff::Iron)),
                                         Hash(ActorAttribute::kBehaviourTree, HashName(kTree))};
    for (u32 i = 0; i < 4; ++i)
    {
        attributes.push_back(Integer(A::kWheelBones[i], model.mWheelBones[i]));
        attributes.push_back(Integer(A::kDoorBones[i], model.mDoorBones[i]));
    }
    data.AddBlueprint(category.mText,
                      {HashName(row.mName), 0, {attributes.data(), static_cast<u32>(attributes.size())}});
    AddSeats(data, category.mText, row, seats);
}

void AddVehicles(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    WriteVehicleModels(file);
    const VehicleRow rows[] = {{.mName = "Lorry",
                                .mModel = GetLorryModel(),
                                .mTeam = "Allies",
                                .mHealth = 900,
                                .mMass = 4500,
                                .mTopSpeed = 11,
                                .mAcceleration = 1.6f,
                                .mIsCareful = true}};
    for (const VehicleRow &row : rows)
    {
        AddVehicle(data, row);
    }
    const Attribute throwsOver = Bool(DamageTypeAttribute::kIsExplosive, true); // as a blast does
    data.AddBlueprint("damagetype", {kRunOverDamage, HashName("Base"), {&throwsOver, 1}});
    AddBlastBlueprint(data, kBlastName, {.mDamage = 130, .mInnerRadius = 3.5f, .mOuterRadius = 8, .mImpulse = 260});
    AddEyes(data);
    WriteTree(file, kTree, "drive");
    WriteVehicleEffects(file);
    WriteVehicleSounds(file);
}
}
