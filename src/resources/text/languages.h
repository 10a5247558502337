#pragma once

// A language is a number everywhere: in files, console variables and the profile.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kLanguageCount = 32;

/// The language of all texts and spoken sounds.
u32 GetLanguageIndex();
/// Two letters, as they stand in names of files.
const char *GetLanguageCode();

// "xx" and "unused" for a number without a language.
const char *GetLanguageFileCode(u32 language);
const char *GetLanguageName(u32 language);

/// What the player asked for with "-language=german". Otherwise the language whose menu texts are there; English, when
/// there are more than two.
u32 DetectLanguage();

/// A step of start-up, before any text is loaded.
void SelectMenuLanguage();

/// Texts that are loaded already keep theirs.
void SetCurrentLanguage(u32 language);
}
