#pragma once

namespace Kovra
{
class Stream;

/// What faces are moved by: a rig for each figure, named as its ragdoll is, and how a mouth moves that speaks.
void WriteFaces(Stream &file);
}
