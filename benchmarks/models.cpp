// 200 people of 60 bones in view, all of them walking: what a frame of them costs the main thread, from the clips to
// the last draw call. The graphics card's work doesn't count.

#include "render/models/models.h"
#include "animation/animation_tree.h"
#include "bench.h"
#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/renderer.h"
#include "render/core/view_drivers.h"
#include "render/materials/material_file.h"
#include "render/materials/materials.h"
#include "render/models/model_instance.h"
#include "render/screen/scene_copy.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <memory>
#include <vector>

namespace Kovra
{
static constexpr u32 kPeople = 200;
static constexpr u32 kBones = 60;
static constexpr u32 kFrames = 100;

// Kept at file scope because Submit runs as a render pass and gets no arguments.
static std::vector<std::unique_ptr<ModelInstance>> sPeople;

// Processor time of the calling thread alone. Work on other threads and time spent sleeping don't
// count, which is why the graphics card's work stays out of the results.
static f64 GetThreadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<f64>(time.tv_sec) + static_cast<f64>(time.tv_nsec) * 1e-9;
}

/// A chain of bones with a triangle on each, in two groups.
static void WritePerson(Stream &file)
{
    std::vector<ModelBone> bones;
    std::vector<MeshVertex> vertices;
    std::vector<u16> indices;
    for (u32 bone = 0; bone < kBones; ++bone)
    {
        // Bone 0 gets parent -1 and is the root. Each later bone hangs on the one before it, so
        // all 60 form a single chain, and no pose can be finished before its parent's.
        bones.push_back({.mParent = static_cast<i32>(bone) - 1, .mReference = {{0, -0.03f, 0}, {}}});
        const f32 height = -0.03f * static_cast<f32>(bone);
        for (const Vector3 &corner : {Vector3{0, height, 0}, Vector3{0.2f, height, 0}, Vector3{0, height - 0.1f, 0}})
        {
            indices.push_back(static_cast<u16>(vertices.size()));
            // Corners aren't shared between triangles, so each vertex follows just its own bone.
            // That makes 180 vertices and as many indices, which fit into u16.
            vertices.push_back({.mPosition = corner, .mNormal = {0, 0, -1}, .mBones = {static_cast<u8>(bone)}});
        }
    }
    // Each group takes 60 * 3 / 2 = 90 indices, that is 30 triangles.
    const MeshGroup groups[] = {{.mIndexCount = kBones * 3 / 2}, {.mIndexCount = kBones * 3 / 2}};
    (void)WriteModel(file, {.mName = "person", .mBones = {bones.data(), kBones}, .mMesh = {vertices, indices, groups}});
}

static void WriteWalk(Stream &file)
{
    AnimationClip clip;
    clip.mName.AssignText("walk");
    clip.mDuration = 1;
    for (u32 bone = 0; bone < kBones; ++bone)
    {
        RotationKey keys[16];
        for (u32 key = 0; key < 16; ++key)
        {
            // The angles repeat 0, 0.02, 0.04 and 0.06 radians. The times run from 0 to 15 / 15 =
            // 1, which is the clip's duration, so the keys span all of it.
            keys[key] = {QuaternionFromAxisAngle({0, 0, 1}, 0.02f * static_cast<f32>(key % 4)),
                         static_cast<f32>(key) / 15};
        }
        // A single position key is enough, because the bone's offset doesn't change. It equals the
        // reference offset in WritePerson.
        const Vector3 place = {0, -0.03f, 0};
        (void)AddClipTrack(clip, keys, {&place, 1});
    }
    WriteAnimationClip(file, clip);
}

static void PlacePeople()
{
    for (u32 i = 0; i < kPeople; ++i)
    {
        sPeople.push_back(std::make_unique<ModelInstance>(HashName("person")));
        ModelInstance &person = *sPeople.back();
        // Twenty columns, from x = -10 to 9. The depth grows by 0.05 with each person, as the
        // division is done in floats: person 0 stands at 12 and person 199 at 21.95, all of them
        // in front of the camera at the origin.
        person.SetModelTransform({static_cast<f32>(i % 20) - 10, 1, 12 + static_cast<f32>(i) / 20}, {});
        // The clip lasts one second but the run advances 100 / 60 s, so it has to loop for the
        // people to walk until the last frame.
        AnimationClipPlayer *player = AddAnimationPlayerAutoId(
            person.GetAnimationTree(), AnimationNode::Active | AnimationClipPlayer::Loop, 1, HashName("walk"), nullptr);
        if (player)
        {
            player->RequestPlay();
        }
    }
}

/// The least time of many frames. Other passes run between the two parts, so each is measured on its own.
struct PassTime
{
    // The best time starts so high that the first measured frame replaces it.
    f64 mStart = 0, mBest = 1e30;
    void Begin() { mStart = GetThreadTime(); }
    void End() { mBest = std::min(mBest, GetThreadTime() - mStart); }
};
static PassTime sTick, sSubmit, sDraw;

// Render pass that runs right after visibility. It times the posing and submitting of all people,
// then starts the clock for drawing, which EndDrawing stops after the sorting pass.
static void Submit()
{
    sSubmit.Begin();
    for (const auto &person : sPeople)
    {
        // The bounds aren't used further. They are asked for so that their cost is part of the
        // result.
        Bounds bounds;
        person->GetModelBounds(bounds);
        person->UpdateModelInstance();
    }
    sSubmit.End();
    sDraw.Begin(); // the sorting pass comes next
}

static void EndDrawing()
{
    sDraw.End();
}

void Bench_models()
{
    InitConsole();
    ResizeWindowToClient(320, 180);
    InitRenderer();
    RegisterRenderPasses();
    StartResourceChunks();
    InitMaterials();
    StartModels();
    RegisterAnimationClips();
    {
        // The material, the model and the clip are written to memory and read back as a resource
        // file would be. This has to come before PlacePeople, which refers to the model and the
        // clip by the hashes of their names.
        ChunkFileWriter file;
        MaterialRecord material;
        material.mHash = kDefaultMaterial;
        WriteMaterialChunk(file, {&material, 1});
        WritePerson(file);
        WriteWalk(file);
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "people");
    }
    PlacePeople();
    ApplyCamera({.mPosition = {0, 0, 0}, .mOrientation = {}, .mFov = 1});
    // The numbers 1 and 2 identify the two passes, and RemoveRenderPass needs the same ones at the
    // end.
    InsertRenderPassAfter(kPassVisibility, 1, Submit);
    InsertRenderPassAfter(kPassSortDrawList, 2, EndDrawing);
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        ++gFrameTimer.mFrameCounter;
        sTick.Begin();
        for (const auto &person : sPeople)
        {
            // Advances the animation by 1/60 s. This happens outside the render passes and so has
            // a clock of its own.
            person->GetModelPose(1.0f / 60);
        }
        sTick.End();
        RenderGameFrame();
    }
    std::printf("ticks %.2f ms, poses and submitting %.2f ms, palettes and draws %.2f ms\n",
                sTick.mBest * 1e3,
                sSubmit.mBest * 1e3,
                sDraw.mBest * 1e3);
    // Adds the best time of each part. The three may come from different frames, so the sum can be
    // lower than the time of any one frame.
    ReportBenchmark("200 models of 60 bones", sTick.mBest + sSubmit.mBest + sDraw.mBest, 0, 1.5e-3);
    // The instances go before the models and clips that they were made from.
    sPeople.clear();
    RemoveRenderPass(1);
    RemoveRenderPass(2);
    ClearModels();
    ClearAnimationClips();
    ShutdownMaterials();
    ReleaseScreenEffectResources();
    ReleaseRendererResources();
    ShutdownConsole();
}
}
