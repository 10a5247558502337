#pragma once

// Full-screen effect layers for what the player feels: weakness, hits, a fall, the focus of his scope. They have a
// stack of their own, so that a level's sets don't disturb them.
//
// Main thread.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
struct Blueprint;
struct HUDCharacter;

// Names of layer sets in the data. Names::kLowHealthPicture is another one.
inline constexpr const char *kHitPicture = "Picture.Hit";
inline constexpr const char *kDownedPicture = "Picture.Downed";
inline constexpr const char *kFocusPicture = "Picture.Focus";   // through scopes; the HUD sets its distances
inline constexpr const char *kZoomPicture = "Picture.Zoom";     // while a scope's view grows or shrinks
inline constexpr const char *kNarrowPicture = "Picture.Narrow"; // while he holds his breath and concentrates
inline constexpr const char *kPalePicture = "Picture.Pale";     // likewise
inline constexpr const char *kBulletPicture = "Picture.Bullet";
inline constexpr const char *kSplatterPicture = "Picture.Splatter"; // on the lens of the bullet camera

/// Attributes of a bullet camera's blueprint: its set of layers, their strength, and the game seconds in which they
/// fade in and out.
namespace BulletPictureAttribute
{
inline constexpr NameHash kSet = 0x7a1617d9;
inline constexpr NameHash kStrength = 0x705138b4;
inline constexpr NameHash kInTime = 0xe839d6a8;
inline constexpr NameHash kOutTime = 0x6f20d560;
}

/// Fades a set from its present strength to `intensity` within `fadeTime` game seconds. Returns false if there is no
/// such set.
bool StartScreenEffect(NameHash set, f32 intensity, f32 fadeTime);

/// Shows a set at full strength at once, and fades it out within `seconds`.
void FlashScreenEffect(NameHash set, f32 seconds);

/// Call each frame. seconds: game time.
void UpdateHealthEffects(const HUDCharacter &character, f32 seconds);

/// Blueprints of category "Player": the depth of field of scopes and binoculars. Metres from what he looks at: before
/// the first everything is blurred, from the second to the third all is sharp, and behind the fourth all is blurred
/// again.
inline constexpr const char *kScopeFocus = "Scope";
inline constexpr const char *kBinocularFocus = "Binoculars";
inline constexpr const char *kFocusDepths[] = {"NearStart", "NearEnd", "FarStart", "FarEnd"};

/// Call each frame while he looks through one of them. distance: metres to what he looks at.
void FocusScreen(const char *instrument, f32 distance, f32 seconds);
void EndScreenFocus();

// For the bullet camera. SplatterScreen: blood hits its lens, when it is close.
void StartBulletPicture(const Blueprint &camera);
void SplatterScreen();
void EndBulletPicture();

// Call at start-up, whenever a character's HUD is removed, and at the program's end.
void StartHUDEffects();
void ClearHUDEffects();
void ShutdownHUDEffects();
}
