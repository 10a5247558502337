#pragma once

// Sounds of a model's clips: steps, cloth, handling. A clip's event has an id, the model maps it to a sound
// (ModelSound), and the sound plays at the event's locator.
//
// Main thread.

#include "audio/dialogue/dialogue.h"
#include "audio/sounds/play_sound.h"
#include "render/models/model_resource.h"

namespace Kovra
{
class ModelInstance;

/// A playing sound that follows the model, or ends with its clip.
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

/// Once a frame: plays the events that the clips have passed, and moves playing sounds.
void UpdateModelSoundEmitters(ModelInstance &instance);

void PlayModelEventSound(ModelInstance &instance, u32 event, const void *set, const Vector3 &position, u32 flags);
/// Call it while the clip is inside a ranged event.
void TouchRangedAnimationSound(ModelInstance &instance, u32 event, const void *set, NameHash locator);
/// Stops them immediately.
void StopAllAnimationSounds(ModelInstance &instance);

/// Searches the model, its attachments, and then the clip. Picks one of several at random; returns null if there is
/// none. set: the clip's player.
const ModelSound *FindAnimationSoundEntry(const ModelInstance &instance, u32 event, const void *set);

/// Returns true if the model uses its other sounds: those of entities that no player controls. Null: no model does.
extern bool (*gHasOtherSounds)(const ModelInstance &instance);
}
