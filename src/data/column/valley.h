#pragma once

// The valley through which a column drives to the fort: 1.2 km of road from the south, a ford with its mill, a sawmill,
// a quarry and a pass. Places are given in metres north along the road, and in metres beside its middle, positive to
// the east.

#include "data/level/land.h"

namespace Kovra
{
inline constexpr char kColumnFile[] = "Envs/Column/Column_LVL02.pc";
inline constexpr char kColumnMissionFile[] = "Envs/Column/Column_LVL02.ent";

/// Position of the fort plan's origin.
inline constexpr Vector3 kFortInValley = At(-18.7f, 1304, 42.5f);

/// Metres north along the road.
inline constexpr f32 kRoadStart = -20, kRoadEnd = 1212;
inline constexpr f32 kFordNorth = 380;

/// Returns the middle of the road at this point, in metres east.
f32 FindRoadMiddle(f32 north);
f32 GetValleyHeight(f32 x, f32 z);
/// Returns false beyond the rock that encloses the valley, which players can't cross.
bool IsWithinRim(f32 x, f32 z);
/// Return a place on the ground.
Vector3 FindPlaceByRoad(f32 north, f32 aside = 0);
Vector3 OnValleyGround(f32 x, f32 z);
/// Returns the direction of the road, horizontal and northwards.
Vector3 GetRoadHeading(f32 north);
/// Returns the distance to the middle of the road, in metres.
f32 GetDistanceToRoad(f32 x, f32 z);
/// The middle of the brook in metres north, and the height of its surface.
f32 FindBrook(f32 x);
f32 GetWaterHeight();

/// A place beside the road where the column waits. The first lorry stands here, the others behind it.
struct Bay
{
    f32 mNorth;
    f32 mSide; // 1: east, -1: west, 0: on the road
};
inline constexpr Bay kBays[] = {{44, 0}, {342, -1}, {616, 1}, {846, -1}, {1206, 0}};
inline constexpr f32 kBayAside = 5.5f;   // metres from the middle of the road
inline constexpr f32 kBayTurn = 20;      // metres of road needed to turn in or out
inline constexpr f32 kLorrySpacing = 15; // metres between two lorries

/// Areas for fights, without trees.
struct Clearing
{
    f32 x, z, mRadius;
};
Span<const Clearing> GetClearings();

LandShape GetValleyLand();
/// Adds the ground, and the water in the brook.
void AddValley(WorldMesh &mesh);
/// Adds plants, and what lies on the ground. Trunks within players' reach go into the mesh, so that they collide.
void GrowValley(WorldMesh &mesh, std::vector<Tuft> &tufts, std::vector<Spruce> &trees, GroundCover &cover);
}
