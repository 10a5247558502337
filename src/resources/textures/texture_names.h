#pragma once

// Every texture is identified by a small number, its index. Materials, fonts and the GUI keep indices. texture_views.h
// has the images drawn for them.
//
//     mTexture = AcquireTextureIndex("\\GUI\\logo.dds");
//     ... gContext->SetTexture(ShaderStage::Pixel, 0, GetTexture(mTexture));
//
// Names are equal if they only differ in letter case, in '\' and '/' or after their last '.'. A name may get its index
// long before its image is loaded.
//
// Any thread may name and load textures, but only the main thread releases them.

#include "core/types.h"

namespace Kovra
{
class Stream;

inline constexpr u32 kMaxTextures = 2048;
inline constexpr i32 kNoTexture = -1;

/// Returns the texture's place in tables of kMaxTextures entries, or kNoTexture if the texture was released. Indices
/// are never reused, places are. Any thread.
i32 GetTexturePlace(i32 texture);

/// Returns the index of a name, and assigns one if necessary. Returns kNoTexture if the name is empty or all indices
/// are taken.
i32 AcquireTextureIndex(const char *name, bool *outIsNew = nullptr);

/// `key` is HashNameNoExtension of the name. Returns kNoTexture if the name has no index.
i32 GetTextureIndex(u32 key);

/// Removes the name and releases its images. Does nothing if the index isn't in use.
void ReleaseTextureIndex(i32 texture);

/// Returns the name as it was first given, or null if the index isn't in use. Valid until the texture is released.
const char *GetTextureName(i32 texture);

// Textures are released with the last load set that loaded them (load_sets.h). Named textures that aren't loaded yet
// have neither set nor group.
void ReleaseTexturesOfLoadSet(u32 set);

/// Releases all textures except the common ones (group 1), and everything that is streamed.
void ReleaseLevelTextures();

/// Lists the names of a group.
void WriteTextureReport(u32 group, Stream &stream);

// Materials and other data refer to textures by their place in the level's list. The list is available while the level
// loads.
void MakeLevelTextureList(u32 count);
i32 SetLevelTexture(u32 place, const char *name);
i32 GetLevelTexture(u32 place); ///< Returns kNoTexture beyond the end.

/// Flags from level data.
u32 GetTextureFlags(i32 texture);
void AddTextureFlags(i32 texture, u32 flags);
}
