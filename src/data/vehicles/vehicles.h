#pragma once

// The vehicles of the game: models, properties and sounds. Each has a function that writes its model and its wreck, and
// a row in add_vehicles.cpp. To add one, copy lorry.cpp. Its bones must be those that its rig needs
// (game/objects/vehicles/vehicle_attributes.h).

#include "data/vehicles/panels.h"

#include <initializer_list>

namespace Kovra
{
class ChunkFileWriter;
class DataSet;

struct VehiclePart
{
    NameHash mSlot; // see VehicleAttribute::kParts
    const char *mName;
};

/// Angles in degrees.
struct VehicleGunModel
{
    i32 mMountBone = -1, mGunBone = -1;
    f32 mMostYaw = 180; // to each side
    f32 mLowest = -10, mHighest = 20;
    f32 mTurnRate = 40; // a second
};

/// Data for a vehicle's rig and riders: numbers of bones and names of locators.
struct VehicleModel
{
    const char *mName;
    Bounds mBody; // box of the physics body
    /// Parts with collision, if that isn't the whole box: characters can then stand on the bed. Together they must fill
    /// the extent of mBody.
    std::vector<Bounds> mSolids;
    f32 mWheelRadius;
    i32 mWheelBones[4]; // the front ones first, left before right
    i32 mSteeringWheelBone = -1;
    i32 mDoorBones[4] = {-1, -1, -1, -1};
    u32 mSeats = 0; // locators "Seat0" and so on
    u32 mSeatsWithDoor = 2;
    bool mHasTyres = true;
    /// Wrecks by the weak part that was destroyed. Null: "NAME_wreck", as for all other causes.
    const char *mPartWrecks[2] = {};
    const char *mSeatClip = "soldier_sits";
    const char *mDiesClip = "soldier_dies_sitting_0", *mDeadClip = "soldier_dead_sitting_0"; // for seats without a bed
    std::vector<VehiclePart> mParts;
    std::vector<VehicleGunModel> mGuns; // up to two
    // Other attributes for its rig.
    std::vector<std::pair<NameHash, f32>> mFloats;
    std::vector<std::pair<NameHash, i32>> mBones;
};

/// Locators that all vehicles have.
inline constexpr char kExhaustLocator[] = "Exhaust", kEngineLocator[] = "Engine";
/// They point in the direction in which riders get off.
inline constexpr char kLeftExitLocator[] = "LeftExit", kRightExitLocator[] = "RightExit", kTailLocator[] = "Tail";
/// Place on the bed for a gunner.
inline constexpr char kGunnerLocator[] = "Gunner";
inline constexpr char kSecondGunLocator[] = "SecondGun";
inline constexpr char kLookoutLocator[] = "Lookout"; // the commander's place

/// The model of people in a lorry's cab. It has no pack, which would stick through the back wall.
inline constexpr char kCabFigure[] = "soldier_3";

/// The colour of the undead's eyes.
inline constexpr Vector3 kGlowOfTheDead = {0.1f, 1.25f, 0.95f};

void WriteLorry(FigureWriter &writer);
VehicleModel GetLorryModel();
void WriteArmouredCar(FigureWriter &writer);
VehicleModel GetArmouredCarModel();
void WriteTank(FigureWriter &writer);
VehicleModel GetTankModel();
void WriteStaffCar(FigureWriter &writer);
VehicleModel GetStaffCarModel();

/// Models with their pictures are large: each kind has its own file, which only levels that name it load. Add new kinds
/// to vehicle_models.cpp.
inline constexpr char kLorryFile[] = "Chars\\Lorry.pc", kStaffCarFile[] = "Chars\\StaffCar.pc";
inline constexpr char kArmouredCarFile[] = "Chars\\ArmouredCar.pc", kTankFile[] = "Chars\\Tank.pc";
/// Writes the names into a level's file. Call it before writing anything that shows the models.
void WriteVehicleFileNames(Stream &level, std::initializer_list<const char *> files);
void AddVehicleModels(DataSet &data);
void WriteVehicleEffects(ChunkFileWriter &file);
void WriteVehicleSounds(Stream &file);

/// Names of effects and sounds.
inline constexpr char kExhaustEffect[] = "Vehicle.Exhaust", kEngineStartEffect[] = "Vehicle.Start";
inline constexpr char kWheelDustEffect[] = "Vehicle.Dust", kWheelSplashEffect[] = "Vehicle.Splash";
inline constexpr char kVehicleFireEffect[] = "Vehicle.Fire";
inline constexpr char kIdleEngineSound[] = "Vehicle.Idle", kEngineSound[] = "Vehicle.Engine";
inline constexpr char kTankIdleSound[] = "Tank.Idle", kTankEngineSound[] = "Tank.Engine";
inline constexpr char kTracksSound[] = "Tank.Tracks", kTurretSound[] = "Vehicle.Turret";
inline constexpr char kRollingSound[] = "Vehicle.Wheels", kVehicleFireSound[] = "Vehicle.Fire";
inline constexpr char kVehicleHornSound[] = "Vehicle.Horn";
}
