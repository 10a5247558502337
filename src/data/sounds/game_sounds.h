#pragma once

// All of the game's sounds are computed.
//
//   synthesis.h            noise, tones, filters      nature.h               wind, fire, water
//   add_mixer.cpp          categories and states      add_menu_sounds.cpp    what menus answer with
//   struck.h               steps, blows, cries        add_people_sounds.cpp  what people sound like
//   add_weapon_sounds.cpp  shots and blasts           add_impact_sounds.cpp  what bullets do
//   add_thing_sounds.cpp   what is taken and broken   surfaces.h             how much walls keep back
//   add_winds.cpp          air, for all levels
//
// Sounds that are only heard in the fort are in data/fort/: add_fort_sounds.cpp, heralds.h, siege.h, deeds.h.

#include "audio/sounds/sound_chunks.h"
#include "data/sounds/synthesis.h"

namespace Kovra
{
// Categories, in addition to those defined by the program.
inline constexpr char kEffectsCategory[] = "Effects";
inline constexpr char kSceneryCategory[] = "Scenery";      // sounds of objects in a level
inline constexpr char kHeraldCategory[] = "Heralds";       // signals that must be audible in a fight
inline constexpr const char *kHeraldMixerState = "Herald"; // lowers the music for them
inline constexpr char kMenuCategory[] = "Menu";            // without reverb, and audible while paused

/// Suffix of sounds as the player hears his own.
inline constexpr char kOwnSoundEnding[] = ".Own";

// Winds and the air of rooms, streamed (add_winds.cpp).
inline constexpr char kBreezeSound[] = "Fort.Breeze";
inline constexpr char kRavineWindSound[] = "Fort.RavineWind";
inline constexpr char kTowerWindSound[] = "Fort.TowerWind";
inline constexpr char kDraughtSound[] = "Fort.Draught";
inline constexpr char kCellarAirSound[] = "Fort.CellarAir";
inline constexpr char kForestWindSound[] = "Column.ForestWind";
inline constexpr char kPassWindSound[] = "Column.PassWind";

inline constexpr char kFireSound[] = "Fort.Fire";
inline constexpr f32 kFireSoundRange = 20; // metres
inline constexpr char kHoistSound[] = "Fort.Hoist";
inline constexpr char kHoistStopSound[] = "Fort.HoistStop";
inline constexpr char kGateChainSound[] = "Fort.GateChain";
inline constexpr char kGateStopSound[] = "Fort.GateStop";
inline constexpr char kGateStrikeSound[] = "Fort.GateStrike";
inline constexpr char kWallBurstSound[] = "Fort.WallBurst";
inline constexpr char kRockfallSound[] = "Fort.Rockfall";
inline constexpr char kEarthSound[] = "Fort.Earth";
inline constexpr char kCartSound[] = "Fort.Cart";
inline constexpr char kEmptyClipSound[] = "Weapon.Empty";
inline constexpr char kRoundsTakenSound[] = "Taken.Rounds";
inline constexpr char kThingTakenSound[] = "Taken.Thing";
inline constexpr char kWoodBreaksSound[] = "Breaks.Wood";
inline constexpr char kGlassBreaksSound[] = "Breaks.Glass";
inline constexpr char kWoodKnocksSound[] = "Knocks.Wood";
inline constexpr char kMetalKnocksSound[] = "Knocks.Metal";

// Samples played at the volume that the player has just set for effects, speech and friends.
inline constexpr const char *kEffectsSample = "Volume.Effects";
inline constexpr const char *kSpeechSample = "Volume.Speech";
inline constexpr const char *kFriendsSample = "Volume.Friends";

/// Phonons that a level switches (heralds.h).
inline constexpr u32 kHowlPhonon = 2770, kKnockPhonon = 2771, kStonesPhonon = 2772, kBellPhonon = 2773,
                     kHornPhonon = 2774;
/// Phonons of the oil, the lamp and the gate (deeds.h).
inline constexpr u32 kOilPhonon = 2775, kPouringPhonon = 2776, kLampLitPhonon = 2777, kLampOutPhonon = 2778,
                     kGatePushedPhonon = 2779;

/// Returns a curve that falls with distance like real sound, but reaches 0 at its range.
FadeCurve MakeFalloff(f32 fullUpTo, f32 range);

/// Writes the event, preceded by a wave and a sample for each take. Returns the samples as children, which other events
/// may share. They loop if the event does, unless it restarts them.
std::vector<SoundChild> WriteComputedSound(Stream &file, SoundEventData event, const std::vector<Signal> &takes);
}
