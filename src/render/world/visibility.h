#pragma once

// What the current view sees: boxes in general, and the placed objects that draw themselves.
//
// The view counts first, then what the occlusion buffer hides.

#include "physics/collision/world_tree.h"

namespace Kovra
{
struct RenderView;

/// Start-up: "Visibility.RenderEverything", which takes nothing for hidden.
void InitVisibility();

ViewPlanes GetViewPlanes(const RenderView &view);

/// testPlanes: whether the box may lie outside the view. exact: worth a closer look at the occlusion buffer.
bool IsBoxVisible(const Bounds &box, bool testPlanes, bool exact);

/// Whether nothing hides a box. Entered by the owner of the occlusion buffer; without one nothing does. Any thread,
/// while nobody draws into the buffer.
extern bool (*gTestBoxOcclusion)(const Bounds &box, bool exact);

/// The same for a box that is asked about in each frame: once it is seen, the occlusion buffer is left alone for 10 to
/// 20 frames. `nextTest` is a frame's number that the box's owner keeps, 0 at first.
bool TestVisibilityThrottled(u32 &nextTest, const Bounds &box);

/// A sphere, for what is marked on the screen.
bool IsSphereInView(const Vector3 &centre, f32 radius);

/// A pass: lets the placed objects that are seen draw themselves.
void VisibilityPass();
/// When a level goes.
void ClearVisibility();
}
