#include "data/people/figure_files.h"
#include "data/vehicles/vehicles.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
void WriteVehicleModels(ChunkFileWriter &file, ChunkFileWriter &pictures)
{
    FigureWriter writer(file);
    WriteLorry(writer);
    WriteArmouredCar(writer);
    WriteTank(writer);
    WriteStaffCar(writer);
    writer.WriteMaterials();
    writer.WritePictures(pictures);
}
}
