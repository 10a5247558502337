#pragma once

#include "core/types.h"

namespace Kovra
{
/// Who runs the program, as the system knows him. "" when it doesn't.
void GetLoginName(char *name, u32 size);
}
