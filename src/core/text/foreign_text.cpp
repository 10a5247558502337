#include "core/text/foreign_text.h"

namespace Kovra
{
void CopyForeignText(Span<char16_t> destination, const char16_t *text)
{
    u32 length = 0;
    for (; *text != 0 && length + 1 < destination.mCount; ++text)
    {
        const bool isPrivate = *text >= 0xE000 && *text <= 0xF8FF;
        if (!isPrivate)
        {
            const bool isControl = *text < u' ' || (*text >= 0x7F && *text < 0xA0);
            destination[length++] = isControl ? u' ' : *text;
        }
    }
    destination[length] = 0;
}
}
