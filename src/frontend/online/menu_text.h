#pragma once

#include "core/types.h"

namespace Kovra
{
/// "" when there is none.
const char16_t *GetMenuText(const char *key);
/// For commands that fill a text. Always true.
bool PrintMenuText(const char *key);
/// "1" or "0". Always true.
bool PrintAnswer(bool answer);
}
