#include "data/data_set.h"
#include "data/people/figure_files.h"
#include "data/vehicles/vehicles.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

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
    for (const Row &row : {Row{kLorryFile, WriteLorry},
                           Row{kArmouredCarFile, WriteArmouredCar},
                           Row{kTankFile, WriteTank},
                           Row{kStaffCarFile, WriteStaffCar}})
    {
        ChunkFileWriter &file = data.File(row.mFile);
        FigureWriter writer(file);
        row.mWrite(writer);
        writer.WritePictures(file);
        writer.WriteMaterials();
    }
}
}
