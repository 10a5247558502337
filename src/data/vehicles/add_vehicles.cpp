// The blueprints of vehicles.

#include "ai/perception/vehicle_sight.h"
#include "ai/squads/squad.h"
#include "data/data_set.h"
#include "data/level/breakables.h"
#include "data/sounds/surfaces.h"
#include "data/trees/minds.h"
#include "data/vehicles/vehicles.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/vehicles/armoured_car.h"
#include "game/objects/vehicles/passenger_car.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/truck.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

namespace Kovra
{
using Attribute = BlueprintAttributeData;

namespace
{
constexpr char kBlastName[] = "Vehicle.Blast", kDrives[] = "Vehicle.Drives", kPatrols[] = "Vehicle.Patrols";
constexpr char kFights[] = "Vehicle.Fights", kEyesName[] = "Vehicle.Eyes";

struct VehicleRow
{
    const char *mName; // of the blueprint
    u16 mClass;        // of the entities that spawners make from it
    VehicleModel mModel;
    NameHash mTeam;
    f32 mHealth, mMass; // kilograms
    f32 mTopSpeed, mAcceleration;
    bool mIsCareful; // stops for people on its side and for obstacles
    const char *mTree = kDrives;
    const char *mIdleSound = kIdleEngineSound, *mEngineSound = kEngineSound, *mRollingSound = kRollingSound;
    // Only for armed vehicles.
    const char *mHeavyWeapon = "", *mLightWeapon = "";
    f32 mHurtByBullets = 1, mHurtByBlasts = 1; // damage factors, except for weak parts
    f32 mSight = 0;                            // metres in all directions
    bool mStopsToFight = false;
    f32 mScore = 0; // for destroying it; one of the dead is worth 10
};
}

static Attribute Float(NameHash name, f32 value)
{
    return Attribute::Float(name, value);
}
static Attribute Hash(NameHash name, NameHash value)
{
    return Attribute::Hash(name, value);
}
static Attribute Integer(NameHash name, i32 value)
{
    return Attribute::Integer(name, value);
}
static Attribute Bool(NameHash name, bool value)
{
    return Attribute::Bool(name, value);
}

/// Returns the side that a seat is on, and how its rider gets off.
static std::vector<Attribute> GetSeatAttributes(const VehicleModel &model, u32 seat)
{
    using namespace SeatAttribute;
    const std::string locator = "Seat" + std::to_string(seat);
    const bool isInCab = seat < model.mSeatsWithDoor;
    const bool isRight = isInCab ? seat % 2 == 1 : seat > 4;
    const NameHash left = HashName(kLeftExitLocator), right = HashName(kRightExitLocator);
    std::vector<Attribute> attributes = {Hash(kLocator, HashName(locator.c_str())),
                                         Hash(kClip, HashName(model.mSeatClip)),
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
        add(kDiesClip, model.mDiesClip);
        add(kDeadClip, model.mDeadClip);
        add(kFallsOutClip, isRight ? "soldier_falls_out_right" : "soldier_falls_out_left"); // only cars use it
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

static void AddSeats(DataSet &data, const VehicleRow &row, NameHash set)
{
    std::vector<Attribute> seats;
    for (u32 seat = 0; seat < row.mModel.mSeats; ++seat)
    {
        const NameHash name = HashName((row.mName + (".Seat" + std::to_string(seat))).c_str());
        const std::vector<Attribute> attributes = GetSeatAttributes(row.mModel, seat);
        data.AddBlueprint(kVehicleCategory, {name, 0, attributes});
        seats.push_back(Hash(kFirstSeat + seat, name));
    }
    data.AddBlueprint(kVehicleCategory, {set, 0, seats});
}

/// Parts that a rifle can destroy take full damage.
static void AddArmour(DataSet &data, const VehicleRow &row, std::vector<Attribute> &vehicle)
{
    const NameHash name = HashName((std::string(row.mName) + ".Armour").c_str());
    const Attribute factors[] = {Float(HashName("Bullet"), row.mHurtByBullets),
                                 Float(kBlastDamage, row.mHurtByBlasts),
                                 Float(kWeakPartDamage, 1),
                                 Float(kScopedWeakPartDamage, 1)};
    data.AddBlueprint(kDamageTableCategory, {name, 0, factors});
    vehicle.push_back(Hash(ActorAttribute::kDamageTable, name));
    vehicle.push_back(Bool(VehicleAttribute::kStopsToFight, row.mStopsToFight));
    vehicle.push_back(Float(ScoreAttribute::kScore, row.mScore));
    vehicle.push_back(Hash(ScoreAttribute::kKillCamera, HashName("Powder")));
    vehicle.push_back(Hash(PenetrationAttribute::kWeakParts[0], VehicleAttribute::kWeakParts[0]));
    vehicle.push_back(Hash(PenetrationAttribute::kWeakParts[1], VehicleAttribute::kWeakParts[1]));
}

static void AddGuns(const VehicleRow &row, std::vector<Attribute> &vehicle)
{
    namespace G = GunAttribute;
    const auto addWeapon = [&](NameHash attribute, const char *name)
    {
        if (*name)
        {
            vehicle.push_back(Hash(attribute, HashName(name)));
        }
    };
    addWeapon(G::kHeavyWeapon, row.mHeavyWeapon);
    addWeapon(G::kLightWeapon, row.mLightWeapon);
    for (u32 i = 0; i < row.mModel.mGuns.size(); ++i)
    {
        const VehicleGunModel &gun = row.mModel.mGuns[i];
        const Attribute attributes[] = {Integer(G::kMountBones[i], gun.mMountBone),
                                        Integer(G::kGunBones[i], gun.mGunBone),
                                        Float(G::kTurnRates[i], gun.mTurnRate),
                                        Float(G::kMostYaws[i], gun.mMostYaw),
                                        Float(G::kLowest[i], gun.mLowest),
                                        Float(G::kHighest[i], gun.mHighest)};
        vehicle.insert(vehicle.end(), std::begin(attributes), std::end(attributes));
    }
}

/// The gunner looks out of the turret, ahead and behind.
static NameHash AddGunnersEyes(DataSet &data, const VehicleRow &row)
{
    const auto &place = VehicleSightAttribute::kPlaces[2];
    const NameHash name = HashName((std::string(row.mName) + ".Eyes").c_str());
    const Attribute eyes[] = {Hash(place.mLocator, HashName(kLookoutLocator)),
                              Float(place.mRange, row.mSight),
                              Float(place.mDown, 40),
                              Float(place.mUp, 60),
                              Float(VehicleSightAttribute::kReactionTime, 1.5f),
                              Float(VehicleSightAttribute::kForgetAge, 12)};
    data.AddBlueprint("AI", {name, 0, eyes});
    return name;
}

/// Sight far ahead, and less far all around.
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
    const NameHash eyes = row.mSight > 0 ? AddGunnersEyes(data, row) : HashName(kEyesName);
    const NameHash rollingSound = row.mClass == Tank::kClass ? A::kTrackSound : A::kWheelSound;
    std::vector<Attribute> attributes = {Integer(ActorAttribute::kClassId, row.mClass),
                                         Bool(A::kIsDamageable, true),
                                         Float(A::kMaximumHealth, row.mHealth),
                                         Float(A::kTopSpeed, row.mTopSpeed),
                                         Float(A::kAcceleration, row.mAcceleration),
                                         Float(A::kMass, row.mMass),
                                         Float(A::kWheelRadius, model.mWheelRadius),
                                         Bool(A::kIsCareful, row.mIsCareful),
                                         Bool(A::kHasTyres, model.mHasTyres),
                                         Hash(A::kModel, HashName(model.mName)),
                                         Hash(A::kBody, HashName(body.c_str())),
                                         Hash(A::kSeats, seats),
                                         Hash(A::kLeanClip, HashName("soldier_sits_leaning")),
                                         Hash(VehicleSightAttribute::kEyes, eyes),
                                         Hash(A::kWreckModel, HashName((name + "_wreck").c_str())),
                                         Hash(A::kFire, HashName(kVehicleFireEffect)),
                                         Hash(A::kFireLocator, HashName(kEngineLocator)),
                                         Hash(A::kBlast, HashName(kBlastName)),
                                         Hash(A::kBlastEffect, HashName(Names::kLargeBlast)),
                                         Hash(A::kShake, HashName("Vehicle")),
                                         Hash(A::kExhausts[0], HashName(kExhaustEffect)),
                                         Hash(A::kExhaustLocators[0], HashName(kExhaustLocator)),
                                         Hash(A::kStartPuff, HashName(kEngineStartEffect)),
                                         Hash(A::kDust, HashName(kWheelDustEffect)),
                                         Hash(A::kSplash, HashName(kWheelSplashEffect)),
                                         Hash(A::kWetGround, GetSurface(Stuff::Water).mMaterial),
                                         Hash(A::kIdleSound, HashName(row.mIdleSound)),
                                         Hash(A::kEngineSound, HashName(row.mEngineSound)),
                                         Hash(rollingSound, HashName(row.mRollingSound)),
                                         Hash(A::kTurretSound, HashName(kTurretSound)),
                                         Hash(A::kGunSounds[0], HashName(kTurretSound)),
                                         Hash(A::kGunSounds[1], HashName(kTurretSound)),
                                         Hash(A::kHorn, row.mIsCareful ? HashName(kVehicleHornSound) : 0),
                                         Integer(A::kSteeringWheelBone, model.mSteeringWheelBone),
                                         Hash(ActorAttribute::kTeam, row.mTeam),
                                         Hash(ActorAttribute::kSurfaceMaterial, GetPhysicalClass(Stuff::Iron)),
                                         Hash(ActorAttribute::kBehaviourTree, HashName(row.mTree))};
    for (u32 i = 0; i < 4; ++i)
    {
        attributes.push_back(Integer(A::kWheelBones[i], model.mWheelBones[i]));
        attributes.push_back(Integer(A::kDoorBones[i], model.mDoorBones[i]));
    }
    for (u32 i = 0; i < std::size(A::kPartWreckModels); ++i)
    {
        if (model.mPartWrecks[i])
        {
            attributes.push_back(Hash(A::kPartWreckModels[i], HashName(model.mPartWrecks[i])));
        }
    }
    for (const VehiclePart &part : model.mParts)
    {
        attributes.push_back(Hash(part.mSlot, HashName(part.mName)));
    }
    for (const auto &[attribute, value] : model.mFloats)
    {
        attributes.push_back(Float(attribute, value));
    }
    for (const auto &[attribute, bone] : model.mBones)
    {
        attributes.push_back(Integer(attribute, bone));
    }
    constexpr const char *kCommander[] = {
        "undead_hatch_waits", "undead_hatch_rises", "undead_hatch_looks", "undead_hatch_ducks"};
    for (u32 i = 0; i < std::size(kCommander); ++i)
    {
        attributes.push_back(Hash(A::kCommanderClips[i], HashName(kCommander[i])));
    }
    if (row.mSight > 0)
    {
        AddArmour(data, row, attributes);
        AddGuns(row, attributes);
    }
    data.AddBlueprint(kVehicleCategory, {HashName(row.mName), 0, attributes});
    AddSeats(data, row, seats);
}

void AddVehicles(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    AddVehicleModels(data);
    const VehicleRow rows[] = {{.mName = "Lorry",
                                .mClass = Truck::kClass,
                                .mModel = GetLorryModel(),
                                .mTeam = HashName("Allies"),
                                .mHealth = 900,
                                .mMass = 4500,
                                .mTopSpeed = 11,
                                .mAcceleration = 1.6f,
                                .mIsCareful = true},
                               {.mName = "StaffCar",
                                .mClass = PassengerCar::kClass,
                                .mModel = GetStaffCarModel(),
                                .mTeam = HashName("Allies"),
                                .mHealth = 500,
                                .mMass = 1500,
                                .mTopSpeed = 14,
                                .mAcceleration = 2.4f,
                                .mIsCareful = true},
                               {.mName = "ArmouredCar",
                                .mClass = ArmouredCar::kClass,
                                .mModel = GetArmouredCarModel(),
                                .mTeam = kDeadTeam,
                                .mHealth = 600,
                                .mMass = 5200,
                                .mTopSpeed = 9,
                                .mAcceleration = 1.8f,
                                .mTree = kPatrols,
                                .mLightWeapon = "car_gun",
                                .mHurtByBullets = 0.12f,
                                .mHurtByBlasts = 1.5f,
                                .mSight = 90,
                                .mScore = 30},
                               {.mName = "Tank",
                                .mClass = Tank::kClass,
                                .mModel = GetTankModel(),
                                .mTeam = kDeadTeam,
                                .mHealth = 2000,
                                .mMass = 24000,
                                .mTopSpeed = 5,
                                .mAcceleration = 1,
                                .mTree = kFights,
                                .mIdleSound = kTankIdleSound,
                                .mEngineSound = kTankEngineSound,
                                .mRollingSound = kTracksSound,
                                .mHeavyWeapon = "tank_cannon",
                                .mLightWeapon = "tank_gun",
                                .mHurtByBullets = 0,
                                .mHurtByBlasts = 2,
                                .mSight = 110,
                                .mStopsToFight = true,
                                .mScore = 60}};
    for (const VehicleRow &row : rows)
    {
        AddVehicle(data, row);
    }
    const Attribute throwsOver = Bool(DamageTypeAttribute::kIsExplosive, true); // people are thrown as by an explosion
    data.AddBlueprint("damagetype", {kRunOverDamage, HashName("Base"), {&throwsOver, 1}});
    AddBlastBlueprint(data, kBlastName, {.mDamage = 130, .mInnerRadius = 3.5f, .mOuterRadius = 8, .mImpulse = 260});
    AddEyes(data);
    WriteTree(file, kDrives, "drive");
    WriteTree(file, kPatrols, "while { drive  fire_turret }");
    WriteTree(file, kFights, "while { drive  fire_cannon  fire_second }");
    WriteVehicleEffects(file);
    WriteVehicleSounds(file);
}
}
