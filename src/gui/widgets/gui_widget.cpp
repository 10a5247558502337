#include "gui/widgets/gui_widget.h"

#include "core/streams/primitives.h"
#include "gui/core/events.h"
#include "gui/core/object_records.h"
#include "gui/core/page_registry.h"
#include "gui/core/virtual_screen.h"
#include "gui/gui.h"

namespace Kovra
{
GUIWidget::~GUIWidget()
{
    LeaveFocusMap(*this);
}

void GUIWidget::Draw(u32 stateMask)
{
    for (u32 i = 0; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        if (mChildren[i]->mFlags & mState)
        {
            mChildren[i]->Draw(stateMask | mState);
        }
    }
}

void GUIWidget::Update(f32 seconds)
{
    GUIObject::Update(seconds);
    SettleState();
}

void GUIWidget::SettleState()
{
    if (mState == kStateRollOn)
    {
        ChangeWidgetState(kStateHighlighted);
    }
    else if (mState == kStateRollOff)
    {
        ChangeWidgetState(kStateDefault);
    }
    if (mState == kStateHighlighted && !IsSelectable())
    {
        PassFocusOn();
    }
}

void GUIWidget::PassFocusOn()
{
    for (const Direction direction : {Left, Right, Up, Down})
    {
        if (GiveFocusTo(FindNeighbour(direction), 0))
        {
            return;
        }
    }
}

Vector2 GUIWidget::GetPixelsPerUnit() const
{
    const Vector2 designed = GetRectSize(mDesignRect);
    const Vector2 shown = GetRectSize(mRect);
    if (designed.x > 0 && designed.y > 0 && shown.x > 0 && shown.y > 0)
    {
        return {shown.x / designed.x, shown.y / designed.y};
    }
    const MenuPage *page = GetRootPage();
    const Vector2 pageScale = page ? page->GetDesignScale() : Vector2{1, 1};
    return {pageScale.x * GetScreenScale().x, pageScale.y * GetScreenScale().y};
}

u32 GUIWidget::CollectInput(const GUIInput &input) const
{
    const bool isClicked = input.mPointerActive && input.mFlags & kInputClick && ContainsPoint(input.mPointer);
    return (input.mFlags & kInputButtons) | (isClicked ? u32(kInputClick) : 0);
}

u32 GUIWidget::ProcessInput(const GUIInput &input)
{
    const u32 direction = NavigateFocus(input.mFlags);
    if (direction != 0)
    {
        return direction;
    }
    const u32 used = CollectInput(input);
    if (used != 0)
    {
        if (!IsBackButton()) // or "cancel" would first accept what was typed
        {
            EndTextEdit(true);
        }
        SendGUIEventTo(this, GetId(), GUIEventKind::Input, used, GetGUIObjectType());
    }
    return used;
}

GUIObject *GUIWidget::FindChildAt(const Vector2 &point)
{
    if (IsHidden() && !mFocusableWhenHidden)
    {
        return nullptr;
    }
    // Only the shape that the player sees counts.
    for (u32 i = 0; IsSelectable() && ContainsPoint(point) && i < mChildren.GetCount(); ++i)
    {
        if (mChildren[i]->ContainsPoint(point))
        {
            return this;
        }
    }
    return GUIObject::FindChildAt(point);
}

bool GUIWidget::GetClipRect(Rect &outRect) const
{
    const Rect &own = GetRect();
    Rect outer;
    if (!GUIObject::GetClipRect(outer))
    {
        outRect = own;
        return true;
    }
    outRect.mMin = {own.mMin.x > outer.mMin.x ? own.mMin.x : outer.mMin.x,
                    own.mMin.y > outer.mMin.y ? own.mMin.y : outer.mMin.y};
    outRect.mMax = {own.mMax.x < outer.mMax.x ? own.mMax.x : outer.mMax.x,
                    own.mMax.y < outer.mMax.y ? own.mMax.y : outer.mMax.y};
    if (outRect.mMax.x < outRect.mMin.x || outRect.mMax.y < outRect.mMin.y)
    {
        outRect = {outer.mMin, outer.mMin};
    }
    return true;
}

bool GUIWidget::HandleGUIEvent(const GUIEvent &event)
{
    const bool isEnabled = mState != kStateDisabled;
    switch (event.mKind)
    {
    case GUIEventKind::ValueReport:
        return OnValueReport(event);
    case GUIEventKind::ValueRequest:
        return OnValueRequest(event);
    case GUIEventKind::Input:
        return isEnabled && OnInput(event);
    case GUIEventKind::RollOn:
        mRolledOn = true;
        return isEnabled && OnRollOn(event);
    case GUIEventKind::RollOff:
        mRolledOn = false;
        return isEnabled && OnRollOff(event);
    case GUIEventKind::EnableChanged:
        return OnEnableChanged(event);
    case GUIEventKind::Open:
        return OnShow(event);
    case GUIEventKind::Close:
        return OnHide(event);
    }
    return false;
}

bool GUIWidget::OnShow(const GUIEvent &)
{
    TellChildren(GUIEventKind::Open);
    if (!mShownOnce)
    {
        mShownOnce = true;
        mState = kStateDefault;
        FireEvent(kEnterDefault, true);
    }
    ChangeWidgetState(kStateDefault);
    return false;
}

bool GUIWidget::OnHide(const GUIEvent &)
{
    TellChildren(GUIEventKind::Close);
    return true;
}

bool GUIWidget::OnRollOn(const GUIEvent &)
{
    RunGUICommand(mRollOnCommand, nullptr);
    return true;
}

bool GUIWidget::OnRollOff(const GUIEvent &)
{
    RunGUICommand(mRollOffCommand, nullptr);
    return true;
}

bool GUIWidget::ApplyEnableChange(const GUIEvent &event)
{
    ChangeWidgetState(event.mValue == 0 ? kStateDisabled : mRolledOn ? kStateHighlighted : kStateDefault);
    return true;
}

bool GUIWidget::EnterRollOnState()
{
    ChangeWidgetState(kStateRollOn);
    return true;
}

bool GUIWidget::EnterRollOffState()
{
    ChangeWidgetState(kStateRollOff);
    return true;
}

void GUIWidget::ChangeWidgetState(WidgetState state)
{
    const WidgetState before = mState;
    if (state != before)
    {
        mState = state;
        FireEvent(ExitEventOf(before), true);
        FireEvent(EnterEventOf(state), true);
    }
}

void GUIWidget::CopyFrom(const GUIObject &source)
{
    GUIObject::CopyFrom(source);
    GUIWidget::CopyPart(source, Part::Settings);
}

void GUIWidget::CopyPart(const GUIObject &source, Part part)
{
    GUIObject::CopyPart(source, part);
    if (part == Part::Settings && IsWidgetType(source.GetGUIObjectType()))
    {
        const GUIWidget &widget = static_cast<const GUIWidget &>(source);
        CopyBinding(mRollOnCommand, widget.mRollOnCommand);
        CopyBinding(mRollOffCommand, widget.mRollOffCommand);
        mFocusable = widget.mFocusable;
        mFocusableWhenHidden = widget.mFocusableWhenHidden;
    }
}

void GUIWidget::TransferFields(RecordFields &fields, u32 version) const
{
    GUIObject::TransferFields(fields, version);
    const u32 widgetVersion = fields.Version(3);
    fields(mNeighbours);
    fields.If(widgetVersion >= 2, mRollOnCommand, mRollOffCommand);
    fields.If(widgetVersion >= 1, mFocusable);
    fields.If(widgetVersion >= 3, mFocusableWhenHidden);
}
}
