#pragma once

namespace Kovra
{
/// True if the program was started with "-server=...": a dedicated server without a local player
/// (flow/dedicated_server.h).
bool IsDedicatedServer();
}
