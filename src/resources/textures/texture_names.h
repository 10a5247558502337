#pragma once

// Every texture is known by a small number, its index. Materials, fonts and the GUI keep indices; what is drawn for one
// stands in texture_views.h.
//
//     mTexture = AcquireTextureIndex("\\GUI\\logo.dds");
//     ... gContext->SetTexture(ShaderStage::Pixel, 0, GetTexture(mTexture));
//
// Names are the same that differ only in letter case, in '\' against '/' or behind their last '.'. A name may have its
// index long before its picture is loaded.
//
// Any thread names and loads textures; only the main thread releases them.

#include "core/types.h"

namespace Kovra
{
class Stream;

inline constexpr u32 kMaxTextures = 2048;
inline constexpr i32 kNoTexture = -1;

/// Where the texture stands in tables of kMaxTextures entries. An index is never given twice, a place is: kNoTexture
/// for an index whose texture was released. Any thread.
i32 GetTexturePlace(i32 texture);

/// The index of a name, which is given one if it has none. kNoTexture for an empty name, and when all are taken.
i32 AcquireTextureIndex(const char *name, bool *outIsNew = nullptr);

/// Takes HashNameNoExtension of the name. kNoTexture when nobody has named it.
i32 GetTextureIndex(u32 key);

/// Forgets the name and releases its pictures. Does nothing for an index that isn't taken.
void ReleaseTextureIndex(i32 texture);

/// As it was first given; null for an index that isn't taken. Valid until the texture is released.
const char *GetTextureName(i32 texture);

// Textures go with the last of the load sets that brought them (load_sets.h). Those named, but not loaded yet, have
// neither set nor group.
void ReleaseTexturesOfLoadSet(u32 set);

/// All but the common ones (group 1), with everything that is streamed.
void ReleaseLevelTextures();

/// Lists the names of a group.
void WriteTextureReport(u32 group, Stream &stream);

// Materials and others name a texture by its place in the list of their level. It is there while the level loads.
void MakeLevelTextureList(u32 count);
i32 SetLevelTexture(u32 place, const char *name);
i32 GetLevelTexture(u32 place); ///< kNoTexture beyond its end.

/// Bits that come with level data.
u32 GetTextureFlags(i32 texture);
void AddTextureFlags(i32 texture, u32 flags);
}
