#include "core/console/startup.h"

#include "core/console/argument.h"
#include "core/console/lines.h"
#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/threads/lock.h"

namespace Kovra
{
static bool PrintLines(Span<const char16_t *const> lines)
{
    for (const char16_t *line : lines)
    {
        ConsolePrintLine(line);
    }
    return true;
}

static bool RunClear(bool showHelp)
{
    static constexpr const char16_t *kHelp[] = {u"Clear", u"    Clears the console."};
    if (showHelp)
    {
        return PrintLines(kHelp);
    }
    ClearConsoleLines();
    return true;
}

static bool PrintGuide()
{
    static constexpr const char16_t *kGuide[] = {
        u"How to use the console:",
        u"",
        u"    Type 'listcmds' for a list of all available commands.",
        u"    Type 'listcmds <prefix>' for a list of commands beginning with <prefix>.",
        u"    Type 'help <command>' or '? <command>' for help with a specific command.",
        u"    Type '<command> [<parameter>]' to execute a command.",
        u"",
        u"    Type 'listvars' for a list of all available variables.",
        u"    Type 'listvars <prefix>' for a list of variables beginning with <prefix>.",
        u"    Type '<var name>' to view the value of a variable.",
        u"    Type '<var name> <value>' to set the value of a variable.",
    };
    return PrintLines(kGuide);
}

static void PrintVariableHelp(const Var &variable, const char16_t *name)
{
    if (variable.mHelp)
    {
        ConsolePrint(u"%S", variable.mHelp);
    }
    else
    {
        ConsolePrint(u"no help available for var %s", name);
    }
    if (variable.mReadOnly)
    {
        ConsolePrint(u"var is read-only");
    }
    else
    {
        PrintConsoleVariableRange(name);
    }
}

static bool RunHelp(const char16_t *name, bool noArgument, bool showHelp)
{
    static constexpr const char16_t *kHelp[] = {u"Help", u"    Describes how to use the console."};
    if (showHelp)
    {
        return PrintLines(kHelp);
    }
    if (noArgument)
    {
        return PrintGuide();
    }
    const ConsoleCommand *command = FindConsoleCommand(name);
    if (command && command->IsEnabled())
    {
        const u32 before = GetConsoleTextCount();
        const bool isDone = command->Execute(u"", true);
        if (GetConsoleTextCount() == before)
        {
            ConsolePrint(u"no help available for command %s", name);
        }
        return isDone;
    }
    const Var *variable = FindConsoleVariable(name);
    if (variable)
    {
        PrintVariableHelp(*variable, name);
        return true;
    }
    ConsolePrint(u"Command '%s' not found.", name);
    return false;
}

/// Returns how many names there were to print.
template <class Entry>
static u32 PrintNames(Span<Entry *const> entries, const char16_t *prefix)
{
    u32 count = 0;
    for (const Entry *entry : entries)
    {
        if ((entry->mPermission & kConsoleInputLine) && StartsWithNoCase(entry->mName, prefix))
        {
            ConsolePrint(u"    %s", entry->mName);
            ++count;
        }
    }
    return count;
}

static bool RunListCommands(const char16_t *prefix, bool, bool showHelp)
{
    static constexpr const char16_t *kHelp[] = {
        u"ListCmds [<prefix>]",
        u"    Lists all available console commands. If the prefix",
        u"    parameter is specified then only commands beginning",
        u"    with that string are listed.",
    };
    if (showHelp)
    {
        return PrintLines(kHelp);
    }
    const ScopedLock lock(GetConsoleRegistryLock());
    ConsolePrint(u"Available console commands:");
    if (PrintNames(GetConsoleCommands(), prefix) == 0)
    {
        ConsolePrint(u"    [none found matching specified prefix]");
    }
    return true;
}

static bool RunListVariables(const char16_t *prefix, bool noArgument, bool showHelp)
{
    static constexpr const char16_t *kHelp[] = {
        u"ListVars [<prefix>]",
        u"    Lists all available variables. If the prefix",
        u"    parameter is specified then only variables beginning",
        u"    with that string are listed.",
    };
    if (showHelp)
    {
        return PrintLines(kHelp);
    }
    const ScopedLock lock(GetConsoleRegistryLock());
    if (GetConsoleVariables().IsEmpty())
    {
        ConsolePrint(u"No variables available.");
        return true;
    }
    ConsolePrint(u"Available variables:");
    if (PrintNames(GetConsoleVariables(), prefix) == 0)
    {
        ConsolePrint(noArgument ? u"No variables available." : u"    [none found matching specified prefix]");
    }
    return true;
}

static bool RunFontScale(f32 scale, bool noArgument, bool showHelp)
{
    static constexpr f32 kLeast = 0.1f;
    static constexpr f32 kMost = 10.0f;
    if (showHelp)
    {
        ConsolePrint(u"FontScale <float size>");
        ConsolePrint(u"    changes the console font scale. Must be between %.1f and %.1f.", kLeast, kMost);
        return true;
    }
    if (noArgument)
    {
        ConsolePrint(u"    current font scale is %.2f.", GetConsolePanel().mFontScale);
        return true;
    }
    if (scale < kLeast || scale > kMost)
    {
        ConsolePrint(u"value must be between %.2f and %.2f.", kLeast, kMost);
        return false;
    }
    GetConsolePanel().mFontScale = scale;
    return true;
}

static bool RunTextBorder(f32 border, bool noArgument, bool showHelp)
{
    if (showHelp)
    {
        ConsolePrint(u"changes the horizontal border. value must be between 0.0 and 10.0");
        return true;
    }
    if (noArgument)
    {
        ConsolePrint(u"cur border is %.1f.", GetConsolePanel().mTextBorder);
        return true;
    }
    if (border < 0 || border > 10)
    {
        ConsolePrint(u"value must be between 0.0 and 10.0");
        return false;
    }
    GetConsolePanel().mTextBorder = border;
    return true;
}

static bool RunSetFont(i32 font, bool noArgument, bool showHelp)
{
    if (showHelp || noArgument)
    {
        ConsolePrint(u"sets font handle. out-of-range values will cause default font to be used");
        return true;
    }
    GetConsolePanel().mFont = font;
    return true;
}

void RegisterBuiltinCommands()
{
    {
        const ConsolePermissionScope scope(kConsoleEveryone);
        RegisterRawTextCommand(u"Help", RunHelp);
        RegisterRawTextCommand(u"?", RunHelp);
    }
    {
        const ConsolePermissionScope scope(kConsoleInputLine);
        RegisterCommand(u"Clear", RunClear);
        RegisterRawTextCommand(u"ListCmds", RunListCommands);
        RegisterRawTextCommand(u"ListVars", RunListVariables);
    }
    RegisterFloatCommand(u"FontScale", RunFontScale);
    RegisterFloatCommand(u"TextBorder", RunTextBorder);
    RegisterIntCommand(u"SetFont", RunSetFont);
}
}
