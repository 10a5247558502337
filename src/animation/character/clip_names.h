#pragma once

// The blueprint keys of a character's clips, for the game and its data builder. Values are of kind Hash: the name of a
// clip, or of another blueprint.
//
//     pose table                            locomotion (stance_table.h)
//     weapon clips   kWeaponClipsCategory   handling a weapon; names the two below
//     action clips   kClipSetCategory       moves and flinches
//     death clips    kClipSetCategory       the same keys, other clips; poses of the hands
//
// A key is first looked up with the character's stance appended: "Reload.Prone", then "Reload". The additive clip that
// plays on top of another has the same key with ".Delta" appended.
//
// Lists of versions: "Torso.FrontHit.NumberOfVersions" (Integer), "Torso.FrontHit.Anim1" to ".Anim9". Without a number
// there is one version, ".Anim1".

#include "core/text/name_hash.h"

namespace Kovra
{
struct Blueprint;

inline constexpr NameHash kWeaponClipsCategory = 0x63AC2282;
inline constexpr NameHash kClipSetCategory = 0x29B7D08B;
inline constexpr NameHash kRestClip = 0x2370C850; // plays below all others and moves nothing
inline constexpr NameHash kHitReactionCategory = HashName("HitReaction");
inline constexpr NameHash kCoverReactions = HashName("Cover"); // for enemies in cover

/// Keys of weapon clips.
namespace WeaponClipKey
{
inline constexpr NameHash kActionClips = HashName("ActionClips"); // blueprint of kClipSetCategory
inline constexpr NameHash kDeathClips = HashName("DeathClips");   // likewise
inline constexpr NameHash kPoseTable = HashName("PoseTable");     // replaces the character's own with this weapon

inline constexpr NameHash kShot = HashName("Shot");
inline constexpr NameHash kLastShot = HashName("LastShot");   // default: kShot
inline constexpr NameHash kAfterShot = HashName("AfterShot"); // the bolt
inline constexpr NameHash kReload = HashName("Reload");
inline constexpr NameHash kReloadEmpty = HashName("ReloadEmpty"); // default: kReload
inline constexpr NameHash kReloadStart = HashName("ReloadStart"); // for weapons that are loaded round by round
inline constexpr NameHash kReloadEnd = HashName("ReloadEnd");
inline constexpr NameHash kDraw = HashName("Draw");
inline constexpr NameHash kStow = HashName("Stow");
inline constexpr NameHash kSwitch = 0x2B34C74C;
}

/// Keys of action and death clips.
namespace ClipSetKey
{
/// Only in death clips: a blueprint of kClipSetCategory with "LeftHand" and "RightHand", lists of versions.
inline constexpr NameHash kHandsPose = HashName("HandsPose");
/// A list of versions: the whole body shakes, on top of the flinches.
inline constexpr NameHash kBodyHit = HashName("BodyHit");
/// A list of versions for the legs, used if several players are in the fight. ".Instead01" and so on name the clips
/// that they replace.
inline constexpr NameHash kLegsInCompany = HashName("Legs.InCompany");
/// Lists of versions: "Torso.FrontHit", "Head.BackHit", "Legs.LeftHit", "Arms.RightHit". Death clips also have
/// "Blast.FrontHit" and so on, for characters thrown off their feet.
/// Single clips: "Torso.HealthPercent.20" to ".100", and in death clips "Default" and "Fall".
inline constexpr NameHash kDefault = HashName("Default");
inline constexpr NameHash kFall = HashName("Fall");
/// Only in death clips: a list of versions for running characters, wherever they were hit.
inline constexpr NameHash kRunningDeaths = HashName("Running");
}

/// Returns a random version from a list; 0 if it is empty.
NameHash ChooseClipVersion(const Blueprint *set, NameHash list);
}
