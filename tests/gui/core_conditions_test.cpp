#include "tests/gui/gui_fixture.h"

#include <algorithm>

namespace Kovra
{
static bool sTruth = true;
static i32 sInteger = 5;
static f32 sFloat = 0.5f;

class GUIConditions : public GUIFixture
{
protected:
    void SetUp() override
    {
        GUIFixture::SetUp();
        sTruth = true;
        sInteger = 5;
        RegisterBoolVariable(u"Test.Truth", &sTruth);
        RegisterIntVariable(u"Test.Integer", &sInteger, -100, 2000000000);
        RegisterFloatVariable(u"Test.Float", &sFloat, 0, 2);
        // Prints its argument, or nothing.
        RegisterTextCommand(u"Test.Print", [](const char *text, bool) { return text[0] && ConsolePrint(u"%s", text); });
        RegisterCommand(u"Test.Succeed", [] { return true; });
    }

    static void AddCondition(GUIConditionList &list, const char *variable, GUICompare compare, const char *text)
    {
        GUICondition condition;
        condition.mVariable.SetBindingName(variable);
        condition.mCompare = compare;
        condition.mCompareText.AssignText(text);
        Append(list.mConditions, std::move(condition));
    }
};

TEST_F(GUIConditions, CompareByTheTypeOfTheValue)
{
    sInteger = static_cast<i32>(HashName("word"));
    const struct
    {
        const char *mVariable;
        const char *mCommand;
        const char *mArgument;
        GUICompare mCompare;
        const char *mText;
        bool mHolds;
    } kCases[] = {
        {"Test.Truth", nullptr, nullptr, GUICompare::Equal, "true", true},
        {"Test.Truth", nullptr, nullptr, GUICompare::NotEqual, "1", false},
        {"Test.Truth", nullptr, nullptr, GUICompare::NotEqual, "neither", true},
        {"Test.Integer", nullptr, nullptr, GUICompare::Equal, "word", true},
        {"Test.Integer", nullptr, nullptr, GUICompare::Less, "7", false},
        {"Test.Float", nullptr, nullptr, GUICompare::GreaterOrEqual, "0.5", true},
        {"Test.Float", nullptr, nullptr, GUICompare::Greater, "0.5", false},
        {"Test.Float", nullptr, nullptr, GUICompare{7}, "0.7", true},
        {"Test.Missing", nullptr, nullptr, GUICompare::Equal, "1", true},
        {nullptr, "Test.Print", "1", GUICompare::Equal, "true", true},
        {nullptr, "Test.Print", "12", GUICompare::Greater, "5", true},
        {nullptr, "Test.Print", "0.25", GUICompare::Greater, "0.3", false},
        {nullptr, "Test.Print", "", GUICompare::Equal, "1", false},
        {nullptr, "Test.Succeed", "", GUICompare::Equal, "1", true},
        {nullptr, "Test.Missing", "", GUICompare::Equal, "0", false},
        {nullptr, nullptr, nullptr, GUICompare::Equal, "1", true},
    };
    for (const auto &test : kCases)
    {
        GUICondition condition;
        condition.mVariable.SetBindingName(test.mVariable);
        SetCommand(condition.mCommand, test.mCommand, test.mArgument);
        condition.mCompare = test.mCompare;
        condition.mCompareText.AssignText(test.mText);
        EXPECT_EQ(EvaluateCondition(condition), test.mHolds)
            << (test.mVariable ? test.mVariable : "") << (test.mCommand ? test.mCommand : "") << " " << test.mText;
    }
}

TEST_F(GUIConditions, ListsHoldByTheirMode)
{
    for (u32 holding = 0; holding <= 3; ++holding)
    {
        GUIConditionList list;
        for (u32 i = 0; i < 3; ++i)
        {
            AddCondition(list, "Test.Truth", GUICompare::Equal, i < holding ? "1" : "0");
        }
        EXPECT_EQ(EvaluateConditionList(list), holding == 3);
        list.mMode = GUIConditionList::Mode::Any;
        EXPECT_EQ(EvaluateConditionList(list), holding > 0);
        list.mMode = GUIConditionList::Mode::Odd;
        EXPECT_EQ(EvaluateConditionList(list), holding % 2 == 1);
        list.mDisabled = true;
        EXPECT_FALSE(EvaluateConditionList(list));
    }
}

TEST_F(GUIConditions, CommandsShowHideAndFill)
{
    MenuPage &page = AddPage("Page");
    TestPicture &picture = Add<TestPicture>(page, "Picture", {{0, 0}, {10, 10}});
    OpenMenuPage(page.GetId());
    Step(3);
    GUICommandBinding &command = picture.GetOrCreateCommands().mVisibility;
    const struct
    {
        const char *mName, *mArgument;
        u32 mNumber;
        bool mHidden;
    } kCases[] = {
        {"Test.Print", "0", 0, true},
        {"Test.Print", "1", 0, false},
        {"Test.Print", nullptr, 0, true}, // prints the number
        {"Test.Print", nullptr, 1, false},
        {"Test.Succeed", "", 0, true},
        {"Test.Missing", "", 0, false},
    };
    for (const auto &test : kCases)
    {
        SetCommand(command, test.mName, test.mArgument);
        picture.mCommands->mVisibilityNumber = test.mNumber;
        Step();
        EXPECT_EQ(picture.IsHidden(), test.mHidden) << test.mName << " " << test.mNumber;
        EXPECT_EQ(TestPicture::sDrawn.empty(), test.mHidden);
    }
}

TEST_F(GUIConditions, EventsFireWhenTheirConditionBegins)
{
    static std::vector<NameHash> sounds;
    sounds.clear();
    gGUISoundHooks.mPlay = [](NameHash event)
    {
        sounds.push_back(event);
        return 1;
    };
    MenuPage &page = AddPage("Page");
    const auto addSound = [](GUIEventActionTable &events, NameHash sound, u32 otherActions)
    {
        GUIEventAction action;
        action.mEvent = kEventCondition1;
        action.mActions = kActionPlaySound | otherActions;
        action.mParam1 = sound;
        AddCondition(action.mConditions, "Test.Integer", GUICompare::Equal, "1");
        Append(events.mEntries, std::move(action));
    };
    addSound(page.mEventActions, 77, 0);
    auto *animation = new GUIAnimation;
    animation->mNameHash = HashName("Track");
    addSound(animation->mEvents, 78, kActionReset | kActionPlay);
    ASSERT_TRUE(RegisterGUIAnimation(animation));
    GUIAnimationRef ref;
    SetAnimation(ref, "Track");
    Append(page.mAnimationRefs, std::move(ref));
    OpenMenuPage(page.GetId());
    for (const i32 value : {0, 1, 1, 0, 1})
    {
        sInteger = value;
        Step();
    }
    Step(3);
    gGUISoundHooks = {};
    std::ranges::sort(sounds);
    EXPECT_EQ(sounds, (std::vector<NameHash>{77, 77, 78, 78}));
}
}
