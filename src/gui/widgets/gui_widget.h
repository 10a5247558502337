#pragma once

#include "gui/core/gui_object.h"

namespace Kovra
{
/// Values of the property SoundMask: sounds that a widget doesn't make.
enum GUISoundMask : u32
{
    kNoMoveSound = 0x01,
    kNoAcceptSound = 0x02, // nor that of a failed command
    kNoBackSound = 0x04,
    kNoRefusedSound = 0x10
};

/// Base of objects that take input. The widget with its page's focus gets the player's input; it moves the focus to a
/// neighbour or acts on it in OnInput.
///
/// A widget is in one WidgetState. Every change fires the events of both states, to which data attaches what the player
/// sees and hears.
class GUIWidget : public GUIObject
{
public:
    enum Direction : u32
    {
        Left,
        Right,
        Up,
        Down
    };

    explicit GUIWidget(GUIType type) : GUIObject(type) {}
    ~GUIWidget() override;

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    GUIObject *FindChildAt(const Vector2 &point) override;
    bool GetClipRect(Rect &outRect) const override;
    bool HandleGUIEvent(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    // Event handlers. They return whether the event was handled. Disabled widgets don't get OnInput, OnRollOn and
    // OnRollOff.

    /// The page opens. Tells the children and returns to the default state.
    virtual bool OnShow(const GUIEvent &event);
    /// The page closes. Tells the children.
    virtual bool OnHide(const GUIEvent &event);
    virtual bool OnValueReport(const GUIEvent &) { return false; }
    virtual bool OnValueRequest(const GUIEvent &) { return false; }
    /// Input flags in mValue.
    virtual bool OnInput(const GUIEvent &) { return false; }
    virtual bool OnRollOn(const GUIEvent &event);
    virtual bool OnRollOff(const GUIEvent &event);
    virtual bool OnEnableChanged(const GUIEvent &) { return false; }

    /// For OnEnableChanged of the classes that can be disabled.
    bool ApplyEnableChange(const GUIEvent &event);
    // For classes that run no command on roll-on and roll-off.
    bool EnterRollOnState();
    bool EnterRollOffState();

    WidgetState GetState() const { return mState; }
    bool IsRolledOn() const { return mRolledOn; }
    void ChangeWidgetState(WidgetState state);

    /// Returns whether the widget may take the focus, regardless of the widgets above it.
    bool IsSelectable() const { return mFocusableWhenHidden || (!IsHidden() && mFocusable); }
    /// Returns whether the widget and all widgets above it allow the focus.
    bool CanTakeFocus() const;
    /// Returns whether its page may press it for "back": it has the flag for it and acts on kInputAccept.
    virtual bool IsBackButton() const { return false; }
    /// Returns whether "back" is for the widget and not for its page while it has the focus.
    virtual bool KeepsBack() const { return false; }

    /// Returns the next widget in a direction that can take the focus, or 0.
    u32 FindNeighbour(Direction direction) const;
    u32 CountNeighbours() const;
    /// Moves the focus for a direction flag. Returns the flag, or 0.
    u32 NavigateFocus(u32 inputFlags);
    /// Returns the flags of GUISoundMask.
    u32 GetSoundMask() const;
    /// Pixels per unit of its design rectangle; the page's, for a widget without a size.
    Vector2 GetPixelsPerUnit() const;

    GUICommandBinding mRollOnCommand;
    GUICommandBinding mRollOffCommand;
    bool mFocusable = true;
    bool mFocusableWhenHidden = false;
    u32 mNeighbours[4] = {}; // ids, by direction

protected:
    /// Returns the input that doesn't move the focus: the buttons, and a click inside the widget.
    u32 CollectInput(const GUIInput &input) const;
    /// Ends the short states, and passes the focus on when it can't be kept. Part of Update.
    void SettleState();
    bool HasFocusState() const { return GetState() == kStateRollOn || GetState() == kStateHighlighted; }
    /// Gives the focus to another widget without a sound. direction: the flag that leads there, or 0. Returns false if
    /// there is no such widget or it is this one.
    bool GiveFocusTo(u32 id, u32 direction);

private:
    void PassFocusOn();

    bool mRolledOn = false;
    bool mShownOnce = false;
    WidgetState mState = kStateDefault;
};

inline GUIWidget *AsWidget(GUIObject *object)
{
    return object && IsWidgetType(object->GetGUIObjectType()) ? static_cast<GUIWidget *>(object) : nullptr;
}

/// Returns the direction of the first direction flag that is set.
GUIWidget::Direction ToDirection(u32 inputFlag);

/// Returns null if no page has such a widget.
GUIWidget *FindGUIWidget(u32 id);

/// Returns the widget that gets the focus when a page opens: the first that the page prefers, else the button with the
/// most neighbours, else any widget. Null if none can take it.
GUIWidget *SelectInitialWidget(const MenuPage &page);

/// Returns the first back button that can take the focus, also inside of groups.
GUIWidget *FindDefaultButton(const GUIObject &container);
}
