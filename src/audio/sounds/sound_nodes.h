#pragma once

// A playing sound unfolds its event into a tree: a node for each chosen child, further nodes below a child that is an
// event, and a voice at each sample. A node goes through
//
//     Delay --> FadeIn --> Play --> FadeOut --> Done --> the next child of a sequence, or a new choice
//
// and skips what its event doesn't ask for. Nodes come from a pool of 128; when that is empty, a sound plays with fewer
// children. For play_sound.cpp. Main thread.

#include "audio/sounds/play_sound.h"

namespace Kovra
{
struct SoundNode;

inline constexpr u32 kSoundNodeCount = 128;
inline constexpr u32 kMostSoundBranches = 8;

/// The nodes that play the children of one event.
struct SoundBranches
{
    SoundNode *mNodes[kMostSoundBranches];
    u32 mCount = 0;

    SoundNode *const *begin() const { return mNodes; }
    SoundNode *const *end() const { return mNodes + mCount; }
};

/// The root, with what holds for all of its voices. Stays where it is while it has nodes.
struct SoundTree
{
    SoundEvent *mEvent = nullptr; // the owner of the tree is a user of it, which keeps all below it alive
    EntityId mOwner = kNoEntity;  // who makes the sound
    bool mPositioned = false;
    Vector3 mPosition;
    SoundRegion mRegion;
    bool mHasRegion = false; // else each voice takes the distances of its event
    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mFadeLevel = 1;
    SoundBranches mTop;
};

/// One update.
struct SoundStep
{
    f32 mRealSeconds = 0;
    f32 mGameSeconds = 0;
    bool mMixerChanged = false;
};

/// Of a tree that has none.
void BeginSoundNodes(SoundTree &tree);

/// Whether any is still playing.
bool UpdateSoundNodes(SoundTree &tree, const SoundStep &step);

/// At once, with their voices.
void ReleaseSoundNodes(SoundTree &tree);

// After a change to the tree: hand it on to the voices.
void ApplySoundVolume(const SoundTree &tree);
void ApplySoundPitch(const SoundTree &tree);
void ApplySoundPosition(const SoundTree &tree);

/// How many are taken from the pool.
u32 GetSoundNodeCount();
}
