#pragma once

// Properties of characters, for their minds, their squads, trees and the logic of levels. For those of places see
// entity/core/volume_base.h.

#include "core/types.h"

namespace Kovra
{
namespace CharacterProperty
{
inline constexpr NameHash kPosture = 0xF59BE7A6;
inline constexpr NameHash kIsPlayer = 0x811D042A;
inline constexpr NameHash kGuidanceNode = 0x313E17A8; // first node of the path that it follows
}

/// Answered by the character's mind.
namespace MindProperty
{
inline constexpr NameHash kTarget = 0xAD3C592B;
inline constexpr NameHash kBelievedPlace = 0x4E9D5816; // of the target
inline constexpr NameHash kSeenKind = 0x99ADE261;      // what it sees there
inline constexpr NameHash kAwareness = 0x2423AA43;
inline constexpr NameHash kHelps = 0xD31CDA14; // it is to go to a member of its squad who is down
inline constexpr NameHash kPlaceBesidePartner = 0x181C9CC1;
inline constexpr NameHash kNextFlankNode = 0xD8E16D2D; // on its way round

// Orders of its squad, and what it does of them.
inline constexpr NameHash kRole = 0xDDAC0746, kRoleNow = 0x175A5BC7, kIsRoleNew = 0x482D5A9E;
inline constexpr NameHash kGivenTarget = 0x534DA006, kGivenTargetPlace = 0xB3FF0E9B;

inline constexpr NameHash kChosenCover = 0x36A3E709, kCover = 0x294716CA; // where it wants to sit, and where it does
inline constexpr NameHash kSniperPoint = 0x9C9A3590;
}

/// Types of the properties' values.
namespace PropertyType
{
inline constexpr NameHash kPosture = 0x3E341F83;
inline constexpr NameHash kAwareness = 0xD36B84F3;
inline constexpr NameHash kSquadRole = 0x443025F7;
inline constexpr NameHash kSeenKind = 0xB2256636, kHeardKind = 0xE30ED2C5;
}
}
