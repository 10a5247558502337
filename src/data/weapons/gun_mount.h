#pragma once

// The gun over the fort's gate: its mount, how that turns, and what it does.

namespace Kovra
{
class DataSet;
class FigureWriter;
class Stream;

void WriteGunMount(FigureWriter &writer, Stream &file);
void AddGunMount(DataSet &data);
}
