#pragma once

namespace Kovra
{
/// Returns whether there is a spoken line of this name.
bool IsSpokenText(const char *key);
}
