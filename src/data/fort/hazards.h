#pragma once

namespace Kovra
{
class DataSet;
class Stream;

/// Areas that affect the characters inside: flames burn them, and darkness hides them.
void AddHazards(DataSet &data, Stream &file);
}
