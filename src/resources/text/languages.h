#pragma once

// Languages are identified by a number in files, console variables and the profile.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kLanguageCount = 32;

/// Returns the language of all texts and speech.
u32 GetLanguageIndex();
/// Returns the two letters used in file names.
const char *GetLanguageCode();

// Return "xx" and "unused" if the number has no language.
const char *GetLanguageFileCode(u32 language);
const char *GetLanguageName(u32 language);

/// Returns the language requested on the command line, for example with "-language=german". Otherwise returns the
/// language whose menu texts are installed, or English if there are more than two.
u32 DetectLanguage();

/// Start-up step, before any text is loaded.
void SelectMenuLanguage();

/// Doesn't affect texts that are already loaded.
void SetCurrentLanguage(u32 language);
}
