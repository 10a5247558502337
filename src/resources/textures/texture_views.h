#pragma once

// What is drawn for a texture index. A texture has up to three pictures, and the first one that it has is drawn:
//
//   Rendered   drawn by the program itself: menus on a screen in the world, a film
//   Streamed   the full resolution, while it is wanted
//   Loaded     what came with the level
//
// A texture without any shows white.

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

/// Null only for an index that no texture can have, and without a device. Borrowed: valid within the frame. Any thread.
TextureView *GetTexture(i32 texture);

/// White. Null without a device.
TextureView *GetDefaultTexture();

/// The view stays the caller's. Somebody may be drawing with it: after it is taken out (null) it has to live until the
/// frame ends, unless that happens on the main thread. Any thread.
void SetTextureTableView(i32 texture, TexturePicture picture, TextureView *view);

/// Start-up, with a device. False when it can't be made.
[[nodiscard]] bool CreateDefaultTexture();
void ReleaseDefaultTexture();
}
