#include "resources/blueprints/input_bindings.h"

#include "core/input/action_map.h"
#include "core/streams/memory_stream.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/core/window_fixture.h"

#include <deque>
#include <set>
#include <vector>

namespace Kovra
{
namespace
{
using Data = BlueprintAttributeData;

class InputBindings : public WindowFixture
{
protected:
    void SetUp() override
    {
        WindowFixture::SetUp();
        Open();
        InitBlueprints();
    }
    void TearDown() override
    {
        ClearBlueprints();
        SetChunkReader(ChunkCode("BLUE"), nullptr);
        WindowFixture::TearDown();
    }

    void Add(const char *name, const std::vector<Data> &attributes)
    {
        const std::vector<Data> &kept = mAttributes.emplace_back(attributes);
        mBlueprints.push_back({HashName(name), 0, kept});
    }

    void Add(const char *name, const BindingSettings &settings)
    {
        Data attributes[32];
        Add(name, {attributes, attributes + GetBindingAttributes(settings, attributes)});
    }

    const Blueprint *LoadLayout()
    {
        FloatCurve half;
        InitCurveFromPoints(half, 2, 0.5f, 0.5f, 0, 1);
        const BlueprintCurveData curves[] = {{HashName("Half"), &half}};
        const BlueprintCategoryData category = {kControlsCategory, mBlueprints, curves};
        ChunkFileWriter file;
        WriteBlueprintsChunk(file, {&category, 1});
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "controls"));
        return FindBlueprint(kControlsCategory, HashName("Layout"));
    }

    std::deque<std::vector<Data>> mAttributes;
    std::vector<BlueprintData> mBlueprints;
};
}

TEST_F(InputBindings, KeysOfALayoutDriveActions)
{
    const NameHash actions[] = {GetActionBindingName(32), GetActionBindingName(33), GetActionBindingName(34), 99};
    Add("Layout",
        {Data::Hash("Reload", HashName("KeyR")), Data::Hash("Fire", HashName("Chord")), Data::Hash("Fire_Weapon", 5)});
    Add("KeyR", {Data::Integer("Type", 1), Data::Integer("Input", 'R'), Data::Hash("More00", HashName("KeyT"))});
    Add("KeyT", {.mInput = 'T', .mScale = -0.5f});
    Add("KeyQ", {.mInput = 'Q', .mMode = PressMode::Up});
    Add("Chord",
        {Data::Integer("Type", 5), Data::Hash("First", HashName("KeyR")), Data::Hash("Second", HashName("KeyQ"))});

    ActionMap map(4);
    BuildActionMapFromBlueprints(map, LoadLayout(), actions);
    const struct
    {
        const char *mKeys;
        f32 mReload, mFire;
    } cases[] = {{"", 0, 0}, {"R", 1, 1}, {"T", -0.5f, 0}, {"RT", 0.5f, 1}, {"RQ", 1, 0}};
    for (const auto &test : cases)
    {
        for (char key : {'R', 'T', 'Q'})
        {
            FeedKey(static_cast<u32>(key), std::string(test.mKeys).find(key) != std::string::npos);
        }
        Frames(1);
        UpdateActionMap(map);
        EXPECT_EQ(GetActionValue(map, 0), test.mReload) << test.mKeys;
        EXPECT_EQ(GetActionValue(map, 1), test.mFire) << test.mKeys;
        EXPECT_EQ(GetActionValue(map, 2), 0);
        EXPECT_EQ(GetActionValue(map, 3), 0);
        FeedKey('R', false);
        FeedKey('T', false);
        FeedKey('Q', false);
        Frames(1);
        UpdateActionMap(map);
    }
}

TEST_F(InputBindings, SettingsComeBackAsTheyWereWritten)
{
    const BindingSettings written = {.mType = BindingType::Stick,
                                     .mInput = 16,
                                     .mNegativeInput = 17,
                                     .mScale = 2,
                                     .mMode = PressMode::Released,
                                     .mNoThreshold = true,
                                     .mKeep = true,
                                     .mDeadZone = 0.1f,
                                     .mLowerBound = 0.2f,
                                     .mUpperBound = 0.3f,
                                     .mCount = 3,
                                     .mMaximumHold = 0.4f,
                                     .mMaximumGap = 0.5f,
                                     .mHoldTime = 0.6f,
                                     .mChargeMode = 2,
                                     .mHasCrossAxis = true,
                                     .mRiseTime = 0.7f,
                                     .mFallTime = -1,
                                     .mRotationTime = 0.8f,
                                     .mExponent = 1.5f,
                                     .mRampThreshold = 0.9f,
                                     .mRampTime = 4,
                                     .mRampCurve = HashName("Half")};
    Add("Layout", written);
    const Blueprint *binding = LoadLayout();
    InputBindingSource *source = CreateBindingSourceFromBlueprint(binding);
    ASSERT_TRUE(source);
    const BindingSettings &read = source->mSettings;
    EXPECT_EQ(read.mType, written.mType);
    EXPECT_EQ(read.mMode, written.mMode);
    for (auto field : {&BindingSettings::mInput,
                       &BindingSettings::mNegativeInput,
                       &BindingSettings::mCount,
                       &BindingSettings::mChargeMode,
                       &BindingSettings::mRampCurve})
    {
        EXPECT_EQ(read.*field, written.*field);
    }
    for (auto field : {&BindingSettings::mNoThreshold, &BindingSettings::mKeep, &BindingSettings::mHasCrossAxis})
    {
        EXPECT_TRUE(read.*field);
    }
    for (auto field : {&BindingSettings::mScale,
                       &BindingSettings::mDeadZone,
                       &BindingSettings::mLowerBound,
                       &BindingSettings::mUpperBound,
                       &BindingSettings::mMaximumHold,
                       &BindingSettings::mMaximumGap,
                       &BindingSettings::mHoldTime,
                       &BindingSettings::mRiseTime,
                       &BindingSettings::mFallTime,
                       &BindingSettings::mRotationTime,
                       &BindingSettings::mExponent,
                       &BindingSettings::mRampThreshold,
                       &BindingSettings::mRampTime})
    {
        EXPECT_EQ(read.*field, written.*field);
    }
    delete source;
    EXPECT_TRUE(gFindRampCurve(written.mRampCurve));
    EXPECT_EQ(GetBindingInputIndex(binding, true, kKeyboardMouse), 16u);
    EXPECT_EQ(GetBindingInputIndex(binding, false, kKeyboardMouse), 17u);
    EXPECT_EQ(GetBindingInputIndex(nullptr, true, kKeyboardMouse), GetDeviceValueCount(kKeyboardMouse));
}

TEST_F(InputBindings, NoBinding)
{
    Add("Layout", {.mType = BindingType::Drag});
    Add("Itself",
        {Data::Integer("Type", 5), Data::Hash("First", HashName("Itself")), Data::Hash("Second", HashName("Itself"))});
    EXPECT_FALSE(CreateBindingSourceFromBlueprint(LoadLayout()));
    EXPECT_FALSE(CreateBindingSourceFromBlueprint(nullptr));
    InputBindingSource *endless =
        CreateBindingSourceFromBlueprint(FindBlueprint(kControlsCategory, HashName("Itself")));
    ASSERT_TRUE(endless);
    EXPECT_EQ(endless->Evaluate(true), 0);
    delete endless;
}

TEST_F(InputBindings, ActionsHaveNamesOfTheirOwn)
{
    std::set<NameHash> names;
    for (u32 action = 0; action < kPlayerActionCount; ++action)
    {
        names.insert(GetActionBindingName(action));
    }
    EXPECT_EQ(names.size(), kPlayerActionCount);
    EXPECT_EQ(GetActionBindingName(70), HashName("Select_Mine"));
    EXPECT_EQ(GetActionBindingName(kPlayerActionCount), 0u);
}
}
