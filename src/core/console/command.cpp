#include "core/console/registry.h"

#include "core/console/argument.h"
#include "core/console/print.h"
#include "core/text/parse.h"
#include "core/text/wide_text.h"

namespace Kovra
{
namespace
{
// A text of the width that a command wants, in a line's worth of room, whatever width the argument has.
struct NarrowArgument
{
    char mBuffer[128];

    const char *Get(const char *text) { return text; }
    const char *Get(const char16_t *text)
    {
        NarrowText(mBuffer, text, 128);
        return mBuffer;
    }
};

struct WideArgument
{
    char16_t mBuffer[128];

    const char16_t *Get(const char16_t *text) { return text; }
    const char16_t *Get(const char *text)
    {
        WidenText(mBuffer, text, 128);
        return mBuffer;
    }
};
}

static bool PrintWrongParameter(const ConsoleCommand &command, const char16_t *wanted)
{
    ConsolePrint(u"%s: ERROR: Invalid parameter (requires %s).", command.mName, wanted);
    return false;
}

template <typename Char>
static bool RunCommand(const ConsoleCommand &command, const Char *text)
{
    static constexpr Char kEmpty[] = {0};
    text = text ? text : kEmpty;
    const bool noArgument = !*text;
    if (noArgument && command.mNeedsArgument)
    {
        return ConsolePrintLines(command.mHelp);
    }
    const ConsoleFunction function = command.mFunction;
    switch (command.mKind)
    {
    case ConsoleCommand::Kind::Plain:
        return function.mPlain();
    case ConsoleCommand::Kind::Bool:
    {
        bool value = false;
        if (!noArgument && !ParseConsoleBool(text, value))
        {
            return PrintWrongParameter(command, u"a boolean");
        }
        return function.mBool(value, noArgument);
    }
    case ConsoleCommand::Kind::Int:
    case ConsoleCommand::Kind::Unsigned:
    {
        i32 value = 0;
        if (!noArgument && !ParseInt(text, value))
        {
            return PrintWrongParameter(command, u"an integer");
        }
        if (command.mKind == ConsoleCommand::Kind::Unsigned && value < 0)
        {
            ConsolePrint(u"%s: ERROR: Parameter cannot be negative.", command.mName);
            return false;
        }
        return function.mInt(value, noArgument);
    }
    case ConsoleCommand::Kind::Float:
    {
        f32 value = 0;
        if (!noArgument && !ParseFloat(text, value))
        {
            return PrintWrongParameter(command, u"a floating-point number");
        }
        return function.mFloat(value, noArgument);
    }
    case ConsoleCommand::Kind::Text:
        return function.mText(NarrowArgument().Get(text), noArgument);
    case ConsoleCommand::Kind::RawText:
        return function.mRawText(WideArgument().Get(text), noArgument);
    }
    return false;
}

bool ConsoleCommand::Execute(const char16_t *argument) const
{
    return IsEnabled() && RunCommand(*this, argument);
}

bool ConsoleCommand::ExecuteNarrow(const char *argument) const
{
    return IsEnabled() && RunCommand(*this, argument);
}
}
