#pragma once

namespace Kovra
{
class DataSet;

/// What is heard where: wind and echo in each room, water, the hoist and the cart, and what announces an attack.
void AddFortSounds(DataSet &data);
}
