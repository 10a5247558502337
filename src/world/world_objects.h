#pragma once

// World objects: everything in a level that isn't a character, such as barrels, doors and lamps, with all their parts.
//
//   object_template.h    the template of an object, read from "CONA" chunks
//   object_templates.h   the templates of each kind
//   object_types.h       which classes belong to a kind
//   world_object.h       the visible and audible side of an object, on every machine
//   object_state.h       its state on the host, which is saved and sent
//   container_record.h   gives a top object an id; others hold {container, path}, never a pointer
//   placement_holder.h   objects that a model wears
//   object_events.h      delayed events, and updates in each frame
//   physics_blocks.h     how many parts may move by themselves
//
// An object and its state come from the same template. A compound is set to named states; its template defines which
// members exist in each, and at which value another state takes over.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Start-up, before any file is loaded: registers the kinds of objects and the reader of their templates.
void StartObjectTypes();
/// Start-up: registers "Containers.MaxPhysicsBlocks".
void InitWorldObjects();
/// Call it when a level is unloaded, after all holders of objects.
void ResetWorldObjects();
/// Shut-down.
void ShutdownWorldObjects();

/// Task of each frame: runs due events and the update list.
void UpdateWorldObjects();
/// Task of each frame, after the physics step: moves objects to their bodies.
void UpdateObjectPlaces();
}
