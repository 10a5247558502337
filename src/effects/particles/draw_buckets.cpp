#include "effects/particles/draw_buckets.h"

#include "effects/particles/element_instance.h"
#include "effects/runtime/effect_frame.h"
#include "render/particles/particle_drawing.h"

#include <algorithm>
#include <functional>

namespace Kovra
{
static constexpr u32 kSceneCapacity = 2048;
static constexpr u32 kOtherCapacity = 128;
static constexpr u32 kBucketCount = 5;

namespace
{
struct BucketItem
{
    ElementInstance *mElement;
    u64 mKey;
};

struct DrawBucket
{
    BucketItem *mItems;
    u32 mCapacity;
    u32 mCount = 0; // any worker; may exceed the capacity
};

// In the order in which they are drawn.
enum class SortMode : u64
{
    Refracting = 3,
    Opaque = 2,
    Ahead = 1,
    Ordinary = 0,
};
constexpr u32 kModeShift = 62;
}

static BucketItem sSceneItems[kSceneCapacity];
static BucketItem sOtherItems[kBucketCount - 1][kOtherCapacity];
static DrawBucket sBuckets[kBucketCount] = {{sSceneItems, kSceneCapacity},
                                            {sOtherItems[0], kOtherCapacity},
                                            {sOtherItems[1], kOtherCapacity},
                                            {sOtherItems[2], kOtherCapacity},
                                            {sOtherItems[3], kOtherCapacity}};

void AddToDrawBucket(EffectBucket bucket, ElementInstance &element, u32 elementIndex)
{
    DrawBucket &list = sBuckets[u32(bucket)];
    const u32 place = __atomic_fetch_add(&list.mCount, 1, __ATOMIC_RELAXED);
    if (place < list.mCapacity)
    {
        list.mItems[place] = {&element, element.GetSortKey(elementIndex)};
    }
}

static SortMode GetSortMode(BlendMode blend, bool isAhead)
{
    return isAhead && blend != BlendMode::Off ? SortMode::Ahead
           : blend == kRefractingBlend        ? SortMode::Refracting
           : blend == BlendMode::Off          ? SortMode::Opaque
                                              : SortMode::Ordinary;
}

u64 ComputeSortKey(const Vector3 &position, BlendMode blend, bool isAhead, u32 elementIndex)
{
    constexpr f32 kFarthest = 10000;
    const f32 distance = Length3(position - gEffectFrame.mViews[0].mPosition);
    const u64 depth = distance > 0 ? u64(std::min(distance, kFarthest) / kFarthest * 4194303) : 0;
    return u64(GetSortMode(blend, isAhead)) << kModeShift | depth << 8 | (255 - std::min(elementIndex, 255u));
}

void DrawBucketElements(EffectBucket bucket)
{
    DrawBucket &list = sBuckets[u32(bucket)];
    BucketItem *const end = list.mItems + std::min(list.mCount, list.mCapacity);
    list.mCount = 0;
    if (end == list.mItems)
    {
        return;
    }
    std::sort(list.mItems,
              end,
              [](const BucketItem &a, const BucketItem &b)
              { return a.mKey != b.mKey ? a.mKey > b.mKey : std::less<>()(a.mElement, b.mElement); });
    BucketItem *const ordinary = std::find_if(
        list.mItems, end, [](const BucketItem &item) { return item.mKey >> kModeShift != u64(SortMode::Refracting); });

    BeginParticleDraw(bucket == EffectBucket::Far, false);
    std::for_each(ordinary, end, [](const BucketItem &item) { item.mElement->Draw(); });
    EndParticleDraw();
    if (ordinary != list.mItems)
    {
        BeginParticleDraw(bucket == EffectBucket::Far, true);
        std::for_each(list.mItems, ordinary, [](const BucketItem &item) { item.mElement->Draw(); });
        EndParticleDraw();
    }
}

void ClearDrawBuckets()
{
    for (DrawBucket &list : sBuckets)
    {
        list.mCount = 0;
    }
}
}
