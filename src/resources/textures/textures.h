#pragma once

// Textures: names and groups are in texture_names.h, drawing in texture_views.h, full resolution on demand in
// streaming.h, small GUI images in tiles.h, and file formats in texture_files.h and dds.h.

namespace Kovra
{
/// Start-up step, after the load sets and the renderer. Also works without a device. Registers the chunk readers and
/// starts streaming. Returns false if the device can't create the texture that replaces missing ones.
[[nodiscard]] bool StartTextureTable();

/// Shut-down step, while the device still exists. The streaming thread has already been stopped, along with the level.
/// Releases everything.
void StopTextureTable();
}
