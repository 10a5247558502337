#pragma once

namespace Kovra
{
class Stream;

void WriteColumnSounds(Stream &file);
}
