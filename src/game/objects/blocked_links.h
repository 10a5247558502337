#pragma once

// Finds the links of the navigation graph that objects block. Main thread.

namespace Kovra
{
class PhysicsComponent;
class VolumeShapeSet;
struct NavLinkPlace;
template <class T>
class DynamicArray;

// Both replace the list by the blocked links. They return false if out of memory.
/// Also returns false if there is no graph.
bool CollectBlockedLinks(const PhysicsComponent &body, DynamicArray<NavLinkPlace> &outLinks);
bool CollectLinksThrough(const VolumeShapeSet &shapes, DynamicArray<NavLinkPlace> &outLinks);

void SetLinkBlocked(NavLinkPlace link, bool isBlocked);
}
