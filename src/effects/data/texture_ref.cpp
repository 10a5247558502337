#include "effects/data/texture_ref.h"

#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"

#include <algorithm>

namespace Kovra
{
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

static void TransferFields(RecordFields &fields, const TextureFrame &frame)
{
    fields(frame.mLeft, frame.mTop, frame.mRight, frame.mBottom, frame.mStart);
}

void TransferTextureRef(RecordFields &fields, const TextureRef &texture, const char *name)
{
    const u32 version = fields.Value(2u);
    if (version != 1 && version != 2)
    {
        return;
    }
    fields.Text(
        name, [&](const char *stored) { fields.Set(texture.mTexture, GetTextureIndex(HashNameNoExtension(stored))); });
    fields(texture.mBlendMode);
    fields.If(fields.Value(1u) == 1, texture.mFrames); // frames of another version are left out
    fields(texture.mFrameRate, texture.mLoops, texture.mIsTimed, texture.mCrossfades);
    fields.If(version >= 2, texture.mStartsAnywhere);
}
}
