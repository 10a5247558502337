#pragma once

#include "data/people/body_plan.h"

namespace Kovra
{
class Stream;
struct RagdollDefinition;

/// Returns false if its parts don't fit together.
[[nodiscard]] bool MakePersonRagdoll(RagdollDefinition &outDefinition, const char *name, Build build);

/// Writes the ragdoll for a build.
void WriteRagdoll(Stream &file, const char *name, Build build);
}
