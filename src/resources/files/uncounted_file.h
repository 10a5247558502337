#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// A data file that is none of the 12 of data_file.h: for readers that keep many open for long, and must not keep
/// anything from being loaded. It belongs to one thread at a time.
class UncountedFile
{
public:
    UncountedFile() = default;
    ~UncountedFile() { Close(); }
    UncountedFile(const UncountedFile &) = delete;
    UncountedFile &operator=(const UncountedFile &) = delete;

    /// As OpenDataStream. The stream lives until the file is closed.
    [[nodiscard]] Stream *Open(const char *path);

    /// As SeekDataFile.
    [[nodiscard]] bool Seek(u32 position);

    void Close();

private:
    struct Content;
    Content *mContent = nullptr;
};
}
