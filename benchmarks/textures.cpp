// A level's textures from its file, beside the same pixels handed to the device straight from memory; and what
// streaming costs each frame.

#include "bench.h"

#include "core/time/frame_timer.h"
#include "platform/graphics/graphics.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/textures/dds.h"
#include "resources/textures/streaming.h"
#include "resources/textures/streaming_schedule.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_formats.h"
#include "resources/textures/textures.h"

#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <string>
#include <unistd.h>
#include <vector>

namespace Kovra
{
static constexpr u32 kTextures = 200;
static constexpr u32 kSide = 512;
// The full chain: 512 >> 9 is 1, so the tenth level is a single pixel.
static constexpr u32 kMips = 10;

static u32 sAsked; // how often streaming has asked what is wanted

// The names differ only in their number, so each texture is a separate one.
static std::vector<std::string> MakeNames(u32 count)
{
    std::vector<std::string> names;
    for (u32 i = 0; i < count; ++i)
    {
        names.push_back("\\environments\\village\\wall_" + std::to_string(i) + ".dds");
    }
    return names;
}

/// Creates textures straight from memory, which is the least that any loader has to do.
static void CreateBareTextures(const std::vector<u8> &pixels)
{
    // Holds on to all the textures until the function returns, so 200 exist at once. Letting go of
    // them falls within the measured time, as ReleaseLevelTextures does for the file.
    std::vector<Ref<TextureView>> views;
    for (u32 i = 0; i < kTextures; ++i)
    {
        PixelData levels[kMips];
        const u8 *next = pixels.data();
        for (u32 mip = 0; mip < kMips; ++mip)
        {
            // The levels lie one behind another in the pixels. BC3 takes 16 bytes for each block
            // of 4 x 4, so the first level has 262,144 bytes and the second 65,536; the levels of
            // 4, 2 and 1 pixels still take a whole block each.
            const DdsSurfaceInfo size = GetDdsSurfaceInfo(kSide >> mip, kSide >> mip, PixelFormat::BC3);
            levels[mip] = {.mData = next, .mRowPitch = size.mRowBytes};
            next += size.mBytes;
        }
        const Ref<Texture> texture = GraphicsDevice::CreateTexture(
            {.mWidth = kSide, .mHeight = kSide, .mMips = kMips, .mFormat = PixelFormat::BC3}, levels);
        views.push_back(GraphicsDevice::CreateView(texture));
    }
}

static void MeasureLoading()
{
    // Mesa's software renderer reads this variable when it starts, so it has to be set before the
    // device is.
    setenv("LP_NUM_THREADS", "2", 1);
    if (!GraphicsDevice::Start(false) || !StartTextureTable())
    {
        std::printf("textures: %s\n", GraphicsDevice::GetFailure());
        return;
    }
    // Two bytes a pixel make 524,288, more than the 349,552 that the ten levels need.
    const std::vector<u8> pixels(kSide * kSide * 2, 0x5A);
    char path[] = "/tmp/textures_XXXXXX";
    const int file = mkstemp(path);
    {
        ChunkFileWriter writer;
        for (const std::string &name : MakeNames(kTextures))
        {
            WriteTextureResource(
                writer,
                name.c_str(),
                {.mWidth = kSide, .mHeight = kSide, .mMips = kMips, .mFormat = PixelFormat::BC3, .mPixels = pixels});
        }
        const Span<const u8> data = writer.Finish();
        if (write(file, data.mData, data.mCount) != static_cast<ssize_t>(data.mCount))
        {
            std::printf("textures: no room for the file\n");
        }
    }
    // Each run releases what it loaded, so the next one starts without the level's textures.
    const f64 loaded = MeasureSeconds(5,
                                      [&]
                                      {
                                          LoadChunkFile(path);
                                          ReleaseLevelTextures();
                                      });
    ReportBenchmark("200 textures of 512 x 512 from a file, beside the device alone",
                    loaded,
                    MeasureSeconds(5, [&] { CreateBareTextures(pixels); }),
                    1.5);
    close(file);
    unlink(path);
    StopTextureTable();
    GraphicsDevice::Stop();
}

static void MeasureStreaming()
{
    ChunkFileWriter file;
    std::vector<std::string> names = MakeNames(kMaxTextures);
    // Keeps bare pointers into the strings of names, so names has to stay alive and unchanged
    // until the chunk is written.
    std::vector<StreamedTextureData> streamed;
    for (const std::string &name : names)
    {
        AcquireTextureIndex(name.c_str());
        streamed.push_back({name.c_str(), 0, 0, 1 << 20});
    }
    const char *none = "none.ts";
    WriteTextureStreamChunk(file, {&none, 1}, {streamed.data(), kMaxTextures});
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "level");
    SetStreamingSource(StreamingSource::World,
                       [](const StreamingView &view)
                       {
                           ++sAsked;
                           // 5000 boxes with four textures each
                           for (u32 i = 0; i < 20000; ++i)
                           {
                               const f32 x = static_cast<f32>(i % 64);
                               const u32 priority = GetStreamingPriority(view, {{x, x + 1}, {0, 1}, {1, 2}});
                               // 7 and 2048 have no common factor, so any 2048 requests in a row
                               // reach every texture once, in scattered order: 0, 7, 14 and so on
                               // to 2044, then 3. With 20,000 requests each texture is raised nine
                               // or ten times.
                               RaiseStreamPriority(static_cast<i32>(i * 7 % kMaxTextures), priority);
                           }
                       });
    constexpr u32 kFrames = 100;
    // The loop counts questions, not turns: sAsked grows only in the callback above. The callback
    // must therefore stay registered until the loop is done, or it would never end.
    const f64 time = MeasureSeconds(10,
                                    []
                                    {
                                        // Frames in which the thread is busy cost nothing and don't count.
                                        for (sAsked = 0; sAsked < kFrames;)
                                        {
                                            ++gFrameTimer.mFrameCounter;
                                            const StreamingView view;
                                            TextureStreamingFrameUpdate({&view, 1});
                                            // Waits inside the timed part, so the work of the
                                            // streaming thread counts towards the frame.
                                            WaitForTextureStreaming();
                                        }
                                    });
    ReportBenchmark("a frame of streaming: 2048 textures, 20,000 requests", time / kFrames, 0, 0.001);
    SetStreamingSource(StreamingSource::World, nullptr);
}

void Bench_textures()
{
    MeasureLoading();
    // MeasureLoading stops the table that it used, so streaming begins with a new one.
    if (StartTextureTable())
    {
        MeasureStreaming();
        StopTextureTable();
    }
}
}
