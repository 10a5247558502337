#pragma once

// Whether a content pack was installed while the program ran, and its levels, blueprints and texts aren't loaded yet.
// Its files count at once (content_packs.h).
//
// Main thread.

namespace Kovra
{
bool HasNewPack();
void SetHasNewPack(bool hasOne);
}
