#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/people/figure_files.h"
#include "data/vehicles/vehicles.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
void WriteVehicleFileNames(Stream &level, std::initializer_list<const char *> files)
{
    for (const char *file : files)
    {
        EndResource(level, BeginResource(level, {.mKind = ResourceKind::File, .mName = file}));
    }
}

void AddVehicleModels(DataSet &data)
{
    struct Row
    {
        const char *mFile;
        void (*mWrite)(FigureWriter &writer);
    };
    constexpr Row kRows[] = {{kLorryFile, WriteLorry},
                             {kArmouredCarFile, WriteArmouredCar},
                             {kTankFile, WriteTank},
                             {kStaffCarFile, WriteStaffCar}};
    ChunkFileWriter *files[std::size(kRows)];
    std::ranges::transform(kRows, files, [&data](const Row &row) { return &data.File(row.mFile); });
    const auto write = [&](u32 row)
    {
        FigureWriter writer(*files[row]);
        kRows[row].mWrite(writer);
        writer.WritePictures(*files[row]);
        writer.WriteMaterials();
    };
    ParallelFor(std::size(kRows), 1, write);
}
}
