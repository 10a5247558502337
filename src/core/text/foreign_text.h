#pragma once

// Texts written by other players: their names, chat and names of their games.

#include "core/types.h"

namespace Kovra
{
/// Removes the codes for size, colour, pictures and new lines, with which other players could fake or cover parts of
/// the screen. Cuts the text to the destination, which may be the text itself.
void CopyForeignText(Span<char16_t> destination, const char16_t *text);
}
