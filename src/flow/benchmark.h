#pragma once

// The player's benchmark: runs a level of its own without him, times its frames, and writes a report with the machine
// and the graphics options to his documents. It ends when the level fades out, or with Escape.
// gGameSettings.mIsBenchmark is set from its start until the front end is back.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Times in seconds.
struct BenchmarkResult
{
    f32 GetAverageFrameTime() const { return static_cast<f32>(mFrameTimeSum / mFrameCount); }

    u32 mFrameCount = 0;
    f64 mFrameTimeSum = 0;
    f32 mMinFrameTime = 0;
    f32 mMaxFrameTime = 0;
};

/// Start-up: "FrontEnd.SinglePlayer.Benchmark.".
void RegisterBenchmarkCommands();

/// Returns false outside the front end, and if the data lacks the benchmark's level.
bool StartBenchmark();

// Steps of the flow. Without a benchmark they do nothing.
void UpdateBenchmarkFrame(); ///< Each frame of a level.
void LeaveBenchmark();       ///< When the level is removed, for whatever reason.
void ShowBenchmarkResult();  ///< In the main menu, once after each run that has counted frames.

/// Writes into the benchmark's folder, while that is in use (core/startup/user_files.h). There must be frames.
[[nodiscard]] bool WriteBenchmarkReport(const BenchmarkResult &result);
}
