#pragma once

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/input/action_map.h"
#include "core/input/key_codes.h"
#include "tests/core/window_fixture.h"
#include "tests/gui/gui_samples.h"

namespace Kovra
{
/// The GUI with a window, a player and a console. Pages log the output of their commands.
class GUIFixture : public WindowFixture
{
protected:
    void SetUp() override
    {
        WindowFixture::SetUp();
        Open();
        InitConsole();
        RegisterTextCommand(u"Test.Log",
                            [](const char *text, bool)
                            {
                                sLog += std::string(text) + " ";
                                return true;
                            });
        InitialiseGUI();
        sLog.clear();
        TestPicture::sDrawn.clear();
        gFrameTimer.mFrameTime = 0.1f;
        gFrameTimer.mMilliseconds = 0; // carets blink by it
    }

    void TearDown() override
    {
        ShutdownGUI();
        ShutdownConsole();
        WindowFixture::TearDown();
    }

    /// Adds a button with a picture as its shape. Accept logs its name and opens the page.
    static TestButton &AddButton(GUIObject &parent, const char *name, const Rect &place, const char *page = nullptr)
    {
        TestButton &button = Add<TestButton>(parent, name, place);
        Add<TestPicture>(button, (std::string(name) + " picture").c_str(), {{}, GetRectSize(place)});
        GUIInputBinding &binding = *AddGUIInputBinding(button.mBindings, kInputAccept);
        binding.mTarget = HashName(page);
        GUICommandBinding command;
        SetCommand(command, "Test.Log", name);
        Append(binding.mCommands, std::move(command));
        return button;
    }

    static MenuPage &AddPage(const char *name) { return *CreateMenuPage(name, {{}, {1280, 720}}); }

    static void Step(u32 frames = 1)
    {
        for (; frames > 0; --frames)
        {
            Frames(1);
            UpdateAllActionMaps();
            ++gFrameTimer.mFrameCounter;
            UpdateGUI();
            TestPicture::sDrawn.clear();
            DrawOpenPages(false);
        }
    }

    static void Press(u32 key)
    {
        FeedKey(key, true);
        Step();
        FeedKey(key, false);
        Step();
    }

    static std::string TakeLog() { return std::exchange(sLog, ""); }

    /// Frames until an opening page takes input.
    static constexpr u32 kOpening = 10;
    static inline std::string sLog;
};
}
