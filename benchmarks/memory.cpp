// The memory that the game uses in the middle of a level, by owner. If the processor draws, the pictures are in the
// same memory.

#include "bench.h"
#include "fort_game.h"
#include "platform/graphics/memory_use.h"
#include "scenes/cutscene_registry.h"
#include "tests/support/world_passes.h"

#include <cstdio>
#include <fstream>
#include <malloc.h>
#include <string>

namespace Kovra
{
static constexpr f64 kMegabyte = 1 << 20;

namespace
{
struct MappedMemory
{
    f64 mPrograms = 0; // the game, its libraries, the driver
    f64 mAll = 0;
};
}

static MappedMemory MeasureMappedMemory()
{
    MappedMemory memory;
    std::ifstream maps("/proc/self/smaps");
    bool isFile = false;
    for (std::string line; std::getline(maps, line);)
    {
        if (line.find('-') < line.find(' ')) // addresses, rights, offset, device, number and name of the file
        {
            isFile = line.find('/') != std::string::npos;
        }
        else if (line.starts_with("Rss:"))
        {
            const f64 size = std::stoul(line.substr(4)) / 1024.0;
            memory.mAll += size;
            memory.mPrograms += isFile ? size : 0;
        }
    }
    return memory;
}

static void PrintMegabytes(const char *owner, f64 size)
{
    std::printf("    %-40s %.0f MB\n", owner, size);
}

static void MeasureMemory(const char *level, f64 most)
{
    FortGame game("-subwindow -winsize=1280,720", level);
    ShowWorldPasses(false); // drawn in software, a picture takes long
    for (u32 frame = 0; frame < 200; ++frame)
    {
        FortGame::Step();
    }
    ShowWorldPasses(true);
    for (u32 frame = 0; frame < 3; ++frame)
    {
        FortGame::Step();
    }

    const MappedMemory memory = MeasureMappedMemory();
    const GraphicsMemoryUse graphics = GetGraphicsMemoryUse();
    const struct mallinfo2 heap = mallinfo2();
    const u64 blocks = graphics.mTextures + graphics.mBuffers + graphics.mEmpty;
    std::printf("memory in play, %s: %.0f MB (target %.0f)%s\n",
                level,
                memory.mAll,
                most,
                memory.mAll <= most ? "" : "  MISSED");
    // This takes longer than in "play", whose process has run other scenes before and keeps their memory. Here the
    // system provides most pages for the first time, as for a player's first level, and that takes half of the time.
    ReportBenchmark("memory: loaded from the click on in", game.mLoadingTime, 0, 0.7);
    PrintMegabytes("programs and libraries", memory.mPrograms);
    PrintMegabytes("pictures and targets", graphics.mTextures / kMegabyte);
    PrintMegabytes("meshes and other buffers", graphics.mBuffers / kMegabyte);
    PrintMegabytes("graphics, empty", graphics.mEmpty / kMegabyte);
    PrintMegabytes("heap, used", (heap.uordblks + heap.hblkhd - blocks) / kMegabyte);
    PrintMegabytes("heap, empty", heap.fordblks / kMegabyte);
}

void Bench_memory()
{
    MeasureMemory(Names::kFortLevel, 450);
}

void Bench_memory_column()
{
    gAreCutscenesSkipped = true;
    MeasureMemory("Column/Column_LVL02", 480); // its world is larger than the fort, and has lorries and tanks
}
}
