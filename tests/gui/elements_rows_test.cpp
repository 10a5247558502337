#include "gui/elements/image_element.h"
#include "gui/elements/model_element.h"
#include "gui/elements/row_content.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/button.h"
#include "gui/widgets/group.h"
#include "gui/widgets/progress_bar.h"
#include "tests/gui/quad_fixture.h"

namespace Kovra
{
/// A list of three players.
class RowContent : public QuadFixture
{
protected:
    void SetUp() override
    {
        QuadFixture::SetUp();
        sNames = {u"Ann", u"Bo", u"Cy"};
        RegisterUnsignedCommand(u"Test.Name",
                                [](i32 row, bool)
                                { return row < i32(sNames.size()) && ConsolePrintLine(sNames[row].c_str()); });
        RegisterUnsignedCommand(u"Test.IsHost",
                                [](i32 row, bool)
                                {
                                    ConsolePrint(u"%d", row == 1);
                                    return row < i32(sNames.size());
                                });
        RegisterUnsignedCommand(u"Test.Portrait",
                                [](i32 row, bool)
                                {
                                    return row < i32(sNames.size()) &&
                                           ApplyImageSourceToRow(
                                               {.mTexture = 100 + row, .mPlace = {{0, 0}, {8, 8}}, .mHasPlace = true});
                                });
        RegisterUnsignedCommand(u"Test.Model",
                                [](i32 row, bool)
                                {
                                    ConsolePrint(u"%d -7", row);
                                    return row < i32(sNames.size());
                                });
        Add<TextElement>(mTemplate, "Name", {{0, 0}, {100, 20}});
        Add<ImageElement>(mTemplate, "Host", {{100, 0}, {120, 20}}).mTexture = 5;
        Add<ImageElement>(mTemplate, "Portrait", {{120, 0}, {140, 20}});
        Button &button = Add<Button>(mTemplate, "Kick", {{140, 0}, {200, 20}});
        Add<TextElement>(button, "Label", {{0, 0}, {60, 20}});
        Add<ProgressBar>(mTemplate, "Health", {{200, 0}, {300, 20}});
        Add<ModelElement>(mTemplate, "Model", {{300, 0}, {400, 100}}).SetModel(1, 2, 3);
        AddCommand(mContent, "Name", "Test.Name");
        AddCommand(mContent, "Portrait", "Test.Portrait");
        AddCommand(mContent, "Kick", "Test.Name");
        AddCommand(mContent, "Model", "Test.Model");
        AddCommand(mVisibility, "Host", "Test.IsHost");
    }

    static void AddCommand(RowCommands &commands, const char *child, const char *name)
    {
        RowCommands::Entry entry;
        entry.mChildId = HashName(child);
        SetCommand(entry.mCommand, name);
        Append(commands.mEntries, std::move(entry));
    }

    bool Fill(u32 index, bool isAlone = false)
    {
        ListRow row{mRow, mTemplate, index, mContent, mVisibility, isAlone};
        const bool hasContent = FillListRow(row);
        mHasChanged = row.mHasChanged;
        return hasContent;
    }

    std::u16string GetText(u32 child) const
    {
        const GUIObject *object = mRow.GetChild(child);
        const TextElement *text = AsText(object->GetChildCount() > 0 ? *object->GetChild(0) : *object);
        return text && text->GetShownText() ? text->GetShownText() : u"";
    }

    static inline std::vector<std::u16string> sNames;
    Group mTemplate;
    Group mRow;
    RowCommands mContent;
    RowCommands mVisibility;
    bool mHasChanged = false;
};

TEST_F(RowContent, FollowsItsCommands)
{
    EXPECT_TRUE(Fill(1));
    EXPECT_TRUE(mHasChanged);
    ASSERT_EQ(mRow.GetChildCount(), 6u);
    EXPECT_EQ(GetText(0), u"Bo");
    EXPECT_FALSE(mRow.GetChild(1)->IsFullyHidden());
    EXPECT_EQ(AsImage(mRow.GetChild(1))->mTexture, 5);
    EXPECT_EQ(AsImage(mRow.GetChild(2))->mTexture, 101);
    EXPECT_EQ(mRow.GetChild(2)->mDesignRect.mMax, (Vector2{8, 8}));
    EXPECT_EQ(GetText(3), u"Bo");
    EXPECT_EQ(static_cast<ProgressBar *>(mRow.GetChild(4))->mItemIndex, 1);
    const ModelElement::Settings &model = AsModel(mRow.GetChild(5))->mSettings;
    EXPECT_EQ(model.mModel, 1u);
    EXPECT_EQ(model.mAnimation, static_cast<u32>(-7));
    EXPECT_EQ(model.mAnimationParameter, 1u);

    EXPECT_TRUE(Fill(1));
    EXPECT_FALSE(mHasChanged);
    sNames[1] = u"Bob";
    EXPECT_TRUE(Fill(1));
    EXPECT_TRUE(mHasChanged);
    EXPECT_EQ(GetText(3), u"Bob");

    EXPECT_TRUE(Fill(2));
    EXPECT_TRUE(mRow.GetChild(1)->IsFullyHidden());
    EXPECT_FALSE(Fill(3));
    EXPECT_FALSE(ApplyImageSourceToRow({}));
}

TEST_F(RowContent, ChildOfAnotherTypeIsReplaced)
{
    Add<ImageElement>(mRow, "Old", {{0, 0}, {1, 1}});
    EXPECT_TRUE(Fill(0));
    ASSERT_EQ(mRow.GetChildCount(), 6u);
    EXPECT_EQ(GetText(0), u"Ann");
    DeleteReleasedObjects();
}

TEST_F(RowContent, LonelyRowFadesOut)
{
    GUIAnimation *animation = new GUIAnimation;
    animation->mNameHash = HashName("Fade");
    animation->mLength = 1;
    GUIEventAction action;
    action.mEvent = kEventHidden;
    action.mActions = kActionPlay;
    Append(animation->mEvents.mEntries, std::move(action));
    ASSERT_TRUE(RegisterGUIAnimation(animation));
    GUIAnimationRef ref;
    SetAnimation(ref, "Fade");
    Append(mTemplate.GetChild(0)->mAnimationRefs, std::move(ref));
    EXPECT_TRUE(Fill(0, true));
    sNames.clear();
    EXPECT_TRUE(Fill(0, true)); // still to be seen
    mRow.Update(2);
    EXPECT_FALSE(Fill(0, true));
    sNames = {u"Dee"};
    EXPECT_TRUE(Fill(0, true));
    EXPECT_FALSE(mRow.GetChild(0)->IsFullyHidden());
}

TEST_F(RowContent, SteadyRowsAllocateNothing)
{
    Fill(0);
    FailAllocationAfter(0);
    Fill(0);
    EXPECT_FALSE(AllocHeap(16)); // the first one since
}
}
