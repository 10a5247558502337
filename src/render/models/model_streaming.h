#pragma once

// Which textures the models of a frame want in full.

#include "core/types.h"

namespace Kovra
{
struct DrawItem;

/// Start-up.
void StartModelStreaming();
/// Each frame, when the draw list is complete. A worker looks at what was noted while the main thread draws on.
void NoteStreamedModels(Span<const DrawItem> items);
}
