#pragma once

// What stands in a level and isn't a person: barrels, doors, lamps, and all that they are made of.
//
//   object_template.h    what an object is made from, read from "CONA" chunks
//   object_templates.h   the templates of each kind
//   object_types.h       which classes belong to a kind
//   world_object.h       what is seen and heard of an object, on every machine
//   object_state.h       what is true of it: saved and sent, on the host
//   container_record.h   names a top object; others hold {container, path}, never a pointer
//   placement_holder.h   objects that a model wears
//   object_events.h      what acts later, or in each frame
//   physics_blocks.h     how many parts may move by themselves
//
// An object and its state come from the same template. A compound is told names of states; its template says which
// members are there in each, and at which value another state takes over.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Start-up, before any file is loaded: kinds of objects and the reader of their templates.
void StartObjectTypes();
/// Start-up: "Containers.MaxPhysicsBlocks".
void InitWorldObjects();
/// When a level goes, after all holders of objects.
void ResetWorldObjects();
/// Shut-down.
void ShutdownWorldObjects();

/// Task of each frame: what is due, and what works all the time.
void UpdateWorldObjects();
/// Task of each frame, after the physics step: objects follow their bodies.
void UpdateObjectPlaces();
}
