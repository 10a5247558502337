#include "core/startup/command_line.h"

#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/text/parse.h"
#include "core/window/main_window.h"
#include "platform/window/window.h"

#include <cctype>
#include <cstdio>
#include <cstring>

namespace Kovra
{
static char *sText = nullptr; // the arguments, each with a zero behind it
static DynamicArray<const char *> sArguments;
static void (*sLaunchArgumentHandler)(const char *argument, const char *value) = nullptr;
static StartupOptions sStartupOptions;

static bool IsSpace(char c)
{
    return std::isspace(static_cast<unsigned char>(c)) != 0;
}

static bool HasPrefix(char c)
{
    return c == '-' || c == '+' || c == '/';
}

/// Ends the argument that starts at `text` with a zero and returns what follows. White space separates arguments, but
/// not inside quotes. A pair of quotes around the whole argument goes.
static char *CutArgument(char *text, const char *&outArgument, bool &inQuotes)
{
    char *end = text;
    for (; *end != '\0' && (inQuotes || !IsSpace(*end)); ++end)
    {
        inQuotes ^= *end == '"';
    }
    char *next = *end != '\0' ? end + 1 : end;
    if (end - text >= 2 && *text == '"' && end[-1] == '"')
    {
        ++text;
        --end;
    }
    *end = '\0';
    outArgument = text;
    return next;
}

static bool IsLaunchArgument(const char *argument)
{
    for (const char *name : {"+connect", "+host", "+connect_lobby", "+password"})
    {
        if (std::strncmp(argument, name, std::strlen(name)) == 0)
        {
            return true;
        }
    }
    return false;
}

static void HandOverLaunchArguments()
{
    for (u32 index = 0; index < sArguments.GetCount();)
    {
        const char *argument = sArguments[index];
        if (!IsLaunchArgument(argument))
        {
            ++index;
            continue;
        }
        if (index + 1 == sArguments.GetCount())
        {
            std::fprintf(stderr, "Expected an argument for %s\n", argument);
            return;
        }
        const char *value = sArguments[index + 1];
        if (*value == '-' || *value == '+')
        {
            std::fprintf(stderr, "Did not expect a switched parameter after %s\n", argument);
            return;
        }
        if (sLaunchArgumentHandler)
        {
            sLaunchArgumentHandler(argument, value);
        }
        sArguments.RemoveArrayElements(index, 2);
    }
}

bool SplitCommandLine(const char *text, bool (*reportError)())
{
    if (!sArguments.IsEmpty())
    {
        return true;
    }
    FreeCommandLine();
    const size_t size = std::strlen(text) + 1;
    sText = static_cast<char *>(AllocHeap(size));
    if (!sText)
    {
        return false;
    }
    std::memcpy(sText, text, size);

    bool inQuotes = false;
    for (char *rest = sText; *rest != '\0';)
    {
        if (IsSpace(*rest))
        {
            ++rest;
            continue;
        }
        const char *argument = nullptr;
        rest = CutArgument(rest, argument, inQuotes);
        if (!sArguments.GrowArray())
        {
            return false;
        }
        sArguments.AppendToArray(argument);
    }
    HandOverLaunchArguments();

    if (!inQuotes)
    {
        return true;
    }
    const bool goOn = reportError && reportError();
    if (goOn)
    {
        FreeCommandLine();
    }
    return goOn;
}

void FreeCommandLine()
{
    sArguments.ClearBuffer();
    FreeHeap(sText);
    sText = nullptr;
}

bool ReportCommandLineError()
{
    ShowMessageBox("Error", "Error in parsing commandline, make sure it doesnt have missmatched \"'s");
    return false;
}

void SetLaunchArgumentHandler(void (*handler)(const char *argument, const char *value))
{
    sLaunchArgumentHandler = handler;
}

/// Returns what follows the name in the argument: "", or '=' and the value. Returns null if the names differ.
static const char *MatchName(const char *argument, const char *name)
{
    if (!HasPrefix(*name) && HasPrefix(*argument))
    {
        ++argument;
    }
    for (; *argument != '\0' && *argument != '='; ++argument, ++name)
    {
        if (std::tolower(static_cast<unsigned char>(*argument)) != std::tolower(static_cast<unsigned char>(*name)))
        {
            return nullptr;
        }
    }
    return *name == '\0' ? argument : nullptr;
}

/// Calls MatchName for each argument and returns the first result.
static const char *FindOption(const char *name)
{
    if (*name == '\0')
    {
        return nullptr;
    }
    for (const char *argument : sArguments)
    {
        if (const char *rest = MatchName(argument, name))
        {
            return rest;
        }
    }
    return nullptr;
}

bool HasCommandLineSwitch(const char *name)
{
    return FindOption(name) != nullptr;
}

const char *FindCommandLineValue(const char *name)
{
    const char *rest = FindOption(name);
    return rest && rest[0] == '=' && rest[1] != '\0' ? rest + 1 : nullptr;
}

u32 GetCommandLineString(const char *name, char *buffer, u32 size)
{
    const char *value = FindCommandLineValue(name);
    if (!value || size == 0)
    {
        return 0;
    }
    const char end = *value == '"' ? '"' : '\0';
    value += end == '"';
    u32 count = 0;
    while (*value != '\0' && *value != end && count + 1 < size)
    {
        buffer[count++] = *value++;
    }
    buffer[count] = '\0';
    return count + 1;
}

/// Copies up to the separator, white space or the end, and moves on to it. False when there is too much for a number.
static bool TakePiece(const char *&text, char separator, char (&piece)[64])
{
    u32 count = 0;
    for (; *text != '\0' && *text != separator && !IsSpace(*text); ++text)
    {
        if (count + 1 == sizeof(piece))
        {
            return false;
        }
        piece[count++] = *text;
    }
    piece[count] = '\0';
    return true;
}

bool GetCommandLineFloat(const char *name, f32 &outValue)
{
    const char *value = FindCommandLineValue(name);
    char piece[64];
    return value && TakePiece(value, '\0', piece) && ParseFloat(piece, outValue);
}

u32 GetCommandLineInts(const char *name, char separator, Span<i32> values)
{
    const char *value = FindCommandLineValue(name);
    u32 count = 0;
    char piece[64];
    while (value && count < values.mCount && TakePiece(value, separator, piece) && ParseInt(piece, values[count]))
    {
        ++count;
        value = *value == separator ? value + 1 : nullptr;
    }
    return count;
}

void ReadStartupOptions()
{
    sStartupOptions = {};
    i32 pair[2];
    if (GetCommandLineInts("-winpos", ',', pair) == 2)
    {
        SetPinnedWindowPosition(pair[0], pair[1]);
    }
    if (GetCommandLineInts("-winsize", ',', pair) == 2 && pair[0] > 0 && pair[1] > 0)
    {
        sStartupOptions.mHasResolution = true;
        sStartupOptions.mWidth = pair[0];
        sStartupOptions.mHeight = pair[1];
    }
    f32 rate = 0;
    if (GetCommandLineFloat("-hz", rate) && rate > 20 && rate < 1000)
    {
        sStartupOptions.mRefreshRate = rate;
    }
    sStartupOptions.mNoStereo = HasCommandLineSwitch("-noHD3D");
}

const StartupOptions &GetStartupOptions()
{
    return sStartupOptions;
}
}
