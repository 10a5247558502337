#include "core/console/panel.h"
#include "core/console/run.h"
#include "core/input/action_map.h"
#include "core/input/menu_input.h"
#include "core/streams/memory_stream.h"
#include "tests/core/window_fixture.h"

#include <cmath>
#include <cstring>
#include <string>

namespace Kovra
{
namespace
{
class InputActions : public WindowFixture
{
protected:
    void SetUp() override
    {
        WindowFixture::SetUp();
        Open();
        gFrameTimer.mFrameTime = 0.1f;
        mPad = PlugInPad();
    }

    void TearDown() override
    {
        PullOutPad(mPad);
        WindowFixture::TearDown();
    }

    static f32 Step(ActionMap &map)
    {
        Frames(1);
        UpdateActionMap(map);
        return GetActionValue(map, 0);
    }

    /// Holds the key for the frames marked with x and gives the action's values, '.' for 0 and '1' for 1.
    static std::string Play(const BindingSettings &settings, const char *presses)
    {
        ActionMap map(1);
        AddActionSource(map, 0, CreateInputBindingSource(settings));
        std::string values;
        for (const char *press = presses; *press != '\0'; ++press)
        {
            FeedKey('E', *press == 'x');
            const f32 value = Step(map);
            values += value == 0 ? '.' : value == 1 ? '1' : value == 0.5f ? '5' : '?';
        }
        FeedKey('E', false);
        return values;
    }

    i32 mPad = -1;
};

TEST_F(InputActions, KeysCountByTheirMode)
{
    static constexpr struct
    {
        PressMode mMode;
        const char *mValues;
    } kCases[] = {
        {PressMode::Held, ".111..1."},
        {PressMode::Up, "1...11.1"},
        {PressMode::Pressed, ".1....1."},
        {PressMode::Released, "....1..1"},
    };
    for (const auto &test : kCases)
    {
        EXPECT_EQ(Play({.mInput = 'E', .mMode = test.mMode}, ".xxx..x."), test.mValues);
    }
    // If the key is already held when the map is activated, only the next press counts.
    EXPECT_EQ(Play({.mInput = 'E', .mMode = PressMode::Pressed}, "xx.x"), "...1");
    EXPECT_EQ(Play({.mInput = 'E'}, "xx.x"), "...1");
    EXPECT_EQ(Play({.mInput = 'E', .mKeep = true}, "xx.x"), "11.1");
}

TEST_F(InputActions, TapsMustBeShortAndClose)
{
    BindingSettings twice = {
        .mType = BindingType::Tap, .mInput = 'E', .mMode = PressMode::Pressed, .mCount = 2, .mMaximumGap = 0.35f};
    EXPECT_EQ(Play(twice, ".x..x.x.x."), "....1...1.");
    EXPECT_EQ(Play(twice, ".xxx.x.x."), ".......1.") << "held too long, the first one is no tap";
    EXPECT_EQ(Play(twice, ".x.....x.x."), ".........1.") << "too long a gap";
    twice.mMode = PressMode::Held;
    EXPECT_EQ(Play(twice, ".x.xxxx.x"), "...1111..");
    twice.mMode = PressMode::Released;
    EXPECT_EQ(Play(twice, ".x.x..x."), "....1...");
}

TEST_F(InputActions, HoldsChargeUp)
{
    BindingSettings hold = {.mType = BindingType::Hold, .mInput = 'E', .mHoldTime = 0.35f};
    EXPECT_EQ(Play(hold, ".xxxxxx.xx."), "....111....");
    hold.mMode = PressMode::Pressed;
    EXPECT_EQ(Play(hold, ".xxxxxx.xx."), "....1......");
    hold.mMode = PressMode::Released;
    EXPECT_EQ(Play(hold, ".xxxxxx.xx."), ".......1...");
    hold = {.mType = BindingType::Hold, .mInput = 'E', .mHoldTime = 0.2f, .mChargeMode = 1};
    EXPECT_EQ(Play(hold, ".xxx."), ".511.");
}

TEST_F(InputActions, BandsAndDeadZonesOfTriggers)
{
    ActionMap map(2);
    map.mDevice = 1;
    AddActionSource(
        map, 0, CreateInputBindingSource({.mInput = kPadLeftTrigger, .mLowerBound = 0.5f, .mUpperBound = 0.8f}));
    AddActionSource(map, 1, CreateInputBindingSource({.mInput = kPadLeftTrigger, .mDeadZone = 0.5f}));
    static constexpr struct
    {
        f32 mPushed;
        bool mInBand;
        bool mBeyondDeadZone;
    } kCases[] = {{0, false, false},
                  {0.4f, false, false},
                  {0.7f, true, true},
                  {0.9f, false, true},
                  {0.3f, false, true},
                  {0, false, false},
                  {0.3f, false, false}};
    for (const auto &test : kCases)
    {
        FeedPadValue(mPad, kPadLeftTrigger, test.mPushed);
        EXPECT_EQ(Step(map) > 0, test.mInBand) << test.mPushed;
        EXPECT_EQ(GetActionValue(map, 1) > 0, test.mBeyondDeadZone) << test.mPushed;
    }
}

TEST_F(InputActions, SticksAreRoundAndSmooth)
{
    ActionMap map(3);
    map.mDevice = 1;
    AddStickSource(map, 0, kPadLeftStickRight, kPadLeftStickLeft, true);
    AddStickSource(map, 1, kPadLeftStickUp, kPadLeftStickDown, true);
    AddActionSource(map,
                    2,
                    CreateInputBindingSource({.mType = BindingType::Stick,
                                              .mInput = kPadLeftStickRight,
                                              .mNegativeInput = kPadLeftStickLeft,
                                              .mRiseTime = 0.5f}));
    FeedPadValue(mPad, kPadLeftStickRight, 0.7f);
    FeedPadValue(mPad, kPadLeftStickUp, 0.7f);
    const f32 length = 0.7f * std::sqrt(2.0f);
    const f32 expected = (length - 0.24f) / 0.76f / std::sqrt(2.0f);
    EXPECT_NEAR(Step(map), expected, 0.001f);
    EXPECT_NEAR(GetActionValue(map, 1), expected, 0.001f);

    ResetActionMap(map);
    FeedPadValue(mPad, kPadLeftStickUp, 0);
    FeedPadValue(mPad, kPadLeftStickRight, 1);
    f32 gap = 1;
    for (u32 frame = 0; frame < 25; ++frame)
    {
        EXPECT_EQ(Step(map), 1);
        gap = gap < 0.01f ? 0 : gap * 0.8f; // a fifth of the rest in each frame
        EXPECT_NEAR(GetActionValue(map, 2), 1 - gap, 0.001f);
    }
    // When the direction changes, the value first returns to rest and rises from there as slowly, with or without a
    // pause.
    for (const u32 side : {kPadLeftStickLeft, kPadLeftStickRight, kPadLeftStickLeft})
    {
        const f32 sign = side == kPadLeftStickLeft ? -1 : 1;
        FeedPadValue(mPad, side, 1);
        EXPECT_EQ(Step(map), sign);
        EXPECT_EQ(GetActionValue(map, 2), 0) << "falls at once without a fall time";
        Step(map);
        EXPECT_NEAR(GetActionValue(map, 2), sign * 0.2f, 0.001f);
        Step(map);
        EXPECT_NEAR(GetActionValue(map, 2), sign * 0.36f, 0.001f);
    }
    FeedPadValue(mPad, kPadLeftStickLeft, 0);
    Step(map);
    EXPECT_EQ(GetActionValue(map, 2), 0);
    FeedPadValue(mPad, kPadLeftStickRight, 1);
    Step(map);
    EXPECT_NEAR(GetActionValue(map, 2), 0.2f, 0.001f);
}

TEST_F(InputActions, RampsMakeLongTurnsFaster)
{
    static FloatCurve sCurve;
    InitCurveFromPoints(sCurve, 2, 1.0f, 3.0f, 0, 1);
    gFindRampCurve = [](NameHash name) -> const FloatCurve * { return name == 7 ? &sCurve : nullptr; };
    ActionMap map(1);
    map.mDevice = 1;
    AddActionSource(map,
                    0,
                    CreateInputBindingSource({.mType = BindingType::Stick,
                                              .mInput = kPadRightStickRight,
                                              .mNegativeInput = kPadRightStickLeft,
                                              .mRampThreshold = 0.9f,
                                              .mRampTime = 0.2f,
                                              .mRampCurve = 7}));
    FeedPadValue(mPad, kPadRightStickRight, 1);
    EXPECT_FLOAT_EQ(Step(map), 2);
    EXPECT_FLOAT_EQ(Step(map), 3);
    EXPECT_FLOAT_EQ(Step(map), 3);
    FeedPadValue(mPad, kPadRightStickRight, 0.8f);
    EXPECT_LT(Step(map), 1);
    gFindRampCurve = nullptr;
}

TEST_F(InputActions, StrongestSourceWinsInEachDirection)
{
    ActionMap map(2);
    AddStickSource(map, 0, 'D', 'A', false);
    AddStickSource(map, 0, kKeyRight, kKeyLeft, false, 0.5f);
    AddKeyChordSource(map, 1, kKeyControl, 'E');
    AddStickSource(*GetOrCreateActionMap(map, 1), 0, kPadLeftStickRight, kPadLeftStickLeft, false);
    EXPECT_EQ(GetOrCreateActionMap(map, 1), map.mNext);

    FeedKey('D', true);
    FeedKey(kKeyRight, true);
    FeedPadValue(mPad, kPadLeftStickLeft, 0.6f);
    EXPECT_NEAR(Step(map), 1 - (0.6f - 0.24f) / 0.76f, 0.001f);

    FeedKey('E', true);
    Step(map);
    EXPECT_EQ(GetActionValue(map, 1), 0);
    FeedKey(kKeyRightControl, true);
    Step(map);
    EXPECT_EQ(GetActionValue(map, 1), 1);
    EXPECT_EQ(GetActionValue(map, 2), 0);
}

TEST_F(InputActions, ContextsSilenceEverythingBelow)
{
    ActionMap first(1);
    ActionMap second(1);
    ActionMap menu(1);
    ActionMap console;
    for (ActionMap *map : {&first, &second, &menu})
    {
        AddKeySource(*map, 0, 'E', PressMode::Held);
    }
    const auto getValues = [&]
    {
        Frames(1);
        UpdateAllActionMaps();
        return std::to_string(i32(GetActionValue(first, 0))) + std::to_string(i32(GetActionValue(second, 0))) +
               std::to_string(i32(GetActionValue(menu, 0)));
    };
    const auto tap = [&]
    {
        FeedKey('E', false);
        getValues();
        FeedKey('E', true);
        return getValues();
    };

    const i32 owner = 0;
    EXPECT_TRUE(AddOwnerActionMap(&owner, first));
    EXPECT_FALSE(AddOwnerActionMap(&owner, second));
    EXPECT_EQ(tap(), "100");
    PushOwnerActionMap(&owner, second);
    EXPECT_EQ(getValues(), "000") << "the key was down before";
    EXPECT_EQ(tap(), "010");

    PushInputContext(menu);
    EXPECT_EQ(tap(), "001");
    PushInputContext(console);
    EXPECT_EQ(tap(), "000");
    EXPECT_TRUE(RemoveInputContext(menu)); // below the top: nothing changes
    EXPECT_EQ(tap(), "000");
    EXPECT_TRUE(RemoveInputContext(console));
    EXPECT_FALSE(RemoveInputContext(console));
    EXPECT_EQ(getValues(), "000");
    EXPECT_EQ(tap(), "010");

    EXPECT_EQ(PopOwnerActionMap(&owner), &first);
    EXPECT_EQ(tap(), "100");
    RemoveOwnerActionMaps(&owner);
    EXPECT_EQ(tap(), "000");

    // A kept value stays as it was, although the key has been released meanwhile.
    ActionMap kept(1);
    AddActionSource(kept, 0, CreateInputBindingSource({.mInput = 'E', .mMode = PressMode::Released, .mKeep = true}));
    AddOwnerActionMap(&owner, kept);
    FeedKey('E', true);
    getValues();
    PushInputContext(menu);
    FeedKey('E', false);
    getValues();
    RemoveInputContext(menu);
    getValues();
    EXPECT_EQ(GetActionValue(kept, 0), 1);
    RemoveOwnerActionMaps(&owner);
    EXPECT_TRUE(AddOwnerActionMap(&owner, second));
    ShutdownActionMaps();
}

TEST_F(InputActions, OpenConsoleTakesAllInput)
{
    ActionMap map(1);
    AddKeySource(map, 0, 'E', PressMode::Held);
    const i32 owner = 0;
    AddOwnerActionMap(&owner, map);
    const auto type = [](u32 key)
    {
        FeedKey(key, true);
        Frames(1);
        UpdateAllActionMaps();
        ConsoleInputStep();
        FeedKey(key, false);
        Frames(1);
        UpdateAllActionMaps();
        ConsoleInputStep();
    };
    InitConsole();
    FeedKey('E', true);
    type(kKeyBackQuote);
    EXPECT_TRUE(IsConsoleOpen());
    Frames(1);
    UpdateAllActionMaps();
    EXPECT_EQ(GetActionValue(map, 0), 0);
    type(kKeyBackQuote);
    EXPECT_FALSE(IsConsoleOpen());
    EXPECT_TRUE(map.mEnabled);
    ShutdownConsole();
    ShutdownActionMaps();
}

TEST_F(InputActions, MenuKeys)
{
    BuildMenuInputMap();
    const auto isActive = [](u32 action)
    {
        Frames(1);
        UpdateAllActionMaps();
        return IsMenuActionActive(action);
    };
    FeedKey(kKeyReturn, true);
    EXPECT_FALSE(isActive(kMenuAccept)) << "no menu takes input";
    SetMenuInputActive(true);
    EXPECT_FALSE(isActive(kMenuAccept)) << "the key that opened the menu";
    FeedKey(kKeyReturn, false);
    isActive(0);

    for (const u32 key : {kKeyBackspace, kKeyEscape})
    {
        FeedKey(key, true);
        EXPECT_TRUE(isActive(kMenuCancel));
        EXPECT_TRUE(IsMenuActionActive(kMenuCancel + kMenuHeld));
        EXPECT_FALSE(isActive(kMenuCancel));
        EXPECT_TRUE(IsMenuActionActive(kMenuCancel + kMenuHeld));
        FeedKey(key, false);
        EXPECT_FALSE(isActive(kMenuCancel + kMenuHeld));
    }
    FeedPadValue(mPad, kPadLeftStickDown, 1);
    EXPECT_TRUE(isActive(kMenuDown));
    FeedPadValue(mPad, kPadBack, 1);
    EXPECT_FALSE(isActive(kMenuBackHeldLong));
    for (u32 frame = 0; frame < 3; ++frame)
    {
        EXPECT_FALSE(isActive(kMenuBackHeldLong));
    }
    EXPECT_TRUE(isActive(kMenuBackHeldLong));
    FeedMouseWheel(1);
    EXPECT_TRUE(isActive(kMenuWheelForward));
    SetMenuInputActive(false);
    ShutdownActionMaps();
}

TEST_F(InputActions, GesturesOfThePointer)
{
    SetMenuPointerMode(true);
    ActionMap map(3);
    AddActionSource(map, 0, CreateInputBindingSource({.mType = BindingType::Click, .mInput = kMouseButton1}));
    AddActionSource(map,
                    1,
                    CreateInputBindingSource(
                        {.mType = BindingType::Hover, .mMode = PressMode::Pressed, .mHoldTime = 0.25f, .mRadius = 5}));
    AddActionSource(map, 2, CreateInputBindingSource({.mType = BindingType::Drag, .mInput = kMouseButton1}));
    Step(map);
    Step(map);
    Step(map);
    EXPECT_EQ(GetActionValue(map, 1), 1) << "held still";
    FeedMouseButton(0, true);
    EXPECT_EQ(Step(map), 0);
    EXPECT_EQ(GetActionValue(map, 2), 1);
    FeedMouseMotion(128, -72);
    EXPECT_EQ(Step(map), 0);
    const PointerGesture drag = map.mActions[2].mSources->GetGesture();
    EXPECT_EQ(drag.mPixelX, 768);
    EXPECT_FLOAT_EQ(drag.mOffset.x, 0.1f);
    EXPECT_FLOAT_EQ(drag.mMovement.y, -0.1f);
    EXPECT_EQ(GetActionValue(map, 1), 0);
    FeedMouseButton(0, false);
    EXPECT_EQ(Step(map), 1);
    EXPECT_TRUE(GetPointer().mIsClicked);
    EXPECT_EQ(Step(map), 0);
}

TEST_F(InputActions, StoredSourcesReadBack)
{
    for (const BindingType type : {BindingType::Key, BindingType::Tap, BindingType::Hold, BindingType::Stick})
    {
        BindingSettings settings = {.mType = type,
                                    .mInput = 'E',
                                    .mScale = 0.5f,
                                    .mMode = PressMode::Pressed,
                                    .mKeep = true,
                                    .mDeadZone = 0.1f,
                                    .mUpperBound = 0.75f,
                                    .mCount = 3,
                                    .mHoldTime = 2,
                                    .mChargeMode = 1};
        InputBindingSource *source = CreateInputBindingSource(settings);
        MemoryStream stream;
        source->Write(stream);
        InputBindingSource *copy = CreateInputBindingSource({.mType = type});
        MemoryStream reader(stream.GetData());
        copy->Read(reader);
        EXPECT_FALSE(reader.HasFailed());
        EXPECT_EQ(reader.GetBytesLeft(), 0u);
        MemoryStream again;
        copy->Write(again);
        ASSERT_EQ(again.GetData().mCount, stream.GetData().mCount);
        EXPECT_EQ(std::memcmp(again.GetData().mData, stream.GetData().mData, again.GetData().mCount), 0);
        EXPECT_EQ(copy->mSettings.mScale, 0.5f);
        EXPECT_TRUE(copy->mSettings.mKeep);
        delete source;
        delete copy;
    }

    // Older keys have no dead zone.
    static constexpr u32 kOld[] = {1, 1, 0x3f800000, 4, 'E', 2, 0x3e800000, 0x3f000000};
    MemoryStream reader(kOld, sizeof(kOld));
    InputBindingSource *key = CreateInputBindingSource({});
    key->Read(reader);
    EXPECT_EQ(key->GetInput(), u32('E'));
    EXPECT_TRUE(key->mSettings.mNoThreshold);
    EXPECT_EQ(key->mSettings.mDeadZone, 0);
    EXPECT_EQ(key->mSettings.mLowerBound, 0.25f);
    EXPECT_EQ(key->mSettings.mUpperBound, 0.5f);
    delete key;
}
}
}
