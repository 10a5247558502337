#include "tests/game/object_fixture.h"
#include "tests/world/template_samples.h"

#include "world/blast_definition.h"
#include "world/compound_object.h"
#include "world/container_record.h"
#include "world/model_object.h"
#include "world/object_events.h"
#include "world/object_state.h"
#include "world/object_types.h"
#include "world/physics_blocks.h"
#include "world/placement_holder.h"
#include "world/shown_objects.h"
#include "world/timed_objects.h"
#include "world/world_objects.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kBarrel = 1, kHealth = 2, kWhole = 3, kHalf = 4, kPiece = 5, kLamp = 6, kLampAlias = 7;
constexpr NameHash kIsWhole = HashName("whole"), kIsBroken = HashName("broken");

/// Replaces a container.
class Owner final : public ObjectStateOwner
{
public:
    ~Owner() { delete mState; }
    EntityId GetOwnerId() const override { return 77; }
    WorldObject *FindClientContent() const override { return mRecord.mTop; }
    bool UpdateMemberWaypointBlocks(u32, const ObjectTemplate &, bool isBlocked) override
    {
        mBlocked += isBlocked ? 1 : -1;
        return true;
    }

    ContainerRecord mRecord;
    ObjectState *mState = nullptr;
    i32 mBlocked = 0;
};

class WorldObjects : public ObjectTest
{
protected:
    void SetUp() override
    {
        ObjectTest::SetUp();
        StartObjectTypes();
        InitWorldObjects();
        LoadBoxModel("box");
    }

    void TearDown() override
    {
        ResetWorldObjects();
        ShutdownWorldObjects();
        ObjectTest::TearDown();
    }

    static void Load(std::initializer_list<const ObjectTemplate *> templates)
    {
        ChunkFileWriter file;
        for (const ObjectTemplate *objectTemplate : templates)
        {
            WriteObjectTemplate(*objectTemplate, file);
        }
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "templates"));
    }

    /// A barrel that is whole above half of its health, and then two falling halves. A lamp burns in it as long as it
    /// is whole.
    static void LoadBarrel()
    {
        ValueTemplate health;
        health.mId = kHealth;
        ModelTemplate whole, half;
        whole.mId = kWhole;
        whole.mModel = half.mModel = HashName("box");
        whole.mFlags = ModelTemplate::FreeBody | ModelTemplate::BlocksWays;
        half.mId = kHalf;
        half.mFlags = ModelTemplate::FreeBody | ModelTemplate::WaitsForPhysicsBlock;
        AliasTemplate piece;
        piece.mId = kPiece;
        piece.mTarget = kHalf;
        piece.mFlags = AliasTemplate::FollowsMainMember;
        LightTemplate lamp;
        lamp.mId = kLamp;
        AliasTemplate lampAlias;
        lampAlias.mId = kLampAlias;
        lampAlias.mTarget = kLamp;
        lampAlias.mOffset = {0, -1, 0};
        lampAlias.mFlags = AliasTemplate::FollowsMainMember | AliasTemplate::HasOffset;
        CompoundTemplate barrel;
        barrel.mId = kBarrel;
        for (const u32 member : {kHealth, kWhole, kPiece, kLampAlias})
        {
            barrel.mMembers.GrowAndAppend(member);
        }
        CompoundTemplate::State isWhole, isBroken;
        isWhole.mName = kIsWhole;
        for (const u32 member : {kHealth, kWhole, kLampAlias})
        {
            isWhole.mMappings.GrowAndAppend({member, 0, kStateOn});
        }
        isWhole.mThresholds.GrowAndAppend({kIsBroken, 50});
        isBroken.mName = kIsBroken;
        isBroken.mMappings.GrowAndAppend({kPiece, 0, kStateOn});
        barrel.mStates.GrowAndAppend(std::move(isWhole));
        barrel.mStates.GrowAndAppend(std::move(isBroken));
        Load({&health, &whole, &half, &piece, &lamp, &lampAlias, &barrel});
    }

    static WorldObject *Place(ContainerRecord &record, u32 id, const Vector3 &position, NameHash state = kIsWhole)
    {
        record.mTop = CreateWorldObject(id, record, nullptr);
        if (record.mTop)
        {
            record.mTop->SetIdList({1, {state}});
            Attach(record);
            record.mTop->SetTransform(position, {});
        }
        return record.mTop;
    }

    static AttachContext Attach(ContainerRecord &record)
    {
        AttachContext context;
        context.mOwner = 77;
        record.mTop->Attach(nullptr, context);
        return context;
    }

    static void Remove(ContainerRecord &record) { DestroyWorldObject(std::exchange(record.mTop, nullptr)); }

    static void PlayObjects(f32 seconds)
    {
        for (; seconds > 0; seconds -= kFrame)
        {
            Play(kFrame);
            UpdateWorldObjects();
            UpdateObjectPlaces();
        }
    }

    template <class Function>
    static std::vector<u8> Write(Function &&write)
    {
        MemoryStream stream;
        write(stream);
        return {stream.GetData().begin(), stream.GetData().end()};
    }
};
}

TEST_F(WorldObjects, TemplatesOfEachKindAreStoredWhole)
{
    u32 kinds = 0;
    VisitSampleTemplates(
        [&](const ObjectTemplate &sample)
        {
            const std::vector<u8> stored = Write([&](Stream &stream) { sample.Write(stream); });
            const std::unique_ptr<ObjectTemplate> copy(CreateTemplateByType(u32(sample.mType)));
            ASSERT_NE(copy, nullptr) << u32(sample.mType);
            MemoryStream stream(stored.data(), u32(stored.size()));
            copy->Load(stream);
            EXPECT_FALSE(stream.HasFailed()) << stream.GetFailure();
            EXPECT_EQ(Write([&](Stream &again) { copy->Write(again); }), stored) << u32(sample.mType);
            for (u32 length = 0; length < stored.size(); ++length)
            {
                const std::unique_ptr<ObjectTemplate> cut(CreateTemplateByType(u32(sample.mType)));
                const std::vector<u8> part(stored.begin(), stored.begin() + length);
                MemoryStream rest(part.data(), length);
                cut->Load(rest);
                EXPECT_TRUE(rest.HasFailed()) << u32(sample.mType) << " cut at " << length;
            }
            ++kinds;
        });
    EXPECT_EQ(kinds, 19u);
}

TEST_F(WorldObjects, OlderFormsOfModelsAreRead)
{
    struct Case
    {
        u32 mLayout, mStoredFlags, mFlags;
        bool mFirst, mSecond;
    };
    for (const Case &old :
         {Case{0, 0x205, 0x1C3000D, true, false}, Case{0, 0x80, 13, false, true}, Case{0, 2, 13, true, false}})
    {
        MemoryStream stream;
        for (const u32 word : {old.mLayout, 21u, 22u, old.mStoredFlags, 23u, 24u, 1u, 25u, 26u})
        {
            WriteStreamU32(stream, word);
        }
        MemoryStream stored(stream.GetData());
        ModelTemplate model;
        model.Load(stored);
        EXPECT_FALSE(stored.HasFailed());
        EXPECT_EQ(model.mPlayerFlags, old.mFlags);
        EXPECT_EQ(model.mTransitionSwitches[0], old.mFirst);
        EXPECT_EQ(model.mTransitionSwitches[1], old.mSecond);
        EXPECT_EQ(model.mModel, 21u);
        EXPECT_EQ(model.mId, 25u);
    }
}

TEST_F(WorldObjects, OnlyNewerVersionsReplaceATemplate)
{
    const auto load = [](u16 version, f32 value)
    {
        ValueTemplate health;
        health.mId = kHealth;
        health.mVersion = version;
        health.mValue = value;
        Load({&health});
        return static_cast<const ValueTemplate *>(FindTypedRecordById(kHealth))->mValue;
    };
    EXPECT_EQ(load(3, 30), 30);
    ContainerRecord record;
    WorldObject *object = CreateWorldObject(kHealth, record, nullptr);
    EXPECT_EQ(load(3, 31), 30);
    EXPECT_EQ(load(5, 50), 50);
    EXPECT_EQ(load(4, 40), 50);
    EXPECT_EQ(static_cast<ValueObject *>(object)->GetValue(), 30) << "its own template is still there";
    DestroyWorldObject(object);
}

TEST_F(WorldObjects, AliasesThatLeadInACircleAreNothing)
{
    AliasTemplate first, second;
    first.mId = second.mTarget = 10;
    second.mId = first.mTarget = 11;
    CompoundTemplate itself;
    itself.mId = 12;
    itself.mMembers.GrowAndAppend(12u);
    Load({&first, &second, &itself});
    Owner owner;
    EXPECT_EQ(CreateObjectState(10, owner, nullptr), nullptr);
    ContainerRecord record;
    DestroyWorldObject(CreateWorldObject(10, record, nullptr));
    DestroyWorldObject(CreateWorldObject(12, record, nullptr));
    owner.mState = CreateObjectState(12, owner, nullptr);
    EXPECT_NE(owner.mState, nullptr);
}

TEST_F(WorldObjects, HealthDecidesWhatIsThere)
{
    LoadBarrel();
    ContainerRecord record;
    auto *barrel = static_cast<CompoundObject *>(Place(record, kBarrel, {3, -0.3f, 4}));
    ASSERT_NE(barrel, nullptr);
    const auto isThere = [&](u32 id) { return barrel->FindByTemplateId(id) != nullptr; };
    EXPECT_TRUE(isThere(kWhole) && isThere(kLamp) && !isThere(kHalf));
    const auto *lamp = static_cast<const LightWorldObject *>(barrel->FindByTemplateId(kLamp));
    EXPECT_TRUE(lamp->IsLit());
    EXPECT_NEAR(lamp->GetLight().GetPosition().y, -1.3f, 0.01f);

    barrel->FindValueMember()->SetValue(60);
    EXPECT_FALSE(barrel->StateChangesWithValue(100, 60));
    EXPECT_FALSE(barrel->SetIdList(barrel->GetIdList()));
    EXPECT_TRUE(barrel->StateChangesWithValue(60, 20));
    barrel->FindValueMember()->SetValue(20);
    EXPECT_TRUE(barrel->SetIdList(barrel->GetIdList()));
    Attach(record);
    EXPECT_TRUE(!isThere(kWhole) && !isThere(kLamp) && isThere(kHalf));
    EXPECT_EQ(record.mDrawn.GetCount(), 1u);
    Remove(record);
    EXPECT_TRUE(record.mDrawn.IsEmpty());
}

TEST_F(WorldObjects, PiecesBeginWhereTheWholeWasAndWithItsMotion)
{
    LoadBarrel();
    ContainerRecord record;
    auto *barrel = static_cast<CompoundObject *>(Place(record, kBarrel, {0, -5, 0}));
    WorldObject *whole = barrel->FindByTemplateId(kWhole);
    whole->GetBody()->SetPhysicsComponentVelocities({3, 0, 0}, {});
    PlayObjects(0.5f);
    EXPECT_NEAR(whole->mPosition.x, 1.5f, 0.2f);
    const WorldObject *lamp = barrel->FindByTemplateId(kLamp);
    EXPECT_NEAR(lamp->mPosition.x, whole->mPosition.x, 0.3f) << "it hangs on the barrel";
    const Vector3 place = whole->mPosition;

    barrel->FindValueMember()->SetValue(0);
    barrel->SetIdList(barrel->GetIdList());
    Attach(record);
    WorldObject *half = barrel->FindByTemplateId(kHalf);
    ASSERT_NE(half, nullptr);
    EXPECT_LT(Length3(half->mPosition - place), 0.1f);
    EXPECT_NEAR(half->GetBody()->GetPhysicsBodyVelocity().x, 3, 0.5f);
    PlayObjects(3);
    EXPECT_NEAR(half->mPosition.y, -0.3f, 0.05f) << "it has fallen to the ground";
    Remove(record);
}

TEST_F(WorldObjects, ObjectsOnAModelGoWhereItsLocatorIs)
{
    ModelTemplate thing;
    thing.mId = kWhole;
    thing.mModel = HashName("box");
    thing.mFlags = ModelTemplate::FreeBody;
    Load({&thing});
    ModelInstance wearer(HashName("box"));
    wearer.SetModelTransform({5, 0, 0}, {});
    ObjectAttachment attachment(kWhole, {1, {kStateOn}}, 77);
    ASSERT_TRUE(attachment.AttachToLocator(wearer, HashName("Hook"), false));
    wearer.UpdateModelInstance(ModelInstance::MovesOnly);
    WorldObject *object = attachment.GetHolder().GetObject();
    ASSERT_NE(object, nullptr);
    EXPECT_NEAR(object->mPosition.x, 5, 0.01f);
    EXPECT_NEAR(object->mPosition.y, -1, 0.01f);
    EXPECT_TRUE(object->GetBody()->IsPhysicsBodyInactive()) << "what is worn doesn't push others";
    wearer.SetModelTransform({7, 0, 0}, {});
    wearer.GetModelPose();
    EXPECT_NEAR(object->mPosition.x, 7, 0.01f) << "also while nobody sees them";
    {
        ModelInstance copy(wearer);
        copy.SetModelTransform({9, 0, 0}, {});
        copy.UpdateModelInstance(ModelInstance::MovesOnly);
        ASSERT_NE(copy.GetAttachments(), nullptr);
        const WorldObject *other = static_cast<ObjectAttachment *>(copy.GetAttachments())->GetHolder().GetObject();
        ASSERT_NE(other, nullptr);
        EXPECT_LT(Length3(other->mPosition - Vector3{9, -1, 0}), 0.01f);
    }
    attachment.SetHidden(true);
    EXPECT_EQ(attachment.GetHolder().GetObject(), nullptr);
    attachment.Detach();
}

namespace
{
/// A lamp whose colour comes from a curve.
struct ColouredLamp
{
    explicit ColouredLamp(u32 light)
    {
        mCurve.mId = kHealth;
        mCurve.mMode |= ColourCurveTemplate::ChangesColour;
        InitCurveFromPoints(mCurve.mColour, 2, Vector4{1, 0.5f, 0, 1}, Vector4{1, 0.5f, 0, 1}, 0, 1);
        mWhole.mId = kBarrel;
        mWhole.mMembers.GrowAndAppend(light);
        mWhole.mMembers.GrowAndAppend(kHealth);
    }

    ColourCurveTemplate mCurve;
    CompoundTemplate mWhole;
};
}

TEST_F(WorldObjects, ModelsGlowAsTheCurvesOfTheirCompoundSay)
{
    ModelTemplate glass;
    glass.mId = kWhole;
    glass.mModel = HashName("box");
    glass.mFlags |= ModelTemplate::GlowsInColour | ModelTemplate::GlowsByStrength | ModelTemplate::GlowsWhileShown;
    glass.mScales[0] = 2;
    glass.mScales[1] = 0.5f;
    ColouredLamp lamp(kWhole);
    CompoundTemplate::State isWhole;
    isWhole.mName = kIsWhole;
    for (const u32 member : {kWhole, kHealth})
    {
        isWhole.mMappings.GrowAndAppend({member, 0, kStateOn});
    }
    lamp.mWhole.mStates.GrowAndAppend(std::move(isWhole));
    Load({&glass, &lamp.mCurve, &lamp.mWhole});
    ContainerRecord record;
    WorldObject *object = Place(record, kBarrel, {0, 0, 5}); // in view
    ASSERT_NE(object, nullptr);
    ModelInstance *model = object->FindLocatorModel(HashName("Hook"))->GetModel();
    for (const bool isShown : {true, false})
    {
        object->SetShown(isShown);
        object->UpdatePose(ModelInstance::MovesOnly, {});
        const GlowOverride *glow = model->mClock.mGlow;
        ASSERT_NE(glow, nullptr);
        EXPECT_EQ(glow->mIsOn, isShown);
        EXPECT_TRUE(!isShown || (glow->mStrength == 2 && glow->mColourShare == 0.5f));
        EXPECT_NEAR(glow->mColour.y, isShown ? 0.5f : 1, 0.01f);
    }
    Remove(record);
}

TEST_F(WorldObjects, PicturesRunOverModelsWithoutAClip)
{
    LoadBarrel();
    ContainerRecord record;
    WorldObject *barrel = Place(record, kBarrel, {0, 0, 5}); // in view
    ASSERT_NE(barrel, nullptr);
    for (f32 time = 0; time < 1; time += kFrame)
    {
        Play(kFrame);
        barrel->UpdatePose(0, {});
    }
    EXPECT_NEAR(barrel->FindLocatorModel(HashName("Hook"))->GetModel()->mClock.mTime, 1, 2 * kFrame);
    Remove(record);
}

/// Adds a clip that turns its only bone about x, in radians, within a second.
static NameHash AddTurningClip(const char *name, f32 from, f32 to)
{
    AnimationClip *clip = new AnimationClip;
    clip->mName.AssignText(name);
    clip->mDuration = 1;
    const RotationKey keys[] = {{QuaternionFromAxisAngle({1, 0, 0}, from), 0},
                                {QuaternionFromAxisAngle({1, 0, 0}, to), 1}};
    const Vector3 position;
    EXPECT_TRUE(AddClipTrack(*clip, keys, {&position, 1}));
    return StoreAnimationClip(clip)->mNameHash;
}

TEST_F(WorldObjects, ANewStateGoesOnWhereTheLastOneWas)
{
    // A lid opens, and is hit half-way: dented, it opens on. Then it falls shut.
    constexpr NameHash kOpens = HashName("opens"), kDented = HashName("dented"), kShuts = HashName("shuts");
    const NameHash opening = AddTurningClip("opens", 0, 1), shutting = AddTurningClip("shuts", 1, 0);
    CompoundTemplate lid;
    lid.mId = kBarrel;
    ModelTemplate models[3];
    const NameHash states[] = {kOpens, kDented, kShuts};
    for (u32 i = 0; i < 3; ++i)
    {
        models[i].mId = kWhole + i;
        models[i].mModel = HashName("box");
        models[i].mClip = i < 2 ? opening : shutting;
        models[i].mSeries = HashName("lid");
        lid.mMembers.GrowAndAppend(models[i].mId);
        CompoundTemplate::State state;
        state.mName = states[i];
        state.mMappings.GrowAndAppend({models[i].mId, 0, kStateOn});
        lid.mStates.GrowAndAppend(std::move(state));
    }
    Load({&models[0], &models[1], &models[2], &lid});
    ContainerRecord record;
    WorldObject *object = Place(record, kBarrel, {0, 0, 5}, kOpens);
    ASSERT_NE(object, nullptr);
    const auto play = [&](f32 seconds)
    {
        PlayObjects(seconds);
        WorldObject *member = nullptr;
        for (u32 i = 0; i < 3 && !member; ++i)
        {
            member = object->FindByTemplateId(kWhole + i);
        }
        AnimationTree &tree = member->GetModel()->GetAnimationTree();
        SampleTreeBones(tree);
        return 2 * std::asin(tree.GetPose().mBones[0].mRotation.x);
    };
    const auto change = [&](NameHash state)
    {
        EXPECT_TRUE(object->SetIdList({1, {state}}));
        Attach(record);
    };
    EXPECT_NEAR(play(0.4f), 0.4f, 0.05f);
    change(kDented);
    EXPECT_NEAR(play(0.2f), 0.6f, 0.05f);
    change(kShuts);
    EXPECT_LT(play(0.02f), 0.85f) << "blends from where it was";
    EXPECT_NEAR(play(0.58f), 0.5f, 0.05f);
    Remove(record);
    ClearAnimationClips();
}

TEST_F(WorldObjects, SomethingGoesOffInTimeThoughAnotherNeverStops)
{
    const BlueprintAttributeData bomb[] = {BlueprintAttributeData::Float(BlastAttribute::kInnerDamage, 8),
                                           BlueprintAttributeData::Float(BlastAttribute::kInnerDistance, 1),
                                           BlueprintAttributeData::Float(BlastAttribute::kOuterDistance, 5),
                                           BlueprintAttributeData::Float(BlastAttribute::kInnerImpulse, 40)};
    LoadBlueprints(kBlastCategory, {{HashName("Bomb"), 0, bomb}});
    ToggleTemplate toggle; // that changes all the time
    toggle.mId = 20;
    toggle.mOffTime = toggle.mOnTime = {0, 0};
    MessagePulseTemplate pulse;
    pulse.mId = 21;
    pulse.mBlueprintName = HashName("Bomb");
    pulse.mFirstDelay = 0.5f;
    pulse.mFlags = MessagePulseTemplate::HitsOthers;
    Load({&toggle, &pulse});
    ContainerRecord first, second;
    Place(first, 20, {}, kStateOn);
    Place(second, 21, {0, -0.5f, 0}, kStateOn);
    PhysicsObject &crate = AddCrate({3, -0.5f, 0});
    PhysicsObject &farCrate = AddCrate({9, -0.5f, 0});
    PlayObjects(0.4f);
    EXPECT_EQ(crate.GetHealth(), 10);
    PlayObjects(0.3f);
    EXPECT_NEAR(crate.GetHealth(), 5, 0.2f);
    EXPECT_GT(crate.GetVelocity().x, 1);
    EXPECT_EQ(farCrate.GetHealth(), 10);
    PlayObjects(1);
    EXPECT_NEAR(crate.GetHealth(), 5, 0.2f) << "it goes off once";
    EXPECT_TRUE(second.mTop->Has(WorldObject::Hidden));
    Remove(second);
    Remove(first);
}

TEST_F(WorldObjects, AFanBlowsAtWhatIsBeforeIt)
{
    const BlueprintAttributeData wind[] = {BlueprintAttributeData::Float(BlastAttribute::kInnerDistance, 5),
                                           BlueprintAttributeData::Float(BlastAttribute::kOuterDistance, 6),
                                           BlueprintAttributeData::Float(BlastAttribute::kInnerImpulse, 2)};
    LoadBlueprints(kBlastCategory, {{HashName("Wind"), 0, wind}});
    VolumePulseTemplate sphere, box;
    sphere.mId = 20;
    box.mId = 21;
    box.mShapes.AddShape(new VolumeBox({{-1, 1}, {-1, 1}, {-1, 4}}, {}));
    for (VolumePulseTemplate *pulse : {&sphere, &box})
    {
        pulse->mBlueprintName = HashName("Wind");
        pulse->mFlags = VolumePulseTemplate::PushesOthers;
        pulse->mRadius = 4;
    }
    Load({&sphere, &box});
    f32 x = 0;
    for (const u32 fan : {20u, 21u})
    {
        SCOPED_TRACE(fan);
        ContainerRecord record;
        Place(record, fan, {x, -0.5f, 0}, kStateOn);
        const PhysicsObject &crate = AddCrate({x, -0.5f, 2});
        const PhysicsObject &beside = AddCrate({x + 2, -0.5f, 0});
        const PhysicsObject &farAway = AddCrate({x, -0.5f, 7});
        PlayObjects(0.3f);
        EXPECT_GT(crate.GetVelocity().z, 0.5f);
        EXPECT_EQ(beside.GetVelocity().z > 0.5f, fan == 20);
        EXPECT_NEAR(farAway.GetVelocity().z, 0, 0.1f);
        record.mTop->SetHidden(true);
        PlayObjects(3);
        EXPECT_NEAR(crate.GetVelocity().z, 0, 0.1f) << "it is off";
        Remove(record);
        x += 20;
    }
}

TEST_F(WorldObjects, ShaftsOfLightGoWithTheirLamp)
{
    LightShaftTemplate shaft;
    shaft.mId = kLamp;
    shaft.mFlags = LightShaftTemplate::SwitchesWithObject | LightShaftTemplate::Modulated;
    shaft.mChannels[1].mValues[1] = 9;
    ColouredLamp lamp(kLamp);
    Load({&shaft, &lamp.mCurve, &lamp.mWhole});
    ContainerRecord record;
    WorldObject *top = Place(record, kBarrel, {1, 2, 3}, kStateOn);
    const auto *object = static_cast<const LightShaftObject *>(top->FindByTemplateId(kLamp));
    ASSERT_TRUE(object && object->GetRecord());
    EXPECT_EQ(object->GetRecord()->mPosition, (Vector3{1, 2, 3}));
    EXPECT_EQ(object->GetRecord()->mEndDistance, 9);
    top->SetShown(false);
    EXPECT_EQ(object->GetRecord(), nullptr);
    top->SetShown(true);
    EXPECT_NE(object->GetRecord(), nullptr);
    top->SetHidden(true);
    EXPECT_EQ(object->GetRecord(), nullptr);
    Remove(record);
}

/// An object with a blinking part shows the others again when it is removed. Best run with sanitizers.
TEST_F(WorldObjects, WhatBlinksGoesWhileItIsOff)
{
    ToggleTemplate toggle;
    toggle.mId = 20;
    toggle.mOnTime = {0.1f, 0.1f};
    toggle.mOffTime = {100, 100};
    ModelTemplate lamp;
    lamp.mId = kWhole;
    lamp.mModel = HashName("box");
    CompoundTemplate sign;
    sign.mId = 31;
    sign.mMembers.GrowAndAppend(20u);
    sign.mMembers.GrowAndAppend(kWhole);
    Load({&toggle, &lamp, &sign});
    ContainerRecord record;
    WorldObject *top = Place(record, 31, {}, kStateOn);
    PlayObjects(0.3f);
    EXPECT_FALSE(top->Has(WorldObject::Shown));
    const SwitchScope scope(gWorldObjectSwitches.mIsUpdatingPlacement);
    Remove(record);
}

TEST_F(WorldObjects, ConstraintsHoldWhatWouldFall)
{
    ModelTemplate thing;
    thing.mId = kWhole;
    thing.mModel = HashName("box");
    thing.mFlags = ModelTemplate::FreeBody;
    OneBodyConstraintTemplate hook;
    hook.mId = 30;
    hook.mBodies[0] = kWhole;
    CompoundTemplate sign;
    sign.mId = 31;
    sign.mMembers.GrowAndAppend(kWhole);
    sign.mMembers.GrowAndAppend(30u);
    Load({&thing, &hook, &sign});
    ContainerRecord record;
    WorldObject *top = Place(record, 31, {0, -4, 0}, kStateOn);
    WorldObject *box = top->FindByTemplateId(kWhole);
    PlayObjects(0.1f);
    box->GetBody()->WakeComponentBody();
    PlayObjects(1);
    EXPECT_NEAR(box->mPosition.y, -4, 0.1f);
    Remove(record);
}

TEST_F(WorldObjects, StatesAreSavedWhole)
{
    LoadBarrel();
    Owner owner;
    const auto makeState = [&owner]
    {
        ObjectState *state = CreateObjectState(kBarrel, owner, nullptr);
        StateContext context;
        state->Attach(nullptr, context);
        state->SetIdList({1, {kIsWhole}});
        return static_cast<CompoundState *>(state);
    };
    CompoundState *state = makeState();
    owner.mState = state;
    EXPECT_EQ(owner.mBlocked, 1) << "it stands in the way";
    Place(owner.mRecord, kBarrel, {1, -2, 3});
    WorldObject *whole = owner.mRecord.mTop->FindByTemplateId(kWhole);
    auto *model = static_cast<ModelState *>(state->FindByPath(AlignPath(whole->mPath)));
    ASSERT_NE(model, nullptr);
    EXPECT_TRUE(model->TakeBodyTransform(*whole->GetBody()));
    state->FindValueMember()->SetValue(70);
    const std::vector<u8> saved = Write([&](Stream &stream) { WriteObjectStates(state, stream); });

    const auto readInto = [](ObjectState *other, const std::vector<u8> &data)
    {
        MemoryStream stream(data.data(), u32(data.size()));
        StateContext context;
        ReadObjectStates(other, stream, context);
        return !stream.HasFailed();
    };
    CompoundState *copy = makeState();
    EXPECT_TRUE(readInto(copy, saved));
    EXPECT_EQ(copy->FindValueMember()->GetValue(), 70);
    EXPECT_EQ(Write([&](Stream &stream) { WriteObjectStates(copy, stream); }), saved);
    for (u32 length = 0; length < saved.size(); ++length)
    {
        EXPECT_FALSE(readInto(copy, {saved.begin(), saved.begin() + length})) << "cut at " << length;
    }
    delete copy;

    state->FindValueMember()->SetValue(10);
    state->ApplyIdList();
    EXPECT_EQ(owner.mBlocked, 0);
    EXPECT_EQ(model->GetTransform(), nullptr) << "what has gone lies nowhere";
    Remove(owner.mRecord);
}

TEST_F(WorldObjects, TheFirstToLoseTheirBlockAreThoseThatMatterLeast)
{
    struct Query final : PhysicsBlockQuery
    {
        bool QueryBlock(EntityId, u32 path, u32 &outPriority, bool &outMustRelease) override
        {
            outPriority = path;
            outMustRelease = path < mMustRelease;
            return true;
        }
        u32 mMustRelease = 0;
    } query;
    static u32 sHolders;
    static std::vector<u32> sReleased;
    gContainerHooks.mVisitBlockHolders = [](void (*visit)(EntityId, u32, void *), void *argument)
    {
        for (u32 path = 0; path < sHolders; ++path)
        {
            visit(5, path, argument);
        }
    };
    gContainerHooks.mReleaseBlock = [](EntityId, u32 path) { sReleased.push_back(path); };
    SetPhysicsBlockQuery(&query);
    struct Case
    {
        u32 mHolders, mMustRelease, mReleased;
    };
    for (const Case &block : {Case{100, 0, 37}, Case{10, 3, 3}, Case{10, 0, 0}})
    {
        sHolders = block.mHolders;
        query.mMustRelease = block.mMustRelease;
        sReleased.clear();
        AssignPhysicsBlocks();
        EXPECT_EQ(sReleased.size(), block.mReleased);
    }
    SetPhysicsBlockQuery(nullptr);
    gContainerHooks = {};
}

TEST_F(WorldObjects, CompoundsOfThemselvesAreBounded)
{
    CompoundTemplate circle;
    circle.mId = kBarrel;
    for (u32 i = 0; i < 40; ++i)
    {
        circle.mMembers.GrowAndAppend(kBarrel);
    }
    Load({&circle});
    Owner owner;
    owner.mState = CreateObjectState(kBarrel, owner, nullptr);
    ASSERT_NE(owner.mState, nullptr);
    EXPECT_LE(owner.mStateCount, 5000u);
    ASSERT_NE(Place(owner.mRecord, kBarrel, {}, kStateOn), nullptr);
    owner.mRecord.mTop->SetIdList({1, {kStateOff}});
    owner.mRecord.mTop->SetIdList({1, {kStateOn}});
    EXPECT_LE(owner.mRecord.mObjectCount, 5000u);
    Remove(owner.mRecord);
    EXPECT_EQ(owner.mRecord.mObjectCount, 0u);
}
}
