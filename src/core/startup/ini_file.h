#pragma once

// Reads settings from a text file.
//
//     # A comment.
//     [Enumerations]
//     Low = 0
//     High = 2
//
//     [Display Settings]
//     TextureDetail = High     # a word from [Enumerations]
//     {
//     [Overrides]              # a section inside [Display Settings]
//     }
//
// Letter case doesn't count in the names of sections and keys. A section's text ends where the next header stands.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class IniFile
{
public:
    IniFile() = default;
    ~IniFile();
    IniFile(const IniFile &) = delete;
    IniFile &operator=(const IniFile &) = delete;

    /// False when there is no such file; nothing is found then. Afterwards the text before the first header is current.
    /// Once for each object.
    [[nodiscard]] bool Open(const char *path);

    /// Makes a section current that stands at the top, or inside the last one that was selected with `descend`. Returns
    /// its text. Null when there is none; nothing is found then.
    const char *SelectSection(const char *name, bool descend = false);

    /// Goes on to the next line of the current section that has more than a comment. False at its end.
    bool NextLine();
    const char *GetLine() const { return mLine; }

    // A key's value in the current section; its first line counts. False, and nothing written, when the key is missing
    // or its value isn't one.

    /// Decimal, or hexadecimal after 0x, or a word from [Enumerations].
    bool ReadInt(const char *key, i32 &outValue) const;
    bool ReadUnsigned(const char *key, u32 &outValue) const;
    /// Yes, no, true, false or a number; numbers above 0 are true.
    bool ReadBool(const char *key, bool &outValue) const;
    bool ReadFloat(const char *key, f32 &outValue) const;
    /// Also false when it doesn't fit.
    bool ReadText(const char *key, char *text, u32 size) const;

private:
    struct Section
    {
        const char *mName;
        const char *mText;
        i32 mParent;
    };

    bool ParseSections();
    i32 FindSection(const char *name, i32 parent) const;
    bool FindWord(const char *word, i32 &outValue) const;

    char *mFile = nullptr; // zeros end the names and texts of sections
    char *mLine = nullptr;
    Section *mSections = nullptr; // in the order of the file; the first one is the text before the first header
    i32 mSectionCount = 0;
    i32 mParent = 0;
    const char *mText = nullptr; // of the current section; null: none
    const char *mNext = nullptr; // what NextLine comes to
};
}
