#include "data/data_set.h"

#include "core/threads/parallel_for.h"
#include "resources/textures/texture_table.h"

#include <utility>
#include <vector>

namespace Kovra
{
#define X(function) void function(DataSet &data);
#define BESIDE(function) X(function)
#include "data/contents.inc"
#undef BESIDE
#undef X

namespace
{
struct Content
{
    void (*mAdd)(DataSet &data);
    bool mRunsBeside = false;
    DataSet mData = {};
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

void AddAllContents(DataSet &data)
{
    InitTextureTable(); // objects that are written hold their textures by index
    Content contents[] = {
#define X(function) {function},
#define BESIDE(function) {function, true},
#include "data/contents.inc"
#undef BESIDE
#undef X
    };
    std::vector<Content *> beside;
    for (Content &content : contents)
    {
        if (content.mRunsBeside)
        {
            beside.push_back(&content);
        }
    }
    ParallelForJob job(static_cast<u32>(beside.size()), 1, AddBeside, beside.data());
    SubmitJob(&job);
    for (Content &content : contents)
    {
        if (!content.mRunsBeside)
        {
            content.mAdd(content.mData);
        }
    }
    WaitJob(&job);
    for (Content &content : contents)
    {
        data.Append(std::move(content.mData));
    }
    ReleaseAllTextures();
}
}
