#pragma once

#include "data/people/body_plan.h"

namespace Kovra
{
class Stream;

/// How somebody of this build falls when nobody holds him up.
void WriteRagdoll(Stream &file, const char *name, Build build);
}
