#include "effects/data/texture_ref.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kNewestVersion = 2;
static constexpr u32 kFrameListVersion = 1;
static constexpr u32 kMaxNameLength = 260;

static FrameChoice ChooseTimedFrames(const TextureRef &texture, f32 seconds, u32 start)
{
    const u32 count = texture.mFrames.GetCount();
    const f32 x = std::clamp(texture.mFrameRate * seconds, 0.0f, 1e6f);
    const u32 passed = u32(x);
    const u32 current = texture.mLoops ? (start % count + passed) % count : std::min(passed, count - 1);
    if (!texture.mCrossfades)
    {
        return {texture.mFrames[current], texture.mFrames[current]};
    }
    const u32 next = texture.mLoops ? (current + 1) % count : std::min(passed + 1, count - 1);
    return {texture.mFrames[current], texture.mFrames[next], 1 - (x - f32(passed))};
}

static FrameChoice ChooseFramesByStart(const TextureRef &texture, f32 age)
{
    const DynamicArray<TextureFrame> &frames = texture.mFrames;
    u32 last = frames.GetCount() - 1;
    if (!texture.mCrossfades)
    {
        while (last > 0 && !(frames[last].mStart <= age))
        {
            --last;
        }
        return {frames[last], frames[last]};
    }
    if (age >= frames[last].mStart)
    {
        return {frames[last], frames[last]};
    }
    while (last > 0 && !(frames[last - 1].mStart < age))
    {
        --last;
    }
    if (last == 0)
    {
        return {frames[0], frames[0], 1};
    }
    const f32 start = frames[last - 1].mStart, end = frames[last].mStart;
    return {frames[last - 1], frames[last], (end - age) / (end - start)};
}

FrameChoice ChooseTextureFrames(const TextureRef &texture, f32 age, f32 lifetime, u32 start)
{
    if (texture.mFrames.IsEmpty())
    {
        return {};
    }
    return texture.mIsTimed ? ChooseTimedFrames(texture, age * lifetime, texture.mStartsAnywhere ? start : 0)
                            : ChooseFramesByStart(texture, age);
}

static void ReadFrames(TextureRef &texture, Stream &stream)
{
    if (ReadStreamU32(stream) != kFrameListVersion)
    {
        return;
    }
    const u32 count = ReadStreamCount(stream, sizeof(TextureFrame));
    if (!texture.mFrames.ReserveArray(count))
    {
        return stream.Fail("no memory for the frames of a texture");
    }
    for (u32 i = 0; i < count; ++i)
    {
        TextureFrame frame;
        for (f32 *value : {&frame.mLeft, &frame.mTop, &frame.mRight, &frame.mBottom, &frame.mStart})
        {
            *value = ReadStreamFiniteF32(stream);
        }
        texture.mFrames.AppendToArray(frame);
    }
}

void ReadTextureRef(TextureRef &texture, Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version != 1 && version != kNewestVersion)
    {
        return;
    }
    char name[kMaxNameLength];
    ReadStreamString(stream, name, sizeof(name));
    texture.mTexture = GetTextureIndex(HashNameNoExtension(name));
    texture.mBlendMode = BlendMode(ReadStreamU32(stream));
    ReadFrames(texture, stream);
    texture.mFrameRate = ReadStreamFiniteF32(stream);
    texture.mLoops = ReadStreamBool(stream);
    texture.mIsTimed = ReadStreamBool(stream);
    texture.mCrossfades = ReadStreamBool(stream);
    texture.mStartsAnywhere = version >= 2 && ReadStreamBool(stream);
}

void WriteTextureRef(const TextureRef &texture, const char *name, Stream &stream)
{
    WriteStreamU32(stream, kNewestVersion);
    WriteStreamString(stream, name);
    WriteStreamU32(stream, u32(texture.mBlendMode));
    WriteStreamU32(stream, kFrameListVersion);
    WriteStreamU32(stream, texture.mFrames.GetCount());
    for (const TextureFrame &frame : texture.mFrames)
    {
        for (const f32 value : {frame.mLeft, frame.mTop, frame.mRight, frame.mBottom, frame.mStart})
        {
            WriteStreamF32(stream, value);
        }
    }
    WriteStreamF32(stream, texture.mFrameRate);
    WriteStreamBool(stream, texture.mLoops);
    WriteStreamBool(stream, texture.mIsTimed);
    WriteStreamBool(stream, texture.mCrossfades);
    WriteStreamBool(stream, texture.mStartsAnywhere);
}
}
