#pragma once

// Blueprint attributes of vehicles, used by the game and by the builder of its data (data/vehicles/). Read each one
// with the getter of the type named here: others find nothing. Default values stand in the comments.

#include "core/text/name_hash.h"

namespace Kovra
{
/// Category of vehicles, of their sets of seats, and of single seats.
inline constexpr NameHash kVehicleCategory = 0x14638F2C;

/// Damage type for people in its way.
inline constexpr NameHash kRunOverDamage = 0x9528251C;

namespace VehicleAttribute
{
// Booleans
inline constexpr NameHash kIsDamageable = 0xA0D3F1F3; // false
/// Careful vehicles stop for people of their side and for objects. All stop for other vehicles. False
inline constexpr NameHash kIsCareful = HashName("IsCareful");
inline constexpr NameHash kHasTyres = HashName("HasTyres"); // tyres burst when they are shot. False
/// Stops while it knows of an enemy. False
inline constexpr NameHash kStopsToFight = 0x0A062C72;

// Floats
inline constexpr NameHash kMaximumHealth = 0x4DB5A07C; // 1000
inline constexpr NameHash kTopSpeed = 0xF47E3E41;      // metres a second, 15; its sides do full damage at this speed
inline constexpr NameHash kAcceleration = 0xF0115480;  // metres a second squared, 1.5
inline constexpr NameHash kMass = HashName("Mass");    // kilograms, 4500
inline constexpr NameHash kWheelRadius = HashName("WheelRadius"); // metres, 0.45

// Hashes
inline constexpr NameHash kModel = HashName("Skin");
inline constexpr NameHash kBody = 0xFCB85BA1;       // a model whose box is the shape of its body; 0: its own model
inline constexpr NameHash kSeats = 0x8C67E927;      // blueprint of kVehicleCategory
inline constexpr NameHash kWreckModel = 0x8C46C716; // left after its destruction
inline constexpr NameHash kPartWreckModels[] = {0x15FB245A, 0xA9BFC829}; // if a weak part was destroyed
inline constexpr NameHash kFire = 0xE1E66129, kFireLocator = 0x8555E89F; // fire on the wreck
inline constexpr NameHash kBlast = HashName("Blast");                    // see BlastDefinition
inline constexpr NameHash kBlastEffect = HashName("BlastEffect");        // see ShowExplosion
inline constexpr NameHash kShake = 0x06854F06;                           // camera shake near its engine

/// Additive clip for riders: 0 leans forward like a driver, 1 leans back, 0.5 changes nothing.
inline constexpr NameHash kLeanClip = 0xC0590194;

// Effects: at up to two exhausts while the engine runs, there when it starts, and behind each rolling wheel.
inline constexpr NameHash kExhausts[] = {0xCA63A771, 0xC5FEF4D0}, kExhaustLocators[] = {0x408F4D85, 0xCFBE3EC6};
inline constexpr NameHash kStartPuff = 0xE97C8FAF;
inline constexpr NameHash kDust = 0xA62FA13F;
inline constexpr NameHash kSplash = HashName("Splash"), kWetGround = HashName("WetGround"); // on this material

// Sounds that loop.
inline constexpr NameHash kIdleSound = 0x19AEAF55, kEngineSound = 0x19B0AB52, kWheelSound = 0xC2A2F737;
inline constexpr NameHash kTrackSound = HashName("Sound.TracksMove"); // of a tank, on each side
inline constexpr NameHash kTurretSound = HashName("Sound.TurretMove");
inline constexpr NameHash kGunSounds[] = {HashName("Sound.MainGunElevate"), 0x504E8909}; // while they are aimed
inline constexpr NameHash kHorn = HashName("Horn"); // a single sound, when a player blocks its way

// Models attached at the locator of their own name. Hits on them carry the attribute as their part.
inline constexpr NameHash kTurret = 0x2289E7A4, kHatch = 0x5841BB6B; // the driver's
/// Parts whose damage by a rifle destroys the vehicle. The last one that was hit chooses the wreck.
inline constexpr NameHash kWeakParts[] = {0x15183612, 0x8E44ED71};
inline constexpr NameHash kParts[] = {kTurret, kHatch, kWeakParts[0], kWeakParts[1]};

// Integers: indices of the model's bones.
inline constexpr NameHash kWheelBones[] = {0x492C715B, 0xDCB81B48, 0x4FF0F61F, 0xAE842F04}; // the front ones first
inline constexpr NameHash kHatchBone = HashName("Hatch"), kCommanderBone = HashName("Commander"); // of a tank
// Clips of a tank's commander: inside, coming out, looking out, going in.
inline constexpr NameHash kCommanderClips[] = {0xE829CC5B, 0x7E90A1BA, 0x17CADB88, 0xCFA103D3};
inline constexpr NameHash kSteeringWheelBone = HashName("SteeringWheel");
// Turn on their hinges; even indices are on the left.
inline constexpr NameHash kDoorBones[] = {HashName("Door0"), HashName("Door1"), HashName("Door2"), HashName("Door3")};
}

/// For a tank's tracks. Bones of the model each move a stretch of links, along a straight line or round a wheel. The
/// left track comes first. Add the stretch's number to the attribute.
namespace TankTrackAttribute
{
inline constexpr u32 kStretches = 11, kWheels = 7;
/// The last wheels are on the ground, from front to back, and the first stretches lie between them.
inline constexpr u32 kGroundWheels = 5;                                                                 // on each side
inline constexpr NameHash kFirstBone = HashName("TrackBone"), kFirstWheelBone = HashName("TrackWheel"); // integers
// Floats: movement of a stretch while the track advances by one link.
inline constexpr NameHash kAhead = HashName("TrackAhead"), kDown = HashName("TrackDown"); // metres
inline constexpr NameHash kTurn = HashName("TrackTurn");                                  // radians
inline constexpr NameHash kLinks = HashName("TrackLinks");                                // number of links
inline constexpr NameHash kWheelRadius = HashName("TrackWheelRadius");                    // metres
inline constexpr NameHash kLink = HashName("TrackLink");                                  // metres
}

/// For vehicles with guns: first the turret's gun, then the second one.
namespace GunAttribute
{
// Hashes: weapons.
inline constexpr NameHash kHeavyWeapon = 0xE8B0EDFC; // fired as soon as it is loaded and aimed
inline constexpr NameHash kLightWeapon = 0x038C3B11; // fired in bursts

// Integers: bones that turn sideways, and up and down.
inline constexpr NameHash kMountBones[] = {HashName("GunMount0"), HashName("GunMount1")};
inline constexpr NameHash kGunBones[] = {HashName("GunBone0"), HashName("GunBone1")};
// Floats, degrees.
inline constexpr NameHash kTurnRates[] = {0xFE6FE2FA, HashName("TurnRate1")};        // a second, 40
inline constexpr NameHash kMostYaws[] = {HashName("MostYaw0"), 0xCCBC47E9};          // to each side, 180: all round
inline constexpr NameHash kLowest[] = {HashName("Lowest0"), HashName("Lowest1")};    // -10
inline constexpr NameHash kHighest[] = {HashName("Highest0"), HashName("Highest1")}; // 20
}

/// Locators of its model. A muzzle turns with its gun, a pivot doesn't: the AI uses it to see how far a gun has to
/// turn.
namespace GunLocator
{
inline constexpr NameHash kMuzzles[] = {0xACC75FA6, 0x3AF3ADEB};
inline constexpr NameHash kPivots[] = {0x11147152, 0x2BFA215D};
}

/// For a set of seats: the blueprint of each seat.
inline constexpr NameHash kFirstSeat = 0x992C9C1B; // add the seat's number

namespace SeatAttribute
{
inline constexpr NameHash kLocator = 0x25071620; // where the rider's feet would be if he stood
inline constexpr NameHash kClip = 0x2C62D79B;
// Clips for dying in the seat and for sitting there dead: in a cab, and 4 on a bed (add 0 to 3).
inline constexpr NameHash kDiesClip = HashName("DiesClip"), kDeadClip = 0xE96F670B;
inline constexpr NameHash kBedDiesClip = HashName("BedDiesClip0"), kBedDeadClip = 0x447D7A86;
/// In the front of a car: clip for falling out by the door. Without it the rider dies in the seat.
inline constexpr NameHash kFallsOutClip = HashName("FallsOutClip");
// Locators that point the way out: on the seat's own side (without it nobody gets off), over the other side of the bed,
// and to its tail, where the rider walks and jumps.
inline constexpr NameHash kExitLocator = 0xD72F1582, kAcrossLocator = 0x7A5D25D3;
inline constexpr NameHash kWalkLocator = 0x2D316652, kJumpLocator = 0xCA4B04AF;

// Clips: leaving by the door, calmly and when an enemy is known; from the bench to the tail and over it; over the
// sides; landing. If there are several, add the number.
inline constexpr NameHash kLeavesClip = 0x782E5388, kLeavesFastClip = 0x0198B302;
inline constexpr NameHash kStandClip = 0x96B70388, kWalkClip = 0xBA8B93D7, kJumpClip = 0x80B6ADEC; // 2 jumps
inline constexpr NameHash kJumpSideClip = 0x63D98D15, kJumpAcrossClip = 0x2E197FAC;                // 3, 2
inline constexpr NameHash kLandClip = 0x91CC09F0;                                                  // 7
}
}
