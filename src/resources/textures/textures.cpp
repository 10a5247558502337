/*
 * Starts and stops the texture system as a whole, and drops tiles and textures when a load set
 * goes.
 */
#include "resources/textures/textures.h"

#include "resources/chunks/chunk_file.h"
#include "resources/loading/load_sets.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_table.h"
#include "resources/textures/texture_views.h"
#include "resources/textures/tiles.h"

namespace Kovra
{
namespace
{
class TextureReleaser final : public LoadSetListener
{
public:
    void ReleaseLoadSet(u32 set) override
    {
        // A set whose group is 0 skips the tiles, but its textures are still released by set.
        if (const u32 group = GetLoadSetGroup(set))
        {
            ReleaseTilesInGroupRange(group, group);
        }
        ReleaseTexturesOfLoadSet(set);
    }
};
}

static TextureReleaser sReleaser;

bool StartTextureTable()
{
    // Stopping first lets a second start begin from empty tables.
    StopTextureTable();
    InitTextureTable();
    SetChunkReader(ChunkCode("TEXT"), ReadTextureListChunk);
    SetChunkReader(ChunkCode("TXFL"), ReadTextureFlagsChunk);
    SetChunkReader(ChunkCode("TXST"), ReadTextureStreamChunk);
    SetChunkReader(ChunkCode("TTXT"), ReadTextureTileChunk);
    StartResourceChunks();
    SetResourceReader(ResourceKind::Texture, 0, LoadTextureResource);
    AddLoadSetListener(sReleaser);
    StartTextureStreamingThread();
    // Without a device there is nothing to create, which counts as success.
    return !gContext || CreateDefaultTexture();
}

void StopTextureTable()
{
    // Streaming ends before the textures are released, and tiles go while their textures' places
    // can still be looked up.
    StopTextureStreamingThread();
    RemoveLoadSetListener(sReleaser);
    ResetTextureStreaming();
    ReleaseTilesInGroupRange(0, ~0u);
    ReleaseAllTextures();
    ReleaseDefaultTexture();
}
}
