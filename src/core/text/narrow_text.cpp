/*
 * Copies, duplicates and shortens terminated char texts, with null accepted as the text.
 */
#include "core/text/narrow_text.h"

#include "core/memory/aligned.h"

#include <cstring>

namespace Kovra
{
u32 CopyStringBounded(char *destination, const char *source, u32 size)
{
    if (size == 0)
    {
        return 0;
    }
    // strnlen looks at no more than size - 1 characters, so a longer source is cut there: size 4
    // makes "abc" of "abcdef".
    const u32 length = source ? static_cast<u32>(strnlen(source, size - 1)) : 0;
    if (length > 0)
    {
        std::memcpy(destination, source, length);
    }
    destination[length] = '\0';
    return length;
}

char *DuplicateString(const char *text)
{
    if (!text)
    {
        return nullptr;
    }
    const size_t size = std::strlen(text) + 1;
    void *copy = AllocHeap(size);
    return copy ? static_cast<char *>(std::memcpy(copy, text, size)) : nullptr;
}

bool StripPathToFileName(char *path)
{
    const char *name = nullptr;
    for (const char *c = path; c && *c; ++c)
    {
        name = *c == '/' || *c == '\\' ? c + 1 : name;
    }
    if (name)
    {
        // The name lies in the same buffer and can overlap its new place, which memcpy doesn't
        // allow.
        std::memmove(path, name, std::strlen(name) + 1);
    }
    return name != nullptr;
}
}
