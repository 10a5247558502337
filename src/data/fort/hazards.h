#pragma once

namespace Kovra
{
class DataSet;
class Stream;

/// Places that do something to whoever is there: flames burn, and the dark hides.
void AddHazards(DataSet &data, Stream &file);
}
