#pragma once

// What the data say of vehicles, for the game and for the builder of its data (data/vehicles/). A getter of another
// kind than the one named here finds nothing.

#include "core/text/name_hash.h"

namespace Kovra
{
/// Of vehicles, of their sets of seats, and of seats.
inline constexpr NameHash kVehicleCategory = 0x14638F2C;

/// Damage type of who stands in its way.
inline constexpr NameHash kRunOverDamage = 0x9528251C;

namespace VehicleAttribute
{
// Booleans
inline constexpr NameHash kIsDamageable = 0xA0D3F1F3; // false
/// It stops for people of its side and for things. All stop for other vehicles. False
inline constexpr NameHash kIsCareful = HashName("IsCareful");
inline constexpr NameHash kHasTyres = HashName("HasTyres"); // that burst when they are shot. False
/// As long as it knows of an enemy. False
inline constexpr NameHash kStopsToFight = 0x0A062C72;

// Floats
inline constexpr NameHash kMaximumHealth = 0x4DB5A07C; // 1000
inline constexpr NameHash kTopSpeed = 0xF47E3E41;      // metres a second, 15; at which its sides hurt in full
inline constexpr NameHash kAcceleration = 0xF0115480;  // metres a second squared, 1.5
inline constexpr NameHash kMass = HashName("Mass");    // kilograms, 4500
inline constexpr NameHash kWheelRadius = HashName("WheelRadius"); // metres, 0.45

// Hashes
inline constexpr NameHash kModel = HashName("Skin");
inline constexpr NameHash kBody = 0xFCB85BA1;       // a model whose box is the shape of its body; 0: its own model
inline constexpr NameHash kSeats = 0x8C67E927;      // blueprint of kVehicleCategory
inline constexpr NameHash kWreckModel = 0x8C46C716; // that is left of it
inline constexpr NameHash kPartWreckModels[] = {0x15FB245A, 0xA9BFC829}; // when it blew up by one of its weak parts
inline constexpr NameHash kFire = 0xE1E66129, kFireLocator = 0x8555E89F; // that burns there
inline constexpr NameHash kBlast = HashName("Blast");                    // see BlastDefinition
inline constexpr NameHash kBlastEffect = HashName("BlastEffect");        // see ShowExplosion
inline constexpr NameHash kShake = 0x06854F06;                           // of who stands near its engine

/// Held by who sits in it: 0 bends ahead, as a driver does, 1 back, 0.5 changes nothing.
inline constexpr NameHash kLeanClip = 0xC0590194;

// Effects: while the engine runs, when it starts, and behind each wheel that rolls.
inline constexpr NameHash kExhaust = 0xCA63A771, kExhaustLocator = 0x408F4D85;
inline constexpr NameHash kStartPuff = 0xE97C8FAF;
inline constexpr NameHash kDust = 0xA62FA13F;
inline constexpr NameHash kSplash = HashName("Splash"), kWetGround = HashName("WetGround"); // on this material

// Sounds that loop.
inline constexpr NameHash kIdleSound = 0x19AEAF55, kEngineSound = 0x19B0AB52, kWheelSound = 0xC2A2F737;
inline constexpr NameHash kTurretSound = 0xF656CFF2; // while it turns
inline constexpr NameHash kHorn = HashName("Horn");  // a single sound: a player holds it up

// Models that hang on it at the locator of their name. What is hit there has the attribute as its part.
inline constexpr NameHash kTurret = 0x2289E7A4, kHatch = 0x5841BB6B; // the driver's
/// What a rifle breaks it by. The last one that was hit says which wreck stays.
inline constexpr NameHash kWeakParts[] = {0x15183612, 0x8E44ED71};
inline constexpr NameHash kParts[] = {kTurret, kHatch, kWeakParts[0], kWeakParts[1]};

// Integers: bones of the model, by their numbers.
inline constexpr NameHash kWheelBones[] = {0x492C715B, 0xDCB81B48, 0x4FF0F61F, 0xAE842F04}; // the front ones first
inline constexpr NameHash kHatchBone = HashName("Hatch"), kCommanderBone = HashName("Commander"); // of a tank
// Clips of a tank's commander: inside, on his way out, looking out, on his way in.
inline constexpr NameHash kCommanderClips[] = {0xE829CC5B, 0x7E90A1BA, 0x17CADB88, 0xCFA103D3};
inline constexpr NameHash kSteeringWheelBone = HashName("SteeringWheel");
// On their hinges; those with even places are on the left.
inline constexpr NameHash kDoorBones[] = {HashName("Door0"), HashName("Door1"), HashName("Door2"), HashName("Door3")};
}

/// Of a tank's tracks, by bones of the model that each move a stretch of links: along a straight line, or round a
/// wheel. The left track first. Continued by adding the stretch's number.
namespace TankTrackAttribute
{
inline constexpr u32 kStretches = 11, kWheels = 7;
/// The last wheels are those on the ground, from the front on, and the first stretches lie between them.
inline constexpr u32 kGroundWheels = 5;                                                                 // of each side
inline constexpr NameHash kFirstBone = HashName("TrackBone"), kFirstWheelBone = HashName("TrackWheel"); // integers
// Floats: what the stretch does while it moves on by a link.
inline constexpr NameHash kAhead = HashName("TrackAhead"), kDown = HashName("TrackDown"); // metres
inline constexpr NameHash kTurn = HashName("TrackTurn");                                  // radians
inline constexpr NameHash kLinks = HashName("TrackLinks");                                // how many it has
inline constexpr NameHash kWheelRadius = HashName("TrackWheelRadius");                    // metres
inline constexpr NameHash kLink = HashName("TrackLink");                                  // metres
}

/// Of what has guns: the first one, of its turret, and the second.
namespace GunAttribute
{
// Hashes: weapons.
inline constexpr NameHash kHeavyWeapon = 0xE8B0EDFC; // fired as soon as it is loaded and aimed
inline constexpr NameHash kLightWeapon = 0x038C3B11; // in bursts

// Integers: bones that turn to the sides, and up and down.
inline constexpr NameHash kMountBones[] = {HashName("GunMount0"), HashName("GunMount1")};
inline constexpr NameHash kGunBones[] = {HashName("GunBone0"), HashName("GunBone1")};
// Floats, degrees.
inline constexpr NameHash kTurnRates[] = {0xFE6FE2FA, HashName("TurnRate1")};        // a second, 40
inline constexpr NameHash kMostYaws[] = {HashName("MostYaw0"), 0xCCBC47E9};          // to each side, 180: all round
inline constexpr NameHash kLowest[] = {HashName("Lowest0"), HashName("Lowest1")};    // -10
inline constexpr NameHash kHighest[] = {HashName("Highest0"), HashName("Highest1")}; // 20
}

/// Of its model. A muzzle turns with its gun, a pivot doesn't: from there the mind sees how far a gun has to turn.
namespace GunLocator
{
inline constexpr NameHash kMuzzles[] = {0xACC75FA6, 0x3AF3ADEB};
inline constexpr NameHash kPivots[] = {0x11147152, 0x2BFA215D};
}

/// Of a set of seats: their blueprints.
inline constexpr NameHash kFirstSeat = 0x992C9C1B; // continued by adding the seat's number

namespace SeatAttribute
{
inline constexpr NameHash kLocator = 0x25071620; // where the feet of who sits there would stand
inline constexpr NameHash kClip = 0x2C62D79B;
// How he dies there, and how he sits there then: in a cab, and 4 on a bed, continued by adding 1.
inline constexpr NameHash kDiesClip = HashName("DiesClip"), kDeadClip = 0xE96F670B;
inline constexpr NameHash kBedDiesClip = HashName("BedDiesClip0"), kBedDeadClip = 0x447D7A86;
// Locators that look where he goes: out on his side, without which nobody is let out; over the other side of a bed; and
// to its tail, where he walks and jumps.
inline constexpr NameHash kExitLocator = 0xD72F1582, kAcrossLocator = 0x7A5D25D3;
inline constexpr NameHash kWalkLocator = 0x2D316652, kJumpLocator = 0xCA4B04AF;

// Clips: out of the door, at ease and when an enemy is known; from the bench, to the tail and over it; over the sides;
// landing. Where there are several, they are continued by adding 1.
inline constexpr NameHash kLeavesClip = 0x782E5388, kLeavesFastClip = 0x0198B302;
inline constexpr NameHash kStandClip = 0x96B70388, kWalkClip = 0xBA8B93D7, kJumpClip = 0x80B6ADEC; // 2 jumps
inline constexpr NameHash kJumpSideClip = 0x63D98D15, kJumpAcrossClip = 0x2E197FAC;                // 3, 2
inline constexpr NameHash kLandClip = 0x91CC09F0;                                                  // 7
}
}
