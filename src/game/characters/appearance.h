#pragma once

// Looks of characters, from the blueprints of kAppearanceCategory.

#include "core/text/name_hash.h"

namespace Kovra
{
struct Blueprint;

/// One of several looks of a character.
struct CharacterSkin
{
    NameHash mModel = 0;     // 0: there is no such skin
    NameHash mBareModel = 0; // without its hat; 0: it has none that comes off
    NameHash mHat = 0;       // that flies off then
};

inline constexpr u32 kMostSkins = 10;

/// `character`: the character's own blueprint, or null.
CharacterSkin GetCharacterSkin(const Blueprint *character, u32 index);
/// Returns the locator for hats on every model, or 0 without data.
NameHash GetHatLocator();
/// Returns the skin with this model, whatever its index.
CharacterSkin FindCharacterSkin(const Blueprint *character, NameHash model);
}
