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
// Names of sections and keys ignore letter case. A section's text ends at the next header.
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

    /// Returns false if there is no such file; all queries then fail. Afterwards the text before the first header is
    /// the current section. Call once for each object.
    [[nodiscard]] bool Open(const char *path);

    /// Selects a section at the top level, or inside the last one that was selected with `descend`. Returns its text,
    /// or null if there is none; all queries then fail.
    const char *SelectSection(const char *name, bool descend = false);

    /// Moves to the next line of the current section that isn't empty or a comment. Returns false at the end.
    bool NextLine();
    const char *GetLine() const { return mLine; }

    // Read a key's value in the current section, from the first line with that key. Return false and write nothing if
    // the key is missing or its value is invalid.

    /// Accepts decimal numbers, hexadecimal ones after 0x, and words from [Enumerations].
    bool ReadInt(const char *key, i32 &outValue) const;
    bool ReadUnsigned(const char *key, u32 &outValue) const;
    /// Accepts yes, no, true, false or a number; numbers above 0 are true.
    bool ReadBool(const char *key, bool &outValue) const;
    bool ReadFloat(const char *key, f32 &outValue) const;
    /// Also returns false if the text doesn't fit.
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

    char *mFile = nullptr; // names and texts of sections are zero-terminated
    char *mLine = nullptr;
    Section *mSections = nullptr; // in the file's order; the first one is the text before the first header
    i32 mSectionCount = 0;
    i32 mParent = 0;
    const char *mText = nullptr; // of the current section, or null
    const char *mNext = nullptr; // where NextLine continues
};
}
