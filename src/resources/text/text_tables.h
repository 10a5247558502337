#pragma once

// Texts shown to the player. A text is found by the hashes of its category and key:
//
//     const char16_t *title = FindText(HashName("menu"), HashName("OPTIONS"));
//
// Each category has one file for each language, "Text\Menu\Menu_en.asr". Only those of the current language are loaded
// (languages.h). Texts stay until the last load set that needs them is unloaded.
//
// Any thread may load texts, but only the main thread looks them up.

#include "core/types.h"

namespace Kovra
{
struct Blueprint;

/// Returns null if there is none.
const char16_t *FindText(NameHash category, NameHash key);
/// Returns a text of the menus and the HUD (data/texts/menu_texts.cpp), or "" if there is none.
const char16_t *GetMenuText(const char *key);
/// Looks in all categories.
const char16_t *FindTextAnywhere(NameHash key);
/// For records whose category is optional. 0 looks in all categories.
const char16_t *GetTextRefText(NameHash key, NameHash category);
/// Returns the text named by the blueprint's attribute. Looks in all categories.
const char16_t *FindTextByBlueprintAttribute(const Blueprint *blueprint, NameHash attribute);

inline bool HasText(NameHash category, NameHash key)
{
    return FindText(category, key) != nullptr;
}

/// Loads "Text\<name>_<language>.asr", unless the category is already loaded. Main thread.
void LoadTextTable(const char *name, NameHash category);

/// Loads the texts of content packs, once their blueprints are loaded. Main thread.
void LoadDlcTextTables();

/// Start-up step. Enables files to add texts.
void InitTextTables();
/// Shut-down step.
void ClearTextTables();
}
