#include "core/console/lines.h"
#include "core/console/run.h"
#include "core/streams/primitives.h"
#include "physics/collision/ray_query.h"
#include "tests/render/model_fixture.h"

#include <cstring>

namespace Kovra
{
namespace
{
constexpr f32 kQuarter = kPi / 2;

void ExpectNear(const Vector3 &value, const Vector3 &expected, f32 tolerance = 0.001f)
{
    EXPECT_NEAR(value.x, expected.x, tolerance);
    EXPECT_NEAR(value.y, expected.y, tolerance);
    EXPECT_NEAR(value.z, expected.z, tolerance);
}

/// Without a graphics device: only the models' data and places.
class ModelTest : public testing::Test
{
protected:
    void SetUp() override
    {
        InitConsole();
        StartResourceChunks();
        StartModels();
        ASSERT_TRUE(LoadModel(MakePole().GetDesc("pole")));
    }

    void TearDown() override
    {
        ClearModels();
        ShutdownConsole();
    }

    static Vector3 GetLocator(ModelInstance &model, const char *name, bool toWorld = true)
    {
        ModelPlace place;
        EXPECT_TRUE(model.FindModelLocator(HashName(name), place, toWorld)) << name;
        return place.mPosition;
    }
};

TEST_F(ModelTest, IsReadAsItWasWritten)
{
    const ModelResource *model = FindModelResource(HashName("pole"));
    ASSERT_NE(model, nullptr);
    EXPECT_EQ(model->GetBoneCount(), 3u);
    EXPECT_EQ(model->mSkeleton.mParents[2], 1);
    ASSERT_EQ(model->mLocators.GetCount(), 2u);
    EXPECT_EQ(model->mLocators[0].mBone, 2);
    Bounds box;
    ASSERT_TRUE(model->GetBoneBounds(1, box)); // found from the vertices
    EXPECT_NEAR(box.x.mMax, 0.1f, 0.001f);
    EXPECT_NEAR(box.y.mMin, -1, 0.001f);
    EXPECT_NEAR(box.y.mMax, 0, 0.001f);
    EXPECT_NEAR(GetModelResourceBounds(*model).y.mMin, -3, 0.001f);
    const MeshRecord *mesh = GetModelMesh(*model);
    ASSERT_NE(mesh, nullptr);
    EXPECT_EQ(mesh->mVertices.GetCount(), 72u);
    EXPECT_EQ(mesh->mVertices[0].mWeights[0], 255);
}

TEST_F(ModelTest, DamagedFilesAreRefusedWithTheirName)
{
    static std::string sOutput;
    sOutput.clear();
    SetConsoleListener(
        [](const char16_t *line)
        {
            for (; *line; ++line)
            {
                sOutput += static_cast<char>(*line);
            }
        });
    ChunkFileWriter file;
    const BoxModel pole = MakePole();
    ASSERT_TRUE(WriteModel(file, pole.GetDesc("broken")));
    const Span<const u8> whole = file.Finish();
    // If any byte is wrong, the model is refused or drawn differently, and nothing reads beyond its data.
    for (u32 position = 8; position < whole.mCount; position += position < 1000 ? 1 : 37)
    {
        std::vector<u8> bytes(whole.begin(), whole.end());
        bytes[position] ^= 0xff;
        MemoryStream stream(Span<const u8>(bytes.data(), u32(bytes.size())));
        (void)ReadChunks(stream, "model");
        if (FindModelResource(HashName("broken")))
        {
            ModelInstance model(HashName("broken"));
            model.GetModelBoneMatrices();
            model.GetModelBoundingSphere();
        }
        ClearModels();
    }
    SetConsoleListener(nullptr);
    EXPECT_NE(sOutput.find("broken"), std::string::npos);
}

TEST_F(ModelTest, LocatorsFollowBonesAndPlace)
{
    ModelInstance model(HashName("pole"));
    model.SetModelTransform({10, 0, 5}, MatrixFromEulerAngles({0, kQuarter, 0})); // looks along +x
    ExpectNear(GetLocator(model, "top"), {10, -3, 5});
    const BendBone bend(model, 1, {0, 0, 1}, kQuarter); // from up to the right
    ExpectNear(GetLocator(model, "top", false), {2, -1, 0});
    ExpectNear(GetLocator(model, "top"), {10, -1, 3});
    ExpectNear(GetLocator(model, "base"), {10, 0, 5});
    ModelPlace place;
    EXPECT_FALSE(model.FindModelLocator(HashName("nothing"), place, true));
    BoneTransform seen;
    ASSERT_TRUE(model.GetBoneTransform({{2, -1, 0}, {}}, 2, seen));
    ExpectNear(seen.mPosition, {0, -1, 0});
    EXPECT_FALSE(ModelInstance(0u).FindModelLocator(HashName("top"), place, true));
}

TEST_F(ModelTest, RaysHitTheBoxesOfPosedBones)
{
    ModelInstance model(HashName("pole"));
    const BendBone bend(model, 1, {0, 0, 1}, kQuarter);
    const auto shoot = [&](const Vector3 &start, const Vector3 &direction, RayHit &hit)
    {
        hit = RayHit();
        return model.RayTestModel({5, 0, 0}, {}, {.mStart = start, .mDirection = direction}, hit);
    };
    RayHit hit;
    ASSERT_TRUE(shoot({6.2f, -1, -10}, {0, 0, 1}, hit)); // the last part lies from 6 to 7
    EXPECT_EQ(hit.mBone, 2);
    EXPECT_NEAR(hit.mDistance, 9.8f, 0.001f);
    ExpectNear(hit.mNormal, {0, 0, -1});
    EXPECT_FALSE(shoot({5, -2.5f, -10}, {0, 0, 1}, hit)); // where it stood before
    EXPECT_FALSE(shoot({6.2f, -1.25f, -10}, {0, 0, 1}, hit));
    model.SetRayExcluded(2, true);
    EXPECT_FALSE(shoot({6.2f, -1, -10}, {0, 0, 1}, hit));
    hit = RayHit(3);
    EXPECT_FALSE(model.RayTestModel({5, 0, 0}, {}, {.mStart = {5, -0.5f, -10}}, hit)); // nearer ones count only
}

TEST_F(ModelTest, AttachmentsFollowAndAnswer)
{
    ModelInstance model(HashName("pole"));
    auto *flag = new ModelInstance(HashName("pole"));
    ASSERT_TRUE(AttachInstanceToLocator(model, flag, HashName("top"), true, 7));
    model.SetModelTransform({1, 0, 0}, {});
    model.UpdateModelInstance(ModelInstance::MovesOnly);
    ExpectNear(flag->GetPosition(), {1, -3, 0});
    ModelPlace place;
    ASSERT_TRUE(model.FindModelLocator(HashName("top"), place, true, 7));
    ExpectNear(place.mPosition, {1, -6, 0});
    EXPECT_FALSE(model.FindModelLocator(HashName("top"), place, true, 8));
    Bounds bounds;
    model.GetModelBounds(bounds);
    EXPECT_LT(bounds.y.mMin, -5.9f);
    RayHit hit;
    ASSERT_TRUE(model.RayTestModel({1, 0, 0}, {}, {.mStart = {1, -5.5f, -10}}, hit));
    EXPECT_EQ(hit.mBone, 2); // of the locator
    EXPECT_EQ(hit.mPart, 7);

    const ModelInstance copy(model); // with a flag of its own
    ASSERT_NE(copy.GetAttachments(), nullptr);
    EXPECT_NE(copy.GetAttachments()->GetCarriedInstance(), flag);
    delete flag;
    EXPECT_EQ(model.GetAttachments(), nullptr);
}

/// Raises the root by the model's distance to the right.
struct LiftingRig final : PoseRig
{
    void ApplyToPose(ModelInstance &instance) override
    {
        instance.GetAnimationTree().GetPose().mBones[0].mPosition.y -= instance.GetPosition().x;
    }
};

TEST_F(ModelTest, AMoveLetsTheRigBeginAgainFromTheClips)
{
    ModelInstance model(HashName("pole"));
    LiftingRig rig;
    model.SetPoseRig(&rig);
    const auto getTop = [&model](f32 x)
    {
        model.SetModelTransform({x, 0, 0}, {});
        return GetLocator(model, "top").y;
    };
    const f32 top = getTop(0);
    EXPECT_FLOAT_EQ(getTop(1), top - 1);
    EXPECT_FLOAT_EQ(getTop(3), top - 3);
    const BendBone bend(model, 1, {0, 0, 1}, kQuarter); // comes between the two
    EXPECT_FLOAT_EQ(getTop(2), top - 2 + 2);
    EXPECT_FLOAT_EQ(getTop(1), top - 1 + 2);
    model.SetPoseRig(nullptr);
}

/// Writes the pose like a ragdoll: each bone's place in the world, independent of the model's own place.
void LayDown(ModelInstance &model, const Vector3 &foot)
{
    AnimationTree &tree = model.GetAnimationTree();
    model.GetAnimatedPose();
    Pose &pose = tree.GetPose();
    for (u32 bone = 0; bone < pose.GetBoneCount(); ++bone)
    {
        pose.mBones[bone] = {foot + Vector3{static_cast<f32>(bone), 0, 0},
                             QuaternionFromAxisAngle({0, 0, 1}, kQuarter)};
    }
    pose.mFlags |= Pose::InWorldSpace;
    tree.mRootBoneStamp = tree.mBonesStamp = ++tree.mUpdateCount;
}

TEST_F(ModelTest, PosesInTheWorldStayWhereTheyAre)
{
    ModelInstance model(HashName("pole"));
    auto *flag = new ModelInstance(HashName("pole"));
    ASSERT_TRUE(AttachInstanceToLocator(model, flag, HashName("top"), true, 0));
    model.SetModelTransform({50, 0, 7}, MatrixFromEulerAngles({0, 1, 0}));
    LayDown(model, {10, 0, 5}); // it points to the right
    ExpectNear(GetLocator(model, "top"), {13, 0, 5});
    ModelPlace place;
    ASSERT_TRUE(model.GetBoneModelSpaceTransform(2, place, true));
    ExpectNear(place.mPosition, {12, 0, 5});
    ASSERT_TRUE(model.GetBoneModelSpaceTransform(2, place, false));
    ExpectNear(model.GetPosition() + ToWorld(model.GetOrientation(), place.mPosition), {12, 0, 5});

    // A vertex at the top of the bind pose, as shaders place it.
    const BoneMatrixBlock &block = model.GetModelBoneMatrices();
    const Matrix4 &inverseBind = model.GetPart(0)->mInverseBindMatrices[2];
    ExpectNear(Vector4{0, -3, 0, 1} * inverseBind * block.mBones[2] * block.mWorld, {13, 0, 5});

    model.UpdateModelInstance(ModelInstance::MovesOnly);
    ExpectNear(flag->GetPosition(), {13, 0, 5});
    const ModelBounds &bounds = model.GetModelBoundingSphere();
    EXPECT_LT(Length3(bounds.mCentre - Vector3{11.5f, 0, 5}), bounds.mRadius);
    RayHit hit;
    ASSERT_TRUE(model.RayTestModel(
        model.GetPosition(), model.GetOrientation(), {.mStart = {11.5f, -9, 5}, .mDirection = {0, 1, 0}}, hit));
    EXPECT_EQ(hit.mBone, 1);
    EXPECT_NEAR(hit.mDistance, 8.9f, 0.001f);
}

TEST_F(ModelTest, ThingsHangOnBonesAndByAPointOfTheirOwn)
{
    ModelInstance model(HashName("pole"));
    ModelInstance hat(HashName("pole")), carried(HashName("pole"));
    InstanceAttachment atBone(&hat, false);
    ASSERT_TRUE(atBone.AttachToBone(model, {{0.5f, 0, 0}, {}}, 1, false));
    EXPECT_FALSE(atBone.AttachToBone(model, {}, 2, false)); // it hangs there already
    const BendBone bend(model, 1, {0, 0, 1}, kQuarter);
    model.SetModelTransform({3, 0, 0}, {});
    model.UpdateModelInstance(ModelInstance::MovesOnly);
    ExpectNear(hat.GetPosition(), {3, -0.5f, 0}); // the bone's right is down now

    // Held by its middle, which stays at the top.
    carried.SetModelTransform({20, 0, 0}, {});
    PinnedInstanceAttachment pinned(&carried, false, 1, {20, -1.5f, 0});
    ASSERT_TRUE(pinned.AttachToLocator(model, HashName("top"), false));
    model.GetModelPose(0);
    model.UpdateModelInstance(ModelInstance::MovesOnly);
    ExpectNear(GetLocator(model, "top"), {5, -1, 0});
    ExpectNear(carried.GetPosition(), {5, 0.5f, 0});
    pinned.Detach();
    atBone.Detach();
    EXPECT_EQ(model.GetAttachments(), nullptr);
}

TEST_F(ModelTest, NothingHangsOnWhatItCarries)
{
    ModelInstance one(HashName("pole")), two(HashName("pole")), three(HashName("pole"));
    InstanceAttachment first(&two, false), second(&three, false), third(&one, false);
    ASSERT_TRUE(first.AttachToBone(one, {}, 1, false));
    ASSERT_TRUE(second.AttachToBone(two, {}, 1, false));
    EXPECT_FALSE(third.AttachToBone(two, {}, 1, false));
    EXPECT_FALSE(third.AttachToLocator(three, HashName("top"), false));
    second.Detach();
    first.Detach();
}

TEST_F(ModelTest, AllGroupsAreSeenButWoundsAndOtherHelmets)
{
    alignas(ModelInstance) u8 memory[sizeof(ModelInstance)];
    std::memset(memory, 0xFF, sizeof(memory));
    auto *model = new (memory) ModelInstance(HashName("pole"));
    for (i32 slot = 0; slot < 139; ++slot)
    {
        EXPECT_EQ(model->IsGroupShown(slot), slot < 1 || slot > 15) << slot;
    }
    model->~ModelInstance();
}

TEST_F(ModelTest, PartsShareASkeleton)
{
    BoxModel two = MakePole();
    two.mBones.pop_back();
    two.mLocators.clear();
    two.mVertices.resize(48);
    two.mIndices.resize(72);
    two.mGroups[0].mIndexCount = 72;
    ASSERT_TRUE(LoadModel(two.GetDesc("stump")));
    BoxModel coat = MakePole();
    coat.mVertices[0].mPosition.x = -0.5f;
    coat.mLocators = {{.mName = "pocket", .mBone = 1}};
    ASSERT_TRUE(LoadModel(coat.GetDesc("coat")));

    ModelInstance model(0u);
    EXPECT_EQ(model.SetModelPart(HashName("coat"), 1), nullptr); // first the skeleton
    model.SetModelPart(HashName("pole"), 0);
    model.SetModelPart(HashName("stump"), 1);
    EXPECT_EQ(model.GetPartCount(), 1u);
    model.SetModelPart(HashName("coat"), 1);
    EXPECT_EQ(model.GetPartCount(), 2u);
    ExpectNear(GetLocator(model, "pocket"), {0, -1, 0});
    Bounds box;
    ASSERT_TRUE(model.GetBoneBounds(0, box));
    EXPECT_NEAR(box.x.mMin, -0.5f, 0.001f);
    model.SetModelPart(0, 1);
    EXPECT_EQ(model.GetPartCount(), 1u);
}
}
}
