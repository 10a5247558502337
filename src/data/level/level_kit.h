#pragma once

// Makes a level of its plan (plan.h): the world with its light, ways for people, sky and sun, lamps, loose things.
//
//     void AddMill(DataSet &data)
//     {
//         WriteLevel(data.File("Envs/Mill/Mill_LVL02.pc"), {.mPieces = kPieces, .mLamps = kLamps, ...});
//     }
//
// It is dusk unless the plan has a light of its own. One that has more than its plan, such as land around it (land.h),
// takes the single steps in the same order, as fort/add_fort.cpp does. People and their guidance, sounds and a mission
// are entities and chunks of its own.
//
// The kit gives its entities numbers of their own. What a level adds has others, best from 4000 on:
//
//     2000 start points, 2099 sun       2290 stores of ammunition      2675 gold
//     2100 lamps                        2500 objectives                2700 panes of glass
//     2150 fires                        2600 sunbeams                  2900 markers of objectives
//     2200 things, 2250 pickups         2670 bottles                   3000 places of cover
//
// A number that is used twice is named on the console when the level loads.

#include "data/level/plan.h"
#include "render/models/light_probes.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
class ChunkFileWriter;
struct NavGraph;

void WriteLevel(ChunkFileWriter &file, const LevelPlan &plan);

// Its steps. What goes wrong is a failure of the file.

/// All but lamps and loose things.
void AddPieces(WorldMesh &mesh, const LevelPlan &plan);
/// To look at and to touch, with the lamps and the light that is baked into it. outProbes: for what is made later and
/// stands in the same light.
void WriteWorld(ChunkFileWriter &file, WorldMesh &mesh, const LevelPlan &plan, LightProbeSet &outProbes);
/// Ways and cover. The collision stays loaded for what else asks for it, until WriteDusk.
void WriteWays(ChunkFileWriter &file, const WorldMesh &mesh, const LevelPlan &plan, NavGraph &outWays);
/// Sky, sun, sunbeams, lamps and fires. firstShaftId: of the beams, one for each window and door.
void WriteDusk(ChunkFileWriter &file, const LevelPlan &plan, EntityId firstShaftId = 2600);
/// Lamps that can be shot, and fires. A part of WriteDusk.
void WriteLampsAndFires(ChunkFileWriter &file, Span<const PlanLamp> lamps);
void WriteSun(ChunkFileWriter &file, const Vector3 &colour, const Vector3 &direction);
void WriteStartPoint(Stream &file, const LevelPlan &plan);
/// Where friends who die later come back, or who joins late. The mission activates it, and deactivates the one before.
void WriteStartPoint(Stream &file, EntityId id, const Vector3 &place, const Vector3 &ahead, bool isActive);
inline constexpr EntityId kStartPointId = 2000; // the first

/// For matches; other games pass them over. mAhead: what players look at when they begin.
struct TeamPlaces
{
    Span<const Vector3> mStarts;
    Vector3 mAhead;
    Vector3 mBase; // of its flag
};
/// alone: starts for matches without teams. Players look at `middle` there, or each at the place in `aheads`.
void WriteTeamPlaces(Stream &file, EntityId firstId, const TeamPlaces (&teams)[2], Span<const Vector3> alone,
                     const Vector3 &middle, Span<const Vector3> aheads = {});

/// Where the sun is: level, of length 1.
Vector3 GetSunset(const LevelLight &light = {});
}
