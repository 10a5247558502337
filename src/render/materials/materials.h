#pragma once

// Materials: how surfaces look, and how they behave in collisions. Meshes, the static world and collision refer to them
// by the hash of their name.
//
//   material.h            one material
//   material_table.h      all of them by name; flags for collision
//   material_remaps.h     replaces some materials by others
//   texture_animation.h   pictures that move over a surface
//   material_file.h       their chunks, and the lookup rows that lights read
//   material_shaders.h    which shader draws a material
//   material_drawing.h    binds materials for a draw
//   stencil_marks.h       marks pixels by the class of their material
//
// They are loaded from chunk files. Those of start-up stay, the others are freed with their level.

namespace Kovra
{
/// Start-up, before any file is loaded: registers the readers, and the callbacks for collision and texture streaming.
void InitMaterials();

/// Shut-down, while there is still a device.
void ShutdownMaterials();
}
