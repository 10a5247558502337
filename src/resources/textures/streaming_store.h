#pragma once

// What the streaming files of this folder share. Private to them.

#include "resources/textures/streaming_schedule.h"

namespace Kovra
{
struct StreamingView;

/// True from the first load on, until the next reset.
bool HasStreamingBegun();

/// The number of the file, -1 when there are four others.
i32 AddStreamingFile(const char *path);

/// False when there are too many.
[[nodiscard]] bool AddStreamedTexture(const StreamedTexture &texture);

/// They raise the priorities of what the view sees.
void AskStreamingSources(const StreamingView &view);
}
