#pragma once

// Tells texture streaming which textures the models of a frame need in full.

#include "core/types.h"

namespace Kovra
{
struct DrawItem;
class ModelInstance;

/// Start-up.
void StartModelStreaming();
/// Notes a model near the camera, even if it is out of view, so that players who turn round see it in full. Call it in
/// each frame, before the draw list is complete.
void NoteNearModel(ModelInstance &model);
/// Call it in each frame, when the draw list is complete. A worker processes what was noted while the main thread
/// continues drawing.
void NoteStreamedModels(Span<const DrawItem> items);
/// Call it before their meshes are freed.
void ForgetStreamedModels();
}
