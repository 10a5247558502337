#pragma once

namespace Kovra
{
class Stream;

/// Places in the yard by which riflemen get round to somebody's side.
void WriteFlanks(Stream &file);
}
