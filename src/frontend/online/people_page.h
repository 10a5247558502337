#pragma once

// The page of people: who else is there, and how to play with them. Games with friends are joined by invitation alone.

namespace Kovra
{
inline constexpr char kPeoplePage[] = "People";

void RegisterPeoplePage();

/// Each frame in the menus: whoever is invited is asked whether he comes.
void UpdateInvitations();
}
