#pragma once

// The valley through which a column drives to the fort: 1.2 km of road from the south, a ford with its mill, a sawmill,
// a quarry, a pass. Places lie by the road: so many metres north, and beside its middle, which is positive in the east.

#include "data/level/land.h"

namespace Kovra
{
inline constexpr char kColumnFile[] = "Envs/Column/Column_LVL02.pc";
inline constexpr char kColumnMissionFile[] = "Envs/Column/Column_LVL02.ent";

/// Where the fort's own plan has its origin.
inline constexpr Vector3 kFortInValley = At(-18.7f, 1304, 42.5f);

/// Metres north along the road.
inline constexpr f32 kRoadStart = -20, kRoadEnd = 1212;
inline constexpr f32 kFordNorth = 380;

/// The middle of the road there, metres east.
f32 FindRoadMiddle(f32 north);
f32 GetValleyHeight(f32 x, f32 z);
/// Rock ends the valley on all sides: players get no farther.
bool IsWithinRim(f32 x, f32 z);
/// On the ground.
Vector3 FindPlaceByRoad(f32 north, f32 aside = 0);
Vector3 OnValleyGround(f32 x, f32 z);
/// Level, northwards.
Vector3 GetRoadHeading(f32 north);
/// Metres to its middle.
f32 GetDistanceToRoad(f32 x, f32 z);
/// The brook's middle, metres north, and its surface.
f32 FindBrook(f32 x);
f32 GetWaterHeight();

/// Where the column waits beside the road: its first lorry stands there, the others behind it.
struct Bay
{
    f32 mNorth;
    f32 mSide; // 1: in the east, -1: in the west, 0: on the road
};
inline constexpr Bay kBays[] = {{44, 0}, {342, -1}, {616, 1}, {846, -1}, {1206, 0}};
inline constexpr f32 kBayAside = 5.5f;   // metres from the middle of the road
inline constexpr f32 kBayTurn = 20;      // metres of road on which lorries turn in or out
inline constexpr f32 kLorrySpacing = 15; // from one to the next

/// Where people fight: no trees.
struct Clearing
{
    f32 x, z, mRadius;
};
Span<const Clearing> GetClearings();

LandShape GetValleyLand();
/// With the water in the brook.
void AddValley(WorldMesh &mesh);
/// And what grows and lies there. Trunks that players can reach are added to the mesh, to be touched.
void GrowValley(WorldMesh &mesh, std::vector<Tuft> &tufts, std::vector<Spruce> &trees, GroundCover &cover);
}
