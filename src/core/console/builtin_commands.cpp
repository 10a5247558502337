#include "core/console/startup.h"

#include "core/console/argument.h"
#include "core/console/lines.h"
#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/threads/lock.h"

namespace Kovra
{
static bool RunClear()
{
    ClearConsoleLines();
    return true;
}

static bool PrintGuide()
{
    return ConsolePrintLines("How to use the console:\n"
                             "\n"
                             "    Type 'listcmds' for a list of all available commands.\n"
                             "    Type 'listcmds <prefix>' for a list of commands beginning with <prefix>.\n"
                             "    Type 'help <command>' or '? <command>' for help with a specific command.\n"
                             "    Type '<command> [<parameter>]' to execute a command.\n"
                             "\n"
                             "    Type 'listvars' for a list of all available variables.\n"
                             "    Type 'listvars <prefix>' for a list of variables beginning with <prefix>.\n"
                             "    Type '<var name>' to view the value of a variable.\n"
                             "    Type '<var name> <value>' to set the value of a variable.");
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

static bool RunHelp(const char16_t *name, bool noArgument)
{
    if (noArgument)
    {
        return PrintGuide();
    }
    const ConsoleCommand *command = FindConsoleCommand(name);
    if (command && command->IsEnabled())
    {
        return command->mHelp ? ConsolePrintLines(command->mHelp)
                              : ConsolePrint(u"no help available for command %s", name);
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

static bool RunListCommands(const char16_t *prefix, bool)
{
    const ScopedLock lock(GetConsoleRegistryLock());
    ConsolePrint(u"Available console commands:");
    if (PrintNames(GetConsoleCommands(), prefix) == 0)
    {
        ConsolePrint(u"    [none found matching specified prefix]");
    }
    return true;
}

static bool RunListVariables(const char16_t *prefix, bool noArgument)
{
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

static bool RunFontScale(f32 scale, bool noArgument)
{
    static constexpr f32 kLeast = 0.1f;
    static constexpr f32 kMost = 10.0f;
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

static bool RunTextBorder(f32 border, bool noArgument)
{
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

static bool RunSetFont(i32 font, bool)
{
    GetConsolePanel().mFont = font;
    return true;
}

void RegisterBuiltinCommands()
{
    {
        static constexpr char kHelp[] = "Help\n    Describes how to use the console.";
        const ConsolePermissionScope scope(kConsoleEveryone);
        RegisterRawTextCommand(u"Help", RunHelp, kHelp);
        RegisterRawTextCommand(u"?", RunHelp, kHelp);
    }
    {
        const ConsolePermissionScope scope(kConsoleInputLine);
        RegisterCommand(u"Clear", RunClear, "Clear\n    Clears the console.");
        RegisterRawTextCommand(u"ListCmds",
                               RunListCommands,
                               "ListCmds [<prefix>]\n"
                               "    Lists all available console commands. If the prefix\n"
                               "    parameter is specified then only commands beginning\n"
                               "    with that string are listed.");
        RegisterRawTextCommand(u"ListVars",
                               RunListVariables,
                               "ListVars [<prefix>]\n"
                               "    Lists all available variables. If the prefix\n"
                               "    parameter is specified then only variables beginning\n"
                               "    with that string are listed.");
    }
    RegisterFloatCommand(u"FontScale",
                         RunFontScale,
                         "FontScale <float size>\n"
                         "    changes the console font scale. Must be between 0.1 and 10.0.");
    RegisterFloatCommand(
        u"TextBorder", RunTextBorder, "changes the horizontal border. value must be between 0.0 and 10.0");
    RegisterIntCommand(
        u"SetFont", RunSetFont, "sets font handle. out-of-range values will cause default font to be used")
        ->mNeedsArgument = true;
}
}
