/*
 * Turns texts into values of registered variables and prints values and ranges.
 * SetConsoleVariableFromText finds the variable and hands the text to StoreFromText, which parses
 * it by type and stores it through StoreValue, StoreInRange or StoreConsoleString. These write to
 * the registering code's own storage and raise its mChanged flag, which nothing here lowers again.
 * A failure travels back as a pointer to a message, with null for success. The unions in Var are
 * read according to mType, so type, storage and limits have to agree.
 */
#include "core/console/registry.h"

#include "core/console/argument.h"
#include "core/console/print.h"
#include "core/text/parse.h"
#include "core/text/wide_text.h"
#include "core/threads/lock.h"

#include <cstring>

namespace Kovra
{
// SetConsoleVariableFromText compares these by address, so a failure must return the constant
// itself, not a literal with the same words.
static constexpr const char16_t *kInvalid = u"invalid";
static constexpr const char16_t *kOutOfRange = u"outside permitted range";
static constexpr const char16_t *kTooLong = u"too long";

// Setting 5 to 5 doesn't raise the flag. The comparison needs the old value and so has to come
// before the store.
template <typename Value>
static void StoreValue(const Var &variable, Value *storage, Value value)
{
    if (variable.mChanged && *storage != value)
    {
        *variable.mChanged = true;
    }
    *storage = value;
}

// Both limits are themselves allowed. Nothing is clamped: with a range of [0,10], "11" returns
// kOutOfRange and the old value stays.
template <typename Value>
static const char16_t *StoreInRange(const Var &variable, Value *storage, Value value, Value minimum, Value maximum)
{
    if (value < minimum || value > maximum)
    {
        return kOutOfRange;
    }
    StoreValue(variable, storage, value);
    return nullptr;
}

bool StoreConsoleString(const Var &variable, const char16_t *text, u32 length)
{
    const u32 size = static_cast<u32>(variable.mMaximum.mInt);
    // Without room for a terminator not even an empty text can be stored, and size - 1 below would
    // wrap around.
    if (size == 0)
    {
        return false;
    }
    const bool fits = length < size;
    // The size includes the terminator: with a size of 8, a text of 10 characters is cut to 7.
    length = fits ? length : size - 1;
    char16_t *stored = variable.mStorage.mString;
    // Equal characters aren't enough: when "lamp" becomes "lam", the first three match and only
    // the old 'p' at index 3 shows the change.
    if (variable.mChanged && (std::memcmp(stored, text, length * sizeof(char16_t)) != 0 || stored[length] != 0))
    {
        *variable.mChanged = true;
    }
    // The text may overlap the variable's own buffer, which memcpy wouldn't allow.
    std::memmove(stored, text, length * sizeof(char16_t));
    stored[length] = 0;
    return fits;
}

/// Returns an error message, or null if the value was stored unchanged.
static const char16_t *StoreFromText(const Var &variable, const char16_t *text)
{
    switch (variable.mType)
    {
    case Var::Type::Bool:
    {
        bool value;
        if (!ParseConsoleBool(text, value))
        {
            return kInvalid;
        }
        StoreValue(variable, variable.mStorage.mBool, value);
        return nullptr;
    }
    case Var::Type::Int:
    {
        i32 value;
        if (!ParseInt(text, value))
        {
            return kInvalid;
        }
        return StoreInRange(variable, variable.mStorage.mInt, value, variable.mMinimum.mInt, variable.mMaximum.mInt);
    }
    case Var::Type::Float:
    {
        f32 value;
        if (!ParseFloat(text, value))
        {
            return kInvalid;
        }
        return StoreInRange(
            variable, variable.mStorage.mFloat, value, variable.mMinimum.mFloat, variable.mMaximum.mFloat);
    }
    case Var::Type::String:
    {
        u32 length;
        text = StripEnclosingQuotes(text, length);
        // Unlike a number out of range, a text that is too long has already been stored by now,
        // cut to the buffer.
        return StoreConsoleString(variable, text, length) ? nullptr : kTooLong;
    }
    case Var::Type::Invalid:
        return u"Trying to set data to an invalid Var Type.";
    }
    return nullptr;
}

static const char16_t *GetTypeWord(Var::Type type)
{
    switch (type)
    {
    case Var::Type::Bool:
        return u"boolean";
    case Var::Type::Int:
        return u"integer";
    case Var::Type::Float:
        return u"floating point";
    case Var::Type::String:
        return u"string";
    case Var::Type::Invalid:
        break;
    }
    return u"Var::Invalid";
}

// Returns true for a variable that may be set, even if the text was refused; outOk tells the
// difference. When the result is false, outOk isn't written, so callers give it a value first, as
// RunVariable does.
bool SetConsoleVariableFromText(const char16_t *name, const char16_t *text, bool *outOk)
{
    Var *variable = FindConsoleVariable(name);
    if (!variable || variable->mReadOnly)
    {
        return false;
    }
    const char16_t *problem = StoreFromText(*variable, text ? text : u"");
    if (problem)
    {
        // Names the variable and the reason but not the value, so a secret isn't repeated here.
        ConsolePrint(variable->mType == Var::Type::String
                         ? u"Truncated setting of %s variable '%s' because value specified was %s."
                         : u"Could not set %s variable '%s' because value specified was %s.",
                     GetTypeWord(variable->mType),
                     name,
                     problem);
    }
    // A text that couldn't be parsed gets no range, so a failed boolean prints only the message
    // above.
    if (problem == kOutOfRange || problem == kTooLong)
    {
        PrintConsoleVariableRange(name);
    }
    if (outOk)
    {
        *outOk = !problem;
    }
    return true;
}

bool PrintConsoleVariable(const Var *variable)
{
    if (!variable)
    {
        return false;
    }
    const Var::Storage storage = variable->mStorage;
    // Checked before the type, so that the value is hidden whatever its type.
    if (variable->mSecret)
    {
        ConsolePrint(u"%s: ***", variable->mName);
        return true;
    }
    switch (variable->mType)
    {
    case Var::Type::Bool:
        ConsolePrint(u"%s: %s", variable->mName, *storage.mBool ? "true" : "false");
        break;
    case Var::Type::Int:
        ConsolePrint(u"%s: %i", variable->mName, *storage.mInt);
        break;
    case Var::Type::Float:
        ConsolePrint(u"%s: %.6f", variable->mName, *storage.mFloat);
        break;
    case Var::Type::String:
        ConsolePrint(u"%s: %s", variable->mName, storage.mString);
        break;
    case Var::Type::Invalid:
        break;
    }
    return true;
}

void PrintConsoleVariableRange(const char16_t *name)
{
    const Var *variable = FindConsoleVariable(name);
    if (!variable)
    {
        return;
    }
    const Var::Limit minimum = variable->mMinimum;
    const Var::Limit maximum = variable->mMaximum;
    switch (variable->mType)
    {
    case Var::Type::Bool:
        ConsolePrint(u"Allowed range of %s: true or false (can also use 0 or 1)", name);
        break;
    case Var::Type::Int:
        ConsolePrint(u"Allowed range of %s: [%i,%i]", name, minimum.mInt, maximum.mInt);
        break;
    case Var::Type::Float:
        ConsolePrint(u"Allowed range of %s: [%.1f,%.1f]", name, minimum.mFloat, maximum.mFloat);
        break;
    case Var::Type::String:
        // One character of the buffer is kept for the terminator: a size of 32 allows 31.
        ConsolePrint(u"Allowed length of %s: %d characters", name, maximum.mInt - 1);
        break;
    case Var::Type::Invalid:
        break;
    }
}
}
