#pragma once

#include "data/people/body_plan.h"

namespace Kovra
{
class Stream;
struct RagdollDefinition;

/// False when its parts don't fit together.
[[nodiscard]] bool MakePersonRagdoll(RagdollDefinition &outDefinition, const char *name, Build build);

/// How somebody of this build falls when nobody holds him up.
void WriteRagdoll(Stream &file, const char *name, Build build);
}
