#include "tests/entity/logic_fixture.h"
#include "tests/entity/record_checks.h"

#include "core/time/calendar.h"
#include "entity/classes/effects/texture_anim_control.h"
#include "entity/classes/logic/template.h"
#include "entity/classes/places/start_point.h"
#include "entity/classes/places/teleporter.h"
#include "entity/classes/triggers/action_trigger.h"
#include "entity/classes/triggers/clock_trigger.h"
#include "entity/classes/triggers/look_at_trigger.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/classes/volumes/proxy_volume.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_record.h"
#include "entity/core/volume_base.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/system_messages.h"
#include "render/core/view.h"

#include <cmath>
#include <gtest/gtest-death-test.h>

namespace Kovra
{
namespace
{
class Place : public VolumeBase
{
public:
    explicit Place(EntityId id) : VolumeBase(1, id) {}
};

class Triggers : public LogicTest
{
protected:
    template <class T>
    static T &Make(EntityId id, std::initializer_list<EventLinkRef> links = {})
    {
        auto &entity = *new T(id);
        EXPECT_TRUE(entity.SetEventLinks({links.begin(), static_cast<u32>(links.size())}));
        entity.ReapplyState();
        return entity;
    }
};
}

TEST_F(Triggers, TimerKeepsItsPace)
{
    LoadNumberedLinks(3);
    auto &timer = Make<TimeTrigger>(110, {{EventTriggered, 0}, {EventDeactivated, 1}, {EventDestroyed, 2}});
    timer.mPeriod = 5;
    timer.mFlags = TimeTrigger::Repeats;
    Send(110, MessageId::Reset);
    RunFrames(1, 5.3f);
    EXPECT_EQ(TakeHeard(), "0 ");
    EXPECT_NEAR(timer.mRemaining, 4.7f, 1e-5);

    timer.mFlags = 0;
    Send(110, MessageId::SetPeriod, FloatPayload{3});
    EXPECT_NEAR(timer.mRemaining, 2.7f, 1e-5) << "as much has passed as before";
    Send(110, MessageId::PauseTimer);
    RunFrames(1, 9);
    Send(110, MessageId::UnpauseTimer);
    gLogicHooks.mIsCutscenePlaying = [] { return true; };
    timer.mFlags |= TimeTrigger::WaitsForCutscenes;
    RunFrames(1, 9);
    EXPECT_EQ(TakeHeard(), "");
    gLogicHooks.mIsCutscenePlaying = nullptr;
    Send(110, MessageId::AddToRemaining, FloatPayload{-10});
    EXPECT_EQ(timer.mRemaining, 0);
    RunFrames(3, 1);
    EXPECT_EQ(TakeHeard(), "1 0 ");
    EXPECT_TRUE(timer.IsTriggered() && !timer.IsActive());

    // The entity's own links destroy it, and do so again while it is being destroyed.
    sOnHeard = [](const EntityMessage &message)
    {
        const u32 number = message.GetPayload<WordPayload>()->mValue;
        Send(110, number == 0 ? MessageId::Reset : MessageId::Destroy);
    };
    Send(110, MessageId::Activate);
    timer.mRemaining = 1;
    RunFrames(1, 1);
    EXPECT_EQ(TakeHeard(), "1 2 0 ");
    EXPECT_EQ(FindEntity(110), nullptr);
}

TEST_F(Triggers, LookingTakesItsTime)
{
    LoadNumberedLinks(2);
    auto &trigger = Make<LookAtTrigger>(110, {{EventTriggered, 0}, {EventUntriggered, 1}});
    trigger.mLookTime = 2;
    RunFrames(2, 0.1f);
    Send(110, MessageId::LookerCountChanged, LookerCountPayload{0, 1});
    RunFrames(15, 0.1f);
    Send(110, MessageId::LookerCountChanged, LookerCountPayload{1, 0});
    RunFrames(3, 0.1f);
    Send(110, MessageId::LookerCountChanged, LookerCountPayload{0, 1});
    RunFrames(15, 0.1f);
    EXPECT_EQ(TakeHeard(), "") << "it began anew";
    RunFrames(10, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    MemoryStream checkpoint;
    trigger.Write(checkpoint);
    checkpoint.SetPosition(0);
    auto &restored = Make<LookAtTrigger>(111);
    restored.Read(checkpoint);
    RunFrames(5, 0.1f);
    EXPECT_EQ(TakeHeard(), "") << "somebody may still look there";
    restored.MarkForDestroy();
    Send(110, MessageId::LookerCountChanged, LookerCountPayload{1, 0});
    RunFrames(4, 0.1f);
    EXPECT_EQ(TakeHeard(), "1 ");
}

TEST_F(Triggers, SecondPlayerMayHaveComeBackWithAnotherId)
{
    const auto ignore = [](const EntityMessage &) { return false; };
    ASSERT_TRUE(StartNetworkGame({.mHostHandler = ignore,
                                  .mClientHandler = ignore,
                                  .mIsNetworked = true,
                                  .mPlayerCapacity = 2,
                                  .mMachineSlots = 2}));
    const i32 guest = AddMachine(1);
    ASSERT_TRUE(AddPlayerToMachine(kFirstPlayer + 2, guest));
    LoadNumberedLinks(1);
    auto &trigger = Make<LookAtTrigger>(110, {{EventTriggered, 0}});
    trigger.mPlayers = LookAtSettings::OnePlayer;
    trigger.mPlayer = 1;
    const auto look = [&](i32 machine)
    {
        EntityMessage *message = CreateEntityMessage(MessageId::LookerCountChanged, LookerCountPayload{0, 1});
        message->mSenderMachine = machine;
        trigger.HandleMessage(*message);
        ReleaseEntityMessage(message);
        RunFrames(5, 0.1f);
    };
    look(0);
    EXPECT_EQ(TakeHeard(), "");
    look(guest);
    EXPECT_EQ(TakeHeard(), "0 ");
}

TEST(LookAt, GoesByAngleDistanceAndPicture)
{
    struct Row
    {
        const char *mCase;
        LookAtSettings mPoint;
        Vector3 mPlace;
        bool mIsSeen;
    };
    constexpr u32 kScreen = LookAtSettings::TestsScreen;
    static const Row kRows[] = {
        {"ahead", {.mFlags = 0}, {0, 0, 5}, true},
        {"too far", {.mFlags = 0}, {0, 0, 11}, false},
        {"too near", {.mNear = 6, .mFlags = 0}, {0, 0, 5}, false},
        {"aside", {.mFlags = 0}, {5, 0, 5}, false},
        {"behind", {.mFlags = 0}, {0, 0, -5}, false},
        {"faces us", {.mFacing = 0.9f, .mDirection = {0, 0, -1}, .mFlags = 0}, {0, 0, 5}, true},
        {"turns away", {.mFacing = 0.9f, .mDirection = {0, 0, 1}, .mFlags = 0}, {0, 0, 5}, false},
        {"middle of the picture", {.mLeast = 0.2f, .mMost = 0.1f, .mFlags = kScreen}, {0, 0, 5}, false},
        {"beside it", {.mLeast = 0.2f, .mMost = 0.1f, .mFlags = kScreen}, {1, 0, 5}, true},
        {"at the edge", {.mLeast = 0.2f, .mMost = 0.1f, .mFlags = kScreen}, {5.8f, 0, 5}, false},
    };
    RenderView view;
    view.SetVerticalFov(kPi / 2, 1);
    for (const Row &row : kRows)
    {
        LookAtSettings point = row.mPoint;
        point.mPosition = row.mPlace;
        EXPECT_EQ(IsLookedAt(point, view), row.mIsSeen) << row.mCase;
    }
    view.SetVerticalFov(std::atan2(9.0f, 16.0f), 1); // twice as narrow as usual
    EXPECT_TRUE(IsLookedAt({.mPosition = {0, 0, 19}}, view));
    EXPECT_FALSE(IsLookedAt({.mPosition = {0, 0, 21}}, view));
}

TEST_F(Triggers, CirclesOfLinksEnd)
{
    std::vector<EventLinkSet> sets(4);
    sets[0].AddLink(MessageId::Trigger, 111);
    sets[1].AddLink(MessageId::Trigger, 110);
    sets[2].AddLink(MessageId::Destroy, 111);
    sets[3].AddLink(MessageId::Destroy, 110);
    for (EventLinkSet &set : sets)
    {
        set.AddLink(MessageId::SwitchOn, kListener);
    }
    LoadLinks(sets);
    Make<TimeTrigger>(110, {{EventTriggered, 0}, {EventDestroyed, 2}});
    Make<TimeTrigger>(111, {{EventTriggered, 1}, {EventDestroyed, 3}});
    Send(110, MessageId::Trigger);
    EXPECT_LE(TakeHeard().size(), 21 * 3u);
    Send(110, MessageId::Destroy);
    EXPECT_EQ(TakeHeard(), "15 15 ") << "each ends once";
}

TEST_F(Triggers, ClockFollowsThePlayersTime)
{
    LoadNumberedLinks(6);
    SetClockOffset({2020, 0, 0, 0, 11, 59, 57});
    auto &clock = Make<ClockTrigger>(110);
    clock.mFlags = ~0u;
    clock.mChimes = true;
    clock.mChimeInterval = 2;
    clock.mAlarm[0] = 12;
    clock.mAlarm[1] = 14;
    clock.mAlarm[2] = 30;
    for (u16 i = 0; i < ClockTrigger::SignalCount; ++i)
    {
        clock.mLinkSets[i] = i;
    }
    static Matrix3 sHand;
    auto &hand = Make<Place>(111);
    hand.mRotation = MatrixFromEulerAngles({0.3f, 0.5f, 0});
    gLogicHooks.mPlaceObject = [](EntityId id, const Vector3 &, const Matrix3 &rotation)
    {
        EXPECT_EQ(id, 111u);
        sHand = rotation;
    };
    clock.mMinuteHand = 111;
    u32 chimes = 0;
    const auto lookAt = [&chimes](u8 hour, u8 minute, u8 second)
    {
        SetClockOffset({2020, 0, 0, 0, hour, minute, second});
        RunFrames(1, 1);
        std::string heard = TakeHeard();
        const size_t chime = heard.find("4 ");
        if (chime != std::string::npos)
        {
            heard.erase(chime, 2);
            ++chimes;
        }
        return heard;
    };
    lookAt(11, 59, 58);
    EXPECT_TRUE(Matrix3x3NearlyEqual(sHand, MatrixFromEulerAngles({0.3f, 0.5f, 59 * kPi / 30}), 1e-5f))
        << "it shows the time from the start";
    chimes = 0;
    EXPECT_EQ(lookAt(12, 14, 29), "3 ");
    EXPECT_EQ(lookAt(12, 14, 31), "5 ") << "the second of the alarm was missed";
    EXPECT_EQ(lookAt(12, 14, 31), "");
    EXPECT_EQ(lookAt(12, 15, 0), "0 ");
    EXPECT_TRUE(Matrix3x3NearlyEqual(sHand, MatrixFromEulerAngles({0.3f, 0.5f, kPi / 2}), 1e-5f));
    EXPECT_EQ(lookAt(12, 31, 0), "") << "half past was missed by far";
    lookAt(12, 44, 59);
    EXPECT_EQ(lookAt(12, 45, 0), "2 ");
    for (u32 i = 0; i < 60; ++i)
    {
        EXPECT_EQ(lookAt(12, 50, 0), "");
    }
    EXPECT_EQ(chimes, 12u);
    SetClockOffset(GetLocalDateTime(false));
}

TEST_F(Triggers, ActionsFireWhoWaitsForThem)
{
    LoadNumberedLinks(1);
    auto &once = Make<ActionTrigger>(110, {{EventTriggered, 0}});
    once.mAction = 5;
    auto &always = Make<ActionTrigger>(111, {{EventTriggered, 0}});
    always.mAction = 5;
    always.mDisablesItself = false;
    for (u32 i = 0; i < 3; ++i)
    {
        FireActionTriggers(5);
        FireActionTriggers(6);
        Send(ToGameSystem, MessageId::ActionKeyPressed, WordPayload{5});
        RunFrames(2, 0.1f);
    }
    EXPECT_EQ(TakeHeard(), "0 0 0 0 ");
}

TEST_F(Triggers, VolumeHoldsAndLetsGo)
{
    LoadNumberedLinks(2);
    auto &visitor = Make<Template>(111);
    auto &volume = Make<VolumeTrigger>(110, {{EventTriggered, 0}, {EventUntriggered, 1}});
    volume.mVolume.AddShape(new VolumeBox);
    volume.mModes = VolumeTrigger::kNamedEntity;
    volume.mFilter = 111;
    volume.mTriggerFlags = 0;
    volume.mHoldTime = 2;
    RunFrames(15, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    gFrameTimer.mUnscaledTime += 100; // a pause
    // The rest of the time is saved.
    MemoryStream saved;
    volume.Write(saved);
    gFrameTimer.mScaledTime += 100;
    saved.SetPosition(0);
    volume.Read(saved);
    volume.ReapplyState();
    RunFrames(4, 0.1f);
    EXPECT_EQ(TakeHeard(), "");
    RunFrames(4, 0.1f);
    EXPECT_EQ(TakeHeard(), "1 0 ") << "he is still inside";
    visitor.mPosition = {9, 9, 9};
    RunFrames(2, 0.1f);
    EXPECT_EQ(TakeHeard(), "1 ");
    volume.mTriggerFlags = VolumeTriggerBase::Inverted | VolumeTriggerBase::DisabledWhenUntriggered;
    RunFrames(1, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    visitor.mPosition = {};
    RunFrames(1, 0.1f);
    EXPECT_EQ(TakeHeard(), "1 ");
    EXPECT_FALSE(volume.IsActive());
}

TEST_F(Triggers, VolumeMovesAlongWithAnObject)
{
    auto &object = Make<Place>(111);
    auto &volume = Make<VolumeTrigger>(110);
    volume.mVolume.AddShape(new VolumeSphere({10, 0, 0}, 1));
    volume.mFollowed.mId = 111;
    object.mPosition = {0, 0, 100};
    object.mRotation = MatrixFromEulerAngles({0, kPi / 2, 0}); // to the right: +x becomes -z
    RunFrames(1, 0.1f);
    EXPECT_TRUE(volume.ContainsPoint({10, 0, 100}));
    volume.mTriggerFlags |= VolumeTriggerBase::FollowsRotation;
    RunFrames(3, 0.1f);
    EXPECT_TRUE(volume.ContainsPoint({0, 0, 90}));
    object.mPosition = {5, 0, 100};
    RunFrames(1, 0.1f);
    EXPECT_TRUE(volume.ContainsPoint({5, 0, 90}));
}

TEST_F(Triggers, EachMachineWatchesAVolumeItself)
{
    LoadNumberedLinks(4);
    static bool sIsInside;
    sIsInside = true;
    gLogicHooks.mIsCharacterInVolume = [](const VolumeShapeSet &volume) {
        return sIsInside && volume.ContainsPoint({0, 0, 0});
    };
    auto &volume = *new VolumeTrigger(110);
    const EventLinkRef links[] = {{EventTriggered, 0}, {EventUntriggered, 1}, {EventDeactivated, 2}};
    volume.SetEventLinks(links);
    volume.mVolume.AddShape(new VolumeBox);
    volume.mModes = VolumeTrigger::kOnEachMachine;
    volume.ReapplyState();
    EXPECT_EQ(FindClientObject(110), nullptr);
    ReplicateLiveEntities(1000);
    ASSERT_NE(FindClientObject(110), nullptr);
    RunFrames(3, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    sIsInside = false;
    RunFrames(2, 0.1f);
    EXPECT_EQ(TakeHeard(), "1 2 ");
    sIsInside = true;
    RunFrames(2, 0.1f);
    EXPECT_EQ(TakeHeard(), "") << "it has disabled itself";
    Send(110, MessageId::Activate);
    RunFrames(2, 0.1f);
    EXPECT_EQ(TakeHeard(), "0 ");
    Send(110, MessageId::Destroy);
    UpdateEntities();
    EXPECT_EQ(FindClientObject(110), nullptr);
}

TEST_F(Triggers, ProxyVolumeTellsWhoIsInside)
{
    auto &volume = Make<ProxyVolume>(110);
    volume.mVolume.AddShape(new VolumeBox);
    auto &near = Make<Template>(111);
    auto &far = Make<Template>(112);
    far.mPosition = {5, 0, 0};
    Send(110, MessageId::Deactivate);
    EXPECT_TRUE(!near.IsActive() && far.IsActive());
    EXPECT_TRUE(volume.AddClass(50) && volume.AddClass(Template::kClass) && volume.AddClass(3));
    Send(110, MessageId::Activate);
    EXPECT_FALSE(near.IsActive()) << "its class is left out";
    volume.mFilter = ProxyVolume::Filter::Listed;
    Send(110, MessageId::Activate);
    EXPECT_TRUE(near.IsActive());
}

TEST_F(Triggers, TeleporterAsksAllMachines)
{
    static TeleportPayload sRequest;
    static u32 sRequests;
    sRequests = 0;
    ASSERT_TRUE(SetEngineMessageHandler(MessageId::TeleportPlayers,
                                        [](const EntityMessage &message)
                                        {
                                            sRequest = *message.GetPayload<TeleportPayload>();
                                            ++sRequests;
                                            return true;
                                        }));
    auto &teleporter = Make<Teleporter>(110);
    auto &destination = Make<TeleportDestination>(111);
    destination.mPosition = {1, 2, 3};
    teleporter.mDestinations[1] = 111;
    Send(110, MessageId::Trigger);
    EXPECT_EQ(sRequests, 0u);
    Send(110, MessageId::Activate);
    Send(110, MessageId::Trigger);
    EXPECT_EQ(sRequests, 1u);
    EXPECT_EQ(sRequest.mDestinations, 2u);
    EXPECT_TRUE(sRequest.mPositions[1] == destination.mPosition);
    EXPECT_EQ(sRequest.mColour, 0xFF000000);
    EXPECT_TRUE(teleporter.IsActive());
    SetEngineMessageHandler(MessageId::TeleportPlayers, nullptr);
}

TEST_F(Triggers, TextureAnimationsAreControlledOnEachMachine)
{
    static std::vector<TextureAnimationPayload> sHeard;
    sHeard.clear();
    const auto hear = [](const EntityMessage &message)
    {
        sHeard.push_back(*message.GetPayload<TextureAnimationPayload>());
        return true;
    };
    ASSERT_TRUE(SetEngineMessageHandler(MessageId::SetTextureAnimation, hear));
    auto &control = Make<TextureAnimControl>(110);
    EXPECT_TRUE(sHeard.empty()) << "there is nothing to control";
    control.mAnimation = 5;
    Send(110, MessageId::SetAnimationClock, AnimationClockPayload{.mChanges = 2, .mCycle = 3, .mSpeed = 1.234f});
    Send(110, MessageId::SetAnimationClock, AnimationClockPayload{.mChanges = 1, .mCycle = 3});
    ASSERT_EQ(sHeard.size(), 2u);
    EXPECT_TRUE(sHeard[0].mAnimation == 5 && sHeard[0].mSpeed == 123 && sHeard[0].mSequence == 0);
    EXPECT_TRUE(sHeard[1].mSpeed == 123 && sHeard[1].mSequence == 3);
    CheckRecord(control);
    SetEngineMessageHandler(MessageId::SetTextureAnimation, nullptr);
}

TEST_F(Triggers, StartPointsAreKnownOnEachMachine)
{
    auto &written = Make<StartPoint>(110);
    written.mPosition = {1, 2, 3};
    written.mBlueprintName = 5;
    MemoryStream stream;
    written.Write(stream);
    const std::vector<u8> body(stream.GetData().begin(), stream.GetData().end());
    TearDownWorld();
    ASSERT_TRUE(InstantiateLevelEntity(0, 110, StartPoint::kClass, body));
    const StartPointClient *client = GetStartPoints().FindClassInstance(110);
    ASSERT_NE(client, nullptr);
    EXPECT_TRUE(client->mPosition == (Vector3{1, 2, 3}) && client->mBlueprintName == 5);
}

TEST_F(Triggers, ServicesTakeTheirMessages)
{
    static std::string sCalls;
    sCalls.clear();
    const auto hear = [](const EntityMessage &message)
    {
        sCalls += std::to_string(static_cast<u32>(message.mId)) + " ";
        return true;
    };
    const auto count = [](i32 value) { sCalls += "+" + std::to_string(value) + " "; };
    EXPECT_TRUE(SetAchievementTrigger(1, count));
    EXPECT_FALSE(SetAchievementTrigger(1, [](i32) {}));
    EXPECT_DEBUG_DEATH(SetEngineMessageHandler(MessageId::Trigger, hear), "needs a row");
    EXPECT_TRUE(SetEngineMessageHandler(MessageId::FallenPoses, hear));
    EXPECT_DEBUG_DEATH(SetEngineMessageHandler(MessageId::FallenPoses, [](const EntityMessage &) { return false; }),
                       "one owner");
    Send(ToGameSystem, MessageId::RaiseAchievementEvent, KeyValuePayload{1, 2});
    Send(ToGameSystem, MessageId::RaiseAchievementEvent, KeyValuePayload{2, 3});
    Send(ToGameSystem, MessageId::RaiseAchievementEvent);
    Send(ToEngineSystem, MessageId::FallenPoses);
    EXPECT_EQ(sCalls, "+2 ") << "every machine hears it once; the host knows the appearances";

    GameSetup client;
    client.mIsHost = false;
    client.mIsNetworked = true;
    client.mClientHandler = hear;
    ASSERT_TRUE(StartNetworkGame(client));
    sCalls.clear();
    gFrameTimer.mGameClock = 10;
    for (const f32 time : {8.0f, 9.5f})
    {
        EntityMessage *message = CreateEntityMessage(MessageId::FallenPoses);
        message->mAddress = ToEngineSystem;
        message->mTimeStamp = time;
        PostReceivedMessage(message, 0);
    }
    Send(ToEngineSystem, MessageId::EndLevel);
    EXPECT_EQ(sCalls, "205 32878 ");
    EntityMessage *message = CreateEntityMessage(MessageId::AssignMachineId, WordPayload{1002});
    message->mAddress = ToEngineSystem;
    message->mTimeStamp = 50;
    PostReceivedMessage(message, 0);
    EXPECT_EQ(GetLocalMachineId(), 1002u);
    EXPECT_EQ(gFrameTimer.mGameClock, 50);
    ClearAchievementTriggers();
    SetEngineMessageHandler(MessageId::FallenPoses, nullptr);
}
}
