#pragma once

#include "platform/files/files.h"
#include "resources/files/decoders.h"
#include "resources/files/file_preload.h"

namespace Kovra
{
/// Reads the uncompressed content of a file, from start to end.
class FileContent final : private CompressedSource
{
public:
    FileContent() = default;
    ~FileContent();
    FileContent(const FileContent &) = delete;
    FileContent &operator=(const FileContent &) = delete;

    /// Returns false if the file is missing or empty, or if its sizes are invalid.
    [[nodiscard]] bool Open(const char *path);

    /// Goes back to the first byte.
    [[nodiscard]] bool Rewind();

    /// Reads the next bytes and returns their number. Fewer than `size` means that the file is damaged.
    u32 Fetch(u32 size, u8 *destination);

    /// Skips the next bytes of an uncompressed file.
    void Skip(u32 size);

    /// Starts reading the whole stored file into memory. IsReady returns false until that is complete.
    [[nodiscard]] bool StartPreload() { return !mPreload.IsStarted() && mPreload.Start(mFile, mFileSize); }
    bool IsReady() const { return !mPreload.IsStarted() || mPreload.IsWhole(); }

    u32 GetLeft() const { return mLeft; }
    u32 GetSize() const { return mSize; }
    bool IsPacked() const { return mMode != DataFileMode::Plain; }

private:
    Span<const u8> NextPiece() override;
    bool ReadStored(u32 position, void *destination, u32 size) const;

    template <class Header, class Decoder>
    bool StartDecoder(Decoder &decoder);

    i32 mFile = kNoFile;
    u32 mFileSize = 0;
    u32 mFilePosition = 0; // of the next byte to read
    u32 mPackedLeft = 0;   // compressed bytes left from there on
    DataFileMode mMode = DataFileMode::Plain;
    u32 mSize = 0;
    u32 mLeft = 0;
    FilePreload mPreload;
    CmpDecoder mCmp;
    ZlbDecoder mZlb;
    u8 mPacked[32 * 1024];
};
}
