#pragma once

// Calls of characters: "I see him", "he's dead". Each occasion has a number; the blueprint of a voice names the sound
// for each, or none.

#include "core/types.h"

namespace Kovra
{
class Actor;
class CharacterAiController;
struct PerceptionRecord;

/// Occasions that code refers to. Stored numbers.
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

/// Returns the event's attribute in the voice's blueprint, of category "Dialogue".
NameHash GetSpeechAttribute(u32 event);

void PlayAiSpeech(Actor &character, u32 event);

/// Return what it says about somebody that it has just seen or heard, or kNothing.
u32 ChooseSeenSpeech(const CharacterAiController &controller, const PerceptionRecord &focus);
u32 ChooseHeardSpeech(const CharacterAiController &controller, const PerceptionRecord &focus);

/// Says a line for a behaviour tree. type: its subject, 0 to 28.
void SaySpeechType(CharacterAiController &controller, u32 type);
}
