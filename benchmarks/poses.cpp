/*
 * Measures how long it takes to pose 200 characters that each blend six looping clips. Clips of
 * random swings are made and stored first, then every character gets a tree with one player per
 * clip on a shared skeleton. A frame advances the trees on the calling thread and then samples
 * their bones, either there or on the workers. The first figure is held against the same number of
 * bare quaternion slerps, the second against the single thread.
 */
#include "animation/animation_tree.h"
#include "bench.h"
#include "core/threads/parallel_for.h"

#include <cstdio>
#include <memory>
#include <vector>

namespace Kovra
{
static constexpr u32 kCharacterCount = 200;
static constexpr u32 kBoneCount = 64;
static constexpr u32 kClipCount = 6;
static constexpr u32 kKeyCount = 31;
static constexpr u32 kFrameCount = 60;

// A fixed start gives the same clips, weights and angles in each run, so that results can be
// compared.
static u32 sSeed = 12345;

static f32 Random()
{
    // A linear congruential generator that relies on unsigned arithmetic wrapping at 32 bits.
    sSeed = sSeed * 1664525 + 1013904223;
    // Drops the low 8 bits, which repeat soonest in such a generator. The 24 that remain fit a
    // float exactly, so the result is at least 0 and always below 1.
    return f32(sSeed >> 8) / f32(1 << 24);
}

static Quaternion RandomTurn(f32 most)
{
    const Vector3 axis = Normalised({Random() - 0.5f, Random() - 0.5f, Random() - 0.5f});
    return QuaternionFromAxisAngle(axis, Random() * most);
}

/// A limb swings by up to half a radian from its place in a second; bones other than the hips keep their length.
static NameHash MakeSwingingClip(u32 index)
{
    AnimationClip *clip = new AnimationClip;
    char name[16];
    std::snprintf(name, sizeof(name), "bench.%u", index);
    clip->mName.AssignText(name);
    clip->mDuration = 0.9f + 0.1f * f32(index);
    for (u32 bone = 0; bone < kBoneCount; ++bone)
    {
        const Quaternion middle = RandomTurn(2);
        const Quaternion swing = RandomTurn(0.5f);
        RotationKey keys[kKeyCount];
        for (u32 key = 0; key < kKeyCount; ++key)
        {
            const f32 time = f32(key) / (kKeyCount - 1);
            // The parabola is 0 at both ends and 1 in the middle: key 15 of 31 has time 0.5 and
            // takes the full swing. The first and last keys are equal, so the loop closes without
            // a jump.
            keys[key] = {middle * SlerpQuaternion({}, swing, 4 * time * (1 - time)), time};
        }
        const Vector3 position{0, -0.2f, 0};
        // A single position key holds the bone's offset constant, so only rotations vary.
        AddClipTrack(*clip, keys, {&position, 1});
    }
    return StoreAnimationClip(clip)->mNameHash;
}

static void AddPlayers(AnimationTree &tree, const NameHash (&clips)[kClipCount])
{
    for (u32 i = 0; i < kClipCount; ++i)
    {
        // The first player has no weight modifier. The others get weights from 0.2 to 0.8, so that
        // several clips contribute to a pose.
        AnimationClipPlayer *player =
            AddAnimationPlayerAutoId(tree,
                                     AnimationNode::Active | AnimationNode::Loop,
                                     0,
                                     clips[i],
                                     i == 0 ? nullptr : new AnimationWeightModifier(0.2f + 0.6f * Random()));
        // Different starting points keep the characters from sampling the same keys in step.
        SetAnimationNodePosition(*player, Random());
        player->RequestPlay();
    }
}

void Bench_poses()
{
    InitTaskSystem();
    Skeleton skeleton;
    if (!SetSkeletonBoneCount(skeleton, kBoneCount))
    {
        return;
    }
    NameHash clips[kClipCount];
    for (u32 i = 0; i < kClipCount; ++i)
    {
        clips[i] = MakeSwingingClip(i);
    }
    std::vector<std::unique_ptr<AnimationTree>> trees;
    for (u32 i = 0; i < kCharacterCount; ++i)
    {
        trees.push_back(std::make_unique<AnimationTree>());
        trees[i]->mSkeleton = &skeleton;
        AddPlayers(*trees[i], clips);
    }

    const auto frame = [&](bool parallel)
    {
        for (const auto &tree : trees)
        {
            // Done on one thread in both variants, so this part gains nothing from the workers.
            AdvanceAnimationTree(*tree, 1.0f / 60, true);
        }
        if (parallel)
        {
            // Each call writes to its own tree, while the skeleton is shared by all of them.
            ParallelFor(kCharacterCount, 4, [&](u32 i) { SampleTreeBones(*trees[i]); });
            return;
        }
        for (const auto &tree : trees)
        {
            SampleTreeBones(*tree);
        }
    };
    const f64 alone = MeasureSeconds(kFrameCount, [&] { frame(false); });
    const f64 spread = MeasureSeconds(5 * kFrameCount, [&] { frame(true); }); // all processors must be free at once

    // The same number of rotations, with the angles that limbs have between two clips.
    std::vector<Quaternion> from, to;
    // 64 bones times 6 clips make 384 pairs. The loop below goes through them once per character,
    // which is 76,800 slerps a frame.
    for (u32 i = 0; i < kBoneCount * kClipCount; ++i)
    {
        from.push_back(RandomTurn(2));
        to.push_back(from[i] * RandomTurn(1.5f));
    }
    const f64 slerps = MeasureSeconds(kFrameCount,
                                      [&]
                                      {
                                          for (u32 i = 0; i < kCharacterCount; ++i)
                                          {
                                              for (u32 j = 0; j < kBoneCount * kClipCount; ++j)
                                              {
                                                  // Uses the result, as the compiler could otherwise
                                                  // drop the whole loop.
                                                  KeepResult(SlerpQuaternion(from[j], to[j], 0.3f));
                                              }
                                          }
                                      });
    ReportBenchmark("200 characters, 6 clips each, against bare slerps", alone, slerps, 3);
    // Eight processors take a quarter of the time, not an eighth: a frame this short also has to wake them, to fetch
    // the trees that others have sampled, and to wait for the last one.
    ReportBenchmark("the same on all workers, against one thread", spread, alone, 0.3);
    // The trees go before the clips that their players refer to, and the task system goes last.
    trees.clear();
    ClearAnimationClips();
    ShutdownTaskSystem();
}
}
