#pragma once

// What the clips of a model sound like: steps, cloth, handling. A clip's event has an id, the model says which sound
// that is (ModelSound), and the sound stands where the event's locator is.
//
// Main thread.

#include "audio/dialogue/dialogue.h"
#include "audio/sounds/play_sound.h"
#include "render/models/model_resource.h"

namespace Kovra
{
class ModelInstance;

/// A sound that follows the model, or ends with what plays it.
struct ModelSoundRecord
{
    SoundHandle mSound = kNoSound;
    i32 mVoice = -1; // a VoiceHandle: of a sample that the model names itself
    DialogueHandle mDialogue = kNoDialogue;
    u32 mEvent = 0;             // of the clip
    NameHash mSoundEvent = 0;   // that plays
    const void *mSet = nullptr; // the clip's player, which may be gone
    NameHash mLocator = 0;
    bool mIsRanged = false;  // lasts as long as the clip is inside the event
    bool mIsTouched = false; // in this frame
    bool mFollows = false;
    bool mEndsWithClip = false;
    ModelSoundRecord *mNext = nullptr;
};

/// Bits of a clip event's flags.
enum EventSoundFlag : u32
{
    kSoundFollowsModel = 0x1,
    kSoundEndsWithClip = 0x8,
    kSoundGoesByGround = 0x10, // a step
};

/// Once a frame: plays what the clips passed, and moves what sounds.
void UpdateModelSoundEmitters(ModelInstance &instance);

void PlayModelEventSound(ModelInstance &instance, u32 event, const void *set, const Vector3 &position, u32 flags);
/// The clip is inside a ranged event.
void TouchRangedAnimationSound(ModelInstance &instance, u32 event, const void *set, NameHash locator);
/// They end at once.
void StopAllAnimationSounds(ModelInstance &instance);

/// On the model, then on what hangs on it. One of several at random, null without any.
const ModelSound *FindAnimationSoundEntry(const ModelInstance &instance, u32 event);

/// Whether the model takes its other sounds: those of entities that no player steers. Null: no model does.
extern bool (*gHasOtherSounds)(const ModelInstance &instance);
}
