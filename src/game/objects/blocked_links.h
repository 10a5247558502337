#pragma once

// Ways that things stand in, as connections of the navigation graph. Main thread.

namespace Kovra
{
class PhysicsComponent;
class VolumeShapeSet;
struct NavLinkPlace;
template <class T>
class DynamicArray;

// They replace the list by the connections that lead through. False without memory.
/// And when there is no graph.
bool CollectBlockedLinks(const PhysicsComponent &body, DynamicArray<NavLinkPlace> &outLinks);
bool CollectLinksThrough(const VolumeShapeSet &shapes, DynamicArray<NavLinkPlace> &outLinks);

void SetLinkBlocked(NavLinkPlace link, bool isBlocked);
}
