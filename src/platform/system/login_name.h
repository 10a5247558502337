#pragma once

#include "core/types.h"

namespace Kovra
{
/// Gets the login name of the user who runs the program, or "" if it is unknown.
void GetLoginName(char *name, u32 size);
}
