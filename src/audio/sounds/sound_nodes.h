#pragma once

// A playing sound unfolds its event into a tree: a node for each chosen child, further nodes below a child that is an
// event, and a voice at each sample. A node goes through
//
//     Delay --> FadeIn --> Play --> FadeOut --> Done --> the next child of a sequence, or a new choice
//
// and skips the states that its event doesn't use. Nodes come from a pool of 128; when it is empty, a sound plays with
// fewer children. For play_sound.cpp. Main thread.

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

/// The root, with the settings that all its voices share. It must not move in memory while it has nodes.
struct SoundTree
{
    SoundEvent *mEvent = nullptr; // kept alive, with all its children, by the tree's owner
    EntityId mOwner = kNoEntity;  // the entity that makes the sound
    bool mPositioned = false;
    Vector3 mPosition;
    SoundRegion mRegion;
    bool mHasRegion = false; // else each voice uses the distances of its event
    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mFadeLevel = 1;
    SoundBranches mTop;
};

/// The time that an update covers.
struct SoundStep
{
    f32 mRealSeconds = 0;
    f32 mGameSeconds = 0;
    bool mMixerChanged = false;
};

/// Creates the nodes of a tree that has none.
void BeginSoundNodes(SoundTree &tree);

/// Returns true while any node is playing.
bool UpdateSoundNodes(SoundTree &tree, const SoundStep &step);

/// Frees the nodes and their voices at once.
void ReleaseSoundNodes(SoundTree &tree);

// Pass a change to the tree on to its voices.
void ApplySoundVolume(const SoundTree &tree);
void ApplySoundPitch(const SoundTree &tree);
void ApplySoundPosition(const SoundTree &tree);

/// The number of nodes in use.
u32 GetSoundNodeCount();
}
