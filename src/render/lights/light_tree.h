#pragma once

// Finds enabled lights by position. The sun is everywhere, so it is kept beside the tree.

#include "physics/collision/object_tree.h"
#include "render/lights/render_light.h"

namespace Kovra
{
struct LightTree
{
    MovingBoxTree mTree;
    DynamicArray<RenderLight *> mLights; // by their index in the pool; null: switched off, or the sun
    DynamicArray<Bounds> mBoxes;         // bounds of mLights
    RenderLight *mGlobalLight = nullptr;
};

/// Update task, after everything that changes lights. Freezes the set of lights for the frame. Allocates only if a
/// light was added or has jumped, and once in a hundred frames in which one moves.
void UpdateLightTree();
void ClearLightTree();

/// Returns null if the set of lights has changed since the last update.
const LightTree *GetLightTree();
/// Returns the sun, or null if there is none or the set of lights has changed since the last update.
RenderLight *GetCurrentGlobalLight();

/// Returns a box around everything that the light reaches, and updates it if necessary.
const Bounds &GetLightBounds(RenderLight &light);

/// Calls visit(light) for lights whose boxes aren't outside one of the planes.
template <class Visit>
void WalkLightTree(const LightTree &tree, const ViewPlanes &planes, Visit &&visit)
{
    const auto isInView = [&](const WorldTreeNode &node) { return ViewBoxMask4(node, planes); };
    WalkWorldTree(tree.mTree.GetTree(), isInView, [&](u32 index) { visit(*tree.mLights[index]); });
}

/// Calls visit(light) for lights whose boxes contain the point.
template <class Visit>
void VisitLightsAtPoint(const LightTree &tree, const Vector3 &point, Visit &&visit)
{
    Bounds box;
    box.IncludePoint(point);
    BoxWalkWorldTree(tree.mTree.GetTree(), box, [&](u32 index) { visit(*tree.mLights[index]); });
}
}
