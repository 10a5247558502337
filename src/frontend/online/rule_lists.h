#pragma once

// Long lists of switches: the rules of a match, and the filter of the server browser. Each line changes a console
// variable. Pages get them from "Frontend.ServerSettings.Rules." and "Frontend.Lobby.Filter.Rules.", with Group, Name
// and Value to print, and Next and Previous to run.

namespace Kovra
{
void RegisterRuleLists();
}
