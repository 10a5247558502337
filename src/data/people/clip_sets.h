#pragma once

// Which clips are played when: pose tables, and blueprints that name the clips of actions, hits and deaths. The keys of
// the latter stand in animation/character/clip_names.h.

#include "core/types.h"

namespace Kovra
{
class DataSet;
class Stream;

// Pose tables, and what weapons name: the clips of hands, moves and deaths.
inline constexpr char kSoldierClips[] = "soldier";
inline constexpr char kUndeadClips[] = "undead";
inline constexpr char kClimberPoses[] = "climber"; // a pose table alone
inline constexpr char kHeavyClips[] = "heavy";
inline constexpr char kPistolClips[] = "pistol"; // of a soldier, while he has one in his hands

// Of weapons with a bolt, and of those that are loaded round by round.
inline constexpr char kRifleClips[] = "soldier.rifle";
inline constexpr char kShellClips[] = "soldier.shells";

/// What a move names that lets the dead rise.
inline constexpr char kRisingClips[] = "undead.rise";

// From which sides somebody can take up a body. Each is a blueprint of interactions.
inline constexpr u32 kGrabPoints = 4;
NameHash GetGrabPointName(u32 side);

void WritePoseTables(Stream &file);
void AddClipSets(DataSet &data);
}
