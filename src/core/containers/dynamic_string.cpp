#include "core/containers/dynamic_string.h"

#include "core/memory/aligned.h"

#include <cstring>
#include <utility>

namespace Kovra
{
DynamicString::DynamicString(DynamicString &&other) noexcept
{
    *this = std::move(other);
}

DynamicString &DynamicString::operator=(DynamicString &&other) noexcept
{
    if (this != &other)
    {
        FreeString();
        std::swap(mText, other.mText);
        std::swap(mLength, other.mLength);
        std::swap(mCapacity, other.mCapacity);
    }
    return *this;
}

bool DynamicString::AssignText(const char *text)
{
    DynamicString copy;
    if (text)
    {
        const u32 length = static_cast<u32>(std::strlen(text));
        if (!copy.GrowTextBuffer(length + 1))
        {
            return false;
        }
        std::memcpy(copy.mText, text, length + 1);
        copy.mLength = length;
    }
    *this = std::move(copy);
    return true;
}

bool DynamicString::AppendStringText(const char *text)
{
    const u32 length = text ? static_cast<u32>(std::strlen(text)) : 0;
    if (length == 0)
    {
        return true;
    }
    // The text may be a piece of this very string, whose block goes when the buffer grows.
    const bool isOwnText = mText && text >= mText && text <= mText + mLength;
    const size_t offset = isOwnText ? static_cast<size_t>(text - mText) : 0;
    if (!GrowTextBuffer(mCapacity == 0 ? length + 1 : length))
    {
        return false;
    }
    std::memmove(mText + mLength, isOwnText ? mText + offset : text, length);
    mLength += length;
    mText[mLength] = '\0';
    return true;
}

bool DynamicString::GrowTextBuffer(u32 size)
{
    char *text = static_cast<char *>(AllocHeapArray(1, static_cast<size_t>(mCapacity) + size));
    if (!text)
    {
        return false;
    }
    if (mText)
    {
        std::memcpy(text, mText, mLength + 1);
        FreeHeap(mText);
    }
    else
    {
        text[0] = '\0';
    }
    mText = text;
    mCapacity += size;
    return true;
}

u32 DynamicString::ReplaceStringText(const char *pattern, const char *replacement)
{
    const char *found = mText && pattern && *pattern ? std::strstr(mText, pattern) : nullptr;
    if (found)
    {
        const u32 before = static_cast<u32>(found - mText);
        const char *rest = found + std::strlen(pattern);
        const u32 inserted = replacement ? static_cast<u32>(std::strlen(replacement)) : 0;
        const u32 after = static_cast<u32>(std::strlen(rest));

        DynamicString result;
        if (result.GrowTextBuffer(before + inserted + after + 1))
        {
            std::memcpy(result.mText, mText, before);
            if (inserted)
            {
                std::memcpy(result.mText + before, replacement, inserted);
            }
            std::memcpy(result.mText + before + inserted, rest, after + 1);
            result.mLength = before + inserted + after;
            *this = std::move(result);
        }
    }
    return mCapacity;
}

void DynamicString::FreeString()
{
    FreeHeap(mText);
    mText = nullptr;
    mLength = 0;
    mCapacity = 0;
}
}
