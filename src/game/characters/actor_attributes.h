#pragma once

// Attributes of the blueprints that make a character, for the game and for the builder of its data. Only the getter of
// the type named here finds an attribute.

#include "core/text/name_hash.h"

namespace Kovra
{
inline constexpr NameHash kActorCategory = 0x0585A9F5;
inline constexpr NameHash kPhysicalObjectCategory = 0x350046D6;

namespace ActorAttribute
{
// Integers
inline constexpr NameHash kClassId = 0x16CA33E6;       // 32769
inline constexpr NameHash kCharacterType = 0xA3452947; // CharacterType, 9
inline constexpr NameHash kDownLimit = 0x0903687D;     // how often it may be put down, -1: always; 0
/// Groups of its model's triangles that aren't shown. Continued by two digits, from 00.
inline constexpr NameHash kHiddenGroups = HashName("HiddenGroup");

// Floats
inline constexpr NameHash kMaximumHealth = 0x4DB5A07C;    // 100
inline constexpr NameHash kDownedHealth = 0xB2973869;     // 50
inline constexpr NameHash kDownedProtection = 0xF9F0D1D7; // seconds, 5
inline constexpr NameHash kScore = 0x06833E92;            // 0
/// Seconds after a hit for which an enemy takes slower, longer steps. He gets on as fast as before. 0
inline constexpr NameHash kSlowedTime = HashName("SlowedTime");

// Booleans
inline constexpr NameHash kHasLastStand = 0x99A4A019;   // false
inline constexpr NameHash kDrawsAtTheDoor = 0x664CBE53; // takes his weapon while he gets out of a vehicle; true

// Hashes
inline constexpr NameHash kTeam = 0x843F8D15;
inline constexpr NameHash kTypeKey = 0xA3D05343;
inline constexpr NameHash kSurfaceMaterial = 0xAC705D67;
inline constexpr NameHash kPoseTable = 0xB7A5438F;
inline constexpr NameHash kRagdoll = 0x39E70F63;
inline constexpr NameHash kFace = HashName("Face");   // a rig of animation/facial_animation.h
inline constexpr NameHash kMoods = HashName("Moods"); // blueprint of kClipSetCategory: small movements by alertness
inline constexpr NameHash kAiBlueprint = 0xF576FB10;
inline constexpr NameHash kAiWeaponBlueprint = 0xEED4BDEC;
inline constexpr NameHash kBehaviourTree = 0x08B9412E;
inline constexpr NameHash kFirstWeapon = 0xE8B0EDFC;
inline constexpr NameHash kItemList = 0x038C3B11;                 // continued by two digits, from 00
inline constexpr NameHash kRisingClips = HashName("RisingClips"); // played when it gets up again; 0: it never does
inline constexpr NameHash kKnockOffPart = 0x76BAC230;
inline constexpr NameHash kInnerModel = HashName("InnerModel"); // seen where the body is cut open
inline constexpr NameHash kDamageTable = HashName("DamageTable");
inline constexpr NameHash kHeadDamageTable = HashName("HeadDamageTable");
inline constexpr NameHash kAppearance = HashName("Appearance"); // blueprint of kAppearanceCategory
inline constexpr NameHash kVoice = HashName("DialogueBP0");     // of the appearance: a blueprint of "Dialogue"
inline constexpr NameHash kLoadout = HashName("Loadout");       // blueprint of kLoadoutCategory
}

/// Parts of the body: "Skin%d", "HatSet%d", "HeadSet%d", "TorsoSet%d" and so on.
inline constexpr NameHash kAppearanceCategory = HashName("Appearance");
inline constexpr NameHash kLoadoutCategory = 0x1410F8A8;
/// Has one blueprint, which names the locator of hats.
inline constexpr NameHash kKnockOffCategory = 0xE3810363;
inline constexpr NameHash kKnockOffRules = 0x71F71186;
inline constexpr NameHash kKnockOffLocator = 0x0E875596;
inline constexpr NameHash kKnockOffSurface = HashName("Surface"); // how they sound when they fall
/// How an AI perceives, thinks and aims.
inline constexpr NameHash kAiCategory = HashName("AI");
/// Values shared by all players: how they look around, run and breathe.
inline constexpr NameHash kPlayerCategory = HashName("Player");
// Rules, by difficulty.
inline constexpr NameHash kAiRulesCategory = 0xE3B31B2C;
inline constexpr NameHash kGameRulesCategory = HashName("GameRules");
inline constexpr NameHash kActorRulesCategory = HashName("ActorRules");

/// Attributes of kAiRulesCategory.
namespace AiRulesAttribute
{
inline constexpr NameHash kRisingChance = HashName("RisingChance"); // per cent, for enemies that a hit would kill; 0
inline constexpr NameHash kRisingPause = HashName("RisingPause");   // seconds from one to the next; 0
inline constexpr NameHash kMostEnemies = HashName("MostEnemies");   // alive at once; more wait; 0: no limit
// Factors, 1 by default: damage of bullets to players and to others, how often the AI hits, and how long it takes to
// notice somebody.
inline constexpr NameHash kHurtsPlayers = 0x71E27A9F, kHurtsOthers = 0x65B3B5D0;
inline constexpr NameHash kHitChance = 0x36845FD2, kNoticeTime = 0x430E7F42;
// Healing of players: seconds until it begins after a hit, 5; health a second, 1.
inline constexpr NameHash kHealingPause = 0xBB5D2BFB, kHealingRate = 0x46384C09;
}

namespace ActorRulesAttribute
{
/// Doubt at which the player is warned of a suspicious enemy: 1 warns at once, 0 when the enemy is sure.
inline constexpr NameHash kWarningDoubt = HashName("WarningDoubt");
/// Blueprint with the hints that are shown while a level loads.
inline constexpr NameHash kLoadingScreen = HashName("LoadingScreen");
}

/// An attribute of type float for each damage type, under the type's name. It also counts for types derived from that
/// one; all others do no damage.
inline constexpr NameHash kDamageTableCategory = 0x81D8F709;
inline constexpr NameHash kItemCategory = 0x2D6282F8;
inline constexpr NameHash kWeaponCategory = 0x9372777F;

/// Attributes of damage types.
namespace DamageTypeAttribute
{
// Booleans
inline constexpr NameHash kHurtsOthers = 0x386627A7;      // hurts characters that aren't on the players' side; true
inline constexpr NameHash kHurtsPlayers = 0xDE1CDEE0;     // hurts characters on the players' side; true
inline constexpr NameHash kSparesHeads = 0xFF7EB1D5;      // false: a headshot finishes a downed character; true
inline constexpr NameHash kPutsDown = 0xEFC8DCD1;         // true
inline constexpr NameHash kPutsDownByChance = 0xC6546D48; // false
inline constexpr NameHash kIsFinishing = 0xE2AF55FB;      // false
inline constexpr NameHash kIsExplosive = HashName("IsExplosive");

// Floats
inline constexpr NameHash kLastingTime = 0x8F50393E;  // seconds of damage over time, 0
inline constexpr NameHash kLastingTotal = 0xDF0394FA; // 0

// Hash
inline constexpr NameHash kStatusEffect = 0xA112D334; // shown while the damage lasts
}
}
