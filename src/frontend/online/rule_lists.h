#pragma once

// Long lists of what can be on or off: the rules of a match, and what the list of servers shows. Each line changes a
// console variable. Pages get them from "Frontend.ServerSettings.Rules." and "Frontend.Lobby.Filter.Rules.", with
// Group, Name and Value to be printed, Next and Previous to be run.

namespace Kovra
{
void RegisterRuleLists();
}
