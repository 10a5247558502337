#include "resources/files/file_content.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
FileContent::~FileContent()
{
    mPreload.Stop();
    mZlb.End();
    CloseFile(mFile);
}

bool FileContent::Open(const char *path)
{
    u64 size = 0;
    mFile = OpenFileToRead(path, size);
    if (mFile == kNoFile || size == 0 || size > ~0u)
    {
        return false;
    }
    mFileSize = static_cast<u32>(size);
    u8 magic[kMagicSize] = {};
    if (mFileSize >= kMagicSize && !ReadStored(0, magic, kMagicSize))
    {
        return false;
    }
    if (HasMagic(magic, DataFileMode::Cmp))
    {
        mMode = DataFileMode::Cmp;
    }
    else if (HasMagic(magic, DataFileMode::Zlb))
    {
        mMode = DataFileMode::Zlb;
    }
    return Rewind();
}

bool FileContent::ReadStored(u32 position, void *destination, u32 size) const
{
    if (!mPreload.IsStarted())
    {
        return ReadFileAt(mFile, position, destination, size);
    }
    std::memcpy(destination, mPreload.GetData() + position, size);
    return true;
}

template <class Header, class Decoder>
bool FileContent::StartDecoder(Decoder &decoder)
{
    constexpr u32 kStart = kMagicSize + sizeof(Header);
    Header header;
    if (mFileSize < kStart || !ReadStored(kMagicSize, &header, sizeof(header)))
    {
        return false;
    }
    mFilePosition = kStart;
    mPackedLeft = header.mCompressedSize;
    mSize = mLeft = header.mSize;
    return mSize > 0 && mPackedLeft <= mFileSize - kStart && decoder.Start(header, *this);
}

bool FileContent::Rewind()
{
    switch (mMode)
    {
    case DataFileMode::Cmp:
        return StartDecoder<CmpHeader>(mCmp);
    case DataFileMode::Zlb:
        return StartDecoder<ZlbHeader>(mZlb);
    case DataFileMode::Plain:
        break;
    }
    mFilePosition = 0;
    mSize = mLeft = mFileSize;
    return true;
}

Span<const u8> FileContent::NextPiece()
{
    const u32 size = std::min<u32>(mPackedLeft, sizeof(mPacked));
    if (size == 0 || !ReadStored(mFilePosition, mPacked, size))
    {
        return {};
    }
    mFilePosition += size;
    mPackedLeft -= size;
    return {mPacked, size};
}

u32 FileContent::Fetch(u32 size, u8 *destination)
{
    u32 done = 0;
    switch (mMode)
    {
    case DataFileMode::Cmp:
        done = mCmp.Read(destination, size);
        break;
    case DataFileMode::Zlb:
        done = mZlb.Read(destination, size);
        break;
    case DataFileMode::Plain:
        done = ReadStored(mFilePosition, destination, size) ? size : 0;
        mFilePosition += done;
        break;
    }
    mLeft -= done;
    return done;
}

void FileContent::Skip(u32 size)
{
    mFilePosition += size;
    mLeft -= size;
}
}
