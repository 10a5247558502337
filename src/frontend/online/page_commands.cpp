#include "frontend/online/page_commands.h"

#include "core/console/print.h"

namespace Kovra
{
bool PrintMenuText(const char *key)
{
    ConsolePrintLine(GetMenuText(key));
    return true;
}

bool PrintAnswer(bool answer)
{
    ConsolePrintLine(answer ? u"1" : u"0");
    return true;
}
}
