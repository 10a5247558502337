// Lamps, beams and effects as other machines receive them.

#include "core/streams/packed_values.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/light_shaft.h"
#include "entity/classes/effects/pfx_effect.h"
#include "tests/entity/entity_fixture.h"

#include <vector>

namespace Kovra
{
namespace
{
std::vector<u8> sCreation; // the last one that was sent

class PackedEffects : public EntityTest
{
protected:
    void SetUp() override
    {
        EntityTest::SetUp();
        GameSetup setup;
        setup.mHostHandler = [](const EntityMessage &) { return false; };
        setup.mClientHandler = setup.mHostHandler;
        setup.mIsNetworked = true;
        setup.mPlayerCapacity = setup.mMachineSlots = 2;
        ASSERT_TRUE(StartNetworkGame(setup) && SetPositionBitWidths(kPlayPositionWidths));
        gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
        {
            const u8 *bytes = static_cast<const u8 *>(message.mPayload);
            sCreation.assign(bytes, bytes + message.mPayloadSize);
        };
    }
    void TearDown() override
    {
        gMessageHooks = {};
        EntityTest::TearDown();
    }

    /// Creates the client half from the data that other machines receive, then from damaged data, which must do no
    /// harm.
    template <class Entity, class Look>
    static void Send(Entity &entity, Look &&look)
    {
        entity.ReplicateState(kNoEntity, true);
        look();
        const std::vector<u8> whole = sCreation;
        for (size_t size = 0; size < whole.size(); ++size)
        {
            EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, u32(size), Entity::kClass);
            ASSERT_TRUE(message);
            std::copy_n(whole.begin(), size, static_cast<u8 *>(message->mPayload));
            message->mAddress = ToClientObjects;
            message->mSecondId = entity.GetId();
            PostEntityMessage(message);
        }
        EXPECT_TRUE(FindClientObject(entity.GetId()));
    }
};
}

TEST_F(PackedEffects, LampsShineAsOnTheHost)
{
    auto &lamp = *new DynamicLight(kNoEntity);
    LightDefinition light;
    light.mPosition = {40.5f, -2.25f, -100};
    light.mOrientation = MatrixFromDirection({0, 1, 0});
    light.mColour = {1, 0.6f, 0.3f};
    light.mIntensity = 3.5f;
    light.mShape.mRadius = 8;
    light.mShape.mClipBox = {{-1, 2}, {-3, 4}, {-5, 6}};
    light.mFlags |= LightDefinition::Rotates;
    light.mRotation.mRates = {0, 20, 0}; // several turns a second
    light.mShadow.mFlags = LightShadow::AnyCasters;
    lamp.SetDefinition(light);
    Send(lamp,
         [&]
         {
             const auto *client = static_cast<const DynamicLightClient *>(FindClientObject(lamp.GetId()));
             ASSERT_TRUE(client);
             const LightDefinition &shown = client->GetLight().GetDefinition();
             EXPECT_LT(Length3(shown.mPosition - light.mPosition), 0.02f);
             EXPECT_LT(Length3(shown.mOrientation.GetForward() - light.mOrientation.GetForward()), 0.01f);
             EXPECT_LT(Length3(shown.mColour - light.mColour), 0.002f);
             EXPECT_EQ(shown.mIntensity, 3.5f);
             EXPECT_EQ(shown.mShape.mRadius, 8);
             EXPECT_EQ(shown.mShape.mClipBox.z.mMax, 6);
             EXPECT_EQ(shown.mFlags, light.mFlags);
             EXPECT_EQ(shown.mRotation.mRates.y, 20);
             EXPECT_EQ(shown.mShadow.mFlags, light.mShadow.mFlags);
             EXPECT_EQ(shown.mTarget, kNoEntity);
         });
}

TEST_F(PackedEffects, BeamsAndFiresStandWhereTheyAre)
{
    auto &beam = *new LightShaft(kNoEntity);
    beam.mShaft.mPosition = {4, -2.5f, 10};
    beam.mShaft.mEnds[1].mRadius = 3;
    beam.mShaft.mEnds[1].mColour = {0.25f, 0.5f, 0.75f, 1};
    Send(beam,
         [&]
         {
             const LightShaftClient *client = FindLightShaft(beam.GetId());
             ASSERT_TRUE(client && client->GetRecord());
             EXPECT_EQ(client->GetRecord()->mPosition, beam.mShaft.mPosition);
             EXPECT_EQ(client->GetRecord()->mEndRadius, 3);
             EXPECT_EQ(client->GetRecord()->mFarColour.y, 0.5f);
         });

    auto &fire = *new PfxEffect(kNoEntity);
    fire.mPlace.mPosition = {-7, -1, 12.5f};
    fire.mPlace.mShape = {SpawnShape::Kind::Box, {-1, 1, -2, 2, -3, 3}, SpawnShape::Turns};
    Send(fire,
         [&]
         {
             Vector3 place;
             ASSERT_TRUE(FindClientObject(fire.GetId()));
             EXPECT_TRUE(FindClientObject(fire.GetId())->GetPosition(place));
             EXPECT_EQ(place, fire.mPlace.mPosition);
         });
}
TEST_F(PackedEffects, BeamsOfLampsThatAreOffStayDark)
{
    auto &beam = *new LightShaft(kNoEntity);
    beam.ReplicateState(kNoEntity, true);
    LightShaftClient *client = FindLightShaft(beam.GetId());
    ASSERT_TRUE(client && client->GetRecord());
    EXPECT_TRUE(client->GetRecord()->mIsEnabled);
    LightDefinition definition;
    definition.mLightShaft = beam.GetId();
    LightObject lamp;
    lamp.ApplyLightSettings(definition);
    lamp.RefreshMovingLightObject();
    EXPECT_FALSE(client->GetRecord()->mIsEnabled);
    client->SetDriven(false); // as one that has been switched off and on
    EXPECT_TRUE(client->GetRecord()->mIsEnabled);
    lamp.RefreshMovingLightObject();
    EXPECT_FALSE(client->GetRecord()->mIsEnabled);
    lamp.SetLive(true);
    EXPECT_TRUE(client->GetRecord()->mIsEnabled);
}
}
