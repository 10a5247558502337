#include "tests/flow/flow_fixture.h"

#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_sync.h"
#include "render/lights/light_tree.h"

#include <cmath>
#include <functional>

namespace Kovra
{
namespace
{
constexpr EntityId kLamp = 2000, kSpare = 2001, kCarrier = 2002;

class Carrier : public PlacedClientObject
{
public:
    Carrier() : PlacedClientObject(CountingEntity::kClass, kCarrier) {}
    void UpdatePose() override {}
};

/// A level with a red lamp, and a spare one that is switched off.
class LevelLights : public FlowTest
{
protected:
    void SetUp() override
    {
        Start(false);
        ASSERT_TRUE(ReachFrontEnd());
    }

    void TearDown() override
    {
        Stop();
        EXPECT_EQ(CountLights(), 0u);
        FlowTest::TearDown();
    }

    void PlayLevel(const std::function<void(LightDefinition &)> &describe = [](LightDefinition &) {})
    {
        LightDefinition definition;
        definition.mPosition = {1, -2, 3};
        definition.mColour = {1, 0, 0};
        definition.mIntensity = 2;
        describe(definition);
        ChunkFileWriter file;
        for (const EntityId id : {kLamp, kSpare})
        {
            DynamicLight light(id);
            light.SetDefinition(definition);
            light.SetEntityEnabled(id == kLamp);
            WriteEntityChunk(light, 0, file);
        }
        const Span<const u8> data = file.Finish();
        ASSERT_TRUE(WriteWholeFile("Envs/Lamps.pc", data.mData, data.mCount));
        Play(u"Core.StartGame Lamps");
    }

    void Play(const char16_t *line)
    {
        RunConsoleLine(line);
        ASSERT_TRUE(RunUntil([] { return GetLevelState() != LevelState::Play; }));
        ASSERT_TRUE(ReachPlay());
        Frame();
    }

    void Wait(f32 seconds)
    {
        for (long frame = std::lround(seconds * 60); frame > 0; --frame)
        {
            Frame();
        }
    }

    static void Send(EntityId id, EntityMessage *message)
    {
        message->mAddress = id;
        PostEntityMessage(message);
    }
    static void Send(EntityId id, MessageId message) { Send(id, CreateEntityMessage(message)); }
    static void Blend(EntityId id, const BlendLightPayload &blend)
    {
        Send(id, CreateEntityMessage(MessageId::BlendLight, blend));
    }

    /// Returns the light as the renderer finds it, or null if it is off.
    static const RenderLight *FindLight(EntityId id = kLamp)
    {
        const auto *client = static_cast<const DynamicLightClient *>(FindClientObject(id));
        for (const RenderLight *light : GetLightTree()->mLights)
        {
            if (client && light == client->GetLight().GetRenderLight())
            {
                return light;
            }
        }
        return nullptr;
    }

    static u32 CountLights()
    {
        u32 count = 0;
        for ([[maybe_unused]] const auto item : GetRenderLightPool())
        {
            ++count;
        }
        return count;
    }
};
}

TEST_F(LevelLights, AreSwitchedByMessagesAndGoWithTheirLevel)
{
    PlayLevel();
    ASSERT_TRUE(FindLight());
    EXPECT_EQ(FindLight()->mColour, (Vector3{2, 0, 0}));
    EXPECT_EQ(FindLight()->mPosition, (Vector3{1, -2, 3}));
    EXPECT_FALSE(FindLight(kSpare));

    Send(kLamp, MessageId::Deactivate);
    Send(kSpare, MessageId::Activate);
    Send(kSpare, MessageId::Deactivate);
    Send(kSpare, MessageId::Activate);
    Frame();
    EXPECT_FALSE(FindLight());
    EXPECT_TRUE(FindLight(kSpare));
    EXPECT_EQ(CountLights(), 1u);

    // Late in a frame, when the set of lights is frozen.
    UpdateLightTree();
    Send(kSpare, MessageId::Destroy);
    Send(kLamp, MessageId::Activate);
    Frame();
    Frame();
    EXPECT_TRUE(FindLight());
    EXPECT_EQ(CountLights(), 1u);

    RequestApplicationState(ApplicationState::FrontEnd);
    ASSERT_TRUE(ReachFrontEnd());
    EXPECT_EQ(CountLights(), 0u);
}

TEST_F(LevelLights, BlendGoesOnAfterACheckpointAndSwitchesOffAtItsEnd)
{
    using Payload = BlendLightPayload;
    PlayLevel();
    Blend(kSpare, {.mRadius = 4, .mFlags = Payload::Radius | Payload::Enables});
    Blend(kLamp,
          {.mColour = {0, 0, 1}, .mRadius = 99, .mDuration = 2, .mFlags = Payload::Colour | Payload::DisablesAtEnd});
    Wait(0.5f);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    for (u32 round = 0; round < 2; ++round)
    {
        Wait(0.5f);
        ASSERT_TRUE(FindLight() && FindLight(kSpare)) << round;
        EXPECT_NEAR(FindLight()->mColour.x, 1, 0.08f) << round;
        EXPECT_NEAR(FindLight()->mColour.z, 1, 0.08f) << round;
        EXPECT_EQ(FindLight()->mRange, 10);
        EXPECT_EQ(FindLight(kSpare)->mRange, 4);
        Wait(1.1f);
        EXPECT_FALSE(FindLight()) << round;
        EXPECT_EQ(CountLights(), 1u);
        Play(u"Dravik2.Checkpoint.Load");
    }
    Play(u"Core.Restart");
    ASSERT_TRUE(FindLight());
    EXPECT_EQ(FindLight()->mColour, (Vector3{2, 0, 0}));
    EXPECT_EQ(CountLights(), 1u);
}

TEST_F(LevelLights, TriggerRunsThroughTheCurvesAndUntriggerBack)
{
    PlayLevel(
        [](LightDefinition &light)
        {
            light.mFlags = LightDefinition::ColourCurve | LightDefinition::ScaleCurve;
            light.mPeriod = 1;
            InitCurveFromPoints(light.mColourTrack, 16, Vector4{0, 0, 0, 1}, Vector4{1, 1, 1, 2}, 0, 1);
        });
    EXPECT_EQ(FindLight()->mColour.x, 0);
    Send(kLamp, MessageId::Trigger);
    Wait(0.5f);
    EXPECT_NEAR(FindLight()->mColour.x, 1, 0.05f);
    Wait(1);
    EXPECT_NEAR(FindLight()->mColour.x, 2, 1e-4f);
    EXPECT_NEAR(FindLight()->mWorldBounds.x.mMax, 21, 1e-3f);
    Send(kLamp, MessageId::Untrigger);
    Wait(0.75f);
    EXPECT_NEAR(FindLight()->mColour.x, 0.5f, 0.05f);
}

TEST_F(LevelLights, FlickerAndBlinkKeepToTheirLimits)
{
    PlayLevel(
        [](LightDefinition &light)
        {
            light.mFlags |= LightDefinition::Flickers | LightDefinition::Blinks;
            light.mBlink = {.mOffTime = {0.25f, 0.25f}, .mOnTime = {0.75f, 0.75f}};
            InitCurveFromPoints(light.mFlickerCurve, 16, 0.25f, 0.25f, 0, 1);
        });
    u32 darkFrames = 0;
    f32 least = 9, most = 0;
    for (u32 frame = 0; frame < 600; ++frame)
    {
        Frame();
        const f32 red = FindLight()->mColour.x;
        darkFrames += red == 0;
        least = red > 0 ? std::min(least, red) : least;
        most = std::max(most, red);
    }
    EXPECT_NEAR(darkFrames, 150, 20);
    EXPECT_NEAR(least, 1.5f, 0.03f);
    EXPECT_NEAR(most, 2, 0.03f);
}

TEST_F(LevelLights, ClientThatMissedABlendFollowsTheState)
{
    PlayLevel();
    const BlendLightPayload wrong = {.mColour = {0, 1, 0}, .mIntensity = 5, .mFlags = 7};
    SendToClientObjects(*FindEntity(kLamp), CreateEntityMessage(MessageId::BlendLight, wrong));
    Frame();
    EXPECT_EQ(FindLight()->mColour, (Vector3{0, 5, 0}));
    MarkSyncEntryChanged(*FindEntity(kLamp));
    Wait(0.5f);
    EXPECT_EQ(FindLight()->mColour, (Vector3{2, 0, 0}));
    EXPECT_EQ(FindLight()->mRange, 10);
}

TEST_F(LevelLights, CarriedLightFollowsAndIsOffWithoutItsCarrier)
{
    PlayLevel(
        [](LightDefinition &light)
        {
            light.mTarget = kCarrier;
            light.mTargetOffset = {0, 0, 2};
        });
    EXPECT_FALSE(FindLight());
    auto *carrier = new Carrier;
    carrier->SetTransform({10, 0, 0}, MatrixFromDirection({1, 0, 0}));
    Frame();
    ASSERT_TRUE(FindLight());
    EXPECT_LT(Length3(FindLight()->mPosition - Vector3{12, 0, 0}), 1e-4f);
    carrier->MarkForDestroy();
    Frame();
    EXPECT_FALSE(FindLight());
}

TEST_F(LevelLights, SearchlightTurnsAboutItsOwnAxes)
{
    PlayLevel(
        [](LightDefinition &light)
        {
            light.mKind = LightKind::Spot;
            light.mFlags |= LightDefinition::Rotates;
            light.mOrientation = MatrixFromDirection({1, 0, 0});
            light.mRotation = {.mOscillates = {true}, .mRates = {2, 0, 0}, .mAmplitudes = {0.5f, 0, 0}};
        });
    Wait(0.3f);
    const f32 pitch = 0.5f * std::sin(2 * (gFrameTimer.mScaledTime - gFrameTimer.mScaledFrameTime));
    EXPECT_LT(Length3(FindLight()->GetDirection() - Vector3{std::cos(pitch), -std::sin(pitch), 0}), 1e-3f);
}
}
