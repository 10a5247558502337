#pragma once

namespace Kovra
{
class Stream;

/// Facial animation: a rig for each figure, named like its ragdoll, and the mouth's movements when speaking.
void WriteFaces(Stream &file);
}
