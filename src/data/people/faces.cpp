#include "data/people/faces.h"

#include "animation/facial_animation.h"
#include "data/clips/clip.h"
#include "data/clips/clip_files.h"

#include <cmath>

namespace Kovra
{
static constexpr const char *kOpenMouth = "face_open_mouth";

/// Opens only the jaw, on top of any other animation.
static void WriteOpenMouth(Stream &file)
{
    constexpr f32 kWide = 24; // degrees
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    BodyStance stance;
    MadeClip clip = {.mName = kOpenMouth, .mKind = ClipKind::Added, .mBelow = {FindPose(plan, stance)}};
    stance.mJaw = kWide;
    clip.mPoses = {2, FindPose(plan, stance)};
    WriteClip(file, plan, clip);
}

/// A row of syllables, each of which opens the mouth by a different amount.
static void WriteSpeech(Stream &file)
{
    constexpr u32 kSyllables = 14;
    constexpr f32 kSyllable = 0.19f; // seconds
    FacialClip speech;
    speech.mLength = kSyllables * kSyllable;
    speech.mChannels.GrowAndAppend(DynamicArray<FacialKey<2>>());
    for (u32 i = 0; i <= 2 * kSyllables; ++i)
    {
        const f32 number = static_cast<f32>(i);
        const f32 open = i % 2 ? 0.6f + 0.4f * std::sin(2.4f * number) : 0.12f;
        speech.mChannels[0].GrowAndAppend({0.5f * kSyllable * number, {open, 0}});
    }
    WriteFacialClip(file, kSpeechFaceClip, speech);
}

void WriteFaces(Stream &file)
{
    using EyeBone = FacialRig::EyeBone;
    constexpr f32 kClosed = 1.15f; // radians by which an upper lid turns
    WriteOpenMouth(file);
    WriteSpeech(file);
    for (const char *figure : {"soldier", "undead", "heavy"})
    {
        FacialRig rig;
        rig.mChannels.GrowAndAppend({FacialRig::Kind::Weight, 1, {HashName(kOpenMouth)}});
        for (const u32 side : {0u, 1u})
        {
            const u32 flags = side == 0 ? u32(EyeBone::IsFirstSide) : 0;
            const auto find = [side](u32 bone) { return static_cast<i32>(side == 0 ? bone : GetMirroredBone(bone)); };
            rig.mEyeBones.GrowAndAppend({find(kEye), 0, 0, 0, 0, flags | EyeBone::IsEye});
            rig.mEyeBones.GrowAndAppend({find(kLid), kClosed, kClosed, -kClosed, 0.3f, flags});
        }
        WriteFacialRig(file, HashName(figure), rig);
    }
}
}
