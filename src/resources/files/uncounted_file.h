#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// A data file that doesn't count towards the limit of 12 in data_file.h. For readers that keep many files open for
/// long, and must not block loading. Belongs to one thread at a time.
class UncountedFile
{
public:
    UncountedFile() = default;
    ~UncountedFile() { Close(); }
    UncountedFile(const UncountedFile &) = delete;
    UncountedFile &operator=(const UncountedFile &) = delete;

    /// Like OpenDataStream. The stream is valid until the file is closed.
    [[nodiscard]] Stream *Open(const char *path);

    /// Like SeekDataFile.
    [[nodiscard]] bool Seek(u32 position);

    void Close();

private:
    struct Content;
    Content *mContent = nullptr;
};
}
