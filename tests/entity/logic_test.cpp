#include "tests/entity/logic_fixture.h"

#include "audio/space/phonons.h"
#include "core/console/registry.h"
#include "core/streams/primitives.h"
#include "entity/classes/effects/sound_controller.h"
#include "entity/classes/logic/console_var.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/logic/logic_trigger.h"
#include "entity/classes/logic/proxy_trigger.h"
#include "entity/classes/logic/splitter_block.h"
#include "entity/classes/logic/template.h"
#include "entity/classes/logic/timeline_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/core/volume_base.h"
#include "tests/entity/record_checks.h"

#include <cmath>

namespace Kovra
{
using LogicEntities = LogicTest;

template <class T>
static T &Make(EntityId id)
{
    auto &entity = *new T(id);
    entity.ReapplyState();
    return entity;
}

TEST_F(LogicEntities, CounterFiresTheThresholdsItCrosses)
{
    LoadNumberedLinks(3);
    auto &counter = Make<CountedTrigger>(110);
    ASSERT_TRUE(counter.mThresholds.ReserveArray(3));
    counter.mThresholds.AppendToArray({70, 3, 0});
    counter.mThresholds.AppendToArray(
        {71, 3, 1, CountedTrigger::Threshold::Armed | CountedTrigger::Threshold::Repeats});
    counter.mThresholds.AppendToArray({72, 5, 2, 0});
    const auto trigger = [&](u32 times)
    {
        for (u32 i = 0; i < times; ++i)
        {
            Send(110, MessageId::Trigger);
        }
    };
    trigger(4);
    EXPECT_EQ(TakeHeard(), "0 1 ");
    Send(110, MessageId::AddToCount, CountPayload{-9, 1, 1});
    EXPECT_EQ(TakeHeard(), "1 ") << "on the way down";
    EXPECT_EQ(counter.mCount, 0);
    Send(110, MessageId::SetCount, CountPayload{3, 1, 0});
    Send(110, MessageId::SetCount, CountPayload{9, 1, 0});
    EXPECT_EQ(TakeHeard(), "1 ") << "only the last step counts";
    Send(110, MessageId::EnableThreshold, WordPayload{72});
    Send(110, MessageId::SetThreshold, KeyValuePayload{72, 10});
    Send(110, MessageId::SetThreshold, KeyValuePayload{72, 8});
    EXPECT_EQ(TakeHeard(), "2 ");
    Send(110, MessageId::AddToCount, CountPayload{0x7FFFFFFF, 0, 0});
    trigger(1);
    EXPECT_EQ(counter.mCount, 0x7FFFFFFF);
    Send(110, MessageId::Deactivate);
    Send(110, MessageId::SetCount, CountPayload{3, 1, 0});
    EXPECT_EQ(TakeHeard(), "");
}

TEST_F(LogicEntities, LogicTriggerAnswersItsInputs)
{
    LoadNumberedLinks(2);
    auto &logic = Make<LogicTrigger>(110);
    logic.mTrueLinkSet = 1;
    logic.mFalseLinkSet = 0;
    Send(110, MessageId::Trigger);
    EXPECT_EQ(TakeHeard(), "0 ") << "false without inputs";
    ASSERT_TRUE(logic.mInputs.ReserveArray(3));
    for (const u32 key : {5, 6, 7})
    {
        logic.mInputs.AppendToArray({key});
    }
    struct
    {
        LogicTrigger::Mode mMode;
        const char *mHeard; // while the inputs go on one after the other
    } const cases[] = {
        {LogicTrigger::Mode::All, "1 "}, {LogicTrigger::Mode::Any, "1 "}, {LogicTrigger::Mode::OddNumber, "1 0 1 "}};
    for (const auto &test : cases)
    {
        logic.mMode = test.mMode;
        for (const u32 key : {5, 6, 6, 99, 7})
        {
            Send(110, MessageId::SetInputOn, WordPayload{key});
        }
        EXPECT_EQ(TakeHeard(), test.mHeard);
        for (const u32 key : {5, 6, 7})
        {
            Send(110, MessageId::SetInputOff, WordPayload{key});
        }
        TakeHeard();
    }
}

TEST_F(LogicEntities, SplitterChoosesItsOutputs)
{
    LoadNumberedLinks(3);
    auto &splitter = Make<SplitterBlock>(110);
    ASSERT_TRUE(splitter.mOutputs.ReserveArray(3));
    for (u16 i = 0; i < 3; ++i)
    {
        splitter.mOutputs.AppendToArray({i});
    }
    const auto trigger = [](u32 times)
    {
        for (u32 i = 0; i < times; ++i)
        {
            Send(110, MessageId::Trigger);
        }
        return TakeHeard();
    };
    Send(110, MessageId::DisableOutput, WordPayload{1});
    Send(110, MessageId::DisableOutput, WordPayload{3});
    EXPECT_EQ(trigger(1), "0 2 ");
    Send(110, MessageId::FireOutput, WordPayload{1});
    splitter.mFlags = SplitterBlock::TakesTurns;
    EXPECT_EQ(trigger(3), "0 2 0 ");

    splitter.mFlags = SplitterBlock::PicksByWeight;
    splitter.mOutputs[0].mWeight = 0;
    splitter.mOutputs[1].mWeight = 100;
    EXPECT_EQ(trigger(2), "2 2 ");
    splitter.mOutputs[2].mWeight = 0;
    EXPECT_EQ(trigger(5), "");

    splitter.mFlags = SplitterBlock::DelaysAtRandom | SplitterBlock::DisablesOutputs;
    splitter.mLeastDelay = 1;
    splitter.mMostDelay = 2;
    EXPECT_EQ(trigger(2), "");
    RunFrames(1, 0.9f);
    EXPECT_EQ(TakeHeard(), "");
    RunFrames(1, 1.2f);
    EXPECT_EQ(TakeHeard(), "0 2 ");
    EXPECT_EQ(trigger(1), "") << "they have disabled themselves";
}

TEST_F(LogicEntities, TimelineFiresTheKeysItPasses)
{
    LoadNumberedLinks(3);
    auto &timeline = Make<TimelineTrigger>(110);
    ASSERT_TRUE(timeline.mKeys.ReserveArray(3));
    for (u16 i = 0; i < 3; ++i)
    {
        timeline.mKeys.AppendToArray({70u + i, static_cast<f32>(i), i});
    }
    RunFrames(1, 0.5f);
    EXPECT_EQ(TakeHeard(), "0 ");
    RunFrames(3, 1);
    EXPECT_EQ(TakeHeard(), "1 2 ");
    EXPECT_FALSE(timeline.IsActive());

    timeline.mFlags = TimelineTrigger::Loops;
    Send(110, MessageId::Reset);
    Send(110, MessageId::SetElapsedTime, FloatPayload{1.9f});
    EXPECT_EQ(TakeHeard(), "0 1 ");
    RunFrames(1, 0.4f);
    EXPECT_EQ(TakeHeard(), "2 0 ");
    EXPECT_NEAR(timeline.mTime, 0.3f, 1e-5);
    Send(110, MessageId::SetElapsedTime, FloatPayload{0.1f});
    EXPECT_EQ(TakeHeard(), "") << "going back fires nothing";
    Send(110, MessageId::MoveTimelineKey, KeyTimePayload{71, 0.05f});
    Send(110, MessageId::MoveTimelineKeyBy, KeyTimePayload{71, -0.01f});
    EXPECT_EQ(TakeHeard(), "1 ");
    Send(110, MessageId::DisableKey, WordPayload{72});
    Send(110, MessageId::MoveTimeline, FloatPayload{5});
    EXPECT_EQ(TakeHeard(), "0 1 ") << "and once around";
}

TEST_F(LogicEntities, TemplateCaresForItsMembers)
{
    LoadNumberedLinks(3);
    auto &group = Make<Template>(110);
    auto &member = Make<TimelineTrigger>(111);
    auto &stranger = Make<TimelineTrigger>(112);
    ASSERT_TRUE(group.mMembers.ReserveArray(2) && group.mInputs.ReserveArray(2) && group.mStartInputs.ReserveArray(2));
    group.mMembers.AppendToArray(111);
    group.mMembers.AppendToArray(113); // gone
    group.mInputs.AppendToArray({70, 0});
    group.mInputs.AppendToArray({71, 1});
    group.mStartInputs.AppendToArray(71);
    group.mStartInputs.AppendToArray(99);
    RunFrames(2, 0);
    EXPECT_EQ(TakeHeard(), "1 ");
    Send(110, MessageId::TriggerInput, WordPayload{70});
    Send(110, MessageId::TriggerOutput, WordPayload{70});
    EXPECT_EQ(TakeHeard(), "0 ");

    Send(110, MessageId::Deactivate);
    EXPECT_FALSE(member.IsActive());
    Send(111, MessageId::Activate);
    EXPECT_FALSE(member.IsActive()) << "the group has the last word";
    Send(110, MessageId::Activate);
    EXPECT_TRUE(member.IsActive());
    Send(110, MessageId::Freeze);
    EXPECT_TRUE(member.IsFrozen());
    Send(110, MessageId::Unfreeze);
    EXPECT_TRUE(member.IsActive() && stranger.IsActive());
    Send(110, MessageId::Destroy);
    EXPECT_TRUE(member.IsMarkedForDestroy() && group.IsMarkedForDestroy() && !stranger.IsMarkedForDestroy());
}

TEST_F(LogicEntities, ProxyPassesMessagesOn)
{
    LoadNumberedLinks(1);
    auto &proxy = Make<ProxyTrigger>(110);
    const EventLinkRef links[] = {{EventTriggered, 0}};
    proxy.SetEventLinks(links);
    proxy.mFlags = ProxyTrigger::AdoptsTargets;
    auto &timeline = Make<TimelineTrigger>(111);
    Send(110, MessageId::ProxyAddTarget, WordPayload{kListener});
    Send(110, MessageId::ProxyAddTarget, WordPayload{kListener});
    Send(110, MessageId::ProxyAddTarget, WordPayload{111});
    Send(110, MessageId::ProxyAddTarget, WordPayload{112});
    EXPECT_EQ(proxy.mTargets.GetCount(), 2u);
    FireEntityEvent(timeline, EventTriggered);
    EXPECT_EQ(TakeHeard(), "0 ") << "the targets' events are the proxy's";

    // One target destroys the other while both receive the message.
    sOnHeard = [](const EntityMessage &message)
    {
        if (message.mId == MessageId::Destroy)
        {
            Send(110, MessageId::ProxySetTarget, WordPayload{kListener});
        }
    };
    Send(110, MessageId::Destroy);
    EXPECT_EQ(TakeHeard(), "2 ");
    EXPECT_TRUE(timeline.IsMarkedForDestroy() && !proxy.IsMarkedForDestroy());
    EXPECT_EQ(proxy.mTargets.GetCount(), 1u);
    Send(110, MessageId::ProxyDeactivate);
    Send(110, MessageId::Trigger);
    EXPECT_EQ(TakeHeard(), "");
    Send(110, MessageId::ProxyActivate);
    Send(110, MessageId::ProxyRemoveTarget, WordPayload{kListener});
    EXPECT_EQ(FindEntity(kListener)->mParent, kNoEntity);
}

// Console variables

static bool LoadEntity(const BaseEntity &entity)
{
    ChunkFileWriter file;
    WriteEntityChunk(entity, 0, file);
    const std::vector<u8> data(file.Finish().begin(), file.GetData().end());
    TearDownWorld();
    MemoryStream stream(data.data(), static_cast<u32>(data.size()));
    return ReadChunks(stream, "entity");
}

TEST_F(LogicEntities, BoolVariableFiresEventsOfTheLevel)
{
    auto &written = Make<ConsoleVar>(110);
    written.mName.AssignText("Level.DoorOpen");
    written.mType = Var::Type::Bool;
    const EventLinkRef links[] = {{EventTriggered, 0}, {EventUntriggered, 1}};
    written.SetEventLinks(links);
    ASSERT_TRUE(LoadEntity(written));
    new Listener(kListener);
    LoadNumberedLinks(2);
    ReapplyAllEntityStates();

    RunFrames(2, 0.1f);
    EXPECT_EQ(TakeHeard(), "");
    EXPECT_TRUE(RunConsoleLine(u"Level.DoorOpen 1"));
    RunFrames(3, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    Send(110, MessageId::SetConsoleVariable, ConsoleValuePayload{3});
    RunFrames(3, 0.1f);
    EXPECT_EQ(TakeHeard(), "1 ");

    // A checkpoint keeps it on, and nothing fires for that.
    EXPECT_TRUE(RunConsoleLine(u"Level.DoorOpen 1"));
    RunFrames(1, 0.1f);
    SetReadingSavedState(true);
    EXPECT_TRUE(LoadEntity(*FindEntity(110)));
    SetReadingSavedState(false);
    new Listener(kListener);
    ReapplyAllEntityStates();
    RunFrames(2, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    EXPECT_TRUE(*FindConsoleVariable(u"Level.DoorOpen")->mStorage.mBool);

    // Its client half goes and comes back with the entity, and so does the variable.
    Send(110, MessageId::Deactivate);
    UpdateEntities();
    EXPECT_EQ(FindConsoleVariable(u"Level.DoorOpen"), nullptr);
    Send(110, MessageId::Activate);
    EXPECT_NE(FindConsoleVariable(u"Level.DoorOpen"), nullptr);
    TearDownWorld();
    EXPECT_EQ(FindConsoleVariable(u"Level.DoorOpen"), nullptr);
}

TEST_F(LogicEntities, MessagesChangeVariablesWithinTheirLimits)
{
    i32 count = 9;
    f32 speed = 2;
    RegisterIntVariable(u"Game.Count", &count, 0, 10);
    RegisterFloatVariable(u"Game.Speed", &speed, -1, 5);
    auto &written = Make<ConsoleVar>(110);
    written.mName.AssignText("Game.Count");
    written.mType = Var::Type::Float; // the program knows better
    ASSERT_TRUE(LoadEntity(written));
    const auto change = [](u8 operation, f32 value) {
        Send(110, MessageId::SetConsoleVariable, ConsoleValuePayload{operation, {}, value});
    };
    change(1, 3.4f);
    EXPECT_EQ(count, 10);
    change(0, 9);
    change(2, 0.5f);
    EXPECT_EQ(count, 4);
    change(0, NAN);
    EXPECT_EQ(count, 0);
    change(3, 0);
    EXPECT_EQ(count, 1);
    change(9, 5);
    EXPECT_EQ(count, 1);
    FindConsoleVariable(u"Game.Count")->mReadOnly = true;
    change(0, 5);
    EXPECT_EQ(count, 1);

    // Another machine sends a variable that no level here has declared.
    MemoryStream data;
    WriteStreamU32(data, 2);
    WriteStreamU32(data, 0);
    WriteStreamString(data, "Game.Speed");
    const Span<const u8> bytes = data.GetData();
    EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, bytes.mCount, ConsoleVar::kClass);
    std::copy(bytes.begin(), bytes.end(), static_cast<u8 *>(message->mPayload));
    message->mAddress = ToClientObjects;
    message->mSecondId = 77;
    PostEntityMessage(message);
    message = CreateEntityMessage(MessageId::SetConsoleVariable, ConsoleValuePayload{0, {}, 5});
    message->mAddress = ToClientObjects;
    message->mSecondId = 77;
    PostEntityMessage(message);
    EXPECT_EQ(speed, 2);
}

TEST_F(LogicEntities, PlaceIsKnownByProperties)
{
    VolumeBase place(1, 110);
    place.mPosition = {1, 2, 3};
    place.mRotation = MatrixFromEulerAngles({0.1f, 0.2f, 0.3f});
    Vector3 position;
    Quaternion rotation;
    EXPECT_TRUE(GetEntityPosition(place, position) && position == place.mPosition);
    EXPECT_TRUE(GetEntityRotation(place, rotation));
    EXPECT_TRUE(Matrix3x3NearlyEqual(MatrixFromQuaternion(rotation), place.mRotation, 1e-6f));
    EXPECT_FALSE(GetEntityPosition(*FindEntity(kListener), position));
}

TEST_F(LogicEntities, SoundControllerSwitchesItsPhonon)
{
    constexpr u32 kGuid = 77;
    Phonon *phonon = CreatePhonon(kGuid);
    ASSERT_NE(phonon, nullptr);
    phonon->mIsPlayRequested = false;
    auto &controller = *new SoundController(110);
    controller.mPhonon = kGuid;
    controller.SetEntityEnabled(false);
    CheckRecord(controller);
    const std::vector<u8> record = WriteRecord(controller);
    DestroyEntityAndNotify(controller);
    FlushDestroyQueue();

    phonon->mIsActive = true;
    ASSERT_TRUE(InstantiateLevelEntity(0, 110, SoundController::kClass, record));
    EXPECT_FALSE(phonon->mIsActive) << "until it is switched on";
    const struct
    {
        MessageId mMessage;
        bool mIsActive, mPlays;
    } steps[] = {{MessageId::Activate, true, false},
                 {MessageId::Deactivate, false, false},
                 {MessageId::Trigger, true, true},
                 {MessageId::Deactivate, false, false}};
    for (const auto &step : steps)
    {
        phonon->mIsPlayRequested = false;
        Send(110, step.mMessage);
        EXPECT_EQ(std::tuple(phonon->mIsActive, phonon->mIsPlayRequested), std::tuple(step.mIsActive, step.mPlays));
        EXPECT_EQ(FindEntity(110)->IsActive(), step.mIsActive);
    }
    CheckMessages(*FindEntity(110), {MessageId::Activate, MessageId::Trigger, MessageId::Deactivate});
    ResetPhononRegistry();
}
}
