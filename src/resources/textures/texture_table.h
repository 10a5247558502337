#pragma once

// The parts of the texture table that only this folder uses, in addition to texture_names.h.

#include "platform/graphics/graphics.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
/// Adds the texture to the calling thread's load group. Returns false if it is already loaded.
[[nodiscard]] bool BeginTextureLoad(i32 texture);

/// Null means that loading failed. The next load of the texture tries again.
void EndTextureLoad(i32 texture, const Ref<TextureView> &view);

/// Whether the texture is reduced at lower texture detail. Textures of the GUI and fonts aren't.
bool IsDetailScaledTexture(i32 texture);

/// Whether several load sets use the texture.
bool IsTextureShared(i32 texture);

/// Returns the group that loaded the texture, or one of these values.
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
