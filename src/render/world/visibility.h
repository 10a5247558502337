#pragma once

// Tests what the current view sees: boxes in general, and placed objects, which draw themselves.
//
// Tests use the view first, then the occlusion buffer.

#include "physics/collision/world_tree.h"

namespace Kovra
{
struct RenderView;

/// Start-up: registers "Visibility.RenderEverything", which disables occlusion culling.
void InitVisibility();

ViewPlanes GetViewPlanes(const RenderView &view);

/// testPlanes: whether the box may lie outside the view. exact: whether a more exact occlusion test is worth it.
bool IsBoxVisible(const Bounds &box, bool testPlanes, bool exact);

/// Returns true if nothing hides a box. Set by the owner of the occlusion buffer; null: nothing is hidden. Any thread,
/// while the buffer isn't being drawn.
extern bool (*gTestBoxOcclusion)(const Bounds &box, bool exact);

/// Cheaper test for a box that is tested in each frame: once visible, it skips the occlusion buffer for 10 to 20
/// frames. `nextTest`: a frame number that the box's owner keeps, 0 at first.
bool TestVisibilityThrottled(u32 &nextTest, const Bounds &box);

/// Tests a sphere, for markers on the screen.
bool IsSphereInView(const Vector3 &centre, f32 radius);

/// Render pass: lets visible placed objects draw themselves.
void VisibilityPass();
/// Call it when a level is unloaded.
void ClearVisibility();
}
