#include "resources/files/data_file.h"

#include "core/cipher/cipher_keys.h"
#include "core/streams/buffered_stream.h"
#include "core/threads/lock.h"
#include "platform/files/files.h"
#include "resources/files/content_packs.h"
#include "resources/files/data_stream.h"
#include "resources/files/digest.h"
#include "resources/files/file_content.h"
#include "resources/files/uncounted_file.h"

#include <algorithm>
#include <cstdio>
#include <new>

namespace Kovra
{
namespace
{
constexpr i32 kMostFiles = 12;
constexpr u32 kNoText = 0x00FFFF00;

/// A reader's view of an open file.
class DataFileStream final : public BufferedStream
{
public:
    /// digest: null for none.
    DataFileStream(i32 handle, FileContent &content, Md5Context *digest)
        : BufferedStream(mBytes), mHandle(handle), mContent(content), mDigest(digest)
    {
    }

    i32 GetFileHandle() const override { return mHandle; }

    /// Brings the digest up to the stream's position. Small reads only move that.
    void UpdateDigest();

protected:
    u32 Fetch(u32 size, void *destination) override { return mContent.Fetch(size, static_cast<u8 *>(destination)); }
    bool SkipSource(u32 size) override;
    u32 GetSourceLeft() const override { return mContent.IsReady() ? mContent.GetLeft() : 0; }
    u32 ReadMore(u32 size, void *destination) override;
    u32 SkipMore(u32 size) override;
    u32 PeekMore() override;

private:
    i32 mHandle;
    FileContent &mContent;
    Md5Context *mDigest;
    const u8 *mDigested = nullptr; // the window's bytes before it are in the digest
    u8 mBytes[kUsualBuffer];
};

struct DataFile
{
    DataFile(i32 handle, bool wantsDigest)
        : mHandle(handle), mWantsDigest(wantsDigest), mStream(handle, mContent, wantsDigest ? &mDigest : nullptr)
    {
        Md5Init(mDigest);
    }

    bool Seek(u32 position);

    i32 mHandle;
    bool mWantsDigest;
    Md5Context mDigest;
    char mPath[256];
    FileContent mContent;
    DataFileStream mStream;
};

// Files are made in place, so that opening one takes no memory.
alignas(DataFile) u8 sMemory[kMostFiles][sizeof(DataFile)];
DataFile *sFiles[kMostFiles]; // null: the handle is free

ReentrantLock sLock;                                                   // the free handles
i32 sFreeHandles[kMostFiles] = {11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0}; // the last one is the next to be taken
i32 sFreeCount = kMostFiles;
}

void DataFileStream::UpdateDigest()
{
    if (mDigest && mDigested != mCursor)
    {
        Md5Update(*mDigest, mDigested, static_cast<u32>(mCursor - mDigested));
        mDigested = mCursor;
    }
}

u32 DataFileStream::ReadMore(u32 size, void *destination)
{
    UpdateDigest();
    const u32 done = BufferedStream::ReadMore(size, destination);
    if (mDigest)
    {
        Md5Update(*mDigest, destination, done);
    }
    mDigested = mCursor;
    return done;
}

u32 DataFileStream::SkipMore(u32 size)
{
    if (!mDigest)
    {
        return BufferedStream::SkipMore(size);
    }
    if (size > GetBytesLeft())
    {
        return 0;
    }
    u8 skipped[1024];
    for (u32 left = size; left > 0;)
    {
        const u32 piece = std::min<u32>(left, sizeof(skipped));
        if (Read(piece, skipped) != piece)
        {
            return 0;
        }
        left -= piece;
    }
    return size;
}

bool DataFileStream::SkipSource(u32 size)
{
    if (mContent.IsPacked())
    {
        return BufferedStream::SkipSource(size);
    }
    mContent.Skip(size);
    return true;
}

u32 DataFileStream::PeekMore()
{
    UpdateDigest();
    const u32 word = BufferedStream::PeekMore();
    mDigested = mCursor;
    return word;
}

bool DataFile::Seek(u32 position)
{
    if (position >= mContent.GetSize() || !mContent.IsReady())
    {
        return false;
    }
    if (mWantsDigest || position < mStream.GetPosition() || mStream.GetBytesLeft() == 0)
    {
        mStream.UpdateDigest();
        if (!mContent.Rewind())
        {
            return false;
        }
        const char *failure = mStream.GetFailure();
        mStream.~DataFileStream();
        new (&mStream) DataFileStream(mHandle, mContent, mWantsDigest ? &mDigest : nullptr);
        mStream.mFailure = failure;
    }
    const u32 distance = position - mStream.GetPosition();
    return distance == 0 || mStream.Skip(distance) == distance;
}

static i32 TakeHandle()
{
    const ScopedLock lock(sLock);
    return sFreeCount > 0 ? sFreeHandles[--sFreeCount] : kNoDataFile;
}

static void FreeHandle(i32 handle)
{
    sFiles[handle]->~DataFile();
    const ScopedLock lock(sLock);
    sFiles[handle] = nullptr;
    sFreeHandles[sFreeCount++] = handle;
}

/// Returns null if there is no such open file.
static DataFile *FindDataFile(i32 handle)
{
    return handle >= 0 && handle < kMostFiles ? sFiles[handle] : nullptr;
}

i32 OpenDataFile(const char *path, bool wantsDigest)
{
    char packPath[kLongestPath];
    const i32 handle = path && ResolveDlcPath(path, packPath, sizeof(packPath)) ? TakeHandle() : kNoDataFile;
    if (handle == kNoDataFile)
    {
        return kNoDataFile;
    }
    DataFile *file = new (sMemory[handle]) DataFile(handle, wantsDigest);
    std::snprintf(file->mPath, sizeof(file->mPath), "%s", path);
    sFiles[handle] = file;
    if (!file->mContent.Open(packPath))
    {
        FreeHandle(handle);
        return kNoDataFile;
    }
    return handle;
}

void CloseDataFile(i32 handle, u8 *digest)
{
    DataFile *file = FindDataFile(handle);
    if (!file)
    {
        return;
    }
    if (digest && file->mWantsDigest)
    {
        file->mStream.UpdateDigest();
        Md5Final(file->mDigest, digest);
    }
    FreeHandle(handle);
}

bool ReadDataFile(i32 handle, void *destination, u32 length)
{
    DataFile *file = FindDataFile(handle);
    return file && length > 0 && file->mStream.Read(length, destination) == length;
}

bool SkipDataFile(i32 handle, u32 length)
{
    DataFile *file = FindDataFile(handle);
    return file && (length == 0 || file->mStream.Skip(length) == length);
}

bool SeekDataFile(i32 handle, u32 position)
{
    DataFile *file = FindDataFile(handle);
    return file && file->Seek(position);
}

u32 ReadDataFileLine(i32 handle, char *destination, u32 capacity)
{
    u32 count = 0;
    char character;
    while (count + 1 < capacity && ReadDataFile(handle, &character, 1) && character != '\0' && character != '\n')
    {
        if (character != '\r')
        {
            destination[count++] = character;
        }
    }
    if (capacity > 0)
    {
        destination[count] = '\0';
    }
    return count;
}

const char *ReadDataFileString(i32 handle, u32 *outCharacters, u32 *outWords)
{
    static thread_local char sText[512];
    u32 count = 0;
    u32 words = 0;
    bool isText = true;
    for (bool isOpen = true; isOpen;)
    {
        u32 word = 0; // where the file ends, the text ends too
        isOpen = ReadDataFile(handle, &word, 4);
        words += isOpen;
        isText = words != 1 || word != kNoText;
        for (u32 index = 0; isOpen && index < 4; ++index, word >>= 8)
        {
            isOpen = (word & 0xFF) != 0;
            if (isOpen && count < sizeof(sText) - 1)
            {
                sText[count++] = static_cast<char>(word);
            }
        }
    }
    sText[count] = '\0';
    if (outCharacters)
    {
        *outCharacters = count;
    }
    if (outWords)
    {
        *outWords = words;
    }
    return isText ? sText : nullptr;
}

bool StartThreadedFileRead(i32 handle)
{
    DataFile *file = FindDataFile(handle);
    return file && file->mContent.StartPreload();
}

u32 GetDataFilePosition(i32 handle)
{
    const DataFile *file = FindDataFile(handle);
    return file ? file->mStream.GetPosition() : 0;
}

u32 GetDataFileSize(i32 handle)
{
    const DataFile *file = FindDataFile(handle);
    return file ? file->mContent.GetSize() : 0;
}

const char *GetDataFilePath(i32 handle)
{
    const DataFile *file = FindDataFile(handle & 0xFFFFFF);
    return file ? file->mPath : "";
}

bool FileExists(const char *path)
{
    char packPath[kLongestPath];
    return ResolveDlcPath(path, packPath, sizeof(packPath)) && PathExists(packPath);
}

void InitDataFiles()
{
    CloseAllDataFiles();
    LoadCipherKeys("Keys.ini");
}

void CloseAllDataFiles()
{
    for (i32 handle = 0; handle < kMostFiles; ++handle)
    {
        CloseDataFile(handle);
    }
}

Stream *OpenDataStream(const char *path, bool wantsDigest)
{
    DataFile *file = FindDataFile(OpenDataFile(path, wantsDigest));
    return file ? &file->mStream : nullptr;
}

void CloseDataStream(Stream *stream, u8 *outDigest)
{
    if (stream)
    {
        CloseDataFile(stream->GetFileHandle(), outDigest);
    }
}

struct UncountedFile::Content
{
    DataFile mFile{kNoDataFile, false};
};

Stream *UncountedFile::Open(const char *path)
{
    Close();
    char packPath[kLongestPath];
    mContent = ResolveDlcPath(path, packPath, sizeof(packPath)) ? new (std::nothrow) Content : nullptr;
    if (!mContent || !mContent->mFile.mContent.Open(packPath))
    {
        Close();
        return nullptr;
    }
    return &mContent->mFile.mStream;
}

bool UncountedFile::Seek(u32 position)
{
    return mContent && mContent->mFile.Seek(position);
}

void UncountedFile::Close()
{
    delete mContent;
    mContent = nullptr;
}
}
