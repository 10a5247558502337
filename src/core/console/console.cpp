#include "core/console/run.h"

#include "core/console/lines.h"
#include "core/console/registry.h"

namespace Kovra
{
void InitConsole()
{
    ClearConsoleLines();
    OpenConsoleRegistry();
}

void ShutdownConsole()
{
    CloseConsoleRegistry();
    ClearConsoleLines();
}
}
