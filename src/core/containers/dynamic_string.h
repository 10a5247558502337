#pragma once

#include "core/types.h"

namespace Kovra
{
/// A narrow string on the heap. Its text is null if none was set, which differs from an empty text.
class DynamicString
{
public:
    constexpr DynamicString() = default;

    /// Has no text if `text` is null or out of memory.
    explicit DynamicString(const char *text) { (void)AssignText(text); }

    ~DynamicString() { FreeString(); }
    DynamicString(DynamicString &&other) noexcept;
    DynamicString &operator=(DynamicString &&other) noexcept;

    /// Null removes the text. Returns false and changes nothing if out of memory.
    bool AssignText(const char *text);

    /// Null and "" change nothing. Returns false if out of memory.
    bool AppendStringText(const char *text);

    /// Adds `size` bytes to the capacity.
    [[nodiscard]] bool GrowTextBuffer(u32 size);

    /// Replaces the first occurrence of `pattern`; a null replacement removes it. Returns the new capacity.
    u32 ReplaceStringText(const char *pattern, const char *replacement);

    void FreeString();

    /// Returns null if no text was set.
    const char *GetText() const { return mText; }

    /// In characters, without the terminator.
    u32 GetLength() const { return mLength; }
    u32 GetCapacity() const { return mCapacity; }
    bool IsEmpty() const { return mLength == 0; }

private:
    char *mText = nullptr;
    u32 mLength = 0;
    u32 mCapacity = 0; // bytes
};
}
