#pragma once

#include "gui/widgets/gui_widget.h"
#include "gui/widgets/input_bindings.h"

namespace Kovra
{
/// Leads to a page or widget and runs commands when it is pressed: by an input while it has the focus, by the pointer,
/// or by itself.
class Button final : public GUIWidget
{
public:
    enum Flags : u32
    {
        ClosesPage = 0x01,    // after it has led to another
        Automatic = 0x02,     // presses itself once, and silently
        NoBackLink = 0x04,    // the player can't go back from where it leads
        BackSound = 0x08,     // its page presses it for "back"
        HotKey = 0x10,        // also listens without the focus
        GoesBack = 0x20,      // without a target
        PassesBackLink = 0x40 // going back from where it leads skips its own page
    };

    Button() : GUIWidget(GUIType::Button) {}

    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool IsBackButton() const override;
    bool OnShow(const GUIEvent &event) override;
    bool OnHide(const GUIEvent &event) override;
    bool OnInput(const GUIEvent &event) override;
    bool OnRollOn(const GUIEvent &event) override;
    bool OnRollOff(const GUIEvent &event) override;
    bool OnEnableChanged(const GUIEvent &event) override { return ApplyEnableChange(event); }
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// Presses the button. Does nothing without a binding for exactly this input. A click counts as kInputAccept.
    void ActivateButton(u32 inputFlags);

    u32 mButtonFlags = ClosesPage;
    GUIInputBindingTable mInputBindings;
    f32 mAppearDelay = 0;      // seconds that its page has had the focus
    f32 mAutoActivateTime = 0; // seconds after it has come into sight

private:
    void ReadOldCommand(Stream &stream);
    bool ActivateByItself(const MenuPage &page);
    bool FollowTarget(MenuPage &page, u32 target, bool &outIsHandled);
    bool FollowPageTarget(MenuPage &page, MenuPage &target, u32 focusWidget, bool &outIsHandled);
    void PlayNavigateSound() const;

    f32 mShownTime = 0;
};
}
