#pragma once

namespace Kovra
{
class DataSet;

/// Local sounds: wind and echo in each room, water, the hoist and the cart, and the signals before an attack.
void AddFortSounds(DataSet &data);
}
