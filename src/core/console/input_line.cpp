#include "core/console/input_line.h"

#include "core/console/argument.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/console/startup.h"
#include "core/input/text_entry.h"
#include "core/text/wide_text.h"
#include "core/threads/lock.h"

#include <cstring>

namespace Kovra
{
static constexpr i32 kHistorySize = 8;

static ConsoleInputLine sLine;
static char16_t sPrefix[kConsoleLineSize]; // what Tab completes over and over; empty while it isn't at it

static ConsoleLine sHistory[kHistorySize]; // the newest first
static i32 sHistoryCount = 0;
static i32 sHistoryIndex = -1; // -1: not looking at it

const ConsoleInputLine &GetConsoleInputLine()
{
    return sLine;
}

void ClearConsoleInputLine()
{
    sLine = {};
    sPrefix[0] = 0;
}

void ResetConsoleInputLine()
{
    ClearConsoleInputLine();
    sHistoryCount = 0;
    sHistoryIndex = -1;
}

void LeaveConsoleHistory()
{
    sHistoryIndex = -1;
}

void AddConsoleHistoryEntry()
{
    std::memmove(sHistory + 1, sHistory, sizeof(sHistory) - sizeof(sHistory[0]));
    CopyWideStringBounded(sHistory[0].mText, sLine.mText, kConsoleLineSize);
    sHistoryCount += sHistoryCount < kHistorySize ? 1 : 0;
    sHistoryIndex = -1;
}

static void SetLine(const char16_t *text)
{
    sLine.mCaret = CopyWideStringBounded(sLine.mText, text, kConsoleLineSize);
}

/// Steps through the history. An empty line lies between its two ends.
static void StepConsoleHistory(bool older)
{
    if (sHistoryCount == 0)
    {
        return;
    }
    if (older)
    {
        sHistoryIndex = sHistoryIndex + 1 < sHistoryCount ? sHistoryIndex + 1 : -1;
    }
    else
    {
        sHistoryIndex = sHistoryIndex >= 0 ? sHistoryIndex - 1 : sHistoryCount - 1;
    }
    SetLine(sHistoryIndex >= 0 ? sHistory[sHistoryIndex].mText : u"");
    sPrefix[0] = 0;
}

namespace
{
/// Finds the completion that comes next after a text in the order of names.
class CompletionSearch
{
public:
    CompletionSearch(const char16_t *prefix, bool backwards)
        : mPrefix(prefix), mPrefixLength(GetWideTextLength(prefix)), mBackwards(backwards)
    {
    }

    /// Returns the next name in alphabetical order, or null if there is none. After an empty text that is the first
    /// one.
    const char16_t *FindAfter(const char16_t *text)
    {
        mAfter = text;
        mBest[0] = 0;
        const ScopedLock lock(GetConsoleRegistryLock());
        Search(GetConsoleCommands());
        Search(GetConsoleVariables());
        return mBest[0] ? mBest : nullptr;
    }

private:
    template <class Entry>
    void Search(Span<Entry *const> entries)
    {
        for (const Entry *entry : entries)
        {
            if ((entry->mPermission & kConsoleInputLine) && StartsWithNoCase(entry->mName, mPrefix))
            {
                Offer(entry->mName);
            }
        }
    }

    /// A name is completed up to its next dot.
    void Offer(const char16_t *name)
    {
        u32 length = mPrefixLength;
        while (name[length] && name[length] != '.' && length + 1 < kConsoleLineSize)
        {
            ++length;
        }
        char16_t text[kConsoleLineSize];
        CopyWideStringBounded(text, name, length + 1);
        if ((!mAfter[0] || IsBefore(mAfter, text)) && (!mBest[0] || IsBefore(text, mBest)))
        {
            CopyWideStringBounded(mBest, text, kConsoleLineSize);
        }
    }

    bool IsBefore(const char16_t *first, const char16_t *second) const
    {
        const i32 order = CompareWideNoCase(first, second);
        return mBackwards ? order > 0 : order < 0;
    }

    const char16_t *mPrefix;
    u32 mPrefixLength;
    bool mBackwards;
    const char16_t *mAfter = u"";
    char16_t mBest[kConsoleLineSize];
};
}

/// Completes what was typed. If called again, replaces it with the next matching name.
static void CompleteConsoleLine(bool backwards)
{
    char16_t current[kConsoleLineSize];
    const u32 length = CopyWideStringBounded(current, sLine.mText, kConsoleLineSize);
    TrimWideText(current, kTrimEnd);
    if (!current[0])
    {
        return;
    }
    const bool isFirst = !sPrefix[0];
    CompletionSearch search(isFirst ? current : sPrefix, backwards);
    const char16_t *found = search.FindAfter(isFirst ? u"" : current);
    if (!found && !isFirst)
    {
        found = search.FindAfter(u"");
    }
    if (!found)
    {
        return;
    }
    if (isFirst)
    {
        CopyWideStringBounded(sPrefix, current, kConsoleLineSize);
    }
    // Behind a whole name an argument may follow.
    const bool isWholeName = ConsoleCommandExists(found) || ConsoleVariableExists(found);
    const bool isLonger = GetWideTextLength(found) > GetWideTextLength(sPrefix);
    const u32 newLength =
        FormatWideString(sLine.mText, kConsoleLineSize, isWholeName && isLonger ? u"%s " : u"%s", found);
    sLine.mCaret = sLine.mCaret >= length || sLine.mCaret > newLength ? newLength : sLine.mCaret;
}

static bool HandleConsoleKey(char16_t key)
{
    switch (key)
    {
    case '\t':
        if (!ModifiersMatch(kAnyControl, 0)) // that closes the console
        {
            CompleteConsoleLine(ModifiersMatch(kAnyShift, 0));
        }
        return true;
    case '\r':
    case 0xe017: // a key that no keyboard has
        ExecuteConsoleLine(sLine.mText, ConsoleLineSource::InputLine);
        return true;
    case 27: // Escape
        ClearConsoleInputLine();
        return true;
    case kPrivatePageUp:
    case kPrivatePageDown:
        ScrollConsoleView(key == kPrivatePageDown);
        return true;
    case kPrivateHome:
    case kPrivateEnd:
        if (ModifiersMatch(kAnyControl, 0))
        {
            ScrollConsoleView(key == kPrivateEnd);
            return true;
        }
        break;
    case kPrivateUp:
    case kPrivateDown:
        StepConsoleHistory(key == kPrivateUp);
        return true;
    default:
        break;
    }
    sPrefix[0] = 0;
    return false;
}

void EditConsoleInputLine()
{
    EditLineFromKeyboard({sLine.mText, kConsoleLineSize, &sLine.mCaret}, HandleConsoleKey);
}

void FeedConsoleKey(char16_t key)
{
    EditLine({sLine.mText, kConsoleLineSize, &sLine.mCaret}, HandleConsoleKey, {&key, 1});
}
}
