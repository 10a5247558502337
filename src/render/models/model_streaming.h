#pragma once

// Which textures the models of a frame want in full.

#include "core/types.h"

namespace Kovra
{
struct DrawItem;
class ModelInstance;

/// Start-up.
void StartModelStreaming();
/// A model that is near, though it may not be in view: who turns round sees it in full. Each frame, before the draw
/// list is complete.
void NoteNearModel(ModelInstance &model);
/// Each frame, when the draw list is complete. A worker looks at what was noted while the main thread draws on.
void NoteStreamedModels(Span<const DrawItem> items);
/// Before their meshes go.
void ForgetStreamedModels();
}
