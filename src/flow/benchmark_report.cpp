#include "flow/benchmark.h"

#include "core/startup/user_files.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "core/time/calendar.h"
#include "platform/graphics/graphics.h"
#include "platform/system/description.h"
#include "platform/system/process.h"
#include "render/core/display.h"
#include "render/core/options.h"
#include "render/core/targets.h"
#include "resources/textures/texture_loading.h"

#include <iterator>

namespace Kovra
{
static constexpr u32 kTextSize = 256;
static constexpr u32 kMegabyteShift = 20;

template <class... Arguments>
static void Print(Stream &report, const char *format, Arguments... arguments)
{
    char text[2 * kTextSize];
    WriteStreamBytes(report, FormatString(text, sizeof(text), format, arguments...), text);
}

/// Prints a line. All labels end in the same column.
template <class... Arguments>
static void PrintValue(Stream &report, const char *label, const char *format, Arguments... arguments)
{
    Print(report, "%17s:\t", label);
    Print(report, format, arguments...);
    Print(report, "\n");
}

static void PrintDescription(Stream &report, const char *label, void (*describe)(char *text, u32 size))
{
    char text[kTextSize];
    describe(text, sizeof(text));
    PrintValue(report, label, "%s", text);
}

/// Prints the name of a quality level, OFF if it is out of range.
static void PrintLevel(Stream &report, const char *label, f64 level)
{
    static constexpr const char *kNames[] = {"OFF", "LOW", "MEDIUM", "HIGH", "ULTRA", "HYPER"};
    PrintValue(report, label, kNames[level >= 0 && level < std::size(kNames) ? static_cast<u32>(level) : 0]);
}

static void PrintSwitch(Stream &report, const char *label, bool isOn)
{
    PrintValue(report, label, isOn ? "ON" : "OFF");
}

static void PrintHeading(Stream &report, const DateTime &now)
{
    constexpr const char *kRule = "================================\n";
    Print(report, "Corvane V2 Benchmark Report\n%s", kRule);
    Print(report, "Created: %04d-%02d-%02d", now.mYear, now.mMonth + 1, now.mDay + 1);
    Print(report, " at %02d:%02d:%02d\n", now.mHour, now.mMinute, now.mSecond);
    Print(report, "Build Version: 1.00, %s\n%s\n", __DATE__, kRule);
}

static void PrintFrames(Stream &report, const BenchmarkResult &result)
{
    PrintValue(report, "Average FPS", "%3.1f", 1 / result.GetAverageFrameTime());
    PrintValue(report, "Minimum FPS", "%3.1f", 1 / result.mMaxFrameTime);
    PrintValue(report, "Maximum FPS", "%3.1f\n", 1 / result.mMinFrameTime);
    PrintValue(report, "Number Of Frames", "%d", result.mFrameCount);
    PrintValue(report, "Average Frame", "%3.3fms", result.GetAverageFrameTime() * 1000);
    PrintValue(report, "Minimum Frame", "%3.3fms", result.mMinFrameTime * 1000);
    PrintValue(report, "Maximum Frame", "%3.3fms\n", result.mMaxFrameTime * 1000);
}

static void PrintMachine(Stream &report)
{
    PrintDescription(report, "Machine Name", GetMachineName);
    PrintValue(report, "Monitors", "%u", GetMonitorCount());
    PrintDescription(report, "Operating System", DescribeOperatingSystem);
    PrintValue(report, "System RAM", "%uMB", GetMemorySize() >> kMegabyteShift);
    PrintDescription(report, "CPU", GetProcessorName);
    PrintValue(report, "Number of Cores", "%u\n", GetProcessorCount());
}

static void PrintGraphicsCard(Stream &report)
{
    const auto part = [](u32 shift) { return GraphicsDevice::GetDriverVersion() >> shift & 0xFFFF; };
    PrintValue(report, "GPU Name", "%s", GraphicsDevice::GetAdapterName());
    PrintValue(report, "Feature Level", IsFeatureLevel11() ? "DX11.0" : "DX10.1"); // the layer has no lower one
    PrintValue(report, "Driver version", "%u.%u.%u.%u", part(48), part(32), part(16), part(0));
    PrintValue(report, "Dedicated VRAM", "%uMB\n", GraphicsDevice::GetDedicatedMemory() >> kMegabyteShift);
}

static void PrintOptions(Stream &report)
{
    static constexpr const char *kSupersampling[] = {"OFF", "2.25x", "4.0x"};
    const GraphicsOptions &options = gGraphicsOptions;
    PrintValue(report, "Resolution Width", "%d", GetFrameSize().mWidth);
    PrintValue(report, "Resolution Height", "%d", GetFrameSize().mHeight);
    PrintLevel(report, "Texture Detail", GetTextureDetail() + 1);
    PrintLevel(report, "Shadows Detail", options.mShadowDetail + 1);
    PrintLevel(report, "Draw Distance", options.mLodMultiplier);
    PrintLevel(report, "Anti-aliasing", options.mAntiAliasing);
    PrintLevel(report, "Advanced Shadows", GetEffectiveShadowFiltering());
    PrintValue(report, "Supersampling", kSupersampling[GetSupersamplingLevel()]);
    PrintValue(report, "Anisotropic Level", "%d", options.mMaxAnisotropy);
    PrintSwitch(report, "Compute Shaders", options.mUseComputeShaders);
    PrintSwitch(report, "Ambient Occlusion", options.mUseSSAO);
    PrintSwitch(report, "Motion Blur", options.mUseMotionBlur);
    PrintSwitch(report, "Vertical Sync", options.mUseVSync);
    PrintSwitch(report, "Reduce Mouse Lag", options.mSyncToGpu);
    PrintSwitch(report, "Stereo 3D", options.mUseStereo);
    Print(report, "\n\n");
}

bool WriteBenchmarkReport(const BenchmarkResult &result)
{
    const DateTime now = GetLocalDateTime(false);
    MemoryStream report;
    PrintHeading(report, now);
    PrintFrames(report, result);
    PrintMachine(report);
    PrintGraphicsCard(report);
    PrintOptions(report);

    char name[64];
    constexpr const char *kName = "KRV2__%04d-%02d-%02d__%02d-%02d.txt";
    FormatString(name, sizeof(name), kName, now.mYear, now.mMonth + 1, now.mDay + 1, now.mHour, now.mMinute);
    return !report.HasFailed() && WriteSaveFile(report.GetData().mCount, report.GetData().mData, name);
}
}
