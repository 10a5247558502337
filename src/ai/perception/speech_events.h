#pragma once

// What characters call out: "I see him", "he's dead". An occasion is a number; the blueprint of somebody's voice names
// the sound for each, or none.

#include "core/types.h"

namespace Kovra
{
class Actor;
class CharacterAiController;
struct PerceptionRecord;

/// Those that have names here. Stored numbers.
namespace AiSpeech
{
inline constexpr u32 kGrenade = 26;
inline constexpr u32 kHeardCall = 27;
inline constexpr u32 kFoundBody = 28;
inline constexpr u32 kCalmsDown = 34;
inline constexpr u32 kReloads = 36;
inline constexpr u32 kDeath = 38;
inline constexpr u32 kLastWords = 47;
inline constexpr u32 kMissed = 49;
inline constexpr u32 kCount = 55;
inline constexpr u32 kNothing = ~0u;
}

/// Attribute of the voice's blueprint, of category "Dialogue".
NameHash GetSpeechAttribute(u32 event);

void PlayAiSpeech(Actor &character, u32 event);

/// What it says about whom it has seen or heard just now. kNothing: nothing.
u32 ChooseSeenSpeech(const CharacterAiController &controller, const PerceptionRecord &focus);
u32 ChooseHeardSpeech(const CharacterAiController &controller, const PerceptionRecord &focus);

/// For trees: the type says what it is about, 0 to 28.
void SaySpeechType(CharacterAiController &controller, u32 type);
}
