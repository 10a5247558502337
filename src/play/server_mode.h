#pragma once

namespace Kovra
{
/// Started with "-server=...": nobody plays on this copy of the program, or looks at it (flow/dedicated_server.h).
bool IsDedicatedServer();
}
