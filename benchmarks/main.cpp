#include "bench.h"
#include "platform/system/process.h"
#include "scenes.h"

#include <chrono>
#include <cstdio>
#include <cstring>

namespace Kovra
{
namespace
{
struct Scenes
{
    const char *mName;
    void (*mRun)();
    bool mIsAlone;
};

#define X(name) {#name, Bench_##name, false},
#define ALONE(name) {#name, Bench_##name, true},
const Scenes kScenes[] = {
#include "scenes.inc"
};
#undef ALONE
#undef X
}

f64 GetBenchmarkTime()
{
    return std::chrono::duration<f64>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

static void PrintTime(f64 seconds)
{
    if (seconds < 1e-6)
    {
        std::printf("%.1f ns", seconds * 1e9);
    }
    else if (seconds < 1e-3)
    {
        std::printf("%.2f us", seconds * 1e6);
    }
    else
    {
        std::printf("%.2f ms", seconds * 1e3);
    }
}

void ReportBenchmark(const char *name, f64 ours, f64 theirs, f64 target)
{
    std::printf("%-44s ", name);
    PrintTime(ours);
    const f64 value = theirs > 0 ? ours / theirs : ours;
    if (theirs > 0)
    {
        std::printf(" beside ");
        PrintTime(theirs);
        std::printf(", ratio %.2f (target %.2f)", value, target);
    }
    else
    {
        std::printf(" (target ");
        PrintTime(target);
        std::printf(")");
    }
    std::printf("%s\n", value <= target ? "" : "  MISSED");
}
}

/// Before anything has begun in this one.
static void RunInNewProcess(const Kovra::Scenes &scenes)
{
    const Kovra::i32 process = Kovra::ForkProcess();
    if (process == 0)
    {
        scenes.mRun();
        std::fflush(stdout);
        Kovra::EndProcess(0);
    }
    if (process < 0 || !Kovra::WaitForProcess(process))
    {
        std::printf("%s: not measured, its process has failed\n", scenes.mName);
    }
}

int main(int argc, char **argv)
{
    const char *wanted = argc > 1 ? argv[1] : "";
    for (const Kovra::Scenes &scenes : Kovra::kScenes)
    {
        if (std::strncmp(scenes.mName, wanted, std::strlen(wanted)) == 0)
        {
            scenes.mIsAlone ? RunInNewProcess(scenes) : scenes.mRun();
        }
    }
    return 0;
}
