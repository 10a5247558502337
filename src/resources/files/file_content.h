#pragma once

#include "platform/files/files.h"
#include "resources/files/decoders.h"
#include "resources/files/file_preload.h"

namespace Kovra
{
/// The content of an open file, from its start to its end.
class FileContent final : private CompressedSource
{
public:
    FileContent() = default;
    ~FileContent();
    FileContent(const FileContent &) = delete;
    FileContent &operator=(const FileContent &) = delete;

    /// False when there is no such file, when it is empty, and when its sizes can't be right.
    [[nodiscard]] bool Open(const char *path);

    /// Back to the first byte.
    [[nodiscard]] bool Rewind();

    /// The next bytes. Fewer than `size`: the file is damaged.
    u32 Fetch(u32 size, u8 *destination);

    /// Leaves out the next bytes of a plain file.
    void Skip(u32 size);

    /// The file itself then comes from memory. It isn't ready until all of it is there.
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
    u32 mPackedLeft = 0;   // from there on
    DataFileMode mMode = DataFileMode::Plain;
    u32 mSize = 0;
    u32 mLeft = 0;
    FilePreload mPreload;
    CmpDecoder mCmp;
    ZlbDecoder mZlb;
    u8 mPacked[32 * 1024];
};
}
