#pragma once

// The common look of the HUD's pages: white signs with a dark rim, which are visible against snow and against a night
// sky. The accent marks what matters; the ember colour is only used for harm.

#include "data/pages/look.h"

namespace Kovra::HUDLook
{
inline constexpr Vector4 kEmber = MakePaint(0xF0563C);
inline constexpr Vector4 kRedTeam = MakePaint(0xF07A68), kBlueTeam = MakePaint(0x7FB0F5);
inline constexpr Vector4 kSoft = MakePaint(0xD9D6CE); // for minor texts

// Textures
inline constexpr char kTick[] = "\\HUD\\tick.dds"; // vertical
inline constexpr char kTickAcross[] = "\\HUD\\tick_across.dds";
inline constexpr char kDot[] = "\\HUD\\dot.dds";
inline constexpr char kHeart[] = "\\HUD\\heart.dds";
inline constexpr char kHitArc[] = "\\HUD\\hit.dds"; // a square around the middle of the screen
inline constexpr char kEyeArc[] = "\\HUD\\eye.dds"; // like kHitArc
inline constexpr char kScope[] = "\\HUD\\scope.dds";
inline constexpr char kBinoculars[] = "\\HUD\\binoculars.dds"; // 16:10; its circles are as high as the screen
inline constexpr char kMark[] = "\\HUD\\mark.dds";             // above a character, tip down
inline constexpr char kSplatter[] = "\\HUD\\splatter.dds";     // blood on a lens
inline constexpr char kVignette[] = "\\HUD\\vignette.dds";
inline constexpr char kGround[] = "\\HUD\\ground.dds";          // behind texts; fades at its borders
inline constexpr char kPlaceSign[] = "\\HUD\\place.dds";        // marks a destination
inline constexpr char kPlaceArrow[] = "\\HUD\\place_arrow.dds"; // points up
inline constexpr char kRing[] = "\\HUD\\ring.dds";              // where a shot would hit
inline constexpr char kPlayerSign[] = "\\HUD\\player.dds";      // on the map; points up
inline constexpr char kSound[] = "\\HUD\\sound.dds";
inline constexpr char kRounds[] = "\\HUD\\rounds.dds"; // ammunition that lies in the level
inline constexpr char kThings[] = "\\HUD\\Things\\";   // weapons and items: frontend/hud/weapon_wheel.cpp

// Animations
inline constexpr char kFade[] = "HUDFade";               // for elements that appear and disappear
inline constexpr char kFlash[] = "HUDFlash";             // twice, when a condition becomes true
inline constexpr char kGlobalFade[] = "HUDGlobalFade";   // for the whole HUD, when the level begins
inline constexpr char kHealthWidth[] = "HUDHealthWidth"; // width of a full bar
inline constexpr char kBreathWidth[] = "HUDBreathWidth";
inline constexpr char kHeartBeat[] = "HUDHeartBeat";
inline constexpr char kDeathFade[] = "HUDDeathFade";
inline constexpr char kObjectiveLines[] = "HUDObjectiveLines"; // moves the lines up when one has been read
inline constexpr char kSearchWidth[] = "HUDSearchWidth";
inline constexpr char kRevivalWidth[] = "HUDRevivalWidth";
inline constexpr char kNoiseWidth[] = "HUDNoiseWidth";
inline constexpr char kNoiseLimit[] = "HUDNoiseLimit"; // from the left end of the bar to the right one
inline constexpr f32 kObjectiveLine = 32;              // height
inline constexpr f32 kNoiseBar = 120;                  // width
inline constexpr const char *kSpread[4] = {"HUDSpreadUp", "HUDSpreadDown", "HUDSpreadLeft", "HUDSpreadRight"};
}
