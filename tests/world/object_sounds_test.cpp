#include "tests/audio/sound_fixture.h"

#include "resources/blueprints/blueprints.h"
#include "world/container_record.h"
#include "world/object_templates.h"
#include "world/world_objects.h"

namespace Kovra
{
namespace
{
constexpr u32 kLamp = 1, kHum = 2;

class ObjectSounds : public SoundFixture
{
protected:
    void SetUp() override
    {
        SoundFixture::SetUp();
        StartObjectTypes();
        InitBlueprints();
    }

    void TearDown() override
    {
        DestroyWorldObject(mRecord.mTop);
        ResetWorldObjects();
        ShutdownWorldObjects();
        ClearBlueprints();
        SoundFixture::TearDown();
    }

    /// A lamp that hums while it burns.
    void LightLamp(u32 soundFlags)
    {
        SoundTemplate hum;
        hum.mId = kHum;
        hum.mEvent = HashName("Hum");
        hum.mFlags = soundFlags;
        CompoundTemplate lamp;
        lamp.mId = kLamp;
        lamp.mMembers.GrowAndAppend(kHum);
        ChunkFileWriter file;
        WriteObjectTemplate(hum, file);
        WriteObjectTemplate(lamp, file);
        Load(file);
        AddEvent("Hum", {AddSample("Hum", 0.5f)}, kFlatLoop);
        mRecord.mTop = CreateWorldObject(kLamp, mRecord, nullptr);
        SetState(kStateOn);
        mRecord.mTop->SetTransform({}, {});
        UpdateWorldObjects();
    }

    void SetState(NameHash state)
    {
        AttachContext context;
        mRecord.mTop->SetIdList({1, {state}});
        mRecord.mTop->Attach(nullptr, context);
    }

    ContainerRecord mRecord;
};
}

TEST_F(ObjectSounds, LampHumsUntilItGoesOut)
{
    LightLamp(0);
    EXPECT_NEAR(Hear(), 0.5f, kExact);
    SetState(kStateOff);
    EXPECT_NEAR(HearAfter(30), 0, kExact);
    SetState(kStateOn);
    UpdateWorldObjects();
    EXPECT_NEAR(Hear(), 0.5f, kExact);
}

TEST_F(ObjectSounds, SoundsThatFollowTheirObjectAreMutedWithIt)
{
    LightLamp(SoundTemplate::Enabled);
    EXPECT_NEAR(Hear(), 0.5f, kExact);
    mRecord.mTop->SetShown(false);
    EXPECT_NEAR(HearAfter(10), 0, kExact);
    mRecord.mTop->SetShown(true);
    EXPECT_NEAR(HearAfter(10), 0.5f, kExact);
}
}
