#include "data/data_set.h"

#include "core/streams/memory_stream.h"
#include "core/threads/parallel_for.h"
#include "platform/system/process.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/textures/texture_table.h"

#include <cstdio>
#include <utility>
#include <vector>

namespace Kovra
{
#define X(function) void function(DataSet &data);
#define BESIDE(function) X(function)
#define APART(function) X(function)
#include "data/contents.inc"
#undef APART
#undef BESIDE
#undef X

namespace
{
enum class Runs : u8
{
    InTurn, // on the main thread
    Beside, // on any thread
    Apart,  // in a process of its own
};

struct Content
{
    const char *mName;
    void (*mAdd)(DataSet &data);
    Runs mRuns;
    DataSet mData = {};
    // Used only if it runs apart
    i32 mProcess = 0;
    std::FILE *mFile = nullptr; // receives the data that the process adds
};
}

static void AddBeside(u32 start, u32 count, u32, void *userData)
{
    for (u32 i = start; i < start + count; ++i)
    {
        Content &content = *static_cast<Content **>(userData)[i];
        content.mAdd(content.mData);
    }
}

static void StartApart(Content &content)
{
    content.mFile = std::tmpfile();
    content.mProcess = content.mFile ? ForkProcess() : -1;
    if (content.mProcess != 0)
    {
        return;
    }
    InitTaskSystem();
    InitTextureTable();
    content.mAdd(content.mData);
    MemoryStream stream;
    content.mData.Write(stream);
    const Span<const u8> added = stream.GetData();
    const bool isWritten = std::fwrite(added.mData, 1, added.mCount, content.mFile) == added.mCount;
    EndProcess(isWritten && !stream.HasFailed() ? 0 : 1);
}

static bool TakeApart(Content &content)
{
    if (content.mProcess < 0 || !WaitForProcess(content.mProcess))
    {
        return false;
    }
    std::vector<u8> added(static_cast<size_t>(std::ftell(content.mFile))); // the processes share its position
    std::rewind(content.mFile);
    const bool isRead = std::fread(added.data(), 1, added.size(), content.mFile) == added.size();
    std::fclose(content.mFile);
    MemoryStream stream(added.data(), static_cast<u32>(added.size()));
    return isRead && content.mData.Read(stream);
}

void AddAllContents(DataSet &data)
{
    Content contents[] = {
#define X(function) {#function, function, Runs::InTurn},
#define BESIDE(function) {#function, function, Runs::Beside},
#define APART(function) {#function, function, Runs::Apart},
#include "data/contents.inc"
#undef APART
#undef BESIDE
#undef X
    };
    std::vector<Content *> beside;
    for (Content &content : contents)
    {
        if (content.mRuns == Runs::Apart)
        {
            StartApart(content);
        }
        else if (content.mRuns == Runs::Beside)
        {
            beside.push_back(&content);
        }
    }
    InitTaskSystem();
    InitTextureTable(); // objects store their textures by index
    ParallelForJob job(static_cast<u32>(beside.size()), 1, AddBeside, beside.data());
    SubmitJob(&job);
    for (Content &content : contents)
    {
        if (content.mRuns == Runs::InTurn)
        {
            content.mAdd(content.mData);
        }
    }
    WaitJob(&job);
    for (Content &content : contents)
    {
        if (content.mRuns == Runs::Apart && !TakeApart(content))
        {
            content.mData.File(content.mName).Fail("its process has failed");
        }
        data.Append(std::move(content.mData));
    }
    ReleaseAllTextures();
    ShutdownTaskSystem();
}
}
