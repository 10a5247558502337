#pragma once

namespace Kovra
{
class ChunkFileWriter;
class DataSet;

void AddColumnMap(DataSet &data, ChunkFileWriter &file);
}
