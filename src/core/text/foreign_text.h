#pragma once

// Texts of other players: their names, their chat, what they call their games.

#include "core/types.h"

namespace Kovra
{
/// Without the codes for size, colour, pictures and new lines, with which other players could fake or cover what is on
/// the screen. Cut to the destination, which may be the text itself.
void CopyForeignText(Span<char16_t> destination, const char16_t *text);
}
