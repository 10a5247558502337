#include "render/models/light_probes.h"
#include "tests/render/model_fixture.h"
#include "tests/render/world_fixture.h"
#include "tests/support/stored_picture.h"

namespace Kovra
{
namespace
{
/// A yard with a wall, in which models stand.
class ModelDrawing : public WorldTest
{
protected:
    void SetUp() override
    {
        WorldTest::SetUp();
        StartModels();
        for (const auto &[name, colour] : {std::pair{"ground", Vector3{0.4f, 0.45f, 0.35f}},
                                           std::pair{"red", Vector3{0.8f, 0.15f, 0.1f}},
                                           std::pair{"blue", Vector3{0.1f, 0.2f, 0.8f}},
                                           std::pair{"glass", Vector3{0.2f, 0.9f, 0.4f}}})
        {
            mMaterials.push_back(MakeMaterial(name));
            mMaterials.back().mAlbedoModifier = colour;
        }
        mMaterials.back().mBlend = MaterialBlend::Alpha;
        WriteMaterialChunk(mFile, {mMaterials.data(), static_cast<u32>(mMaterials.size())});
        mMesh.AddBox({-20, 0, -20}, {20, 1, 20}, {.mMaterial = HashName("ground")});
        ASSERT_TRUE(WriteWorldMesh(mFile, mMesh, {mMaterials.data(), static_cast<u32>(mMaterials.size())}));
        // Warm light from the left, little from the right.
        LightProbe probe = {{0, -1, 0}, {{0.5f, -0.3f, -0.1f, 0}, {0.45f, -0.25f, -0.1f, 0}, {0.4f, -0.15f, -0.1f, 0}}};
        ASSERT_TRUE(WriteLightProbeChunk(mFile, {&probe, 1}));
        ASSERT_TRUE(WriteModel(mFile, MakePole(HashName("red")).GetDesc("pole")));
        const BoxModel blue = MakePole(HashName("blue"));
        ModelDesc thing = blue.GetDesc("thing");
        thing.mIsSkinned = false;
        ASSERT_TRUE(WriteModel(mFile, thing));
        BoxModel glass = MakePole(HashName("glass"));
        for (MeshVertex &vertex : glass.mVertices)
        {
            vertex.mOpacity = 0.5f;
        }
        ASSERT_TRUE(WriteModel(mFile, glass.GetDesc("glass")));
        Load(mFile);
        ApplyCamera({.mPosition = {0, -1.8f, -7}, .mOrientation = {}, .mFov = 1});
        sModels.clear();
        InsertRenderPassAfter(kPassVisibility, 7, SubmitModels);
    }

    void TearDown() override
    {
        RemoveRenderPass(7);
        sModels.clear();
        ClearModels();
        WorldTest::TearDown();
    }

    static ModelInstance &Add(const char *name, const Vector3 &position)
    {
        sModels.push_back(std::make_unique<ModelInstance>(HashName(name)));
        sModels.back()->SetModelTransform(position, {});
        return *sModels.back();
    }

    static void SubmitModels()
    {
        for (const auto &model : sModels)
        {
            model->UpdateModelInstance();
        }
    }

    static inline std::vector<std::unique_ptr<ModelInstance>> sModels;
    std::vector<MaterialRecord> mMaterials;
    ChunkFileWriter mFile;
    WorldMesh mMesh;
};

TEST_F(ModelDrawing, SkinnedRigidAndTranslucentModelsStandInTheYard)
{
    ModelInstance &bent = Add("pole", {-2, 0, 0});
    const BendBone bend(bent, 1, {0, 0, 1}, -0.9f);
    const BendBone back(bent, 2, {0, 0, 1}, 1.2f);
    Add("thing", {1, 0, 0});
    ModelInstance &leaning = Add("thing", {2.2f, 0, 2});
    const BendBone lean(leaning, 1, {1, 0, 0}, 0.8f);
    Add("glass", {-0.3f, 0, -2});
    RenderGameFrame();
    ExpectStoredPicture(Capture(), "models");
}
}
}
