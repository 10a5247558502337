#include "animation/animation.h"
#include "animation/animation_template.h"
#include "animation/character/stance_table.h"
#include "animation/facial_animation.h"
#include "animation/ik_chain_set.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static constexpr u32 kBoneCount = 3;

static void FillClip(AnimationClip &clip, const char *name)
{
    clip.mName.AssignText(name);
    clip.mDuration = 1;
    const RotationKey keys[] = {{{}, 0}, {{1, 0, 0, 0}, 0.5f}, {{}, 1}};
    const Vector3 positions[] = {{}, {0, 0, 1}, {0, 0, 2}};
    for (u32 i = 0; i < kBoneCount; ++i)
    {
        AddClipTrack(clip, keys, positions);
        clip.mReferenceLengths.GrowAndAppend(1);
        clip.mTrackBones.GrowAndAppend(100 + i);
    }
    SetClipRootTrack(clip, keys, positions);
    UpdateScaleBone(clip);
    SetClipBounds(clip, {{-1, 1}, {-2, 0}, {-1, 1}});
    clip.mSkeletonId = 7;
    clip.mTagRanges.GrowAndAppend({1, 0, 0.5f});
    clip.mEvents.GrowAndAppend({0.25f, 0.25f, 5});
    clip.mTagKeys.GrowAndAppend(HashName("stands"));
}

/// Tags come first: templates with unknown tags can't be chosen by them.
static void WriteTemplates(ChunkFileWriter &file)
{
    const TagDefinition tags[] = {{"stands", nullptr, 1}, {"leans", "stands", 1}};
    WriteTagTable(file, tags);
    TagQuery query;
    query.Add(HashName("leans"), TagMode::OrMoreGeneral);
    const NameHash clips[] = {HashName("plain")};
    const TagChoice choice{&query, clips};
    WriteTagChoices(file, ChunkCode("QCHA"), {&choice, 1});
    WriteTagChoices(file, ChunkCode("QCCA"), {&choice, 1});

    AnimTemplate sequence, pool;
    sequence.mId = 1;
    sequence.mEntries.GrowAndAppend({.mClip = HashName("plain")});
    sequence.mEntries[0].mTags.GrowAndAppend(HashName("leans"));
    sequence.mLayers.GrowAndAppend({.mTemplate = 2});
    sequence.mExitEntry = new AnimTemplateEntry;
    pool.mId = 2;
    pool.mIsPool = true;
    pool.mTags.GrowAndAppend(HashName("stands"));
    pool.mEntries.GrowAndAppend({.mFlags = AnimTemplateEntry::NamesClip, .mClip = HashName("packed")});
    const AnimTemplate *const templates[] = {&sequence, &pool};
    WriteAnimTemplates(file, templates);
}

static void WriteClips(ChunkFileWriter &file)
{
    WriteTemplates(file);
    AnimationClip plain, packed;
    FillClip(plain, "plain");
    WriteAnimationClip(file, plain);
    FillClip(packed, "packed");
    WriteCompressedClip(file, packed);

    PoseTable table;
    PoseTableEntry *entries[2] = {new PoseTableEntry, new PoseTableEntry};
    entries[0]->mClips.mClip = HashName("plain");
    table.At(PoseAim::Aim, PoseStance::Stand, PoseSpeed::Idle) = entries[0];
    PoseEntryGroup *group = entries[1]->AddGroup();
    group->mItemCount = 2;
    group->mItems[0].mClips.mClip = HashName("packed");
    table.At(PoseAim::Neutral, PoseStance::CrouchHigh, PoseSpeed::Fast) = entries[1];
    WritePoseTable(file, 5, table);

    IkChainSet chains;
    chains.mName.AssignText("chains");
    for (u32 type = 0; type < 3; ++type)
    {
        IkChainDefinition definition;
        definition.mType = IkChainDefinition::Type(type);
        definition.mNameKey = type;
        for (i32 &follower : definition.mFollowers)
        {
            follower = type == 1 ? 0 : kNoBone;
        }
        definition.mBones[definition.mBoneCount++] = 0;
        definition.mBones[definition.mBoneCount++] = 1;
        definition.mBones[definition.mBoneCount++] = 2;
        chains.mDefinitions.GrowAndAppend(definition);
    }
    WriteIkChainSet(file, chains);

    FacialClip smile;
    smile.mLength = 1;
    smile.mChannels.GrowAndAppend(DynamicArray<FacialKey<2>>());
    smile.mChannels[0].GrowAndAppend({0, {1, 0}});
    smile.mHasEyeCurves = true;
    smile.mEyeCurves[0].GrowAndAppend({0, {1}});
    WriteFacialClip(file, 11, smile);
    FacialRig face;
    face.mChannels.GrowAndAppend({FacialRig::Kind::EitherPlace, 2, {HashName("plain"), HashName("packed")}});
    face.mEyeBones.GrowAndAppend({2, 1, 0, -1, 1, FacialRig::EyeBone::IsEye});
    WriteFacialRig(file, 12, face);
}

/// Everything that was accepted must be safe to play, even on a skeleton that it wasn't made for.
static void PlayAndClear()
{
    Skeleton skeleton;
    if (SetSkeletonBoneCount(skeleton, kBoneCount + 1))
    {
        skeleton.mId = 8;
        skeleton.mBoneNames.GrowAndAppend(101);
        AnimationTree tree;
        tree.mSkeleton = &skeleton;
        for (const char *name : {"plain", "packed"})
        {
            const u32 flags = AnimationNode::Active | AnimationNode::Loop | AnimationNode::RootTranslation |
                              AnimationNode::RootRotation | AnimationNode::RootTransform;
            AnimationClipPlayer *player =
                AddAnimationPlayerAutoId(tree, flags, 0, HashName(name), new AnimationWeightModifier(0.5f));
            player->RequestPlay();
        }
        IkRig rig;
        if (const IkChainSet *chains = FindIkChainSet(HashName("chains")))
        {
            BuildIkRig(*chains, skeleton, rig);
        }
        FacialAnimation face(tree, 12);
        face.AddEntry(11, true);
        for (u32 i = 0; i < 5; ++i)
        {
            face.UpdateFacial(0.3f, 1);
            AdvanceAnimationTree(tree, 0.3f, true);
            SampleTreeBones(tree);
            IkModel model{tree, {}, i + 1, 0.3f};
            rig.EvaluateIkRig(model);
            face.ApplyToPose(tree.GetPose());
            SyncAnimationTreePose(tree);
            CollectActiveChildFlags(tree);
        }
    }
    for (u32 i = 0; i < kPoseAims * kPoseStances * kPoseSpeeds; ++i)
    {
        const PoseTableEntry *entry = LookupPoseEntry(5, i / 44, i / 4 % kPoseStances, i % kPoseSpeeds);
        for (u32 group = 0; entry && group < entry->mGroupCount; ++group)
        {
            FindAnimationClip(entry->mGroups[group]->mItems[0].mClips.mClip);
        }
    }
    TagList tags;
    tags.Add(HashName("leans"), TagMode::OrLeftOut);
    for (const u32 id : {1u, 2u})
    {
        if (const AnimTemplate *animTemplate = FindAnimationTemplate(id))
        {
            f32 time;
            TemplateEntryAt(*animTemplate, GetTemplateDuration(*animTemplate, tags) / 2, tags, time);
            PoolPickState state = MakePoolPickState(*animTemplate);
            PickPoolEntry(*animTemplate, state);
        }
    }
    StopAnimation();
}

ReaderFixture Fixture_AnimationClips()
{
    return {StartAnimation, WriteClips, PlayAndClear};
}
}
