#pragma once

#include "gui/core/gui_object.h"

namespace Kovra
{
class GUIWidget;

/// The root of one screen: a menu, a layer of the HUD, a message box. It knows which of its widgets has the focus, runs
/// the commands of its life, and opens and closes for as long as the animations of its objects take.
///
/// Pages are opened and closed by id through open_pages.h. The registry in page_registry.h owns them.
class MenuPage final : public GUIObject
{
public:
    MenuPage();

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool HandleGUIEvent(const GUIEvent &event) override;
    bool RouteGUIEvent(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    PageState GetState() const { return mState; }
    bool IsTransitionClosing() const { return mState == kPageClosing || mState == kPageClosingBack; }
    /// Returns false while the page closes, and for a moment after it has opened.
    bool IsPageAcceptingInput() const;
    bool IsBackAllowed() const { return mPageFlags & kAllowBack; }
    /// Seconds since it got the focus, 0 without it.
    f32 GetFocusTime() const { return mFocusTime; }

    /// Returns the widget with this id on this page, or null.
    GUIWidget *FindWidget(u32 id) const;
    GUIWidget *GetFocusedWidget() const { return FindWidget(mFocusedWidgetId); }
    u32 GetFocusedWidgetId() const { return mFocusedWidgetId; }
    /// Moves the focus and fires the events of both widgets. Returns false, and clears the focus, if there is no such
    /// widget.
    bool ChangeFocus(u32 id);
    void FocusInitialWidget();

    // For open_pages.h

    /// Opens the page together with its parent page.
    void OpenAsChild(const MenuPage &parent);
    void CloseAsChild(const MenuPage &parent, bool immediately);
    /// Closes the page without an animation.
    void CloseImmediately();
    /// Called when the page has left the list of open pages, with or without a transition.
    void OnForgotten();
    /// Runs the command once for each opening.
    void RunDeinitCommand();
    /// Scale from the units of its objects' design rectangles to those of mDesignSize.
    Vector2 GetDesignScale() const;
    f32 GetSwipeOffset() const { return mSwipeOffset; }

    u32 mPageFlags = kBackStop | kAllowBack | kCloseOnBack | kHandleBack; // MenuPageFlags
    GUICommandBinding mInitCommand;                                       // when it opens
    GUICommandBinding mUpdateCommand;                                     // each frame
    GUICommandBinding mDeinitCommand;                                     // once it has closed
    GUICommandBinding mBackCommand;                                       // when it was left by going back
    Vector2 mDesignSize;                                                  // size that it was designed for; 0: none
    i32 mPriority = 500;           // higher ones lie on top and get the focus; up to 70: part of the HUD
    DynamicArray<u32> mChildPages; // ids of pages that open and close with it
    bool mChildPageOnly = false;
    bool mModal = false;               // drawn into the texture of the front end's menu surface
    Vector4 mClearColour{0, 0, 0, 1};  // of that texture
    DynamicArray<u32> mPreferredFocus; // widgets that get the focus first

    i32 mLoadSet = -1; // the load set that it was loaded and is removed with

    // Set by the code that opens it.
    u32 mPendingFocusId = 0;
    u32 mBackPageId = 0;
    u32 mBackWidgetId = 0;
    u32 mOwnBackLink = 0; // id of a page that must have closed before this one takes input
    bool mTakesFocus = true;
    bool mBackwards = false; // the next transition is one of going back

private:
    bool OnOpen();
    bool OnClose();
    void BeginOpening();
    void StartTransition(PageState state);
    void SetTransitionState(PageState state);
    void StepTransition(f32 seconds);
    void EndClosing();
    void EnterAllStates();
    void FocusOnOpening(GUIWidget *widget);
    void DropLostFocus();
    void HoverPointer(const GUIInput &input);
    u32 PressBack(const GUIInput &input);

    // Swiping sideways: page_swipe.cpp.
    void ResetSwipe();
    void UpdateSwipeLimits();
    void DragSwipe(const GUIInput &input);
    void EndSwipe(const GUIInput &input);
    void StepSwipe(f32 seconds);

    PageState mState = kPageClosed;
    f32 mStateTimer = 0; // seconds left of a transition
    f32 mFocusTime = 0;
    u32 mFocusedWidgetId = 0;
    bool mCloseImmediately = false;
    bool mNeedsDeinit = false;

    f32 mSwipeOffset = 0; // pixels
    f32 mSwipeTarget = 0; // where it comes to rest
    f32 mSwipeAnchor = 0;
    bool mIsSwiping = false;
    bool mCanSwipeForward = false;
    bool mCanSwipeBack = false;
};

inline MenuPage *AsPage(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::MenuPage ? static_cast<MenuPage *>(object) : nullptr;
}
}
