#pragma once

// Models: all things that move. Characters, weapons, vehicles and loose objects are drawn by this.
//
//   model_resource.h     what is loaded, and the writer for those who make one
//   mesh.h               its geometry
//   model_instance.h     one in the world: place, animation, parts
//   model_attachment.h   what hangs on it
//   model_sounds.h       what its clips sound like
//   model_drawing.h      levels of detail, bones for the shaders, materials
//   draw_list.h          the models of a frame, in the order in which they are drawn
//   model_views.h        models in the menus
//   object_lighting.h    the light around it, from the level's light_probes.h

namespace Kovra
{
/// Start-up, before any file is loaded: enters the readers.
void StartModels();
/// When a level goes, after all that has models.
void ResetModels();
/// Shut-down, while there is still a device and no instance is left.
void ClearModels();
}
