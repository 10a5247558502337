#pragma once

// What the player reads. A text is found by the hashes of its category and of its key:
//
//     const char16_t *title = FindText(HashName("menu"), HashName("OPTIONS"));
//
// Each category comes from one file for each language, "Text\Menu\Menu_en.asr"; only those of the current language are
// loaded (languages.h). Texts stay until the last load set that needs them is unloaded.
//
// Any thread loads texts, the main thread looks them up.

#include "core/types.h"

namespace Kovra
{
struct Blueprint;

/// Null when there is none.
const char16_t *FindText(NameHash category, NameHash key);
/// Of the menus and the HUD (data/texts/menu_texts.cpp). "" when there is none.
const char16_t *GetMenuText(const char *key);
/// In any category.
const char16_t *FindTextAnywhere(NameHash key);
/// For records that may leave the category open, which is 0 then.
const char16_t *GetTextRefText(NameHash key, NameHash category);
/// The text that the blueprint names, in any category.
const char16_t *FindTextByBlueprintAttribute(const Blueprint *blueprint, NameHash attribute);

inline bool HasText(NameHash category, NameHash key)
{
    return FindText(category, key) != nullptr;
}

/// Loads "Text\<name>_<language>.asr", unless the category is there. Main thread.
void LoadTextTable(const char *name, NameHash category);

/// Those that content packs bring, once their blueprints are loaded. Main thread.
void LoadDlcTextTables();

/// A step of start-up: files may bring texts.
void InitTextTables();
/// A step of shut-down.
void ClearTextTables();
}
