#pragma once

// The server browser: "Frontend.Browse.". The search and its results belong to the lobby (net/lobby/lobby.h).
//
// Main thread.

namespace Kovra
{
void RegisterServerBrowser();
}
