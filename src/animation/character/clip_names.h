#pragma once

// Where a character's clips stand in the blueprints: for the game and for the builder of its data. Values are of kind
// Hash: a clip's name, or the name of a further blueprint.
//
//     pose table                            how it stands and goes (stance_table.h)
//     weapon clips   kWeaponClipsCategory   what the hands do with a weapon; names the two below
//     action clips   kClipSetCategory       moves and flinches
//     death clips    kClipSetCategory       the same keys, other clips; poses of the hands
//
// A key is first looked for with the character's stance behind it: "Reload.Prone", then "Reload". A clip that plays
// together with another one, as a change on top of it, stands under the key with ".Delta".
//
// Lists of versions: "Torso.FrontHit.NumberOfVersions" (Integer), "Torso.FrontHit.Anim1" to ".Anim9". Without a number
// there is one version, ".Anim1".

#include "core/text/name_hash.h"

namespace Kovra
{
struct Blueprint;

inline constexpr NameHash kWeaponClipsCategory = 0x63AC2282;
inline constexpr NameHash kClipSetCategory = 0x29B7D08B;
inline constexpr NameHash kRestClip = 0x2370C850; // lies under all others and moves nothing
inline constexpr NameHash kHitReactionCategory = HashName("HitReaction");
inline constexpr NameHash kCoverReactions = HashName("Cover"); // of enemies who sit behind something

/// Of weapon clips.
namespace WeaponClipKey
{
inline constexpr NameHash kActionClips = HashName("ActionClips"); // blueprint of kClipSetCategory
inline constexpr NameHash kDeathClips = HashName("DeathClips");   // the same
inline constexpr NameHash kPoseTable = HashName("PoseTable"); // how it stands and goes with the weapon; else as ever

inline constexpr NameHash kShot = HashName("Shot");
inline constexpr NameHash kLastShot = HashName("LastShot");   // else kShot
inline constexpr NameHash kAfterShot = HashName("AfterShot"); // the bolt
inline constexpr NameHash kReload = HashName("Reload");
inline constexpr NameHash kReloadEmpty = HashName("ReloadEmpty"); // else kReload
inline constexpr NameHash kReloadStart = HashName("ReloadStart"); // of weapons that are loaded round by round
inline constexpr NameHash kReloadEnd = HashName("ReloadEnd");
inline constexpr NameHash kDraw = HashName("Draw");
inline constexpr NameHash kStow = HashName("Stow");
inline constexpr NameHash kSwitch = 0x2B34C74C;
}

/// Of action and death clips.
namespace ClipSetKey
{
/// A blueprint of kClipSetCategory with "LeftHand" and "RightHand", lists of versions. Death clips.
inline constexpr NameHash kHandsPose = HashName("HandsPose");
/// A list of versions: the whole body shakes, on top of the flinches.
inline constexpr NameHash kBodyHit = HashName("BodyHit");
/// Where players fight together, a list of versions for the legs, and with ".Instead01" and so on the clips that they
/// take the place of.
inline constexpr NameHash kLegsInCompany = HashName("Legs.InCompany");
/// Lists of versions: "Torso.FrontHit", "Head.BackHit", "Legs.LeftHit", "Arms.RightHit". Of death clips also
/// "Blast.FrontHit" and so on, for whoever is thrown off his feet.
/// Single clips: "Torso.HealthPercent.20" to ".100", and of death clips "Default" and "Fall".
inline constexpr NameHash kDefault = HashName("Default");
inline constexpr NameHash kFall = HashName("Fall");
/// Of death clips, a list of versions: whoever runs trips over his own speed, wherever he was hit.
inline constexpr NameHash kRunningDeaths = HashName("Running");
}

/// One of the versions in a list, at random. 0 for none.
NameHash ChooseClipVersion(const Blueprint *set, NameHash list);
}
