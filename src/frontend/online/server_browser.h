#pragma once

// The page that lists the games of others: "Frontend.Browse.". The search and its results are the lobby's
// (net/lobby/lobby.h).
//
// Main thread.

namespace Kovra
{
void RegisterServerBrowser();
}
