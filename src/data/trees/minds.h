#pragma once

// How enemies fight. Who they are stands in data/characters/add_characters.cpp.

#include "data/trees/tree_text.h"

#include <string>

namespace Kovra
{
class ChunkFileWriter;

/// The tree of one of them as text: a level whose enemies also want something writes trees of its own from it.
const char *GetMindText(const std::string &name);

/// Fails the file when the text can't be understood.
void WriteTree(ChunkFileWriter &file, const std::string &name, const std::string &text,
               Span<const NamedPlace> places = {});
/// The same for somebody who walks straight on over open ground.
void WriteMind(ChunkFileWriter &file, const std::string &name, const std::string &text,
               Span<const NamedPlace> places = {});
}
