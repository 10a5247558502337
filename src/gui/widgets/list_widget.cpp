#include "gui/widgets/list_widget.h"

#include "core/input/menu_input.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"

#include <algorithm>

namespace Kovra
{
i32 ReadWheelStep()
{
    return i32(IsMenuActionActive(kMenuWheelBack)) - i32(IsMenuActionActive(kMenuWheelForward));
}

ListWidget::~ListWidget()
{
    for (GUIObject *item : mItems)
    {
        delete item;
    }
}

GUIObject *ListWidget::GetItem(i32 index) const
{
    return static_cast<u32>(index) < mItems.GetCount() ? mItems[static_cast<u32>(index)] : nullptr;
}

GUIObject *ListWidget::GetChild(u32 index) const
{
    return index < mChildren.GetCount() ? mChildren[index] : GetItem(static_cast<i32>(index - mChildren.GetCount()));
}

GUIObject *ListWidget::FindChildById(u32 id) const
{
    GUIObject *found = GUIObject::FindChildById(id);
    for (u32 i = 0; id != 0 && !found && i < mItems.GetCount(); ++i)
    {
        found = mItems[i]->GetId() == id ? mItems[i] : mItems[i]->FindChildById(id);
    }
    return found;
}

bool ListWidget::ContainsPoint(const Vector2 &point) const
{
    return RectContains(mRect, point) ||
           std::ranges::any_of(mChildren,
                               [&](const GUIObject *child)
                               { return !child->IsFullyHidden() && child->ContainsPoint(point); });
}

GUIObject *ListWidget::FindChildAt(const Vector2 &point)
{
    if (IsHidden() || IsFullyHidden() || !ContainsPoint(point))
    {
        return nullptr;
    }
    return IsSelectable() ? this : GUIObject::FindChildAt(point);
}

i32 ListWidget::FindItemAt(const Vector2 &point) const
{
    for (u32 i = 0; RectContains(mRect, point) && i < mFilledCount; ++i)
    {
        if (!mItems[i]->IsFullyHidden() && mItems[i]->ContainsPoint(point))
        {
            return static_cast<i32>(i);
        }
    }
    return kNoSelection;
}

void ListWidget::Layout(const Rect &rect)
{
    GUIWidget::Layout(rect);
    PlaceItems();
}

void ListWidget::PlaceItemInView(GUIObject &item, const Rect &part) const
{
    const Vector2 size = GetRectSize(mRect);
    item.SetScreenRect({mRect.mMin + Vector2{part.mMin.x * size.x, part.mMin.y * size.y},
                        mRect.mMin + Vector2{part.mMax.x * size.x, part.mMax.y * size.y}});
}

/// Counts the object and everything in it, including the items that its lists have created.
static u32 CountObjects(const GUIObject &object)
{
    u32 count = 1;
    for (u32 i = 0; i < object.GetChildCount(); ++i)
    {
        count += CountObjects(*object.GetChild(i));
    }
    return count;
}

void ListWidget::EnsureItems()
{
    if (!mItems.IsEmpty())
    {
        return;
    }
    const GUIObject *top = this;
    while (top->GetParent())
    {
        top = top->GetParent();
    }
    if (CountObjects(*top) < kMostObjects)
    {
        MakeItems();
    }
}

bool ListWidget::AddItem(GUIObject *item)
{
    const bool fits = item && mItems.GetCount() * CountObjects(*item) < kMostObjects;
    if (!fits || !mItems.GrowAndAppend(item))
    {
        delete item;
        return false;
    }
    AdoptObject(*item);
    return true;
}

static void SetCommandNumbers(GUIObject &object, u32 number)
{
    if (object.mCommands)
    {
        object.mCommands->mPopulateNumber = number;
        object.mCommands->mVisibilityNumber = number;
    }
    for (GUIObject *child : object.GetOwnChildren())
    {
        SetCommandNumbers(*child, number);
    }
}

void ListWidget::AddNumberedCopies(GUIObject &model, u32 count)
{
    for (u32 i = 0; i < count && AddItem(CloneObject(nullptr, model)); ++i)
    {
        GUIObject &item = *mItems[i];
        item.mVisibilityConditions.mDisabled = false;
        item.SetFlag(kHidden | kFullyHidden, false);
        SetCommandNumbers(item, i);
    }
    mFilledCount = mItems.GetCount();
    model.mVisibilityConditions.mDisabled = true;
    model.RefreshVisibility();
}

void ListWidget::UpdateItems(f32 seconds)
{
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        mItems[i]->Update(seconds);
    }
}

void ListWidget::FireEvent(u32 event, bool recurse)
{
    GUIWidget::FireEvent(event, recurse);
    // The items have states of their own. They only share those of the page, and being shown and hidden.
    if (recurse && event >= kEventPageOpen && event <= kEventInitialise)
    {
        EnsureItems();
        for (GUIObject *item : mItems)
        {
            item->FireEvent(event, true);
        }
    }
}

f32 ListWidget::GetEventDuration(u32 event) const
{
    f32 duration = GUIWidget::GetEventDuration(event);
    for (const GUIObject *item : mItems)
    {
        duration = std::max(duration, item->GetEventDuration(event));
    }
    return duration;
}

void ListWidget::TellItems(GUIEventKind kind)
{
    for (GUIObject *item : mItems)
    {
        SendGUIEventTo(item, GetId(), kind);
    }
}

bool ListWidget::OnShow(const GUIEvent &event)
{
    EnsureItems();
    GUIWidget::OnShow(event);
    TellItems(GUIEventKind::Open);
    mHeldDirection = 0;
    SendGUIEvent({GUIEventKind::ValueRequest, 0, GetGUIObjectType(), kGameTarget, GetId(), 0});
    return true;
}

bool ListWidget::OnHide(const GUIEvent &event)
{
    TellItems(GUIEventKind::Close);
    if (mFlags & kReportOnClose)
    {
        AnnounceSelection();
    }
    return GUIWidget::OnHide(event);
}

bool ListWidget::OnValueReport(const GUIEvent &event)
{
    if (event.mSource == GetId() || event.mType != GetGUIObjectType())
    {
        return true;
    }
    if (event.mSubKind == Clear)
    {
        mFilledCount = 0;
    }
    else if (event.mSubKind == Announce)
    {
        AnnounceSelection();
    }
    else if (event.mSubKind == Select && event.mValue < mFilledCount)
    {
        SelectItem(static_cast<i32>(event.mValue));
    }
    return true;
}

bool ListWidget::OnValueRequest(const GUIEvent &event)
{
    if (event.mSource != GetId() && event.mSource != kEveryObject)
    {
        const u32 value = static_cast<u32>(mSelection);
        SendGUIEvent({GUIEventKind::ValueReport, 0, GetGUIObjectType(), event.mSource, GetId(), value});
    }
    return true;
}

bool ListWidget::OnInput(const GUIEvent &event)
{
    if (event.mValue == kInputAccept && mFlags & kReportOnChange)
    {
        AnnounceStep();
    }
    RunBindings(event.mValue);
    return true;
}

bool ListWidget::OnRollOff(const GUIEvent &)
{
    mHeldDirection = 0;
    return EnterRollOffState();
}

u32 ListWidget::ReadStep(u32 inputFlags)
{
    if (const u32 pressed = inputFlags & kInputDirections)
    {
        mHeldDirection = pressed;
        mRepeat.StepRepeat(false, 0);
    }
    else if (!(inputFlags >> kMenuHeld & mHeldDirection))
    {
        mHeldDirection = 0;
    }
    return mRepeat.StepRepeat(mHeldDirection != 0, gFrameTimer.mFrameTime) ? mHeldDirection : 0;
}

bool ListWidget::RefuseStep(const GUIInput &input, u32 step)
{
    // A held key stops at the end. Leaving the list takes another press.
    if (FindNeighbour(ToDirection(step)) != 0)
    {
        return !(input.mFlags & step);
    }
    PlayGUISound(GUISound::Refused);
    return true;
}

void ListWidget::AnnounceStep() const
{
    PlayGUISound(GUISound::Move);
    if (mFlags & kReportOnChange)
    {
        AnnounceSelection();
    }
}

void ListWidget::AnnounceSelection() const
{
    AnnounceValue(*this, static_cast<u32>(mSelection));
}

void ListWidget::RunBindings(u32 inputFlags) const
{
    RunGUIInputBindingsWithIndex(mInputBindings, inputFlags, mSelection, true, *this);
}

void ListWidget::CopyFrom(const GUIObject &source)
{
    GUIWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GetGUIObjectType())
    {
        const ListWidget &list = static_cast<const ListWidget &>(source);
        CopyGUIInputBindingTable(mInputBindings, list.mInputBindings);
        mRepeat.mFirstDelay = list.mRepeat.mFirstDelay;
        mRepeat.mInterval = list.mRepeat.mInterval;
    }
}

void ListWidget::TransferItemCount(RecordFields &fields, const u32 &count, u32 least)
{
    fields.UpTo(kMostItems, count);
    fields.Set(count, std::max(count, least));
}
}
