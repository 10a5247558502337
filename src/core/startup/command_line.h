#pragma once

#include "core/types.h"

// The options with which the program was started.
//
//     Gravecall -winsize=1280,720 -novid -language="english"
//
// A value follows '=' in the same argument. Names ignore letter case. Without a dash, a name also finds options that
// have one: "ip" finds ip=, -ip= and /ip=.
//
// Split the line on the main thread before any other thread runs. After that, the queries are thread-safe.

namespace Kovra
{
/// Call once, before all queries. The text is one line; double quotes group words. If a quote is left open, returns the
/// result of `reportError`, or false without one.
[[nodiscard]] bool SplitCommandLine(const char *text, bool (*reportError)());

void FreeCommandLine();

/// Shows a message box about the open quote. Returns false.
bool ReportCommandLineError();

/// "+connect", "+host", "+connect_lobby" and "+password" come from the store's overlay, each with its value in the next
/// argument. Both are passed to this function and no longer count as options. Set it before SplitCommandLine.
void SetLaunchArgumentHandler(void (*handler)(const char *argument, const char *value));

bool HasCommandLineSwitch(const char *name);

/// Returns the text after '=', or null if the option is absent or has no value.
const char *FindCommandLineValue(const char *name);

/// Returns the number of characters written, including the terminator, or 0 if there is no value. The value may be in
/// quotes.
u32 GetCommandLineString(const char *name, char *buffer, u32 size);

[[nodiscard]] bool GetCommandLineFloat(const char *name, f32 &outValue);

/// Parses numbers with a separator between them. Returns how many were found, at most as many as `values` holds.
u32 GetCommandLineInts(const char *name, char separator, Span<i32> values);

/// Display settings from the command line.
struct StartupOptions
{
    bool mHasResolution = false; // "-winsize"
    i32 mWidth = 0;
    i32 mHeight = 0;
    f32 mRefreshRate = 0; // "-hz", of full screen; 0: the desktop's
    bool mNoStereo = false;
};

/// Reads the settings and the window's position from the options.
void ReadStartupOptions();

const StartupOptions &GetStartupOptions();
}
