#pragma once

namespace Kovra
{
/// Category and name of a blueprint with the key of each page's heading, by the page's name.
inline constexpr char kMenuHeadings[] = "MenuHeader";
/// Category in which the headings of the two multiplayer menus may be, too.
inline constexpr char kNetworkTexts[] = "Network";
/// Key of a text for a page after the end of the game, beside the legal notice.
inline constexpr char kEndText[] = "End.Notice";

/// Start-up: registers the names of the front end's menus that pages bind to. Those of the options are in
/// player_options.h and display_options.h.
void RegisterMenuCommands();
}
