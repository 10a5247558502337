#pragma once

namespace Kovra
{
class Stream;

/// Nodes in the yard that riflemen use to flank their target.
void WriteFlanks(Stream &file);
}
