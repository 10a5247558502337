#pragma once

// The groups of scenes stand in scenes.inc, one line for each file. `bench containers` runs only those whose name
// starts so. What others leave behind in memory would change the figures of some: they come first, each in a process of
// its own.

namespace Kovra
{
#define X(name) void Bench_##name();
#define ALONE(name) X(name)
#include "scenes.inc"
#undef ALONE
#undef X
}
