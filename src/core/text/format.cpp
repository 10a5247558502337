#include "core/text/format.h"

#include <cstdio>

namespace Kovra
{
char gDecimalSign = '.';

namespace
{
/// One conversion, from its '%' to its letter.
struct Conversion
{
    bool mSpace = false;
    bool mAlternate = false;
    bool mPlus = false;
    bool mLeft = false;
    bool mZero = false;
    bool mLocal = false;
    bool mShort = false;
    i32 mWidth = 0;
    i32 mPrecision = -1; // -1: none
    char mLetter = '\0';
};

/// No number is longer. Wider fields and higher precisions would only cost time.
constexpr i32 kMostNumberCharacters = 63;

template <typename Char>
class Formatter
{
public:
    Formatter(Char *destination, u32 size, const FormatArgument *arguments, u32 count)
        : mDestination(destination), mRoom(size - 1), mArguments(arguments), mCount(count)
    {
    }

    u32 Run(const Char *format)
    {
        while (*format && mLength < mRoom)
        {
            if (*format != '%')
            {
                Put(*format++);
                continue;
            }
            const Char *end = format + 1;
            if (!FormatConversion(end))
            {
                for (const Char *c = format; c != end; ++c)
                {
                    Put(*c);
                }
            }
            format = end;
        }
        mDestination[mLength] = 0;
        return mLength;
    }

private:
    void Put(u32 c)
    {
        if (mLength < mRoom)
        {
            mDestination[mLength++] = static_cast<Char>(sizeof(Char) == 1 && c > 255 ? '?' : c);
        }
    }

    void PutRepeated(char c, i64 count)
    {
        for (; count > 0 && mLength < mRoom; --count)
        {
            Put(c);
        }
    }

    /// Returns null if all have been used.
    const FormatArgument *TakeArgument() { return mNext < mCount ? &mArguments[mNext++] : nullptr; }

    /// Digits, or a '*' whose number is an argument.
    bool ReadNumber(const Char *&text, i32 &outNumber)
    {
        outNumber = 0;
        if (*text == '*')
        {
            ++text;
            const FormatArgument *argument = TakeArgument();
            if (!argument || argument->mKind != FormatArgument::Kind::Integer)
            {
                return false;
            }
            outNumber = static_cast<i32>(argument->mInteger);
            return outNumber > -1000000 && outNumber < 1000000;
        }
        for (; *text >= '0' && *text <= '9'; ++text)
        {
            outNumber = outNumber < 100000 ? outNumber * 10 + (*text - '0') : outNumber;
        }
        return true;
    }

    void ReadFlags(const Char *&text, Conversion &conversion)
    {
        for (;; ++text)
        {
            switch (*text)
            {
            case ' ':
                conversion.mSpace = true;
                break;
            case '#':
                conversion.mAlternate = true;
                break;
            case '+':
                conversion.mPlus = true;
                break;
            case '-':
                conversion.mLeft = true;
                break;
            case '0':
                conversion.mZero = true;
                break;
            case '\'':
                conversion.mLocal = true;
                break;
            default:
                return;
            }
        }
    }

    /// `text` stands behind the '%' and afterwards behind the conversion. False: print the conversion as it stands.
    bool FormatConversion(const Char *&text)
    {
        Conversion conversion;
        ReadFlags(text, conversion);
        bool isValid = ReadNumber(text, conversion.mWidth);
        if (conversion.mWidth < 0)
        {
            conversion.mLeft = true;
            conversion.mWidth = -conversion.mWidth;
        }
        if (*text == '.')
        {
            ++text;
            isValid &= ReadNumber(text, conversion.mPrecision);
        }
        for (; *text == 'l' || *text == 'h' || *text == 'L'; ++text)
        {
            conversion.mShort |= *text == 'h';
        }
        if (!*text)
        {
            return false;
        }
        const Char letter = *text++;
        conversion.mLetter = letter < 128 ? static_cast<char>(letter) : '\0';
        return isValid && FormatValue(conversion);
    }

    bool FormatValue(const Conversion &conversion)
    {
        switch (conversion.mLetter)
        {
        case '%':
            Put('%');
            return true;
        case 'd':
        case 'i':
        case 'o':
        case 'u':
        case 'x':
        case 'X':
        case 'p':
            return FormatInteger(conversion, TakeArgument());
        case 'e':
        case 'E':
        case 'f':
        case 'g':
        case 'G':
            return FormatFloat(conversion, TakeArgument());
        case 's':
        case 'S':
            return FormatText(conversion, TakeArgument());
        case 'c':
        case 'C':
            return FormatCharacter(conversion, TakeArgument());
        default:
            return false;
        }
    }

    /// The C library formats numbers: "%", flags, "*.*", `length`, letter.
    static void MakeSpecification(const Conversion &conversion, const char *length, char *specification)
    {
        *specification++ = '%';
        const struct
        {
            bool mSet;
            char mFlag;
        } flags[] = {{conversion.mSpace, ' '},
                     {conversion.mAlternate, '#'},
                     {conversion.mPlus, '+'},
                     {conversion.mLeft, '-'},
                     {conversion.mZero, '0'}};
        for (const auto &flag : flags)
        {
            if (flag.mSet)
            {
                *specification++ = flag.mFlag;
            }
        }
        for (const char *rest = "*.*"; *rest; ++rest)
        {
            *specification++ = *rest;
        }
        for (; *length; ++length)
        {
            *specification++ = *length;
        }
        *specification++ = conversion.mLetter;
        *specification = '\0';
    }

    static i32 LimitToNumber(i32 value) { return value < kMostNumberCharacters ? value : kMostNumberCharacters; }

    template <typename Value>
    void PutNumber(const Conversion &conversion, const char *length, Value value)
    {
        char specification[16];
        MakeSpecification(conversion, length, specification);
        char text[kMostNumberCharacters + 1];
        std::snprintf(text,
                      sizeof(text),
                      specification,
                      LimitToNumber(conversion.mWidth),
                      LimitToNumber(conversion.mPrecision),
                      value);
        for (const char *c = text; *c; ++c)
        {
            Put(static_cast<u8>(conversion.mLocal && *c == '.' ? gDecimalSign : *c));
        }
    }

    bool FormatInteger(Conversion conversion, const FormatArgument *argument)
    {
        if (!argument ||
            (argument->mKind != FormatArgument::Kind::Integer && argument->mKind != FormatArgument::Kind::Integer64))
        {
            return false;
        }
        if (conversion.mLetter == 'p')
        {
            conversion.mLetter = 'x';
            conversion.mAlternate = true;
        }
        const bool isSigned = conversion.mLetter == 'd' || conversion.mLetter == 'i';
        i64 value = argument->mInteger;
        if (conversion.mShort)
        {
            value = isSigned ? static_cast<i64>(static_cast<i16>(value)) : static_cast<u16>(value);
        }
        else if (argument->mKind == FormatArgument::Kind::Integer)
        {
            value = isSigned ? static_cast<i64>(static_cast<i32>(value)) : static_cast<u32>(value);
        }
        PutNumber(conversion, "ll", static_cast<long long>(value));
        return true;
    }

    bool FormatFloat(const Conversion &conversion, const FormatArgument *argument)
    {
        if (!argument || argument->mKind != FormatArgument::Kind::Float)
        {
            return false;
        }
        PutNumber(conversion, "", argument->mFloat);
        return true;
    }

    template <typename Source>
    void PutPadded(const Conversion &conversion, const Source *text, i64 length)
    {
        const bool isPaddedBehind = conversion.mLeft || conversion.mZero;
        PutRepeated(' ', isPaddedBehind ? 0 : conversion.mWidth - length);
        for (i64 i = 0; i < length && mLength < mRoom; ++i)
        {
            Put(sizeof(Source) == 1 ? static_cast<u8>(text[i]) : static_cast<u32>(text[i]));
        }
        PutRepeated(conversion.mZero ? '0' : ' ', isPaddedBehind ? conversion.mWidth - length : 0);
    }

    template <typename Source>
    void PutText(const Conversion &conversion, const Source *text)
    {
        if (!text)
        {
            PutPadded(conversion, "[NULL]", 6);
            return;
        }
        i64 length = 0;
        while ((conversion.mPrecision < 0 || length < conversion.mPrecision) && text[length])
        {
            ++length;
        }
        PutPadded(conversion, text, length);
    }

    bool FormatText(const Conversion &conversion, const FormatArgument *argument)
    {
        if (argument && argument->mKind == FormatArgument::Kind::Narrow)
        {
            PutText(conversion, argument->mNarrow);
            return true;
        }
        if (argument && argument->mKind == FormatArgument::Kind::Wide)
        {
            PutText(conversion, argument->mWide);
            return true;
        }
        return false;
    }

    bool FormatCharacter(const Conversion &conversion, const FormatArgument *argument)
    {
        if (!argument || argument->mKind != FormatArgument::Kind::Integer)
        {
            return false;
        }
        // A plain char above 127 arrives as a negative number.
        const i64 value = argument->mInteger;
        const char16_t c = static_cast<char16_t>(value < 0 ? static_cast<u8>(value) : value);
        PutPadded(conversion, &c, 1);
        return true;
    }

    Char *mDestination;
    u32 mRoom; // without the final zero
    u32 mLength = 0;
    const FormatArgument *mArguments;
    u32 mCount;
    u32 mNext = 0;
};
}

u32 FormatStringV(char *destination, u32 size, const char *format, const FormatArgument *arguments, u32 count)
{
    return destination && format && size ? Formatter<char>(destination, size, arguments, count).Run(format) : 0;
}

u32 FormatWideStringV(char16_t *destination, u32 size, const char16_t *format, const FormatArgument *arguments,
                      u32 count)
{
    return destination && format && size ? Formatter<char16_t>(destination, size, arguments, count).Run(format) : 0;
}
}
