#pragma once

// The vehicles of the game: what they look like, what they can do, how they sound. Each has a function that writes its
// model and that of its wreck, and a row in add_vehicles.cpp. To add one, copy lorry.cpp: its bones must be those that
// its rig asks for (game/objects/vehicles/vehicle_attributes.h).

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

/// What of a vehicle its rig and its riders need to know, by the numbers of its bones and the names of its locators.
struct VehicleModel
{
    const char *mName;
    Bounds mBody; // as physics has it
    /// What of it can be touched, when that isn't the whole box: then one can stand on its bed. Within mBody, and as
    /// far.
    std::vector<Bounds> mSolids;
    f32 mWheelRadius;
    i32 mWheelBones[4]; // the front ones first, left before right
    i32 mSteeringWheelBone = -1;
    i32 mDoorBones[4] = {-1, -1, -1, -1};
    u32 mSeats = 0; // locators "Seat0" and so on
    u32 mSeatsWithDoor = 2;
    bool mHasTyres = true;
    /// Of what it was destroyed by; null: "NAME_wreck", as for all else.
    const char *mPartWrecks[2] = {};
    const char *mSeatClip = "soldier_sits";
    const char *mDiesClip = "soldier_dies_sitting_0", *mDeadClip = "soldier_dead_sitting_0"; // where there is no bed
    std::vector<VehiclePart> mParts;
    std::vector<VehicleGunModel> mGuns; // up to two
    // What else its rig wants to know, by the names of the attributes.
    std::vector<std::pair<NameHash, f32>> mFloats;
    std::vector<std::pair<NameHash, i32>> mBones;
};

/// Locators of all vehicles.
inline constexpr char kExhaustLocator[] = "Exhaust", kEngineLocator[] = "Engine";
/// They look where riders get off.
inline constexpr char kLeftExitLocator[] = "LeftExit", kRightExitLocator[] = "RightExit", kTailLocator[] = "Tail";
/// On the bed, where somebody stands behind a gun.
inline constexpr char kGunnerLocator[] = "Gunner";
inline constexpr char kSecondGunLocator[] = "SecondGun";
inline constexpr char kLookoutLocator[] = "Lookout"; // of who commands it

/// As their eyes.
inline constexpr Vector3 kGlowOfTheDead = {0.1f, 1.25f, 0.95f};

void WriteLorry(FigureWriter &writer);
VehicleModel GetLorryModel();
void WriteArmouredCar(FigureWriter &writer);
VehicleModel GetArmouredCarModel();
void WriteTank(FigureWriter &writer);
VehicleModel GetTankModel();
void WriteStaffCar(FigureWriter &writer);
VehicleModel GetStaffCarModel();

/// Models with their pictures are large: each kind has a file, and only levels that name it load it. A new kind has its
/// line in vehicle_models.cpp.
inline constexpr char kLorryFile[] = "Chars\\Lorry.pc", kStaffCarFile[] = "Chars\\StaffCar.pc";
inline constexpr char kArmouredCarFile[] = "Chars\\ArmouredCar.pc", kTankFile[] = "Chars\\Tank.pc";
/// For a level's file, before whatever shows them.
void WriteVehicleFileNames(Stream &level, std::initializer_list<const char *> files);
void AddVehicleModels(DataSet &data);
void WriteVehicleEffects(ChunkFileWriter &file);
void WriteVehicleSounds(Stream &file);

/// Effects and sounds, by these names.
inline constexpr char kExhaustEffect[] = "Vehicle.Exhaust", kEngineStartEffect[] = "Vehicle.Start";
inline constexpr char kWheelDustEffect[] = "Vehicle.Dust", kWheelSplashEffect[] = "Vehicle.Splash";
inline constexpr char kVehicleFireEffect[] = "Vehicle.Fire";
inline constexpr char kIdleEngineSound[] = "Vehicle.Idle", kEngineSound[] = "Vehicle.Engine";
inline constexpr char kTankIdleSound[] = "Tank.Idle", kTankEngineSound[] = "Tank.Engine";
inline constexpr char kTracksSound[] = "Tank.Tracks", kTurretSound[] = "Vehicle.Turret";
inline constexpr char kRollingSound[] = "Vehicle.Wheels", kVehicleFireSound[] = "Vehicle.Fire";
inline constexpr char kVehicleHornSound[] = "Vehicle.Horn";
}
