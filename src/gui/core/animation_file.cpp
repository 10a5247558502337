#include "core/console/print.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/threads/main_thread.h"
#include "gui/core/animation.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
/// Skips a tree that only the authoring tool uses.
static void SkipToolTree(Stream &stream)
{
    const RecordScope scope(stream);
    if (ReadStreamU32(stream) != 0)
    {
        stream.Fail("a tree of another version");
    }
    ReadStreamString(stream, nullptr, 0);
    u32 children = ReadStreamCount(stream, 16);
    SkipStreamBytes(stream, ReadStreamCount(stream, 4) * 4);
    for (; children > 0 && !stream.HasFailed(); --children)
    {
        SkipToolTree(stream);
    }
}

/// Keeps the first animation if several have the same name.
static void ReadNamedAnimation(Stream &stream)
{
    char name[256];
    ReadStreamString(stream, name, sizeof(name));
    GUIAnimation *animation = new GUIAnimation;
    animation->mNameHash = HashName(name);
    RecordFields fields(stream, true);
    const bool isLegacy = TransferGUIAnimation(fields, *animation);
    if (stream.HasFailed())
    {
        ConsolePrint(u"%s: animation '%s' is left out: %s", GetChunkFileName(), name, stream.GetFailure());
        delete animation;
    }
    else if (RegisterGUIAnimation(animation))
    {
        SetLegacyAnimationMode(isLegacy);
    }
}

bool ReadAnimationsChunk(const ChunkHeader &header, Stream &stream)
{
    CheckMainThread();
    if (header.mVersion > 1)
    {
        return false;
    }
    constexpr u32 kLeastSize = 32;
    for (u32 count = ReadStreamCount(stream, kLeastSize); count > 0 && !stream.HasFailed(); --count)
    {
        ReadNamedAnimation(stream);
    }
    if (header.mVersion == 1)
    {
        SkipToolTree(stream);
    }
    return !stream.HasFailed();
}

void WriteAnimationsChunk(Stream &stream, Span<const NamedAnimation> animations)
{
    BeginChunk(stream, ChunkCode("UIAN"), 0, 0);
    WriteStreamU32(stream, animations.mCount);
    RecordFields fields(stream, false);
    for (const NamedAnimation &named : animations)
    {
        WriteStreamString(stream, named.mName);
        TransferGUIAnimation(fields, *named.mAnimation);
    }
    EndChunk(stream);
}
}
