#include "frontend/online/page_commands.h"

#include "core/console/print.h"
#include "core/text/name_hash.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
const char16_t *GetMenuText(const char *key)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(key));
    return text ? text : u"";
}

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
