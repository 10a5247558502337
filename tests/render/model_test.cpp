#include "core/console/lines.h"
#include "core/console/run.h"
#include "core/streams/primitives.h"
#include "physics/collision/ray_query.h"
#include "tests/render/model_fixture.h"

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

/// Without a device: the models' data and places alone.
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
    // Any byte may be wrong: then the model is refused or drawn differently, and nothing reads beyond its data.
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
