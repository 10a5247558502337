#include "gui/core/menu_page.h"

#include "gui/core/events.h"
#include "gui/core/gui_frame.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/core/virtual_screen.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/widgets/gui_widget.h"
#include "render/core/states.h"

namespace Kovra
{
static constexpr f32 kLongestTransition = 5; // seconds
static constexpr f32 kInputDelay = 0.6f;     // seconds with the focus

MenuPage::MenuPage() : GUIObject(GUIType::MenuPage) {}

Vector2 MenuPage::GetDesignScale() const
{
    const Vector2 size = GetRectSize(mDesignRect);
    const bool hasScale = mDesignSize.x >= 1 && mDesignSize.y >= 1 && size.x > 0 && size.y > 0;
    return hasScale ? Vector2{mDesignSize.x / size.x, mDesignSize.y / size.y} : Vector2{1, 1};
}

bool MenuPage::IsPageAcceptingInput() const
{
    const bool isOpening = mState == kPageOpening || mState == kPageOpeningBack;
    return !IsTransitionClosing() && (!isOpening || mFocusTime >= kInputDelay);
}

GUIWidget *MenuPage::FindWidget(u32 id) const
{
    GUIWidget *known = FindInFocusMap(id);
    if (known && known->GetRootPage() == this)
    {
        return known;
    }
    GUIWidget *widget = AsWidget(FindChildById(id));
    if (widget)
    {
        EnterFocusMap(*widget);
    }
    return widget;
}

void MenuPage::Draw(u32)
{
    if (mState == kPageClosed && mChildPageOnly)
    {
        mState = kPageOpen;
        FireEvent(kEventPageOpen, true);
    }
    if (mState == kPageClosed || IsFullyHidden() || IsPageWaitingForBackLink(*this))
    {
        return;
    }
    if (mPageFlags & kResetScissor)
    {
        ResetScissorRect();
    }
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        GUIObject &child = *mChildren[i];
        if (!child.IsFullyHidden())
        {
            const u32 ownStates = IsWidgetType(child.GetGUIObjectType()) ? 0 : u32(kAllWidgetStates);
            child.Draw(mState | ownStates);
        }
    }
    FlushOverlayDrawing();
}

void MenuPage::Update(f32 seconds)
{
    if (IsPageWaitingForBackLink(*this))
    {
        return;
    }
    const bool isFocused = GetFocusedPage() == this;
    if (isFocused)
    {
        SetActiveWidget(mFocusedWidgetId);
    }
    if (mState != kPageFaded)
    {
        const bool wasHidden = IsHidden();
        GUIObject::Update(seconds);
        if (IsHidden() != wasHidden)
        {
            UpdateFocusedPage();
        }
    }
    // A command of its objects may have ended the page.
    if (mState != kPageFaded && mState != kPageClosed)
    {
        RunGUICommand(mUpdateCommand, nullptr);
    }
    StepTransition(seconds);
    mFocusTime = isFocused ? mFocusTime + seconds : 0;
    DropLostFocus();
    StepSwipe(seconds);
}

void MenuPage::SetTransitionState(PageState state)
{
    const PageState before = mState;
    if (state != before)
    {
        mState = state;
        FireEvent(ExitEventOf(before), true);
        FireEvent(EnterEventOf(state), true);
    }
}

void MenuPage::StartTransition(PageState state)
{
    const f32 duration = GetTransitionDuration(state);
    mStateTimer = duration < kLongestTransition ? duration : kLongestTransition;
    SetTransitionState(state);
}

void MenuPage::StepTransition(f32 seconds)
{
    if (mState < kPageOpening)
    {
        return;
    }
    mStateTimer -= seconds;
    if (mStateTimer > 0)
    {
        return;
    }
    if (IsTransitionClosing())
    {
        return EndClosing();
    }
    mStateTimer = 0;
    mState = kPageOpen;
    FireEvent(kEventPageOpen, true);
}

void MenuPage::RunDeinitCommand()
{
    if (mNeedsDeinit)
    {
        mNeedsDeinit = false;
        RunGUICommand(mDeinitCommand, nullptr);
    }
}

void MenuPage::OnForgotten()
{
    mState = kPageClosed;
    mBackwards = false;
    RunDeinitCommand();
}

void MenuPage::EndClosing()
{
    mStateTimer = 0;
    RunDeinitCommand();
    const OpenPageRecord *record = FindOpenPageRecord(*this);
    if (mChildPageOnly && record && !record->mOpen)
    {
        return; // keeps its state until the page that it belongs to lets go of it
    }
    if (mState == kPageClosingBack)
    {
        RunGUICommand(mBackCommand, nullptr);
    }
    record = FindOpenPageRecord(*this);
    const bool hasReturned = record && !record->mClosing; // opened again by a command
    if (!hasReturned)
    {
        SetMenuPageListedOpen(*this, false);
        mState = kPageClosed;
    }
}

void MenuPage::DropLostFocus()
{
    GUIWidget *widget = GetFocusedWidget();
    if (widget && !widget->CanTakeFocus())
    {
        SendGUIEventTo(widget, GetId(), GUIEventKind::RollOff);
        widget = nullptr;
    }
    mFocusedWidgetId = widget ? mFocusedWidgetId : 0;
}

bool MenuPage::HandleGUIEvent(const GUIEvent &event)
{
    switch (event.mKind)
    {
    case GUIEventKind::ValueRequest:
        return event.mTarget == GetId() && SendGUIEvent(kEveryObject, event.mSource, event.mKind);
    case GUIEventKind::RollOn:
        // On its way to one of the widgets, which gets the focus by it.
        if (event.mTarget != GetId())
        {
            mFocusedWidgetId = FindWidget(event.mTarget) ? event.mTarget : 0;
        }
        return false;
    case GUIEventKind::Open:
        return event.mTarget == GetId() && OnOpen();
    case GUIEventKind::Close:
        return event.mTarget == GetId() && OnClose();
    default:
        return false;
    }
}

bool MenuPage::RouteGUIEvent(const GUIEvent &event)
{
    if (event.mTarget == GetId())
    {
        return HandleGUIEvent(event);
    }
    if (event.mTarget != kEveryObject)
    {
        GUIWidget *widget = FindWidget(event.mTarget);
        if (!widget)
        {
            return false;
        }
        HandleGUIEvent(event);
        return widget->RouteGUIEvent(event);
    }
    bool handled = false;
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        handled |= mChildren[i]->RouteGUIEvent(event);
    }
    return handled;
}

void MenuPage::EnterAllStates()
{
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        if (!IsWidgetType(mChildren[i]->GetGUIObjectType()))
        {
            mChildren[i]->FireEvent(kEnterAllStates, true);
        }
    }
}

void MenuPage::BeginOpening()
{
    mCloseImmediately = false;
    mNeedsDeinit = true;
    Initialise(true);
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        mChildren[i]->RefreshVisibility();
    }
    mFocusTime = 0;
    StartTransition(mBackwards ? kPageOpeningBack : kPageOpening);
    mBackwards = false;
}

bool MenuPage::OnOpen()
{
    if (!(mPageFlags & kEventDriven) || FindOpenPageRecord(*this)) // as a child page it is there already
    {
        SetMenuPageListedOpen(*this, true);
    }
    BeginOpening();
    RunGUICommand(mInitCommand, nullptr);
    TellChildren(GUIEventKind::Open);
    EnterAllStates();
    GUIWidget *widget = FindWidget(mPendingFocusId);
    mPendingFocusId = 0;
    FocusOnOpening(widget && widget->CanTakeFocus() ? widget : SelectInitialWidget(*this));
    FitPageToScreen(*this);
    ResetSwipe();
    return true;
}

void MenuPage::FocusOnOpening(GUIWidget *widget)
{
    mFocusedWidgetId = widget ? widget->GetId() : 0;
    if (widget)
    {
        widget->FireEvent(kEventInitialSelection, true);
        SendGUIEventTo(widget, GetId(), GUIEventKind::RollOn);
    }
}

bool MenuPage::OnClose()
{
    mOwnBackLink = 0;
    if (!IsTransitionClosing())
    {
        StartTransition(mBackwards ? kPageClosingBack : kPageClosing);
        mBackwards = false;
        mStateTimer = mCloseImmediately ? 0 : mStateTimer;
        TellChildren(GUIEventKind::Close);
    }
    return true;
}

void MenuPage::CloseImmediately()
{
    mCloseImmediately = true;
    SendGUIEventTo(this, 0, GUIEventKind::Close);
    StepTransition(0);
}

void MenuPage::OpenAsChild(const MenuPage &parent)
{
    mBackwards = parent.mBackwards;
    BeginOpening();
    TellChildren(GUIEventKind::Open);
    EnterAllStates();
    FitPageToScreen(*this);
}

void MenuPage::CloseAsChild(const MenuPage &parent, bool immediately)
{
    mBackwards = parent.mBackwards;
    mCloseImmediately = immediately;
    OnClose();
    if (mChildPageOnly)
    {
        RunDeinitCommand(); // its parent may let go of it at any time
    }
}

bool MenuPage::ChangeFocus(u32 id)
{
    SendGUIEventTo(GetFocusedWidget(), GetId(), GUIEventKind::RollOff);
    GUIWidget *widget = FindWidget(id);
    mFocusedWidgetId = widget ? id : 0;
    SendGUIEventTo(widget, GetId(), GUIEventKind::RollOn);
    return widget != nullptr;
}

void MenuPage::FocusInitialWidget()
{
    if (const GUIWidget *widget = SelectInitialWidget(*this))
    {
        ChangeFocus(widget->GetId());
    }
}
}
