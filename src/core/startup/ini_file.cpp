#include "core/startup/ini_file.h"

#include "core/memory/aligned.h"
#include "platform/files/files.h"

#include <cctype>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>

#include <strings.h>

namespace Kovra
{
constexpr u32 kLargestFile = 1 << 20;

static bool IsBlank(char character)
{
    return character == ' ' || character == '\t';
}

static const char *SkipBlanks(const char *text)
{
    while (IsBlank(*text))
    {
        ++text;
    }
    return text;
}

static const char *FindLineEnd(const char *text)
{
    return text + std::strcspn(text, "\r\n");
}

/// Skips CR, LF or both.
static const char *SkipLineEnd(const char *end)
{
    end += *end == '\r';
    return end + (*end == '\n');
}

static std::string TrimmedText(const char *begin, const char *end)
{
    begin = SkipBlanks(begin);
    while (end > begin && IsBlank(end[-1]))
    {
        --end;
    }
    return begin < end ? std::string(begin, end) : std::string();
}

/// Splits a line into key and value. Returns false for comments and for lines without '='.
static bool SplitLine(const char *line, std::string &outKey, std::string &outValue)
{
    const char *end = FindLineEnd(line);
    const char *equals = line + std::strcspn(line, "=\r\n");
    if (equals == end || *SkipBlanks(line) == '#')
    {
        return false;
    }
    outKey = TrimmedText(line, equals);
    outValue = TrimmedText(equals + 1, equals + 1 + std::strcspn(equals + 1, "#\r\n"));
    return true;
}

static bool FindValue(const char *text, const char *key, std::string &outValue)
{
    std::string lineKey;
    for (const char *line = text; line && *line != '\0'; line = SkipLineEnd(FindLineEnd(line)))
    {
        if (SplitLine(line, lineKey, outValue) && strcasecmp(lineKey.c_str(), key) == 0)
        {
            return true;
        }
    }
    return false;
}

/// Parses the number at the start of the text, and ignores what follows it.
static bool ParseNumber(const char *text, i32 &outValue)
{
    const bool isHexadecimal = text[0] == '0' && (text[1] == 'x' || text[1] == 'X');
    char *end;
    const long long value = std::strtoll(text, &end, isHexadecimal ? 16 : 10);
    if (end == text || value < INT_MIN || value > UINT_MAX)
    {
        return false;
    }
    outValue = static_cast<i32>(value);
    return true;
}

IniFile::~IniFile()
{
    FreeHeap(mFile);
    FreeHeap(mLine);
    FreeHeap(mSections);
}

bool IniFile::Open(const char *path)
{
    u32 size = 0;
    mFile = ReadWholeFile(path, kLargestFile, size);
    mLine = mFile ? static_cast<char *>(AllocHeap(size + 1)) : nullptr;
    return mLine && ParseSections();
}

bool IniFile::ParseSections()
{
    u32 headers = 1;
    for (const char *character = mFile; *character != '\0'; ++character)
    {
        headers += *character == '[';
    }
    mSections = static_cast<Section *>(AllocHeapArray(sizeof(Section), headers));
    if (!mSections)
    {
        return false;
    }
    mSections[mSectionCount++] = {"", mFile, -1};
    i32 parent = 0;
    for (char *line = mFile; *line != '\0';)
    {
        char *start = const_cast<char *>(SkipBlanks(line));
        const char *end = FindLineEnd(start);
        const char *next = SkipLineEnd(end);
        char *nameEnd = start + std::strcspn(start, "]\r\n");
        if (*start == '[' && *nameEnd == ']')
        {
            *start = '\0';
            *nameEnd = '\0';
            mSections[mSectionCount++] = {start + 1, next, parent};
        }
        else if (*start == '{')
        {
            *start = ' ';
            i32 child = mSectionCount - 1;
            while (child > 0 && mSections[child].mParent != parent)
            {
                --child;
            }
            parent = child > 0 ? child : parent;
        }
        else if (*start == '}')
        {
            *start = ' ';
            parent = parent > 0 ? mSections[parent].mParent : 0;
        }
        line = const_cast<char *>(next);
    }
    mText = mNext = mFile;
    return true;
}

i32 IniFile::FindSection(const char *name, i32 parent) const
{
    for (i32 section = 1; section < mSectionCount; ++section)
    {
        if (mSections[section].mParent == parent && strcasecmp(mSections[section].mName, name) == 0)
        {
            return section;
        }
    }
    return -1;
}

const char *IniFile::SelectSection(const char *name, bool descend)
{
    const i32 section = FindSection(name, mParent);
    mText = mNext = section < 0 ? nullptr : mSections[section].mText;
    mParent = descend && section >= 0 ? section : mParent;
    return mText;
}

bool IniFile::NextLine()
{
    while (mNext && *mNext != '\0')
    {
        const char *end = FindLineEnd(mNext);
        bool isQuoted = false;
        bool hasText = false;
        char *last = mLine;
        for (const char *character = mNext; character < end && (*character != '#' || isQuoted); ++character)
        {
            isQuoted = isQuoted != (*character == '"');
            hasText = hasText || !IsBlank(*character);
            *last++ = *character;
        }
        *last = '\0';
        mNext = SkipLineEnd(end);
        if (hasText)
        {
            return true;
        }
    }
    return false;
}

/// Finds the value of a word in the section "Enumerations". Ignores lines without a number.
bool IniFile::FindWord(const char *word, i32 &outValue) const
{
    const size_t length = std::strcspn(word, " \t,");
    const i32 section = FindSection("Enumerations", 0);
    const char *line = section < 0 ? "" : mSections[section].mText;
    std::string name;
    std::string value;
    for (; *line != '\0'; line = SkipLineEnd(FindLineEnd(line)))
    {
        if (SplitLine(line, name, value) && std::strcspn(name.c_str(), " \t") == length &&
            strncasecmp(name.c_str(), word, length) == 0 && ParseNumber(value.c_str(), outValue))
        {
            return true;
        }
    }
    return false;
}

bool IniFile::ReadInt(const char *key, i32 &outValue) const
{
    std::string value;
    if (!FindValue(mText, key, value))
    {
        return false;
    }
    return std::isalpha(static_cast<u8>(value[0])) ? FindWord(value.c_str(), outValue)
                                                   : ParseNumber(value.c_str(), outValue);
}

bool IniFile::ReadUnsigned(const char *key, u32 &outValue) const
{
    i32 value;
    const bool isFound = ReadInt(key, value);
    outValue = isFound ? static_cast<u32>(value) : outValue;
    return isFound;
}

bool IniFile::ReadBool(const char *key, bool &outValue) const
{
    std::string value;
    i32 number;
    if (!FindValue(mText, key, value))
    {
        return false;
    }
    if (strcasecmp(value.c_str(), "Yes") == 0 || strcasecmp(value.c_str(), "True") == 0)
    {
        outValue = true;
    }
    else if (strcasecmp(value.c_str(), "No") == 0 || strcasecmp(value.c_str(), "False") == 0)
    {
        outValue = false;
    }
    else if (ParseNumber(value.c_str(), number))
    {
        outValue = number > 0;
    }
    else
    {
        return false;
    }
    return true;
}

bool IniFile::ReadFloat(const char *key, f32 &outValue) const
{
    std::string value;
    if (!FindValue(mText, key, value))
    {
        return false;
    }
    char *end;
    const f32 number = std::strtof(value.c_str(), &end);
    outValue = end == value.c_str() ? outValue : number;
    return end != value.c_str();
}

bool IniFile::ReadText(const char *key, char *text, u32 size) const
{
    std::string value;
    if (!FindValue(mText, key, value) || value.size() >= size)
    {
        return false;
    }
    std::memcpy(text, value.c_str(), value.size() + 1);
    return true;
}
}
