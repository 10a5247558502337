// What vehicles are made of, and what they can do.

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
constexpr char kSeatClip[] = "soldier_sits";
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

static void AddSeats(DataSet &data, const char *category, const VehicleRow &row, NameHash set)
{
    std::vector<Attribute> seats;
    for (u32 seat = 0; seat < row.mModel.mSeats; ++seat)
    {
        const std::string locator = "Seat" + std::to_string(seat);
        const NameHash name = HashName((row.mName + ("." + locator)).c_str()), place = HashName(locator.c_str());
        const Attribute attributes[] = {Hash(SeatAttribute::kLocator, place),
                                        Hash(SeatAttribute::kClip, HashName(kSeatClip)),
                                        Hash(SeatAttribute::kExitLocator, place)};
        data.AddBlueprint(category, {name, 0, attributes});
        seats.push_back(Hash(kFirstSeat + seat, name));
    }
    data.AddBlueprint(category, {set, 0, {seats.data(), static_cast<u32>(seats.size())}});
}

static void AddVehicle(DataSet &data, const VehicleRow &row)
{
    namespace A = VehicleAttribute;
    const HashedName category = NameForHash("", kVehicleCategory);
    const VehicleModel &model = row.mModel;
    const std::string name = model.mName, body = name + ".Body";
    WorldMesh box;
    box.AddBox({model.mBody.x.mMin, model.mBody.y.mMin, model.mBody.z.mMin},
               {model.mBody.x.mMax, model.mBody.y.mMax, model.mBody.z.mMax},
               GetSurface(Stuff::Iron));
    WriteSolid(data.File(Names::kLevelsFile), body, box);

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
    AddBlastBlueprint(data, kBlastName, {.mDamage = 130, .mInnerRadius = 3.5f, .mOuterRadius = 8, .mImpulse = 260});
    WriteTree(file, kTree, "drive");
    WriteVehicleEffects(file);
    WriteVehicleSounds(file);
}
}
