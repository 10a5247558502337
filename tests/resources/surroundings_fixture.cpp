/*
 * Supplies a reader fixture for ground cover, weather presets and placed coronas. One function
 * starts their stores, one writes a small sample of each, and one generates the loaded cover
 * before emptying all three stores.
 */
#include "render/environment/weather.h"
#include "render/glow/placed_coronas.h"
#include "render/world/ground_cover.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSurroundings(ChunkFileWriter &file)
{
    GroundCover cover;
    cover.mPatches.GrowAndAppend(GroundCoverPatch());
    // Taken after the append, since growing mPatches again could move the patch.
    GroundCoverPatch &patch = cover.mPatches[0];
    for (u32 i = 0; i < 3; ++i)
    {
        patch.mPoints.GrowAndAppend({});
        // The siblings form a chain: node 0 leads to 1, 1 leads to 2, and 2 ends it with kNone.
        patch.mNodes.GrowAndAppend({.mRange = 0, .mSibling = i < 2 ? i + 1 : GroundCoverNode::kNone});
    }
    patch.mTriangles.GrowAndAppend({.mCount = 3, .mPoints = {0, 1, 2}});
    patch.mMixes.GrowAndAppend({});
    patch.mRanges.GrowAndAppend({.mTriangleCount = 1});
    patch.mStyles.GrowAndAppend({});
    WriteGroundCover(file, cover);

    WeatherPreset presets[2];
    presets[0].mName.AssignText("Rain");
    WriteWeatherChunk(file, presets);
    const PlacedCorona coronas[2] = {};
    WritePlacedCoronas(file, coronas);
}

static void UseAndClear()
{
    for (GroundCoverPatch &patch : GetGroundCover().mPatches)
    {
        // Static to keep the large buffer off the stack; each range overwrites the one before.
        static GroundCoverVertex sVertices[kGroundCoverVertices];
        for (u32 range = 0; range < patch.mRanges.GetCount(); ++range)
        {
            if (AllocateCoverRange(patch, range, 1))
            {
                // Reached only if the range got its memory.
                GenerateCoverRange(patch, patch.mRanges[range], sVertices);
            }
        }
    }
    FreeGroundCover();
    ClearWeather();
    ClearPlacedCoronas();
}

ReaderFixture Fixture_Surroundings()
{
    return {[]
            {
                StartResourceChunks();
                StartGroundCover();
                StartWeather();
                StartPlacedCoronas();
            },
            WriteSurroundings,
            UseAndClear};
}
}
