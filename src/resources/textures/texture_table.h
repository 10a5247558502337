#pragma once

// What the files of this folder know of the table of textures beside texture_names.h.

#include "platform/graphics/graphics.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
/// Puts the texture into the calling thread's load group. False when another load has it already.
[[nodiscard]] bool BeginTextureLoad(i32 texture);

/// Null: it couldn't be loaded. The next load that brings it tries again.
void EndTextureLoad(i32 texture, const Ref<TextureView> &view);

/// Whether the texture is smaller at a lower texture detail. Those of the GUI and of fonts are not.
bool IsDetailScaledTexture(i32 texture);

/// Whether several load sets brought it.
bool IsTextureShared(i32 texture);

/// The group that loaded it, or one of these.
i32 GetTextureGroup(i32 texture);
enum TextureGroup : i32
{
    kGroupFailed = -2,
    kGroupFree = -1,
    kGroupNotLoaded = 0,
    kGroupCommon = 1,
};

void InitTextureTable();
void ReleaseAllTextures();
}
