#include "bench.h"
#include "platform/system/process.h"
#include "scenes.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numeric>
#include <random>
#include <vector>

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

/// Returns how much slower the machine is now than when it was idle; 1 means equally fast. Measured with fixed work
/// that has about the same mix as the game's: sums, branches, and memory that doesn't fit into the first caches.
static f64 MeasureSlowness()
{
    constexpr u32 kPlaces = 1 << 20, kSteps = 100'000, kRuns = 9;
    constexpr f64 kUsually = 0.3e-3; // seconds on the machine for which the targets were set
    static std::vector<u32> sNext;
    if (sNext.empty())
    {
        sNext.resize(kPlaces);
        std::iota(sNext.begin(), sNext.end(), 0);
        std::minstd_rand random(1);
        for (u32 i = kPlaces - 1; i > 0; --i) // one circle through all places
        {
            std::swap(sNext[i], sNext[random() % i]);
        }
    }
    f64 times[kRuns];
    for (f64 &time : times)
    {
        const f64 start = GetWorkedTime();
        u32 place = 0;
        f32 sum = 1;
        for (u32 step = 0; step < kSteps; ++step)
        {
            place = step % 8 ? place + 1 : sNext[place % kPlaces];
            sum = place & 1 ? sum * 0.5f + f32(place) : std::sqrt(sum + 1);
        }
        KeepResult(sum);
        time = GetWorkedTime() - start;
    }
    std::nth_element(times, times + kRuns / 2, times + kRuns);
    return times[kRuns / 2] / kUsually;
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
        const f64 slowness = std::max(MeasureSlowness(), 1.0); // faster machines may take as long
        std::printf(" (target ");
        PrintTime(target);
        target *= slowness;
        std::printf(", now ");
        PrintTime(target);
        std::printf(")");
    }
    std::printf("%s\n", value <= target ? "" : "  MISSED");
}
}

/// Must run before this process has started any subsystem.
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
