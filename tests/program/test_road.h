#pragma once

// A level for whatever drives: 330 metres of dirt road between low hills, with bends of 90 metres radius, two hills of
// 3 metres, bumps, deep ruts and a ford. Made by the test that uses it.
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
inline constexpr f32 kBank = -9;    // on its left one is about as high as a lorry's bed, for 18 metres
inline constexpr f32 kBumps = 62, kRuts = 100, kHill = 150, kBend = 190, kFord = 262; // where they are, along it
inline constexpr EntityId kFirstNode = 2400, kFirstWay = 2420;                        // one after the other

/// On the ground: so far along the middle of the road, and to its right.
Vector3 GetPlace(f32 along, f32 aside = 0);
/// Level.
Vector3 GetHeading(f32 along);
/// How far along the middle of the road a place lies, and to its right.
f32 FindAlong(const Vector3 &place, f32 &outAside);
}

/// write: adds entities.
void WriteTestRoad(const char *path, const std::function<void(Stream &file)> &write);
/// From node to node, each at a place along the road and to its right: the nodes are numbered from firstNode on, the
/// ways between them from firstWay on. A bay is a node beside the road.
void WriteWayWithBays(Stream &file, EntityId firstNode, EntityId firstWay, const std::vector<Vector2> &nodes);
/// An object that stands on it and looks along it.
void WriteOnRoad(Stream &file, PhysicalObject &object, f32 along, f32 aside = 0);
}
