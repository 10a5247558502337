#pragma once

// Finds the lights that are switched on by where they are. The sun is everywhere, and kept beside the tree.

#include "physics/collision/object_tree.h"
#include "render/lights/render_light.h"

namespace Kovra
{
struct LightTree
{
    MovingBoxTree mTree;
    DynamicArray<RenderLight *> mLights; // by their index in the pool; null: switched off, or the sun
    DynamicArray<Bounds> mBoxes;         // theirs
    RenderLight *mGlobalLight = nullptr;
};

/// An update task, after all that changes lights. Freezes the set of lights for the frame. Takes memory only when a
/// light has come or is suddenly elsewhere, and once in a hundred frames in which one moves.
void UpdateLightTree();
void ClearLightTree();

/// Null when the set of lights has changed since the last update.
const LightTree *GetLightTree();
/// The sun. Null when there is none, and as above.
RenderLight *GetCurrentGlobalLight();

/// Around all that the light reaches; worked out when it is out of date.
const Bounds &GetLightBounds(RenderLight &light);

/// Calls visit(light) for those whose boxes aren't outside one of the planes.
template <class Visit>
void WalkLightTree(const LightTree &tree, const ViewPlanes &planes, Visit &&visit)
{
    const auto isInView = [&](const WorldTreeNode &node) { return ViewBoxMask4(node, planes); };
    WalkWorldTree(tree.mTree.GetTree(), isInView, [&](u32 index) { visit(*tree.mLights[index]); });
}

/// Calls visit(light) for those whose boxes hold the point.
template <class Visit>
void VisitLightsAtPoint(const LightTree &tree, const Vector3 &point, Visit &&visit)
{
    Bounds box;
    box.IncludePoint(point);
    BoxWalkWorldTree(tree.mTree.GetTree(), box, [&](u32 index) { visit(*tree.mLights[index]); });
}
}
