#pragma once

namespace Kovra
{
class DataSet;

/// The picture on the map page.
void AddFortMap(DataSet &data);
}
