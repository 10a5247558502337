#pragma once

// scenes.inc lists the groups of scenes, one line for each file. `bench containers` runs only the groups whose names
// begin with "containers". Some scenes are sensitive to the memory that others leave behind: these run first, each in
// its own process.

namespace Kovra
{
#define X(name) void Bench_##name();
#define ALONE(name) X(name)
#include "scenes.inc"
#undef ALONE
#undef X
}
