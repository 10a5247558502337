/*
 * Turns what a view sees into streaming priorities. Registered sources are asked in turn for each
 * view; they can rate a box by its distance and direction, and pass the result on for a material,
 * whose textures then get it multiplied by their weights.
 */
#include "resources/textures/streaming.h"
#include "resources/textures/streaming_store.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Weights of a material's ten textures. The seventh isn't streamed.
static constexpr u32 kMaterialTextures = 10;
static constexpr u32 kWeights[kMaterialTextures] = {3, 2, 1, 4, 1, 1, 0, 1, 2, 2};

static void (*sSources[static_cast<u32>(StreamingSource::Count)])(const StreamingView &view);
static const i32 *(*sFindMaterialTextures)(NameHash material, bool useRemap);

void SetStreamingSource(StreamingSource source, void (*request)(const StreamingView &view))
{
    sSources[static_cast<u32>(source)] = request;
}

void AskStreamingSources(const StreamingView &view)
{
    for (const auto request : sSources)
    {
        if (request)
        {
            request(view);
        }
    }
}

void SetMaterialTextureFinder(const i32 *(*find)(NameHash material, bool useRemap))
{
    sFindMaterialTextures = find;
}

void RequestMaterialStreaming(NameHash material, u32 priority, bool useRemap)
{
    // Without a finder, or for a material it doesn't know, `textures` is null and the loop doesn't
    // run.
    const i32 *textures = sFindMaterialTextures ? sFindMaterialTextures(material, useRemap) : nullptr;
    for (u32 slot = 0; textures && slot < kMaterialTextures; ++slot)
    {
        if (kWeights[slot] != 0)
        {
            RaiseStreamPriority(textures[slot], priority * kWeights[slot]);
        }
    }
}

f32 GetStreamingRange(const StreamingView &view)
{
    constexpr f32 kRange = 30;
    return kRange * std::max(view.mZoom, 1.0f);
}

u32 GetStreamingPriority(const StreamingView &view, const Bounds &box)
{
    // The most that the formula below can approach: 2 * 1 * 10000.
    constexpr u32 kInside = 20000;
    constexpr f32 kScale = 10000;
    const auto clamp = [](f32 value, const Bounds::Range &range)
    { return std::max(range.mMin, std::min(value, range.mMax)); };
    const Vector3 &eye = view.mPosition;
    // From the eye to the nearest point of the box, which is zero inside it.
    const Vector3 offset = Vector3{clamp(eye.x, box.x), clamp(eye.y, box.y), clamp(eye.z, box.z)} - eye;
    const f32 distance = Length3(offset);
    const f32 range = GetStreamingRange(view);
    // Written as a negation so that a distance that isn't a number also gives 0.
    if (!(distance <= range))
    {
        return 0;
    }
    if (distance <= 0.01f)
    {
        return kInside;
    }
    const f32 ahead = std::max(Dot3(offset, view.mForward) / distance + 1, 0.0f); // 2 straight ahead, 0 behind
    // At half the range this is 0.75, so a box straight ahead gets 2 * 0.75 * 10000 = 15000, and
    // one exactly sideways 7500.
    const f32 nearness = 1 - distance * distance / (range * range);
    return static_cast<u32>(std::lrint(ahead * nearness * kScale));
}
}
