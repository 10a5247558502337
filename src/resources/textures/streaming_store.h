#pragma once

// Shared by the streaming files of this folder. Private to them.

#include "resources/textures/streaming_schedule.h"

namespace Kovra
{
struct StreamingView;

/// Whether any texture was streamed since the last reset.
bool HasStreamingBegun();

/// Returns the index of the file, or -1 if there are already four others.
i32 AddStreamingFile(const char *path);

/// Returns false if there are too many.
[[nodiscard]] bool AddStreamedTexture(const StreamedTexture &texture);

/// Has all streaming sources raise the priorities of the textures visible in this view.
void AskStreamingSources(const StreamingView &view);
}
