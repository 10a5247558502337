#include "play/server_mode.h"

#include "core/startup/command_line.h"

namespace Kovra
{
bool IsDedicatedServer()
{
    return HasCommandLineSwitch("-server");
}
}
