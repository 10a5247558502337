#include "gui/widgets/button.h"

#include "core/streams/primitives.h"
#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/gui.h"

namespace Kovra
{
bool Button::IsBackButton() const
{
    return mButtonFlags & BackSound && FindGUIInputBinding(mInputBindings, kInputAccept);
}

void Button::PlayNavigateSound() const
{
    const bool isBack = mButtonFlags & BackSound;
    const u32 mask = isBack ? kNoBackSound : kNoAcceptSound;
    if (!(mButtonFlags & Automatic) && !(GetSoundMask() & mask))
    {
        PlayGUISound(isBack ? GUISound::Back : GUISound::Accept);
    }
}

/// Returns true if the button's page has to be closed.
bool Button::FollowPageTarget(MenuPage &page, MenuPage &target, u32 focusWidget, bool &outIsHandled)
{
    const u32 backPage = page.mBackPageId;
    const u32 backWidget = page.mBackWidgetId;
    const bool hasBackLink = !(mButtonFlags & (NoBackLink | PassesBackLink));
    if (!OpenMenuPageByHash(target.GetId(), focusWidget, true, hasBackLink))
    {
        return false;
    }
    outIsHandled = true;
    PlayNavigateSound();
    if (mButtonFlags & PassesBackLink)
    {
        SetPageBackTarget(target.GetId(), backPage, backWidget);
    }
    if (mButtonFlags & ClosesPage)
    {
        SetBackLink(target, page, false);
    }
    return mButtonFlags & ClosesPage;
}

bool Button::FollowTarget(MenuPage &page, u32 target, bool &outIsHandled)
{
    GUIObject *object = FindGUIObject(target);
    MenuPage *targetPage = object ? object->GetRootPage() : nullptr;
    if (!targetPage || object == &page || !page.IsPageAcceptingInput())
    {
        return false;
    }
    if (object == targetPage)
    {
        return FollowPageTarget(page, *targetPage, 0, outIsHandled);
    }
    if (targetPage == &page)
    {
        GUIObject *before = mButtonFlags & Automatic ? page.GetFocusedWidget() : this;
        SendGUIEvent(target, GetId(), GUIEventKind::RollOn);
        SendGUIEventTo(before != object ? before : nullptr, GetId(), GUIEventKind::RollOff);
        PlayNavigateSound();
        outIsHandled = true;
        return false;
    }
    return FollowPageTarget(page, *targetPage, target, outIsHandled);
}

void Button::ActivateButton(u32 inputFlags)
{
    const u32 mask = inputFlags & kInputClick ? u32(kInputAccept) : inputFlags;
    const GUIInputBinding *entry = FindGUIInputBinding(mInputBindings, mask);
    MenuPage *page = GetRootPage();
    if (!entry || !page || IsWaitingForClosingPage(*page) || !ClaimButtonPress(*page))
    {
        return;
    }
    const u32 pageId = page->GetId();
    bool isHandled = false;
    bool closesPage = false;
    ChangeWidgetState(kStateClicked);
    if (entry->mTarget != 0)
    {
        closesPage = FollowTarget(*page, entry->mTarget, isHandled);
    }
    else if (mButtonFlags & GoesBack)
    {
        closesPage = page->IsBackAllowed();
        if (closesPage)
        {
            GoBackFromPage(*page, !(GetSoundMask() & kNoBackSound));
        }
    }
    else if (mButtonFlags & ClosesPage)
    {
        closesPage = isHandled = true;
        PlayNavigateSound();
    }
    RunGUIInputBindings(mInputBindings, mask, !isHandled && !(mButtonFlags & Automatic), *this);
    if (closesPage)
    {
        CloseMenuPage(pageId);
    }
}

/// Presses the button without focus or pointer: after its time, or by its hot key. Returns false if neither applies.
bool Button::ActivateByItself(const MenuPage &page)
{
    if (IsHidden() || GetState() == kStateDisabled || GetFocusedPage() != &page || !page.IsPageAcceptingInput())
    {
        return false;
    }
    if (mButtonFlags & Automatic && mShownTime >= mAutoActivateTime)
    {
        if (GetState() != kStateClicked)
        {
            ActivateButton(kInputAccept);
        }
        return true; // and stays clicked
    }
    const u32 pressed = GetGUIInputFlags() & kInputButtons;
    if (mButtonFlags & HotKey && pressed != 0 && IsSelectable() && page.GetFocusedWidgetId() != GetId())
    {
        ActivateButton(pressed);
        return true;
    }
    return false;
}

void Button::Update(f32 seconds)
{
    MenuPage *page = GetRootPage();
    if (!page)
    {
        return;
    }
    mVisibilityConditions.mDisabled = page->GetFocusTime() < mAppearDelay;
    GUIObject::Update(seconds);
    mShownTime = IsFullyHidden() ? 0 : mShownTime + seconds;
    if (ActivateByItself(*page))
    {
        return;
    }
    if (GetState() == kStateClicked)
    {
        ChangeWidgetState(IsRolledOn() ? kStateHighlighted : kStateDefault);
    }
    SettleState();
}

u32 Button::ProcessInput(const GUIInput &input)
{
    return IsHidden() ? 0 : GUIWidget::ProcessInput(input);
}

bool Button::OnShow(const GUIEvent &event)
{
    GUIWidget::OnShow(event);
    mShownTime = 0;
    if (mAppearDelay > 0)
    {
        mVisibilityConditions.mDisabled = true;
        RefreshVisibility();
    }
    return true;
}

bool Button::OnHide(const GUIEvent &event)
{
    mShownTime = 0;
    mVisibilityConditions.mDisabled = false;
    return GUIWidget::OnHide(event);
}

bool Button::OnInput(const GUIEvent &event)
{
    if (!IsSelectable())
    {
        return false;
    }
    ActivateButton(event.mValue);
    return true;
}

bool Button::OnRollOn(const GUIEvent &event)
{
    GUIWidget::OnRollOn(event);
    return EnterRollOnState();
}

bool Button::OnRollOff(const GUIEvent &event)
{
    GUIWidget::OnRollOff(event);
    return EnterRollOffState();
}

void Button::CopyFrom(const GUIObject &source)
{
    GUIWidget::CopyFrom(source);
    Button::CopyPart(source, Part::Settings);
}

void Button::CopyPart(const GUIObject &source, Part part)
{
    GUIWidget::CopyPart(source, part);
    if (part == Part::Settings && source.GetGUIObjectType() == GUIType::Button)
    {
        const Button &button = static_cast<const Button &>(source);
        mButtonFlags = button.mButtonFlags;
        CopyGUIInputBindingTable(mInputBindings, button.mInputBindings);
        mAppearDelay = button.mAppearDelay;
        mAutoActivateTime = button.mAutoActivateTime;
    }
}

static void SetTarget(Stream &stream, GUIInputBindingTable &table, u32 inputMask, u32 target)
{
    for (GUIInputBinding &entry : table.mEntries)
    {
        if (entry.mInputMask == inputMask)
        {
            entry.mTarget = target;
            return;
        }
    }
    if (GUIInputBinding *entry = AddGUIInputBinding(table, inputMask))
    {
        entry->mTarget = target;
        return;
    }
    stream.Fail("no memory for input bindings");
}

void Button::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    const u32 oldTarget = version <= 4 ? fields.Value(0u) : 0;
    fields(mButtonFlags);
    if (version == 1)
    {
        return fields.Edit(*this).ReadOldCommand(fields.GetStream());
    }
    fields.If(version >= 2, mInputBindings);
    fields.If(version >= 3, mAppearDelay, mAutoActivateTime);
    if (version == 4)
    {
        const u32 inputMask = fields.Value(0u);
        fields.Unused(4);
        SetTarget(fields.GetStream(), fields.Edit(mInputBindings), inputMask, oldTarget);
        fields.Set(mButtonFlags, mButtonFlags | (inputMask != kInputAccept ? u32(HotKey) : 0));
    }
}

void Button::ReadOldCommand(Stream &stream)
{
    GUICommandBinding command;
    ReadRecord(stream, command);
    GUIInputBinding *entry = AddGUIInputBinding(mInputBindings, kInputAccept);
    if (!entry || !entry->mCommands.GrowAndAppend(std::move(command)))
    {
        stream.Fail("no memory for input bindings");
    }
}
}
