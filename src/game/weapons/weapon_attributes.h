#pragma once

// Attributes of weapons, for the game and for the builder of its data. Only the getter of the type named here finds an
// attribute. Angles are in degrees.

#include "core/text/name_hash.h"

namespace Kovra
{
/// Locator of a character for a weapon that isn't in his hands.
inline constexpr NameHash kBackLocator = 0x06BC80E3;
inline constexpr NameHash kMuzzleLocator = HashName("muz");
static_assert(kMuzzleLocator == 0x1A7D2);
inline constexpr NameHash kCasingLocator = 0x36687b54; // where empty cases come out

/// Of blueprints with rules for all weapons.
inline constexpr NameHash kTuningCategory = 0xC53E9AE1;

namespace WeaponAttribute
{
// Every item. Integer, then floats
inline constexpr NameHash kItemType = 0x51DDE356; // 1 rifle, 2 pistol, 3 and 4 others, 5 mounted, 11 binoculars
inline constexpr NameHash kMaximumCount = 0x28B065EF;
inline constexpr NameHash kCount = 0x1A7037CF;

// Text
inline constexpr NameHash kDisplayName = 0x07D3E1FD;

// Hashes
inline constexpr NameHash kModel = HashName("Model");
inline constexpr NameHash kStowedLocator = 0x0E875596;           // of its holder, where it hangs
inline constexpr NameHash kHeldLocator = HashName("HeldAt");     // of its holder, where he holds it; his right hand
inline constexpr NameHash kMagazineModel = HashName("Magazine"); // dropped while reloading
inline constexpr NameHash kHolderClips = 0xB039C7AD;             // blueprint of animation/character/clip_names.h
inline constexpr NameHash kDamageType = 0x9643CB29;
inline constexpr NameHash kScopedDamageType = 0x6BC394F9;
inline constexpr NameHash kAmmoType = 0xA2AC3708;
inline constexpr NameHash kEmptySound = 0x8AE88296;
inline constexpr NameHash kOwnEmptySound = 0x48D1CA41;
inline constexpr NameHash kMuzzleFlash = 0xBBD6D0B3;   // effect
inline constexpr NameHash kLaunchedItem = 0x3E123CA3;  // fired in place of bullets
inline constexpr NameHash kRecoilCurve = 0x1B978A2;    // of kWeaponCategory, by the zoom
inline constexpr NameHash kSpreadCurve = 0x2AF0EE4E;   // of that category: an AI's spread, by the distance
inline constexpr NameHash kShake = 0x27B6127F;         // of the shooter; of an automatic weapon while it fires
inline constexpr NameHash kEachShotShake = 0x618EDAAB; // of an automatic weapon, for each shot
inline constexpr NameHash kGlintEffect = HashName("GlintEffect"); // of its telescopic sight

// Floats
inline constexpr NameHash kNarrowFov = 0x34A390C9, kWideFov = 0x34A391B7, kAimFov = 0x34A36415;
inline constexpr NameHash kPenetrationPower = 0x0FB40045;
inline constexpr NameHash kNearMissOfPlayers = 0x8A470DB2, kNearMissOfOthers = 0x951AD31A; // metres
inline constexpr NameHash kBaseDamage = 0xB02E8B6F;
inline constexpr NameHash kHitWeight = HashName("HitWeight"); // how strongly a victim flinches; 1
inline constexpr NameHash kAimReach = 0x48F873B8;
inline constexpr NameHash kAimCone = 0x480EB34E;
inline constexpr NameHash kMinSpread = 0x42091245, kMaxSpread = 0x13FDFBD7, kTargetSpread = 0x05A4D784;
inline constexpr NameHash kSpreadPerShot = 0xCEF714D6;
inline constexpr NameHash kSpreadGrowthRate = 0x9E05EFBE, kSpreadRecoveryRate = 0x554CD5DE; // radians a second
inline constexpr NameHash kRecoveryDelay = 0x12F4DE65;
inline constexpr NameHash kFireRate = 0xAAB7656D; // shots a second
inline constexpr NameHash kBulletSpeed = 0xDA28923E;
inline constexpr NameHash kHeadDistance = 0x475035BF; // up to there headshots count; -1: everywhere
inline constexpr NameHash kProneFactor = 0xA434E780, kCrouchFactor = 0xCC3922DE, kStandFactor = 0xA45FE232;
inline constexpr NameHash kCrouchedTargetFactor = 0xC2CF3763; // of an AI's spread
inline constexpr NameHash kSpreadCurveRange = 0x46E3066E;     // metres
inline constexpr NameHash kRecoil = HashName("Recoil");       // without a curve
inline constexpr NameHash kExcitement = 0xE9CB929E;           // by how much a shot quickens its player's heart
inline constexpr NameHash kScoreFactor = 0x97E32DD3;          // of rules, too
inline constexpr NameHash kBlast[4] = {
    0x3E470834, 0x66D5678C, 0xEAE512D6, 0x5C3EDFA5}; // of explosive bullets: damage, impulse, inner and outer radius
inline constexpr NameHash kWalkFactor = 0x265737ED, kRunFactor = 0x1A02BFE7, kMountedFactor = 0x1A027E0C;

// Integers
inline constexpr NameHash kPelletCount = 0xBDF7C4B3;
inline constexpr NameHash kBurstMin = 0x38928185, kBurstMax = 0x0A876B17;
inline constexpr NameHash kClipCapacity = 0x1DFDA195;

// Booleans
inline constexpr NameHash kIsAutomatic = 0x1C3963E8;
inline constexpr NameHash kIsQuiet = 0xE780E30D;
inline constexpr NameHash kUsesNoAmmo = 0x3F527AF7;
inline constexpr NameHash kScalesSpread = 0xA858679C;
inline constexpr NameHash kLoadsOneByOne = 0xC1447763;
inline constexpr NameHash kAsksForSingleRounds = 0xEBC18CD7; // whether settings or rules may turn kLoadsOneByOne off
inline constexpr NameHash kIsTimedByClips = 0xDA7B9D28;
inline constexpr NameHash kCanReloadByHand = 0x3600E569;
}

/// Sounds of a weapon, hashes: for its owner, and for all others. mEvent is a WeaponEvent.
namespace WeaponSound
{
struct Channel
{
    u32 mEvent;
    NameHash mOthers, mOwn; // 0: there is none
};
inline constexpr Channel kChannels[] = {{7, 0xBBAAEC04, 0x17F88913},
                                        {8, 0x4822FBE9, 0x328EBD8E},
                                        {9, 0x4826103F, 0x36523C78},
                                        {10, 0xAA486B55, 0x823D5CA2},
                                        {12, 0xC04316F6, 0x5C9989E1},
                                        {13, 0, 0xB50B0A07},
                                        {14, 0, 0xEC564EAC},
                                        {15, 0x26BB6196, 0x42D60B41},
                                        {16, 0x8DA2F1DD, 0x12BFED1A},
                                        {17, 0xF26E4FA3, 0xE90AA494}};
inline constexpr NameHash kShot = kChannels[2].mOthers, kOwnShot = kChannels[2].mOwn;
inline constexpr NameHash kZoomIn = kChannels[5].mOwn, kZoomOut = kChannels[6].mOwn;

// Impacts of its empty cases and magazines.
inline constexpr NameHash kCasing = 0x94DD9381;
inline constexpr NameHash kMagazine = HashName("Magazine.Falls");
}

/// Attributes of surfaces and objects: what they do to bullets. Floats, angles in degrees from the normal.
namespace PenetrationAttribute
{
inline constexpr NameHash kBaseCost = 0xD47D6827; // of power
inline constexpr NameHash kCostPerMetre = 0x85137739;
inline constexpr NameHash kRicochetCost = 0x0AA831F4;
inline constexpr NameHash kMinAngle = 0xB17780DF, kMaxAngle = 0x1B561D0D;
inline constexpr NameHash kDeflection = 0xB7FB44E1;
// Weak parts of an object, which a player's rifle can find. Hashes
inline constexpr NameHash kWeakParts[] = {HashName("WeakPart"), HashName("OtherWeakPart")};
}

/// Damage types of a rifle's hit on a weak part, without its scope and through it.
inline constexpr NameHash kWeakPartDamage = 0x3B20F7B1, kScopedWeakPartDamage = 0x6B9A27BA;

/// Rules, booleans: what bends the path of a player's bullet.
namespace BallisticRule
{
inline constexpr NameHash kBulletDrop = 0xA5344705;
inline constexpr NameHash kWind = 0x8837EEB1;
}

/// Rules, hashes: damage tables for parts of the body.
namespace ZoneTable
{
inline constexpr NameHash kLimbs = 0xBFC56AF6; // of the legs
inline constexpr NameHash kArms = 0xC8D6E744;  // and the upper body
inline constexpr NameHash kHead = 0x3596B2C8, kHeadOfBigOnes = 0x736F5ADE;
inline constexpr NameHash kBelly = 0xF19D69E9;
inline constexpr NameHash kHips = 0x1D2FEA2E;
}
}
