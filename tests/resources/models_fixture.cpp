#include "core/console/run.h"
#include "core/time/frame_timer.h"
#include "render/core/view.h"
#include "render/models/light_probes.h"
#include "render/world/instanced_meshes.h"
#include "render/world/occlusion.h"
#include "tests/render/model_fixture.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteProbes(Stream &file)
{
    LightProbe probes[6] = {};
    for (u32 i = 0; i < 6; ++i)
    {
        probes[i].mPosition = {static_cast<f32>(i), 0, static_cast<f32>(i % 2)};
        probes[i].mLight[0][0] = 1;
    }
    WriteLightProbeChunk(file, MakeLightProbeTree(probes));
}

static void WritePlants(Stream &file)
{
    const InstancedVertex vertices[3] = {};
    const u16 indices[] = {0, 1, 2};
    const InstancedPart part = {.mIndexCount = 3};
    const InstancedModel plant = {vertices, indices, {&part, 1}, {}};
    const MeshInstance instances[] = {MakeMeshInstance(0, {0, 0, 5}, {}, {}), MakeMeshInstance(0, {1, 0, 5}, {}, {})};
    if (!WriteInstancedMeshes(file, {&plant, 1}, instances))
    {
        file.Fail("there are no plants");
    }
}

static void WriteThings(ChunkFileWriter &file)
{
    const BoxModel pole = MakePole();
    ModelDesc model = pole.GetDesc("pole");
    const ModelLevel level = {"pole far", 20, pole.GetMesh()};
    const ModelSound sound = {.mId = 1, .mEvent = 2};
    const BoneDetail detail = {10, 1};
    model.mLevels = {&level, 1};
    model.mSounds = {&sound, 1};
    model.mBoneDetails = {&detail, 1};
    if (!WriteModel(file, model))
    {
        file.Fail("there is no model");
    }
    WriteProbes(file);
    WritePlants(file);
    const Vector3 corners[] = {{-1, -1, 5}, {1, -1, 5}, {1, 1, 5}, {-1, 1, 5}};
    const u16 quad[] = {0, 1, 2, 3};
    WriteOccluderChunk(file, {corners, quad});
}

/// Everything that was accepted must be safe to show.
static void ShowAndClear()
{
    ++gFrameTimer.mFrameCounter;
    {
        ModelInstance model(HashName("pole"));
        model.GetModelPose(0.1f);
        ModelPlace place;
        model.FindModelLocator(HashName("top"), place, true);
        model.GetModelBoneMatrices();
    }
    SampleLightProbes(GetLightProbes(), {1, 0, 1});
    KickInstanceCulling();
    FinishInstanceCulling();
    UpdateOcclusionBuffer();
    TestBoxOcclusion({{-1, 1}, {-1, 1}, {8, 9}}, true);
    UnloadInstancedMeshes();
    StopOcclusion();
    ClearModels();
    ShutdownConsole();
}

ReaderFixture Fixture_Models()
{
    return {[]
            {
                SetUpMainView();
                StartResourceChunks();
                StartModels();
                StartInstancedMeshes();
                InitConsole();
                StartOcclusion();
            },
            WriteThings,
            ShowAndClear};
}
}
