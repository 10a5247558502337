#pragma once

#include "core/maths/quaternion.h"
#include "world/object_templates.h"

namespace Kovra
{
/// States as one byte each: 0 for off, 1 for on, then the template's states in their order.
struct StateCodes
{
    u8 mCodes[StateWords::kMost] = {};
};

/// templateId: template of a compound. Others only have on and off.
StateCodes EncodeStateWords(const StateWords &words, u32 templateId);
StateWords DecodeStateWords(const StateCodes &codes, u32 count, u32 templateId);

/// Gives a member its own state words. mask: bit i switches word i on, bit i + 16 switches it off. flags: the switches
/// so far. Returns false if nothing changes.
bool MergeMemberStateWords(StateWords &words, u32 &flags, const StateWords &newWords, u32 mask);
inline constexpr u32 kSwitchesOn = 0x7FFF;
inline constexpr u32 kSwitchesOff = 0x7FFF0000;
inline constexpr u32 kAnySwitch = 0x7FFF7FFF;

/// First part of the payload of MessageId::CreateClient. Words, transforms, values, poses, extra bytes, changed words
/// and members without body follow, as many of each as the header says.
struct ContainerCreationHeader
{
    enum Flag : u8
    {
        IsSwitchedOn = 1,
        FirstSwitch = 2,
        SecondSwitch = 4,
        WasSeenBefore = 8, // parts that are already broken don't break visibly again
    };

    u32 mTemplate = 0;
    u8 mWordCount = 0;
    u8 mTransformCount = 0;
    u8 mValueCount = 0;
    u8 mValueMemberCount = 0; // members that can have values
    u8 mLostBodyCount = 0;
    u8 mChangedWordsCount = 0;
    u8 mPoseCount = 0;
    u8 mExtraBytes = 0;
    Vector3 mPosition;
    Quaternion mOrientation;
    u8 mPlaneNormal[4] = {}; // packed
    f32 mPlaneDistance = 0;
    u8 mFlags = 0;
    u8 mUnused[3] = {};
};
static_assert(sizeof(ContainerCreationHeader) == 52);
}
