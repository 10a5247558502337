#pragma once

// What the pages over a running level have in common: white signs with a dark rim, because they must be seen before
// snow and before a night sky. The accent says what is worth a look, embers speak of harm alone.

#include "data/pages/look.h"

namespace Kovra::HUDLook
{
inline constexpr Vector4 kEmber = MakePaint(0xF0563C);
inline constexpr Vector4 kRedTeam = MakePaint(0xF07A68), kBlueTeam = MakePaint(0x7FB0F5);
inline constexpr Vector4 kSoft = MakePaint(0xD9D6CE); // of lesser texts

// Textures
inline constexpr char kTick[] = "\\HUD\\tick.dds"; // upright
inline constexpr char kTickAcross[] = "\\HUD\\tick_across.dds";
inline constexpr char kDot[] = "\\HUD\\dot.dds";
inline constexpr char kHeart[] = "\\HUD\\heart.dds";
inline constexpr char kHitArc[] = "\\HUD\\hit.dds"; // a square around the middle of the screen
inline constexpr char kEyeArc[] = "\\HUD\\eye.dds"; // the same
inline constexpr char kScope[] = "\\HUD\\scope.dds";
inline constexpr char kBinoculars[] = "\\HUD\\binoculars.dds"; // 16:10, its circles as high as the screen
inline constexpr char kMark[] = "\\HUD\\mark.dds";             // over somebody, its tip down
inline constexpr char kSplatter[] = "\\HUD\\splatter.dds";     // blood on a lens
inline constexpr char kVignette[] = "\\HUD\\vignette.dds";
inline constexpr char kGround[] = "\\HUD\\ground.dds";          // below texts; fades at its borders
inline constexpr char kPlaceSign[] = "\\HUD\\place.dds";        // where to go
inline constexpr char kPlaceArrow[] = "\\HUD\\place_arrow.dds"; // upwards
inline constexpr char kRing[] = "\\HUD\\ring.dds";              // where a shot would end
inline constexpr char kPlayerSign[] = "\\HUD\\player.dds";      // on the map, upwards
inline constexpr char kSound[] = "\\HUD\\sound.dds";
inline constexpr char kRounds[] = "\\HUD\\rounds.dds"; // that lie somewhere
inline constexpr char kThings[] = "\\HUD\\Things\\";   // weapons and items: frontend/hud/weapon_wheel.cpp

// Animations
inline constexpr char kFade[] = "HUDFade";               // of what comes and goes
inline constexpr char kGlobalFade[] = "HUDGlobalFade";   // of all, when the level begins
inline constexpr char kHealthWidth[] = "HUDHealthWidth"; // of a full bar
inline constexpr char kBreathWidth[] = "HUDBreathWidth";
inline constexpr char kHeartBeat[] = "HUDHeartBeat";
inline constexpr char kDeathFade[] = "HUDDeathFade";
inline constexpr char kObjectiveLines[] = "HUDObjectiveLines"; // each that was read moves the others up
inline constexpr char kSearchWidth[] = "HUDSearchWidth";
inline constexpr char kRevivalWidth[] = "HUDRevivalWidth";
inline constexpr char kNoiseWidth[] = "HUDNoiseWidth";
inline constexpr char kNoiseLimit[] = "HUDNoiseLimit"; // from the bar's beginning to its end
inline constexpr f32 kObjectiveLine = 32;              // height
inline constexpr f32 kNoiseBar = 120;                  // width
inline constexpr const char *kSpread[4] = {"HUDSpreadUp", "HUDSpreadDown", "HUDSpreadLeft", "HUDSpreadRight"};
}
