#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
/// Of a set of shots, a blueprint of the category "BulletCam". frontend/hud/hud_effects.h has those of its picture.
namespace BulletCamAttribute
{
inline constexpr NameHash kModel = 0xb6827fd3;      // of the bullet
inline constexpr NameHash kSpentModel = 0xa76292cf; // after it has left a body
inline constexpr NameHash kTrail = 0x6ab0ed0a;      // effects that it draws behind it
inline constexpr NameHash kSpentTrail = 0x35061706;
inline constexpr NameHash kStartSound = 0xffce51df;
}

/// Of a stage, a blueprint of the category "BulletCamPhase". Each class of stages reads more of its own.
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
}
