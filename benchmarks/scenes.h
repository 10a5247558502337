#pragma once

// The groups of scenes stand in scenes.inc, one line for each file. `bench containers` runs only those whose name
// starts so.

namespace Kovra
{
#define X(name) void Bench_##name();
#include "scenes.inc"
#undef X
}
