#pragma once

// Builds a level from its plan (plan.h): the world with its light, navigation, sky and sun, lamps, loose objects.
//
//     void AddMill(DataSet &data)
//     {
//         WriteLevel(data.File("Envs/Mill/Mill_LVL02.pc"), {.mPieces = kPieces, .mLamps = kLamps, ...});
//     }
//
// It is dusk unless the plan has its own light. Levels with more than a plan, such as surrounding land (land.h), call
// the single steps in the same order, as fort/add_fort.cpp does. They add characters, patrols, sounds and a mission as
// entities and chunks of their own.
//
// The kit uses these entity ids. Use other ids for what a level adds, best from 4000 on:
//
//     2000 start points, 2099 sun       2290 stores of ammunition      2675 gold
//     2100 lamps                        2500 objectives                2700 panes of glass
//     2150 fires                        2600 sunbeams                  2900 markers of objectives
//     2200 things, 2250 pickups         2670 bottles                   3100 places of cover
//
// Ids that are used twice are reported on the console when the level loads.

#include "data/level/plan.h"
#include "render/models/light_probes.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
class ChunkFileWriter;
struct NavGraph;

void WriteLevel(ChunkFileWriter &file, const LevelPlan &plan);

// The single steps. Errors are reported as failures of the file.

/// Adds everything except lamps and loose objects.
void AddPieces(WorldMesh &mesh, const LevelPlan &plan);
/// Writes the visible world and its collision, with the lamps and the baked light. outProbes: light for objects that
/// are added later.
void WriteWorld(ChunkFileWriter &file, WorldMesh &mesh, const LevelPlan &plan, LightProbeSet &outProbes);
/// Writes navigation and cover. The collision stays loaded until WriteDusk, for others that need it.
void WriteWays(ChunkFileWriter &file, const WorldMesh &mesh, const LevelPlan &plan, NavGraph &outWays);
/// Writes sky, sun, sunbeams, lamps and fires. firstShaftId: id of the first sunbeam; each window and door needs one.
void WriteDusk(ChunkFileWriter &file, const LevelPlan &plan, EntityId firstShaftId = 2600);
/// Writes lamps that can be shot, and fires. Called by WriteDusk.
void WriteLampsAndFires(ChunkFileWriter &file, Span<const PlanLamp> lamps);
void WriteSun(ChunkFileWriter &file, const Vector3 &colour, const Vector3 &direction);
void WriteStartPoint(Stream &file, const LevelPlan &plan);
/// Writes a start point for friends who respawn or join late. The mission activates it and deactivates the previous
/// one.
void WriteStartPoint(Stream &file, EntityId id, const Vector3 &place, const Vector3 &ahead, bool isActive);
inline constexpr EntityId kStartPointId = 2000; // the first

/// For matches; other games ignore them. mAhead: what players look at when they start.
struct TeamPlaces
{
    Span<const Vector3> mStarts;
    Vector3 mAhead;
    Vector3 mBase; // of its flag
};
/// alone: start points for matches without teams. aheads: the point that players face at each of them. middle: of the
/// zone between the bases.
void WriteTeamPlaces(Stream &file, EntityId firstId, const TeamPlaces (&teams)[2], Span<const Vector3> alone,
                     Span<const Vector3> aheads, const Vector3 &middle);

/// Returns the direction of the sun as a horizontal unit vector.
Vector3 GetSunset(const LevelLight &light = {});
}
