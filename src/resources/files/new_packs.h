#pragma once

// Tracks whether a content pack was installed while the program ran, whose levels, blueprints and texts aren't loaded
// yet. Its files are used at once (content_packs.h).
//
// Main thread.

namespace Kovra
{
bool HasNewPack();
void SetHasNewPack(bool hasOne);
}
