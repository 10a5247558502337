#include "core/time/frame_timer.h"
#include "render/world/instanced_drawing.h"
#include "render/world/instanced_meshes.h"
#include "tests/render/world_fixture.h"
#include "tests/support/stored_picture.h"

namespace Kovra
{
namespace
{
/// A card that stands upright and is seen from both sides.
struct Card
{
    Card(f32 halfWidth, f32 height, NameHash material)
    {
        for (u32 corner = 0; corner < 4; ++corner)
        {
            const f32 side = corner == 1 || corner == 2 ? halfWidth : -halfWidth;
            const f32 up = corner >= 2 ? 1.0f : 0.0f;
            mVertices[corner] = {{FloatToHalf(side), FloatToHalf(-up * height), 0, FloatToHalf(up)},
                                 {},
                                 {0, 0, FloatToHalf(-1), FloatToHalf(1)},
                                 {FloatToHalf(1), 0, 0, FloatToHalf(1)}};
        }
        mPart = {.mMaterial = material, .mIndexCount = 6, .mFlags = InstancedPart::IsTwoSided};
    }

    InstancedModel GetModel(u32 flags = 0) const
    {
        return {mVertices,
                mIndices,
                {&mPart, 1},
                {.mFlags = flags,
                 .mDrawDistance = 50,
                 .mTip = {0, -1.5f, 0},
                 .mDamping = 8,
                 .mStiffness = 60,
                 .mMostBend = 1}};
    }

    InstancedVertex mVertices[4];
    const u16 mIndices[6] = {0, 1, 2, 0, 2, 3};
    InstancedPart mPart;
};

class InstancedTest : public WorldTest
{
protected:
    void SetUp() override
    {
        WorldTest::SetUp();
        StartInstancedMeshes();
        mMaterials = {MakeMaterial("ground"), MakeMaterial("blade"), MakeMaterial("post")};
        mMaterials[0].mAlbedoModifier = {0.4f, 0.45f, 0.35f};
        mMaterials[1].mAlbedoModifier = {0.3f, 0.8f, 0.1f};
        mMaterials[2].mAlbedoModifier = {0.8f, 0.3f, 0.2f};
        ApplyCamera({.mPosition = {0, -1.8f, -7}, .mOrientation = {}, .mFov = 1});
    }

    void TearDown() override
    {
        ShutdownInstancedMeshes();
        WorldTest::TearDown();
    }

    static MeshInstance Place(u32 model, const Vector3 &position, const Matrix3 &turn = {})
    {
        return MakeMeshInstance(model, position, turn, {{0, 0, 0, 0.9f}, {0, 0, 0, 0.9f}, {0, 0, 0, 0.9f}});
    }

    static Vector3 GetBend(u32 instance)
    {
        const MeshInstance &mesh = GetInstancedMeshes().mInstances[instance];
        return {HalfToFloat(mesh.mRows[0][3]), HalfToFloat(mesh.mRows[1][3]), HalfToFloat(mesh.mRows[2][3])};
    }

    std::vector<MaterialRecord> mMaterials;
};

TEST_F(InstancedTest, PlantsBendBeforeThoseWhoWalkThroughThem)
{
    const Card blade(0.15f, 1.5f, HashName("blade")), post(0.3f, 2, HashName("post"));
    const InstancedModel models[] = {blade.GetModel(InstancedMesh::kBends), post.GetModel()};
    std::vector<MeshInstance> instances;
    for (i32 i = -6; i <= 6; ++i)
    {
        instances.push_back(Place(0, {static_cast<f32>(i) * 0.5f, 0, 0}));
    }
    instances.push_back(Place(1, {2.5f, 0, 2}, MatrixFromEulerAngles({0, 0.7f, 0})));
    instances.push_back(Place(1, {0, 0, 60})); // too far away
    ChunkFileWriter file;
    WriteMaterialChunk(file, mMaterials);
    WorldMesh mesh;
    mesh.AddBox({-20, 0, -20}, {20, 1, 20}, {.mMaterial = HashName("ground")});
    ASSERT_TRUE(WriteWorldMesh(file, mesh, mMaterials));
    ASSERT_TRUE(WriteInstancedMeshes(file, models, instances));
    AddMeshPusher({-3.2f, 0, 0}, 0.5f, 60); // in the level before
    UnloadInstancedMeshes();
    Load(file);

    const f32 before = gFrameTimer.mScaledFrameTime;
    gFrameTimer.mScaledFrameTime = 1.0f / 60;
    const auto run = [](u32 frames, bool isPushed)
    {
        for (; frames > 0; --frames)
        {
            ++gFrameTimer.mFrameCounter;
            if (isPushed)
            {
                AddMeshPusher({0, 0, 0}, 0.5f, 60);
            }
            FinishInstanceCulling();
        }
    };
    run(60, true);
    EXPECT_EQ(GetInstancedMeshes().mVisibleCount, 14u);
    EXPECT_LT(GetBend(5).x, -0.2f); // to the left of the one who walks
    EXPECT_GT(GetBend(7).x, 0.2f);
    EXPECT_LT(Length3(GetBend(0)), 0.01f);
    RenderGameFrame();
    ExpectStoredPicture(Capture(), "instances");
    run(600, false);
    EXPECT_LT(Length3(GetBend(5)), 0.2f) << "it rises again";
    gFrameTimer.mScaledFrameTime = before;
}

TEST_F(InstancedTest, GlassIsSolid)
{
    mMaterials[2].mBlend = MaterialBlend::Alpha;
    const Card pane(1, 3, HashName("post"));
    const InstancedModel model = pane.GetModel();
    const MeshInstance instance = Place(0, {});
    ChunkFileWriter file;
    WriteMaterialChunk(file, mMaterials);
    ASSERT_TRUE(WriteInstancedMeshes(file, {&model, 1}, {&instance, 1}));
    Load(file);
    FinishInstanceCulling();
    RenderGameFrame();
    const Picture picture = Capture();
    const u32 pixel = picture.At(picture.mWidth / 2, picture.mHeight / 2);
    EXPECT_GT(pixel >> 24, pixel >> 8 & 0xFF) << "the sky behind it is blue";
}

/// Seen from the front, at 16 texels a metre.
TEST_F(InstancedTest, ThrowShadowsThatDontBend)
{
    constexpr u32 kSize = 64;
    const Card blade(0.5f, 1, HashName("blade"));
    const InstancedModel model = blade.GetModel(InstancedMesh::kBends);
    std::vector<MeshInstance> instances = {Place(0, {-1, 0, 5}), Place(0, {0.5f, 0, 5}), Place(0, {1.6f, 0, 5})};
    instances[0].mRows[0][3] = FloatToHalf(0.5f); // bent to the right
    instances[2].mMeshAndFlags |= kNoSunShadow;
    ChunkFileWriter file;
    WriteMaterialChunk(file, mMaterials);
    ASSERT_TRUE(WriteInstancedMeshes(file, {&model, 1}, instances));
    Load(file);
    FinishInstanceCulling();
    MarkInstanceShadows(kNoSunShadow, [](const Bounds &box) { return box.z.mMin > 0 ? 2 : 0; });

    TextureViews map;
    CreateTextureViews(map,
                       {.mWidth = kSize, .mHeight = kSize, .mFormat = PixelFormat::R32Typeless, .mBind = kBindDepth});
    const RenderLockScope lock;
    const Ref<TextureView> depth =
        GraphicsDevice::CreateView(map.mTexture, {.mUse = kBindDepth, .mFormat = PixelFormat::D32Float});
    gContext->SetTargets(nullptr, 0, depth);
    gContext->ClearDepth(depth, 1, 0);
    gContext->SetViewport({.mWidth = kSize, .mHeight = kSize});
    gContext->SetDepth();
    gContext->SetRaster({.mCull = CullMode::None});
    DrawInstanceShadows(OrthographicMatrix(4, 4, 0, 10), 1); // another map
    DrawInstanceShadows(OrthographicMatrix(4, 4, 0, 10), 2);
    std::vector<f32> texels(kSize * kSize);
    ASSERT_TRUE(gContext->ReadTexture(map.mTexture, texels.data(), kSize * kSize * 4));
    const auto getDepth = [&](f32 x, f32 y) { return texels[u32(32 + y * 16) * kSize + u32(32 + x * 16)]; };
    EXPECT_NEAR(getDepth(-1.4f, -0.9f), 0.5f, 0.01f);
    EXPECT_EQ(getDepth(-0.3f, -0.9f), 1) << "where it is bent to";
    EXPECT_NEAR(getDepth(0.5f, -0.5f), 0.5f, 0.01f);
    EXPECT_EQ(getDepth(1.6f, -0.5f), 1) << "it throws none";
    gContext->SetTargets(nullptr, 0, nullptr);
}

TEST_F(InstancedTest, DamagedFilesAreRefused)
{
    SetChunkFaultObserver(nullptr);
    const Card post(0.3f, 2, HashName("post"));
    const InstancedModel model = post.GetModel();
    const MeshInstance instances[] = {Place(0, {0, 0, 0}), Place(0, {1, 0, 0})};
    const MeshInstance strange = Place(1, {0, 0, 0});
    ChunkFileWriter file;
    EXPECT_FALSE(WriteInstancedMeshes(file, {&model, 1}, {&strange, 1}));
    ASSERT_TRUE(WriteInstancedMeshes(file, {&model, 1}, instances));
    const Span<const u8> whole = file.Finish();
    for (u32 position = 8; position < whole.mCount; position += 3)
    {
        std::vector<u8> bytes(whole.begin(), whole.end());
        bytes[position] ^= 0xff;
        MemoryStream stream(Span<const u8>(bytes.data(), static_cast<u32>(bytes.size())));
        (void)ReadChunks(stream, "instances");
        ++gFrameTimer.mFrameCounter;
        FinishInstanceCulling();
        UnloadInstancedMeshes();
    }
}
}
}
