#include "gui/core/message_box.h"
#include "gui/widgets/text_box.h"
#include "tests/gui/gui_fixture.h"

namespace Kovra
{
namespace
{
/// Logs what happens to it.
class TestBox : public MessageBox
{
public:
    TestBox(const char *name, i32 priority, u32 flags = Confirm, Result result = Result::Remove)
        : MessageBox(flags, priority, 0, name), mName(name), mResult(result)
    {
    }
    ~TestBox() override { sLog += "~" + mName + " "; }

    Result OnAccept() override { return Log("yes", mResult); }
    Result OnDecline() override { return Log("no", mResult); }
    void OnQueued() override { Log("queued", mResult); }
    void OnRemoved() override { Log("removed", mResult); }
    bool IsWanted() override { return mIsWanted; }

    std::string mName;
    Result mResult;
    bool mIsWanted = false;
    static inline std::string sLog;

private:
    Result Log(const char *what, Result result)
    {
        sLog += mName + "." + what + " ";
        return result;
    }
};
}

class MessageBoxes : public GUIFixture
{
protected:
    void SetUp() override
    {
        GUIFixture::SetUp();
        TestBox::sLog.clear();
        MenuPage &page = AddPage("MessageBox");
        page.mPriority = 1000;
        page.mPageFlags &= ~kAllowBack;
        TestButton &yes = AddButton(page, "Yes", {{0, 0}, {100, 50}});
        SetCommand(yes.mBindings.mEntries[0].mCommands[0], "GUIMenu.Messagebox.AcceptXButtonYes");
        AddPage("Menu");
        OpenMenuPage(HashName("Menu"));
        Step(kOpening);
    }

    static std::string TakeBoxLog() { return std::exchange(TestBox::sLog, ""); }

    static bool IsVisible(const char16_t *name) { return *FindConsoleVariable(name)->mStorage.mBool; }
};

TEST_F(MessageBoxes, AreAnsweredOneAfterTheOther)
{
    ShowMessageBox(*new TestBox("old", 5), true);
    ShowMessageBox(*new TestBox("new", 5), true);
    ShowMessageBox(*new TestBox("late", 1), true);
    TestBox first("first", 6);
    ShowMessageBox(first);
    ShowMessageBox(first); // is there already
    EXPECT_EQ(TakeBoxLog(), "old.queued new.queued late.queued first.queued ");
    Step(kOpening);
    EXPECT_EQ(GetCurrentMenuPageName(), HashName("MessageBox"));
    EXPECT_EQ(GetPageBelowMessageBox(), HashName("Menu"));

    for (const char *expected : {"first.yes first.removed ",
                                 "old.yes old.removed ~old ",
                                 "new.yes new.removed ~new ",
                                 "late.yes late.removed ~late "})
    {
        Press(kKeyReturn);
        EXPECT_EQ(TakeBoxLog(), expected);
    }
    Step(kOpening);
    EXPECT_FALSE(IsMenuPageOpen(HashName("MessageBox")));
    EXPECT_EQ(GetCurrentMenuPageName(), HashName("Menu"));
}

/// Otherwise a press that was meant for the first question would answer the second.
TEST_F(MessageBoxes, EachQuestionBeginsWithItsFirstChoice)
{
    MenuPage &page = *FindMenuPage(HashName("MessageBox"));
    TestButton &no = AddButton(page, "No", {{0, 60}, {100, 110}});
    TestBox leave("leave", 3, MessageBox::YesNo), invited("invited", 4, MessageBox::YesNo);
    leave.mFirstChoice = invited.mFirstChoice = no.GetId();
    ShowMessageBox(leave);
    Step(kOpening);
    for (TestBox *other : {&invited, &leave})
    {
        EXPECT_EQ(page.GetFocusedWidget(), &no);
        page.ChangeFocus(HashName("Yes"));
        other == &invited ? ShowMessageBox(invited) : void(FinishMessageBox(invited));
        Step();
        EXPECT_EQ(page.GetFocusedWidget(), &no);
    }
    FinishMessageBox(leave);
}

TEST_F(MessageBoxes, QuestionTakesTheKeysFromAField)
{
    TextBox &field = Add<TextBox>(*FindMenuPage(HashName("Menu")), "Field", {{0, 0}, {100, 50}});
    field.ResizeTextBuffer(8);
    field.mOptions.mClosePageOnEnd = true;
    field.BeginTextBoxEdit();
    TestBox question("question", 1);
    ShowMessageBox(question);
    Step(kOpening);
    Press(kKeyReturn);
    EXPECT_EQ(TakeBoxLog(), "question.queued question.yes question.removed ");
    EXPECT_FALSE(IsMenuPageListedOpen(HashName("Menu"))) << "it was only there for the field";
}

TEST_F(MessageBoxes, CancelDoesNotAcceptWhatIsTyped)
{
    MenuPage &page = *FindMenuPage(HashName("MessageBox"));
    TextBox &field = Add<TextBox>(page, "Field", {{200, 0}, {300, 50}});
    field.ResizeTextBuffer(8);
    SetCommand(field.mAcceptCommand, "GUIMenu.Messagebox.AcceptXButtonYes");
    TestButton &cancel = AddButton(page, "Cancel", {{0, 60}, {100, 110}});
    cancel.mIsBackButton = true;
    SetCommand(cancel.mBindings.mEntries[0].mCommands[0], "GUIMenu.Messagebox.AcceptXButtonNo");
    TestBox password("password", 1, MessageBox::YesNo | MessageBox::TextInput);
    ShowMessageBox(password);
    Step(kOpening);
    field.BeginTextBoxEdit();
    cancel.ProcessInput({.mFlags = kInputAccept});
    EXPECT_EQ(TakeBoxLog(), "password.queued password.no password.removed ");
}

/// Otherwise a waiting question would be answered by its own timeout, or by a press that was meant for the one before.
TEST_F(MessageBoxes, TimeBeginsWhenABoxIsSeen)
{
    const auto waitTwoSeconds = []
    {
        gFrameTimer.mMilliseconds += 2000;
        Step();
    };
    TestBox second("second", 3), first("first", 4);
    ShowMessageBox(second);
    ShowMessageBox(first);
    waitTwoSeconds();
    EXPECT_FALSE(first.HasJustCome());
    FinishMessageBox(first);
    EXPECT_TRUE(second.HasJustCome());
    waitTwoSeconds();
    EXPECT_FALSE(second.HasJustCome());
}

TEST_F(MessageBoxes, OwnedBoxIsDeletedThoughItIsStillWanted)
{
    TestBox &box = *new TestBox("box", 1);
    box.mIsWanted = true;
    ShowMessageBox(box, true);
    CloseAllMessageBoxes();
    Step();
    EXPECT_EQ(TakeBoxLog(), "box.queued box.removed ~box ");
}

TEST_F(MessageBoxes, FlagsDecideWhatThePageShows)
{
    const struct
    {
        u32 mFlags;
        bool mIsValid;
        const char *mShown; // yes, no, confirm, text, number, activity
    } kCases[] = {
        {0x00, true, "......"},
        {0x01, true, "..x..."},
        {0x04, true, "xx...."},
        {0x24, true, "xx.x.."},
        {0x05, false, "......"},
        {0x50, true, ".x...x"},
        {0x44, false, "......"},
        {0x82, true, "..x.x."},
        {0x60, false, "......"},
    };
    for (const auto &test : kCases)
    {
        TestBox box("box", 1, 0);
        EXPECT_EQ(box.SetBoxButtons(test.mFlags), test.mIsValid) << test.mFlags;
        ShowMessageBox(box);
        std::string shown;
        for (const char16_t *name :
             {u"ButtonYes", u"ButtonNo", u"ButtonConfirm", u"TextInput", u"NumericInput", u"Activity"})
        {
            char16_t full[64];
            FormatWideString(full, 64, u"GUIMenu.Messagebox.Visible%s", name);
            shown += IsVisible(full) ? "x" : ".";
        }
        EXPECT_EQ(shown, test.mShown) << test.mFlags;
        FinishMessageBox(box);
    }
}

TEST_F(MessageBoxes, ResultsDecideWhatCloses)
{
    using Result = MessageBox::Result;
    const struct
    {
        Result mResult;
        bool mIsWanted, mIsQueued, mIsMenuOpen;
    } kCases[] = {
        {Result::Keep, false, true, true},
        {Result::RemoveUnlessWanted, true, true, true},
        {Result::RemoveUnlessWanted, false, false, true},
        {Result::Remove, false, false, true},
        {Result::RemoveAndClosePage, false, false, false},
    };
    for (const auto &test : kCases)
    {
        OpenMenuPage(HashName("Menu"));
        Step(kOpening);
        TestBox box("box", 1, MessageBox::Confirm, test.mResult);
        box.mIsWanted = test.mIsWanted;
        RunConsoleLine(u"GUIMenu.Messagebox.Open box");
        Step(kOpening);
        Press(kKeyReturn);
        EXPECT_EQ(IsMessageBoxQueued(box), test.mIsQueued) << u32(test.mResult);
        box.mIsWanted = false;
        CloseAllMessageBoxes();
        Step(kOpening);
        EXPECT_EQ(IsMenuPageOpen(HashName("Menu")), test.mIsMenuOpen) << u32(test.mResult);
    }
}
}
