#pragma once

// Defines which clips are played when: pose tables, and blueprints that name the clips of actions, hits and deaths.
// animation/character/clip_names.h has the blueprints' keys.

#include "core/types.h"

#include <set>
#include <string>

namespace Kovra
{
class DataSet;
class Stream;

// Pose tables, and clip sets that weapons name for hands, moves and deaths.
inline constexpr char kSoldierClips[] = "soldier";
inline constexpr char kUndeadClips[] = "undead";
inline constexpr char kClimberPoses[] = "climber"; // only a pose table
inline constexpr char kHeavyClips[] = "heavy";
inline constexpr char kPistolClips[] = "pistol"; // for a soldier with a pistol in his hands

// For weapons with a bolt, and for those that are loaded round by round.
inline constexpr char kRifleClips[] = "soldier.rifle";
inline constexpr char kShellClips[] = "soldier.shells";

/// Clip set for the move in which the undead rise.
inline constexpr char kRisingClips[] = "undead.rise";

// Sides from which a body can be picked up. Each is a blueprint of interactions.
inline constexpr u32 kGrabPoints = 4;
NameHash GetGrabPointName(u32 side);

void WritePoseTables(Stream &file);
void AddClipSets(DataSet &data);
/// Names clips on stderr that the functions above have asked for, but that don't exist. The file then fails.
void CheckClipNames(Stream &file, const std::set<std::string> &clips);
}
