#include "resources/text/compare_strings.h"

#include <cstring>
#include <strings.h>

namespace Kovra
{
int CompareStrings(const char *first, const char *second, bool ignoreCase)
{
    first = first ? first : "";
    second = second ? second : "";
    const int order = ignoreCase ? strcasecmp(first, second) : std::strcmp(first, second);
    return order < 0 ? -1 : order > 0;
}
}
