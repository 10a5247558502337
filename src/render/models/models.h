#pragma once

// Models: everything that moves, such as characters, weapons, vehicles and loose objects.
//
//   model_resource.h     loaded data, and its writer
//   mesh.h               its geometry
//   model_instance.h     one in the world: place, animation, parts
//   model_attachment.h   its attachments
//   model_sounds.h       the sounds of its clips
//   model_drawing.h      levels of detail, bones for the shaders, materials
//   draw_list.h          the models of a frame, in the order in which they are drawn
//   model_views.h        models in the menus
//   object_lighting.h    the light around it, from the level's light_probes.h

namespace Kovra
{
/// Start-up, before any file is loaded: registers the readers.
void StartModels();
/// Call it when a level is unloaded, after all owners of models.
void ResetModels();
/// Shut-down, while there is still a device and no instance is left.
void ClearModels();
}
