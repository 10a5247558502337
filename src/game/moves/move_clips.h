#pragma once

// Keys with which moves find their clips, for the game and for the builder of its data. All are looked up in blueprints
// of kClipSetCategory (animation/character/clip_names.h).

#include "core/types.h"

namespace Kovra
{
/// Keys of a character's own set. A move without its clip never begins. "Running": for a character who doesn't start
/// from standing still.
namespace MoveClip
{
inline constexpr NameHash kStandFromCrouch = 0xCC8ACC4F, kStandFromCrouchRunning = 0xD25617FA;
inline constexpr NameHash kStandFromProne = 0x995C50B9, kStandFromProneRunning = 0x87B1AEE4;
inline constexpr NameHash kCrouchFromStand = 0xDFBAD805, kCrouchFromStandRunning = 0xFD898CF2;
inline constexpr NameHash kCrouchFromProne = 0x28896177, kCrouchFromProneRunning = 0x2247575E;
inline constexpr NameHash kCrouchFromDown = 0xEC0625AF;
inline constexpr NameHash kDownFromCrouch = 0x54A31EF9, kDownFromProne = 0x6E069963, kDownFromStand = 0xD74B4715;
inline constexpr NameHash kDown = 0xE76456A0; // as he lies there
inline constexpr NameHash kVault = 0x49A25A81;
inline constexpr NameHash kFalling = 0x7E6B1855;
// And the next four, by the height of the fall.
inline constexpr NameHash kLanding = 0x675A9406, kCrouchedLanding = 0xF3F71472;
inline constexpr NameHash kReviveStart = 0x2A6DE81B, kRevive = 0x35D2D7C2, kReviveEnd = 0xCFD2237B;
inline constexpr NameHash kDropBody = 0x8E398EB5;
inline constexpr NameHash kMount = 0x892B4CE9, kDismount = 0x9E22DD7B; // of a mounted gun
// For a character whose body is carried.
inline constexpr NameHash kCarried = 0x1661BDB9, kDropped = 0xDC07AA3A, kDroppedToo = 0x965F8A31;
}

/// Sets that the game finds by itself, shared by everybody.
namespace CommonClips
{
inline constexpr NameHash kBlows = 0x4A1375F3, kArmedBlows = 0x47504D47;
inline constexpr NameHash kCloseLeaps = 0x83242117, kMediumLeaps = 0xFC2424AB;
inline constexpr NameHash kBlowCount = 0xF1193BC4, kBlowList = 0xD6354823; // in these four
inline constexpr NameHash kShotReactions = 0x76745443, kSuspicions = 0x5D0B8440;
inline constexpr NameHash kLooksRound = 0x1C6A8EE6, kCalmsDown = 0x1FC497A2;
inline constexpr NameHash kGrenadeReactions = 0x5EDE87FD;
/// In that set: leaps ahead and back, to the right and to the left.
inline constexpr NameHash kGrenadeLeaps[2][2] = {{0x568859D6, 0xB033290D}, {0xEF3242F8, 0x0FF693AB}};
inline constexpr NameHash kRisings[] = {0x3F31AF6C, 0x526699F9, 0x49F3E0D0}; // lists, by how he fell
inline constexpr NameHash kJump = 0x0F8E9CF7, kJumpClip = 0x3EE73676;

// How the AI takes cover.
inline constexpr NameHash kLowCover = 0x2B361DD2, kHighCover = 0x3B8BB2E4;
/// Out of cover and back: to the left, to the right, and over it. 0: not used.
inline constexpr NameHash kOutOfLowCover[3][2] = {
    {0x9D7F842D, 0xB7FEF8EA}, {0x12C762B6, 0x48368599}, {0x2A9F83E0, 0xA314BD5D}};
inline constexpr NameHash kOutOfHighCover[3][2] = {{0xCF96DBBD, 0xA0D66F5A}, {0x239AFD26, 0x7A4DDD29}, {}};
}
}
