#pragma once

// A test level for vehicles: 330 metres of dirt road between low hills, with bends of 90 metres radius, two hills of 3
// metres, bumps, deep ruts and a ford. The test that uses it writes it.
//
//     const TestFolder folder;
//     GameDriver::LinkDataWithoutLevels();
//     Player game({.mDataFolder = folder.GetPath()});
//     WriteTestRoad("Envs/Road.pc", [](Stream &file) { WriteOnRoad(file, *new Truck(kLorry), 12); });
//     ASSERT_TRUE(game.StartLevel("Road"));

#include "core/maths/matrix.h"
#include "entity/core/base_entity.h"

#include <functional>
#include <vector>

namespace Kovra
{
class PhysicalObject;

namespace TestRoad
{
inline constexpr f32 kLength = 330; // metres
inline constexpr f32 kBank = -9;    // the bank on its left is about as high as a lorry's bed for 18 metres
inline constexpr f32 kBumps = 62, kRuts = 100, kHill = 150, kBend = 190, kFord = 262; // their distance along the road
inline constexpr EntityId kFirstNode = 2400, kFirstWay = 2420;                        // numbered consecutively

/// Returns a place on the ground, by its distance along the road and to the right of its middle.
Vector3 GetPlace(f32 along, f32 aside = 0);
/// Returns the road's horizontal direction.
Vector3 GetHeading(f32 along);
/// Returns a place's distance along the road. outAside: its distance to the right of the middle.
f32 FindAlong(const Vector3 &place, f32 &outAside);
}

/// write: adds entities.
void WriteTestRoad(const char *path, const std::function<void(Stream &file)> &write);
/// Writes a path from node to node, each given by its distance along the road and to its right. Nodes are numbered from
/// firstNode, the paths between them from firstWay. A bay is a node beside the road.
void WriteWayWithBays(Stream &file, EntityId firstNode, EntityId firstWay, const std::vector<Vector2> &nodes);
/// Writes an object that stands on the road and faces along it.
void WriteOnRoad(Stream &file, PhysicalObject &object, f32 along, f32 aside = 0);
}
