#pragma once

// The gun over the fort's gate: its mount, movement and properties.

namespace Kovra
{
class DataSet;
class FigureWriter;
class Stream;

void WriteGunMount(FigureWriter &writer, Stream &file);
void AddGunMount(DataSet &data);
}
