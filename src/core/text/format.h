#pragma once

// Formats text into a buffer of known size. The result is always terminated, and cut if it is too long.
//
// The conversions are those of printf, without %n. Arguments know their type: %s accepts narrow and wide text, %d any
// integer, and a conversion that doesn't match its argument is printed unchanged. So formats may come from data. A
// number takes at most 63 characters. Use %'.1f for numbers that players read: it has the decimal sign of their
// language.

#include "core/types.h"

namespace Kovra
{
/// For %'f. A point or a comma.
extern char gDecimalSign;

class FormatArgument
{
public:
    enum class Kind : u8
    {
        Integer,
        Integer64,
        Float,
        Narrow,
        Wide,
    };

    FormatArgument(i32 value) : mKind(Kind::Integer), mInteger(value) {}
    FormatArgument(u32 value) : mKind(Kind::Integer), mInteger(value) {}
    FormatArgument(i64 value) : mKind(Kind::Integer64), mInteger(value) {}
    FormatArgument(u64 value) : mKind(Kind::Integer64), mInteger(static_cast<i64>(value)) {}
    FormatArgument(char value) : mKind(Kind::Integer), mInteger(value) {}
    FormatArgument(f64 value) : mKind(Kind::Float), mFloat(value) {}
    FormatArgument(const char *text) : mKind(Kind::Narrow), mNarrow(text) {}
    FormatArgument(const char16_t *text) : mKind(Kind::Wide), mWide(text) {}

    Kind mKind;
    union
    {
        i64 mInteger;
        f64 mFloat;
        const char *mNarrow;
        const char16_t *mWide;
    };
};

u32 FormatStringV(char *destination, u32 size, const char *format, const FormatArgument *arguments, u32 count);
u32 FormatWideStringV(char16_t *destination, u32 size, const char16_t *format, const FormatArgument *arguments,
                      u32 count);

/// Return the number of characters written.
template <typename... Arguments>
u32 FormatString(char *destination, u32 size, const char *format, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    return FormatStringV(destination, size, format, list, sizeof...(arguments));
}

template <typename... Arguments>
u32 FormatWideString(char16_t *destination, u32 size, const char16_t *format, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    return FormatWideStringV(destination, size, format, list, sizeof...(arguments));
}
}
