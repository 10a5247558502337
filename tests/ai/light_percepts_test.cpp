#include "ai/perception/light_percepts.h"

#include "ai/control/ai_system.h"
#include "ai/perception/stimuli.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(LightPercepts, ListenersHearWhatIsLoudEnough)
{
    ClearStimuli();
    gAlertTimer.mTime = gAlertTimer.mThreshold + 1;
    PostWeaponStimulus(7, {5, 0, 0}, StimulusKind::kShot, 4);
    PostWeaponStimulus(8, {0, 0, 5}, StimulusKind::kNoise, 6);
    StimulusListener listener;
    listener.Update();
    ASSERT_EQ(listener.GetPercepts().GetCount(), 1u);
    EXPECT_EQ(listener.GetPercepts()[0].mEntity, 8u);
    EXPECT_EQ(listener.GetPercepts()[0].mDistance, 5);
    EXPECT_EQ(listener.GetPercepts()[0].mDirection, (Vector3{0, 0, 1}));

    listener.mGain = 2;
    listener.Update();
    ASSERT_EQ(listener.GetPercepts().GetCount(), 2u);
    EXPECT_EQ(listener.GetPercepts()[0].mEntity, 8u); // the newest
    listener.mGain = 0;
    listener.Update();
    EXPECT_TRUE(listener.GetPercepts().IsEmpty());
    ClearStimuli();
}

TEST(LightPercepts, TablesForgetAfterTwoSecondsAndAreStored)
{
    PerceptTableLite table;
    table.Consider({.mEntity = 7});
    EXPECT_TRUE(table.GetPercepts().IsEmpty()); // it is off
    table.mGain = 1;
    table.Consider({.mEntity = 7, .mKind = 1});
    table.Update(1.5f);
    table.Consider({.mEntity = 7, .mKind = 2});
    table.Consider({.mEntity = 8});
    table.Update(1.5f);
    ASSERT_EQ(table.GetPercepts().GetCount(), 2u);
    EXPECT_EQ(table.FindPercept(7)->mKind, 2u);

    MemoryStream stream;
    WriteRecord(stream, table);
    stream.SetPosition(0);
    PerceptTableLite loaded;
    ReadRecord(stream, loaded);
    ASSERT_EQ(loaded.GetPercepts().GetCount(), 2u);
    EXPECT_EQ(loaded.FindPercept(7)->mSerial, table.FindPercept(7)->mSerial);
    loaded.Update(0.6f);
    EXPECT_TRUE(loaded.GetPercepts().IsEmpty());
}

TEST(LightPercepts, FrustumsSeeWhatIsAhead)
{
    SightFrustum sight;
    sight.mLook = {1, 0, 0};
    sight.mGain = 1;
    sight.mRange = 10;
    sight.mSideTangent = 0.5f;
    EXPECT_FALSE(sight.IsOutsideView({1, 0, 0}));
    EXPECT_FALSE(sight.IsOutsideView({1, 0, 0.4f}));
    EXPECT_TRUE(sight.IsOutsideView({1, 0, 0.6f}));
    EXPECT_TRUE(sight.IsOutsideView({-1, 0, 0}));
    EXPECT_TRUE(sight.IsOutOfRange(11));
}
}
