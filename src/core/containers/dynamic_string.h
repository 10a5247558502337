#pragma once

#include "core/types.h"

namespace Kovra
{
/// Narrow text on the heap. A string without text differs from an empty one: its text is null.
class DynamicString
{
public:
    constexpr DynamicString() = default;

    /// Without memory, as for null, the string has no text.
    explicit DynamicString(const char *text) { (void)AssignText(text); }

    ~DynamicString() { FreeString(); }
    DynamicString(DynamicString &&other) noexcept;
    DynamicString &operator=(DynamicString &&other) noexcept;

    /// Null takes the text away. False when there is no memory; the string is then as it was.
    bool AssignText(const char *text);

    /// Null and "" change nothing. False when there is no memory.
    bool AppendStringText(const char *text);

    /// Room for `size` further bytes.
    [[nodiscard]] bool GrowTextBuffer(u32 size);

    /// Replaces where `pattern` first occurs; a null replacement cuts it out. Returns the new capacity.
    u32 ReplaceStringText(const char *pattern, const char *replacement);

    void FreeString();

    /// Null when there is none.
    const char *GetText() const { return mText; }

    /// In characters, without the zero at the end.
    u32 GetLength() const { return mLength; }
    u32 GetCapacity() const { return mCapacity; }
    bool IsEmpty() const { return mLength == 0; }

private:
    char *mText = nullptr;
    u32 mLength = 0;
    u32 mCapacity = 0; // bytes
};
}
