#pragma once

// What the player feels, as effect layers over the whole picture: weakness, hits, a fall, the focus of his scope. They
// have a stack of their own, so that a level's sets don't disturb them.
//
// Main thread.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
struct Blueprint;
struct HUDCharacter;

// Sets of layers that data holds for it, beside Names::kLowHealthPicture.
inline constexpr const char *kHitPicture = "Picture.Hit";
inline constexpr const char *kDownedPicture = "Picture.Downed";
inline constexpr const char *kFocusPicture = "Picture.Focus";   // through scopes; the HUD sets its distances
inline constexpr const char *kZoomPicture = "Picture.Zoom";     // while a scope's view grows or shrinks
inline constexpr const char *kNarrowPicture = "Picture.Narrow"; // while he holds his breath and concentrates
inline constexpr const char *kPalePicture = "Picture.Pale";     // the same
inline constexpr const char *kBulletPicture = "Picture.Bullet";
inline constexpr const char *kSplatterPicture = "Picture.Splatter"; // on the lens of the bullet camera

/// Of a bullet camera's blueprint: its set of layers, how strongly, and the seconds of the game in which they come and
/// go.
namespace BulletPictureAttribute
{
inline constexpr NameHash kSet = 0x7a1617d9;
inline constexpr NameHash kStrength = 0x705138b4;
inline constexpr NameHash kInTime = 0xe839d6a8;
inline constexpr NameHash kOutTime = 0x6f20d560;
}

/// Within `fadeTime` seconds of the game from the strength that it has to `intensity`. False when there is no such set.
bool StartScreenEffect(NameHash set, f32 intensity, f32 fadeTime);

/// At full strength at once, and gone after `seconds`.
void FlashScreenEffect(NameHash set, f32 seconds);

/// Each frame. seconds: of the game.
void UpdateHealthEffects(const HUDCharacter &character, f32 seconds);

/// Blueprints of "Player": what is sharp through a scope and through binoculars. Metres from what he looks at: before
/// the first all is blurred, from the second to the third all is sharp, and behind the fourth all is blurred again.
inline constexpr const char *kScopeFocus = "Scope";
inline constexpr const char *kBinocularFocus = "Binoculars";
inline constexpr const char *kFocusDepths[] = {"NearStart", "NearEnd", "FarStart", "FarEnd"};

/// Each frame that he looks through one of them. distance: metres to what he looks at.
void FocusScreen(const char *instrument, f32 distance, f32 seconds);
void EndScreenFocus();

// While the bullet camera runs. Blood hits its lens when it is close.
void StartBulletPicture(const Blueprint &camera);
void SplatterScreen();
void EndBulletPicture();

// Start-up; whenever a character's HUD goes; the program's end.
void StartHUDEffects();
void ClearHUDEffects();
void ShutdownHUDEffects();
}
