/*
 * Runs console lines and GUI commands. ExecuteConsoleLine splits a line into name and argument,
 * then RunSplitLine looks for a command first and a variable second, each checked against the
 * permission bits for the line's source. RunConsoleLine and one of RunGUICommand's two paths go
 * through it as Program; the other path calls the command object directly, with no permission
 * check. FindSecret decides what the echo hides and what stays out of the history. InitConsole has
 * to come first, since names can only be registered once it has opened the registry.
 */
#include "core/console/run.h"

#include "core/console/argument.h"
#include "core/console/input_line.h"
#include "core/console/registry.h"
#include "core/console/remote_requests.h"
#include "core/console/startup.h"
#include "core/text/wide_text.h"
#include "core/threads/main_thread.h"

#include <iterator>

namespace Kovra
{
namespace
{
struct SplitLine
{
    char16_t mName[kConsoleLineSize];
    char16_t mArgument[kConsoleLineSize];
};

// Puts the caller's sink back at the end, so a command may itself run lines with another redirect.
class RedirectScope
{
public:
    explicit RedirectScope(ConsoleSink sink) : mBefore(SetConsoleRedirect(sink)) {}
    ~RedirectScope() { SetConsoleRedirect(mBefore); }

private:
    ConsoleSink mBefore;
};
}

// The name ends at the first white space; the rest, trimmed, is the argument: "  AI.Spawn  3 "
// gives "AI.Spawn" and "3". The line must be shorter than kConsoleLineSize, because the copy of
// the name is bounded by its own length and not by the buffer.
static void SplitConsoleLine(const char16_t *line, SplitLine &out)
{
    while (IsWideSpace(*line))
    {
        ++line;
    }
    u32 length = 0;
    while (line[length] && !IsWideSpace(line[length]))
    {
        ++length;
    }
    CopyWideStringBounded(out.mName, line, length + 1);
    CopyWideStringBounded(out.mArgument, line + length, kConsoleLineSize);
    TrimWideText(out.mArgument, kTrimStart | kTrimEnd);
}

// Tests one bit per source. kConsoleDefault is 6, which contains 4 but not 1, so such a name works
// in restricted lines but not in the input line.
static bool IsPermitted(i32 permission, ConsoleLineSource source)
{
    switch (source)
    {
    case ConsoleLineSource::InputLine:
        return (permission & kConsoleInputLine) != 0;
    case ConsoleLineSource::Restricted:
        return (permission & kConsoleRestrictedLine) != 0;
    case ConsoleLineSource::Program:
        break;
    }
    return true;
}

static bool RunVariable(const Var &variable, const SplitLine &line)
{
    // Comes before the read-only check, so that read-only variables can still be printed. Typing
    // "" empties a string: the two quotes count as an argument here and are removed later.
    if (!line.mArgument[0])
    {
        return PrintConsoleVariable(&variable);
    }
    if (variable.mReadOnly)
    {
        ConsolePrint(u"Variable '%s' is read-only.", line.mName);
        return false;
    }
    bool ok = false;
    SetConsoleVariableFromText(line.mName, line.mArgument, &ok);
    return ok;
}

static bool RunSplitLine(const SplitLine &line, ConsoleLineSource source, bool &outResult)
{
    const ConsoleCommand *command = FindConsoleCommand(line.mName);
    // A command that is disabled or not permitted doesn't end the search: a variable of that name
    // may still take the line.
    if (command && command->IsEnabled() && IsPermitted(command->mPermission, source))
    {
        outResult = command->Execute(line.mArgument);
        return true;
    }
    const Var *variable = FindConsoleVariable(line.mName);
    if (variable && IsPermitted(variable->mPermission, source))
    {
        outResult = RunVariable(*variable, line);
        return true;
    }
    // Names that exist but aren't permitted end up here too and get the same message as unknown
    // ones.
    if (!GetConsoleRedirect())
    {
        ConsolePrint(u"Invalid command or variable '%s'.", line.mName);
    }
    return false;
}

// Tries each word in turn as a name, with the rest of the line as its argument. In "Rcon
// Lobby.Password lamp" the second word matches, and the result points to "lamp".
const char16_t *FindSecret(const char16_t *line)
{
    SplitLine split;
    while (*line)
    {
        while (IsWideSpace(*line) || *line == u'"')
        {
            ++line;
        }
        SplitConsoleLine(line, split);
        line += GetWideTextLength(split.mName);
        const ConsoleCommand *command = FindConsoleCommand(split.mName);
        const Var *variable = FindConsoleVariable(split.mName);
        if (split.mArgument[0] && ((command && command->mSecret) || (variable && variable->mSecret)))
        {
            return line + 1;
        }
    }
    return nullptr;
}

ShownLine::ShownLine(const char16_t *line)
{
    CopyWideStringBounded(mText, line, kConsoleLineSize);
    if (const char16_t *secret = FindSecret(mText))
    {
        // The secret may begin at the last of 127 characters, index 126. "***" then ends at 128
        // and its terminator is at 129, hence the three extra characters of mText.
        const u32 begin = static_cast<u32>(secret - mText);
        CopyWideStringBounded(mText + begin, u"***", u32(std::size(mText)) - begin);
    }
}

bool ExecuteConsoleLine(const char16_t *line, ConsoleLineSource source, bool *outResult, ConsoleSink redirect)
{
    CheckMainThread();
    while (*line == ' ' || *line == '\t')
    {
        ++line;
    }
    const u32 length = GetWideTextLength(line);
    const bool isComment = length > 2 && line[0] == '\\' && line[1] == '\\';
    if (length == 0 || isComment || length >= kConsoleLineSize)
    {
        return false;
    }

    const RedirectScope redirection(redirect);
    SplitLine split;
    SplitConsoleLine(line, split);
    // Looked up before the line runs, since a command may remove the name that marks the secret.
    const bool isSecret = FindSecret(line);
    const bool isTyped = source == ConsoleLineSource::InputLine;
    if (isTyped)
    {
        ConsolePrint(u"> %s", ShownLine(line).mText);
    }
    if (!split.mName[0])
    {
        ConsolePrint(u"Syntax error: command \"%ls\" found.", line);
        return false;
    }

    bool result = false;
    const bool handled = RunSplitLine(split, source, result);
    if (outResult)
    {
        *outResult = result;
    }
    if (isTyped)
    {
        // Lines that failed are remembered too. AddConsoleHistoryEntry is given no text, so the
        // input line is cleared only afterwards.
        if (isSecret)
        {
            LeaveConsoleHistory();
        }
        else
        {
            AddConsoleHistoryEntry();
        }
        ClearConsoleInputLine();
    }
    return handled;
}

bool RunConsoleLine(const char16_t *line, bool *outResult, ConsoleSink redirect)
{
    return ExecuteConsoleLine(line, ConsoleLineSource::Program, outResult, redirect);
}

bool RunConsoleCommandObject(const ConsoleCommand *command, const char *argument, bool *outResult, ConsoleSink redirect)
{
    CheckMainThread();
    if (!command)
    {
        return false;
    }
    const RedirectScope redirection(redirect);
    const bool result = command->ExecuteNarrow(argument);
    if (outResult)
    {
        *outResult = result;
    }
    return true;
}

// Off: the GUI's commands run as console lines and keep to the rules for those.
static bool sGUICallsCommands = true;

bool RunGUICommand(const GUICommandBinding &binding, const char *argument, ConsoleSink redirect)
{
    const ConsoleCommand *command = FindConsoleCommandByHash(binding.mKey);
    if (!command)
    {
        return false;
    }
    // An empty argument isn't null and therefore suppresses the default.
    argument = argument ? argument : binding.mDefaultArgument.GetText();
    argument = argument ? argument : "";
    bool result = false;
    if (sGUICallsCommands)
    {
        RunConsoleCommandObject(command, argument, &result, redirect);
    }
    else
    {
        // Twice the permitted line size: a text cut at 256 is still too long, so
        // ExecuteConsoleLine refuses it instead of running it with half an argument.
        char16_t line[256];
        FormatWideString(line, 256, u"%S %S", binding.mName.GetText(), argument);
        RunConsoleLine(line, &result, redirect);
    }
    return result;
}

void InitConsole()
{
    // Set again because the variable registered below may have changed it before an earlier
    // shutdown.
    sGUICallsCommands = true;
    ClearConsoleLines();
    OpenConsoleRegistry();
    ResetConsoleInputLine();
    InitConsolePanel();
    RegisterBuiltinCommands();
    RegisterBoolVariable(u"GUIMenu.UseExecuteGUIMenu", &sGUICallsCommands);
}

void ShutdownConsole()
{
    ClearRemoteConsoleRequests();
    CloseConsoleRegistry();
    // Comes last, so that messages printed by the steps above are cleared too.
    ClearConsoleLines();
}
}
