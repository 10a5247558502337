#pragma once

// One line for each file of scenes. `bench containers` runs only those whose name starts so.

#define KOVRA_BENCHMARKS(X) X(graphics)

namespace Kovra
{
#define KOVRA_DECLARE(name) void Bench_##name();
KOVRA_BENCHMARKS(KOVRA_DECLARE)
#undef KOVRA_DECLARE
}
