#pragma once

#include "core/types.h"

// The options that the program was started with.
//
//     Gravecall -winsize=1280,720 -novid -language="english"
//
// A value stands behind '=' in the same argument. Letter case doesn't count. An option asked for without its dash is
// also found with one: "ip" finds ip=, -ip= and /ip=.
//
// Split on the main thread before any other thread runs. The questions then come from any thread.

namespace Kovra
{
/// Once, before all questions. The text is one line; double quotes group words. With a quote left open the result is
/// that of `reportError`, or false without one.
[[nodiscard]] bool SplitCommandLine(const char *text, bool (*reportError)());

void FreeCommandLine();

/// A message box about the open quote. False.
bool ReportCommandLineError();

/// "+connect", "+host", "+connect_lobby" and "+password" come from the store's overlay, each with its value in the next
/// argument. Both go to this function and count as options no more. Set it before SplitCommandLine.
void SetLaunchArgumentHandler(void (*handler)(const char *argument, const char *value));

bool HasCommandLineSwitch(const char *name);

/// The text behind '='. Null when the option is absent or has no value.
const char *FindCommandLineValue(const char *name);

/// The characters written with the zero at the end, or 0 when there is no value. A value may stand in quotes.
u32 GetCommandLineString(const char *name, char *buffer, u32 size);

[[nodiscard]] bool GetCommandLineFloat(const char *name, f32 &outValue);

/// Numbers with a separator between them. Returns how many were there, at most as many as asked for.
u32 GetCommandLineInts(const char *name, char separator, Span<i32> values);

/// What the options say about the display.
struct StartupOptions
{
    bool mHasResolution = false; // "-winsize"
    i32 mWidth = 0;
    i32 mHeight = 0;
    f32 mRefreshRate = 60; // "-hz", of a screen that changes its mode: none does
    bool mNoStereo = false;
};

/// Reads them from the options, and the window's position with them.
void ReadStartupOptions();

const StartupOptions &GetStartupOptions();
}
