#include "render/models/draw_list.h"

#include "core/containers/dynamic_array.h"
#include "render/core/view.h"
#include "render/models/model_drawing.h"
#include "render/models/model_instance.h"
#include "render/models/model_streaming.h"
#include "render/world/instanced_meshes.h"

#include <algorithm>

namespace Kovra
{
static constexpr u64 kTranslucentKey = u64(1) << 63;

static DynamicArray<DrawItem> sItems;
static bool sIsOpen = false;
static bool sIsLate = false;
static DrawHook *sHookStack = nullptr;
static DrawHook *sHooks = nullptr;

bool IsDrawListOpen()
{
    return sIsOpen;
}

bool IsDrawingTranslucentModels()
{
    return sIsLate;
}

TranslucentModelScope::TranslucentModelScope()
{
    sIsLate = true;
}

TranslucentModelScope::~TranslucentModelScope()
{
    sIsLate = false;
}

Span<const DrawItem> GetDrawItems()
{
    return sItems;
}

DrawHook::~DrawHook()
{
    for (DrawHook **link = &sHooks; mIsQueued && *link; link = &(*link)->mNext)
    {
        if (*link == this)
        {
            *link = mNext;
            break;
        }
    }
}

void PushDrawHook(DrawHook &hook)
{
    if (!hook.mIsOnStack)
    {
        hook.mIsOnStack = true;
        hook.mBelow = sHookStack;
        sHookStack = &hook;
    }
    if (!hook.mIsQueued)
    {
        hook.mIsQueued = true;
        hook.mNext = sHooks;
        sHooks = &hook;
    }
}

DrawHook *PopDrawHook()
{
    DrawHook *top = sHookStack;
    if (top)
    {
        sHookStack = top->mBelow;
        top->mBelow = nullptr;
        top->mIsOnStack = false;
    }
    return top;
}

/// Sorts the farthest first.
static u64 MakeTranslucentKey(const Vector3 &position)
{
    constexpr f32 kFarthest = 2000000;
    const f32 distance = std::min(Length3(position - GetCurrentView().mPosition), kFarthest);
    return kTranslucentKey | (0x7fffffffu - static_cast<u32>(distance * 1000 + 0.5f));
}

static bool IsTranslucent(const ModelInstance &instance)
{
    return instance.GetUserWord() != 1 ||
           AnyModelMaterial(*instance.GetPart(0), IsTranslucentMaterialHash, instance.mUsesRemap);
}

void SubmitDrawItem(ModelInstance &instance, u32 viewMask, u32 drawFlags)
{
    const ModelResource *model = instance.GetPart(0);
    if (!sIsOpen || !model || !(viewMask & GetViewMask()) || (sHookStack && sHookStack->TakeInstance(instance)))
    {
        return;
    }
    DrawItem item = {.mInstance = &instance,
                     .mKind = model->mIsSkinned ? DrawItem::Skinned : DrawItem::Rigid,
                     .mDrawFlags = drawFlags};
    item.mKey =
        IsTranslucent(instance) ? MakeTranslucentKey(instance.GetPosition()) : u64(item.mKind) << 32 | model->mId;
    sItems.GrowAndAppend(item);
}

void ForgetDrawnInstance(const ModelInstance &instance)
{
    for (DrawItem &item : sItems)
    {
        item.mInstance = item.mInstance == &instance ? nullptr : item.mInstance;
    }
}

void ResetDrawListPass()
{
    sItems.TruncateArray(0);
    sIsOpen = true;
    sIsLate = false;
}

void CallOpaqueHooks()
{
    for (DrawHook *hook = sHooks; hook; hook = hook->mNext)
    {
        hook->OnOpaqueDrawn();
    }
}

/// Bends plants aside where models with a skin walk through them.
static void PushPlants()
{
    constexpr f32 kRadius = 0.4f; // metres
    constexpr f32 kStrength = 60;
    constexpr f32 kFarthest = 25;
    for (const DrawItem &item : sItems)
    {
        const bool isNear = item.mKind == DrawItem::Skinned && item.mInstance && !item.mInstance->GetParent() &&
                            Length3(item.mInstance->GetPosition() - GetCurrentView().mPosition) < kFarthest;
        if (isNear)
        {
            AddMeshPusher(item.mInstance->GetPosition(), kRadius, kStrength);
        }
    }
}

void SortDrawListPass()
{
    if (!sIsOpen)
    {
        return;
    }
    sIsOpen = false;
    std::stable_sort(
        sItems.begin(), sItems.end(), [](const DrawItem &a, const DrawItem &b) { return a.mKey < b.mKey; });
    NoteStreamedModels(GetDrawItems());
    PushPlants();
    BeginModelBatch();
    for (u32 first = 0, end; first < sItems.GetCount(); first = end)
    {
        end = first + 1;
        // The key of a translucent one is its distance alone, and says nothing of its model.
        while (end < sItems.GetCount() && sItems[end].mKey == sItems[first].mKey &&
               !(sItems[end].mKey & kTranslucentKey))
        {
            ++end;
        }
        DrawItemRun({sItems.GetData() + first, end - first});
    }
    EndModelBatch();
    CallOpaqueHooks();
}

void DrawListPass()
{
    const auto isTranslucent = [](const DrawItem &item) { return item.mKey & kTranslucentKey; };
    const TranslucentModelScope translucent;
    const DrawItem *first = std::find_if(sItems.begin(), sItems.end(), isTranslucent);
    if (first != sItems.end())
    {
        BeginModelBatch();
        for (; first != sItems.end(); ++first)
        {
            DrawItemRun({first, 1});
        }
        EndModelBatch();
    }
    while (DrawHook *hook = sHooks)
    {
        sHooks = hook->mNext;
        hook->mNext = nullptr;
        hook->mIsQueued = false;
        hook->OnTranslucentDrawn();
    }
    sItems.TruncateArray(0);
}
}
