#pragma once

// Textures: names and groups in texture_names.h, what is drawn in texture_views.h, full resolution on demand in
// streaming.h, small pictures of the GUI in tiles.h. Their files: texture_files.h, dds.h.

namespace Kovra
{
/// Start-up, after the load sets and the renderer; works without a device. Enters the chunk readers and starts
/// streaming. False when the device can't make the texture that stands for missing ones.
[[nodiscard]] bool StartTextureTable();

/// Shut-down, while there is a device: StopTextureStreamingThread comes before, with the level. Releases everything.
void StopTextureTable();
}
