#pragma once

#include "core/text/name_hash.h"
#include "frontend/screens/loading_page.h"
#include "gui/gui.h"
#include "gui/widgets/gui_widget.h"
#include "resources/data_names.h"
#include "tests/support/game_driver.h"

#include <cstdio>

namespace Kovra
{
/// For tests that don't look at the level.
inline const GameOptions kQuick = {.mWidth = 320, .mHeight = 240, .mDrawsWorld = false};
/// Like kQuick with larger pictures, for tests that sometimes save some.
inline const GameOptions kWithPictures = {
    .mWidth = kHasSmallPictures ? 320 : 960, .mHeight = kHasSmallPictures ? 180 : 540, .mDrawsWorld = false};

enum class Device
{
    Keyboard,
    Mouse,
    Pad,
};

/// Navigates the menus with one device. Widgets are given by name, such as "Pause.Resume".
class Player : public GameDriver
{
public:
    explicit Player(const GameOptions &options = {}, Device device = Device::Keyboard)
        : GameDriver(options), mDevice(device)
    {
    }

    /// Switches to another device.
    void Take(Device device) { mDevice = device; }

    /// Waits until the page has the focus and has faded in.
    [[nodiscard]] bool See(const char *page)
    {
        return WaitUntil(
            [page] { return GetCurrentMenuPageName() == HashName(page) && GetFocusedPage()->GetState() == kPageOpen; },
            0.2f);
    }

    static std::string GetFocus()
    {
        const GUIWidget *widget = GetFocusedPage() ? GetFocusedPage()->GetFocusedWidget() : nullptr;
        return widget ? widget->GetName() : "";
    }

    /// Waits for the widget's page, moves the focus to it, and presses it.
    [[nodiscard]] bool Choose(const std::string &widget)
    {
        if (!See(widget.substr(0, widget.find('.')).c_str()) || !Focus(widget))
        {
            std::printf("%s can't be chosen from %s\n", widget.c_str(), GetFocus().c_str());
            return false;
        }
        mDevice == Device::Mouse ? Click() : Press(kKeyReturn, kPadA);
        return true;
    }

    /// Starts the first mission from the main menu.
    [[nodiscard]] bool BeginCampaign(const std::string &difficulty = "medium")
    {
        if (!Choose("MainMenuPage.Play") || !Choose("Campaign.New") || !Choose("StartDifficulty." + difficulty))
        {
            return false;
        }
        const auto isAsked = [] { return GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage); };
        (void)WaitUntil([&] { return isAsked() || GetApplicationState() == ApplicationState::InLevel; });
        return !isAsked() || Choose("MessageBox.Yes");
    }

    /// Reads the briefing first, which players see when they come from the menus.
    [[nodiscard]] bool ReachPlay()
    {
        const auto isReady = [] { return IsWaitingForPlayer() || GetLevelState() == LevelState::Play; };
        if (WaitUntil(isReady, 0.2f) && IsWaitingForPlayer())
        {
            Press(kKeyReturn, kPadA);
        }
        return GameDriver::ReachPlay();
    }

    void GoBack() { Press(kKeyEscape, kPadB); }
    void Pause() { Press(kKeyEscape, kPadStart); }

private:
    void Press(u32 key, u32 padButton) { mDevice == Device::Pad ? PressPad(padButton) : PressKey(key); }

    bool Focus(const std::string &name)
    {
        const GUIWidget *widget = FindGUIWidget(HashName(name.c_str()));
        if (widget && mDevice == Device::Mouse)
        {
            const Vector2 middle = (widget->GetRect().mMin + widget->GetRect().mMax) * 0.5f;
            PointAt(middle.x + 4, middle.y); // a pointer that rests there already chooses nothing
            PointAt(middle.x, middle.y);
        }
        for (u32 step = 0; step < 16 && mDevice != Device::Mouse && GetFocus() != name; ++step)
        {
            Press(kKeyDown, kPadDown);
            if (GetFocus() != name)
            {
                Press(kKeyLeft, kPadLeft);
            }
        }
        return GetFocus() == name;
    }

    Device mDevice;
};
}
