#pragma once

// Materials: what surfaces look like, and what they are to everything that touches them. Meshes, the static world and
// collision name theirs by the hash of its name.
//
//   material.h            one material
//   material_table.h      all of them by name; what collision asks
//   material_remaps.h     other materials in place of some
//   texture_animation.h   pictures that move over a surface
//   material_file.h       their chunks, and the lookup rows that lights read
//   material_shaders.h    which shader draws a material
//   material_drawing.h    binds materials for a draw
//   stencil_marks.h       marks pixels by the class of their material
//
// They come with chunk files. Those of start-up stay, the others go with their level.

namespace Kovra
{
/// Start-up, before any file is loaded: enters the readers, and the answers to collision and texture streaming.
void InitMaterials();

/// Shut-down, while there is still a device.
void ShutdownMaterials();
}
