/*
 * Holds the program's single set of pending remote console requests and empties it on demand.
 */
#include "core/console/remote_requests.h"

namespace Kovra
{
static RemoteConsole sRemoteConsole;

RemoteConsole &GetRemoteConsole()
{
    return sRemoteConsole;
}

void ClearRemoteConsoleRequests()
{
    sRemoteConsole.mAwaitedCommand[0] = 0;
    sRemoteConsole.mRequests.ClearNodeList();
}
}
