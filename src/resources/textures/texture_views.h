#pragma once

// The images drawn for a texture index. A texture has up to three, and the first available one is drawn:
//
//   Rendered   drawn by the program itself: menus on a screen in the world, a film
//   Streamed   the full resolution, while it is wanted
//   Loaded     what came with the level
//
// A texture without any is drawn white.

#include "platform/graphics/graphics.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
enum class TexturePicture : u8
{
    Rendered,
    Streamed,
    Loaded,
};

/// Returns null only if the index is invalid or there is no device. Valid within the frame; the caller doesn't own it.
/// Any thread.
TextureView *GetTexture(i32 texture);

/// Returns a white texture, or null if there is no device.
TextureView *GetDefaultTexture();

/// Doesn't take ownership. The view may be in use for drawing: after it is removed (null), it must live until the frame
/// ends, unless it is removed on the main thread. Any thread.
void SetTextureTableView(i32 texture, TexturePicture picture, TextureView *view);

/// Start-up step, with a device. Returns false if the texture can't be created.
[[nodiscard]] bool CreateDefaultTexture();
void ReleaseDefaultTexture();
}
