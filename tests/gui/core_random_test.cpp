#include "gui/core/message_box.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/gui/gui_fixture.h"

#include <random>

namespace Kovra
{
/// Presses random keys on pages that open, close and replace each other, even the current one.
class GUIRandom : public GUIFixture
{
protected:
    static constexpr const char *kPages[] = {"MessageBox", "One", "Two", "Three"};

    static const char *PickPage() { return kPages[sRandom() % 4]; }

    static void WritePages()
    {
        for (const char *name : kPages)
        {
            MenuPage page;
            page.SetName(name);
            page.SetObjectId(HashName(name));
            page.SetDesignRect({{0, 0}, {1280, 720}});
            Append(page.mChildPages, HashName(name == kPages[1] ? "Two" : "Three"));
            SetCommand(page.mDeinitCommand, "Test.Random");
            f32 y = 0;
            for (const char *button : {"A", "B", "C"})
            {
                TestButton &added =
                    AddButton(page, (std::string(name) + button).c_str(), {{0, y}, {400, y + 90}}, "Two");
                SetCommand(added.mBindings.mEntries[0].mCommands[0], "Test.Random");
                added.mNeighbours[GUIWidget::Down] = HashName((std::string(name) + "B").c_str());
                added.mNeighbours[GUIWidget::Up] = HashName((std::string(name) + "C").c_str());
                y += 100;
            }
            for (const ObjectType &type : GetObjectTypes())
            {
                if (type.mName && type.mType != GUIType::MenuPage)
                {
                    GUIObject *object = CreateGUIObject(type.mType, {{500, 0}, {900, 500}});
                    FillCommonRecord(*object);
                    page.AddChild(object);
                }
            }
            WritePageChunk(sFile, page);
        }
        sFile.Finish();
    }

    static void LoadPages()
    {
        MemoryStream stream(sFile.GetData());
        ReadChunks(stream, "random.gui");
    }

    static bool RunRandomCommand()
    {
        if (sIsQuiet)
        {
            return true;
        }
        switch (sRandom() % 12)
        {
        case 0:
            LoadPages();
            break;
        case 1:
            ReleaseMenuPage(HashName(PickPage()));
            break;
        case 2:
            CloseAllMenuPages(sRandom() % 2);
            break;
        case 3:
            CloseMenuPage(HashName(PickPage()), sRandom() % 2);
            break;
        case 4:
            ShowMessageBox(*new MessageBox(MessageBox::YesNo, static_cast<i32>(sRandom() % 3), 1), true);
            break;
        case 5:
            if (MessageBox *box = GetFirstMessageBox())
            {
                FinishMessageBox(*box);
            }
            break;
        case 6:
            if (sRandom() % 20 == 0)
            {
                ResetGUIState();
            }
            break;
        default:
            OpenMenuPage(HashName(PickPage()), true, sRandom() % 2);
        }
        return true;
    }

    /// However pages were opened, all of them close on request.
    static void ExpectAllClose()
    {
        sIsQuiet = true;
        CloseAllMessageBoxes();
        CloseAllMenuPages();
        Step(3 * kOpening);
        std::string left;
        for (const OpenPageRecord &record : GetOpenPageRecords())
        {
            left += std::string(record.mPage->GetName()) + " ";
        }
        ASSERT_EQ(left, "");
        sIsQuiet = false;
    }

    static inline std::minstd_rand sRandom;
    static inline bool sIsQuiet = false;
    static inline ChunkFileWriter sFile;
};

TEST_F(GUIRandom, AnyInputAtAnyTime)
{
    const TestTypes types;
    RegisterCommand(u"Test.Random", RunRandomCommand);
    WritePages();
    constexpr u32 kKeys[] = {kKeyReturn, kKeyUp, kKeyDown, kKeyEscape, kKeyTab};
    u32 openFrames = 0;
    for (u32 frame = 0; frame < 50000 && !HasFailure(); ++frame)
    {
        if (frame % 500 == 0)
        {
            ExpectAllClose();
            LoadPages();
            OpenMenuPage(HashName(PickPage()));
        }
        if (GetOpenPageRecords().mCount == 0)
        {
            OpenMenuPage(HashName(PickPage()));
        }
        FeedKey(kKeys[sRandom() % 5], sRandom() % 2);
        FeedMouseButton(0, sRandom() % 2);
        if (sRandom() % 4 == 0)
        {
            PlacePointer(static_cast<f32>(sRandom() % 1280), static_cast<f32>(sRandom() % 720));
        }
        Step();
        openFrames += GetFocusedPage() != nullptr;
    }
    EXPECT_GT(openFrames, 10000u);
    ExpectAllClose();
}
}
