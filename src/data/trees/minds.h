#pragma once

// The fighting behaviour of enemies. data/characters/add_characters.cpp defines the enemies themselves.

#include "data/trees/tree_text.h"

#include <string>

namespace Kovra
{
class ChunkFileWriter;

/// Returns the text of an enemy's tree. Levels use it to write trees with additional goals.
const char *GetMindText(const std::string &name);

/// Fails the file if the text has errors.
void WriteTree(ChunkFileWriter &file, const std::string &name, const std::string &text,
               Span<const NamedPlace> places = {});
/// Writes a tree for a character who walks straight over open ground.
void WriteMind(ChunkFileWriter &file, const std::string &name, const std::string &text,
               Span<const NamedPlace> places = {});
}
