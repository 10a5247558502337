#include "resources/text/languages.h"

#include "core/console/registry.h"
#include "core/startup/command_line.h"
#include "core/text/format.h"
#include "resources/files/data_file.h"
#include "resources/text/compare_strings.h"

namespace Kovra
{
namespace
{
struct Language
{
    const char *mCode;
    const char *mName;
    char mDecimalSign = ',';
};

constexpr Language kUnused = {"xx", "unused"};
constexpr u32 kAmerican = 6;

constexpr Language kLanguages[kLanguageCount] = {
    {"en", "english", '.'},
    {"fr", "french"},
    {"ge", "german"},
    {"it", "italian"},
    {"sp", "spanish"},
    {"ru", "russian"},
    {"am", "american", '.'},
    {"jp", "japanese", '.'},
    {"du", "dutch"},
    {"po", "portuguese"},
    {"da", "danish"},
    {"fi", "finnish"},
    {"no", "norwegian"},
    {"cz", "czech"},
    {"pl", "polish"},
    {"cs", "chinese(simplified)", '.'},
    {"ct", "chinese(traditional)", '.'},
    {"ko", "korean", '.'},
    kUnused,
    kUnused,
    kUnused,
    kUnused,
    kUnused,
    kUnused,
    kUnused,
    kUnused,
    kUnused,
    {"l4", "language4"},
    {"l3", "language3"},
    {"l2", "language2"},
    {"l1", "language1"},
    {"l0", "language0"},
};
}

static i32 sLanguage = 0;

u32 GetLanguageIndex()
{
    return static_cast<u32>(sLanguage);
}

const char *GetLanguageCode()
{
    return GetLanguageFileCode(GetLanguageIndex());
}

const char *GetLanguageFileCode(u32 language)
{
    return language < kLanguageCount ? kLanguages[language].mCode : kUnused.mCode;
}

const char *GetLanguageName(u32 language)
{
    return language < kLanguageCount ? kLanguages[language].mName : kUnused.mName;
}

namespace
{
/// The launcher's switches.
struct LanguageSwitch
{
    const char *mSwitch;
    u32 mLanguage;
};
constexpr LanguageSwitch kSwitches[] = {
    {"-langint", 0},
    {"-langfra", 1},
    {"-langdeu", 2},
    {"-langita", 3},
    {"-langesn", 4},
};
}

static bool HasMenuTexts(u32 language)
{
    char path[64];
    FormatString(path, sizeof(path), "Text\\Menu\\Menu_%s.asr", GetLanguageFileCode(language));
    return FileExists(path);
}

u32 DetectLanguage()
{
    char wanted[32];
    if (GetCommandLineString("-language", wanted, sizeof(wanted)) > 0)
    {
        for (u32 language = 0; language < kLanguageCount; ++language)
        {
            if (CompareStrings(wanted, GetLanguageName(language), true) == 0)
            {
                return language;
            }
        }
    }
    for (const LanguageSwitch &row : kSwitches)
    {
        if (HasCommandLineSwitch(row.mSwitch))
        {
            return row.mLanguage;
        }
    }
    u32 count = 0, last = 0;
    for (u32 language = 0; language < kLanguageCount; ++language)
    {
        if (HasMenuTexts(language))
        {
            ++count;
            last = language;
        }
    }
    return count <= 2 ? last : 0;
}

void SelectMenuLanguage()
{
    const u32 language = DetectLanguage();
    SetCurrentLanguage(HasMenuTexts(language) ? language : HasMenuTexts(kAmerican) ? kAmerican : 0);
    RegisterIntVariable(u"GUIMenu.CurrentLanguage", &sLanguage, 0, kLanguageCount - 1);
    // Pages ask for this. Texts are only loaded in this language.
    RegisterIntVariable(u"GUIMenu.Lang", &sLanguage, 0, kLanguageCount - 1)->mReadOnly = true;
}

void SetCurrentLanguage(u32 language)
{
    sLanguage = static_cast<i32>(language < kLanguageCount ? language : 0);
    gDecimalSign = kLanguages[sLanguage].mDecimalSign;
}
}
