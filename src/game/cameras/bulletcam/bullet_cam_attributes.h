#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
/// Attributes of a set of shots, a blueprint of the category "BulletCam". Those of its picture are in
/// frontend/hud/hud_effects.h.
namespace BulletCamAttribute
{
inline constexpr NameHash kModel = 0xb6827fd3;      // of the bullet
inline constexpr NameHash kSpentModel = 0xa76292cf; // after it has left a body
inline constexpr NameHash kTrail = 0x6ab0ed0a;      // effects that it draws behind it
inline constexpr NameHash kSpentTrail = 0x35061706;
inline constexpr NameHash kStartSound = 0xffce51df;
inline constexpr NameHash kPrivateSet = 0x17144888; // another set, shown instead while other players go on
}

/// Attributes of kMatchCamRules, of the category kTuningCategory: when a shooter may watch his bullet in a match.
namespace MatchCamRule
{
inline constexpr NameHash kLeastHealth = 0x38a638c4;     // percent
inline constexpr NameHash kPause = 0x94568014;           // seconds since his last one, unless it had the same victim
inline constexpr NameHash kGrenadeDistance = 0x0872d514; // metres: no grenade may be nearer
inline constexpr NameHash kEnemyDistance = 0x60a816b8;   // metres, horizontally: no enemy may be nearer
inline constexpr NameHash kEnemyHeight = 0xc638870a;     // metres: those farther above or below don't matter
}
inline constexpr NameHash kMatchCamRules = 0x4df08274;

/// Attributes of a stage, a blueprint of the category "BulletCamPhase". Each class of stages reads more of its own.
namespace PhaseAttribute
{
inline constexpr NameHash kWeaponClip = 0x4800efdf; // plays on the shooter's weapon
inline constexpr NameHash kIsLast = 0x8aea992f;     // of a flight: no hit follows
inline constexpr NameHash kOutroTime = 0x54792f53;  // seconds before the end, for "Sound.Outro"
inline constexpr NameHash kImpactSound = 0x4347bf02;
inline constexpr NameHash kEntrySound = 0x25457849; // instead, where there are bones to break
inline constexpr NameHash kPartSound = 0xa76dd6b0;  // of each bone
inline constexpr NameHash kExitSound = 0x43447267;
inline constexpr NameHash kEntryEffect = 0xf0bdd07d;
inline constexpr NameHash kExitEffect = 0x70dc7299;
}

/// The end of the bullet's model.
inline constexpr NameHash kBulletTail = 0xba632778;

/// How often bullet cameras start: blueprints of kScoreCategory, by the player's setting from never to always.
inline constexpr NameHash kBulletCamFrequencies[] = {594089784, 594089784, 628413434, 1371397027, 229693640};

/// Attributes of these blueprints.
namespace FrequencyAttribute
{
inline constexpr NameHash kChooserBonus = 3670404617;
inline constexpr NameHash kAddsScoreToBonus = 1162316666;
inline constexpr NameHash kGain = 3840274754; // of the least score, for each point of a shown shot
inline constexpr NameHash kAccumulates = 140892340;
inline constexpr NameHash kFirstDecay = 2468884429; // seconds
inline constexpr NameHash kHighScore = 2930908314, kHighChance = 316183773, kHighCooldown = 315667894;
inline constexpr NameHash kMediumScore = 2058616182, kMediumChance = 1949866169, kMediumCooldown = 3738343058;
inline constexpr NameHash kDecay = 1279787633;         // part that is left after each interval
inline constexpr NameHash kDecayInterval = 1175240600; // seconds
inline constexpr NameHash kFloor = 2885069325;         // decayed values up to it become 0
}
}
