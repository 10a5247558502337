#include "render/models/model_sounds.h"

#include "audio/dialogue/dialogue_data.h"
#include "audio/engine/sound_voice.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/random.h"
#include "physics/collision/ray_cast.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "render/models/model_attachment.h"

#include <algorithm>

namespace Kovra
{
bool (*gHasOtherSounds)(const ModelInstance &instance) = nullptr;

static RandomState sRandom;

static const ModelSound *FindEntry(const DynamicArray<ModelSound> &sounds, u32 event)
{
    const RandomScope scope(sRandom);
    const auto isBelow = [](const ModelSound &sound, u32 id) { return sound.mId < id; };
    const ModelSound *first = std::lower_bound(sounds.begin(), sounds.end(), event, isBelow);
    const ModelSound *last = first;
    while (last != sounds.end() && last->mId == event)
    {
        ++last;
    }
    return first == last ? nullptr : first + RandomIntInRange(0, static_cast<i32>(last - first) - 1);
}

static const ModelSound *FindModelsEntry(const ModelInstance &instance, u32 event)
{
    for (u32 slot = 0; slot < ModelInstance::kParts; ++slot)
    {
        const ModelResource *part = instance.GetPart(slot);
        if (const ModelSound *found = part ? FindEntry(part->mSounds, event) : nullptr)
        {
            return found;
        }
    }
    for (const ModelAttachment *other = instance.GetAttachments(); other; other = other->GetNext())
    {
        const ModelInstance *carried = other->GetCarriedInstance();
        if (const ModelSound *found = carried ? FindModelsEntry(*carried, event) : nullptr)
        {
            return found;
        }
    }
    return nullptr;
}

/// Returns the clip's player if it still exists, else null.
static const AnimationClipPlayer *FindPlayer(const ModelInstance &instance, const void *set)
{
    for (const auto &entry : instance.GetAnimationTree().mPlayers)
    {
        if (entry.mValue == set)
        {
            return entry.mValue;
        }
    }
    return nullptr;
}

const ModelSound *FindAnimationSoundEntry(const ModelInstance &instance, u32 event, const void *set)
{
    if (const ModelSound *found = FindModelsEntry(instance, event))
    {
        return found;
    }
    const AnimationClipPlayer *player = FindPlayer(instance, set);
    const DynamicArray<ModelSound> *sounds = player ? FindClipSounds(player->GetClipId()) : nullptr;
    return sounds ? FindEntry(*sounds, event) : nullptr;
}

/// Returns 0 if the model makes no sound here.
static NameHash GetSoundEvent(const ModelInstance &instance, const ModelSound &entry)
{
    return entry.mOtherEvent && gHasOtherSounds && gHasOtherSounds(instance) ? entry.mOtherEvent : entry.mEvent;
}

static ModelSoundRecord *AddRecord(ModelInstance &instance, const ModelSoundRecord &record)
{
    ModelSoundRecord *added = new ModelSoundRecord(record);
    added->mNext = instance.mSounds;
    instance.mSounds = added;
    return added;
}

/// Plays a wave that has no event, with the model's own volume and range.
static void PlaySample(ModelInstance &instance, const ModelSound &sound, const Vector3 &position)
{
    const VoiceHandle handle = CreateBufferedVoice(sound.mSample, false, false, 0);
    if (SoundVoice *voice = GetSoundVoice(handle))
    {
        voice->mPositioned = true;
        voice->mOutputMode = VoiceOutputMode::Panned;
        voice->SetVoicePosition(position);
        voice->SetVoiceRange(sound.mMinDistance, sound.mMaxDistance);
        voice->SetVoiceVolume(sound.mVolume);
        voice->SetVoicePitch(sound.mPitch);
        voice->Play();
        AddRecord(instance, {.mVoice = handle, .mEvent = sound.mId});
    }
}

static void EndRecord(ModelSoundRecord *record)
{
    StopSound(&record->mSound);
    ReleaseVoice(record->mVoice);
    StopDialogue(&record->mDialogue);
    delete record;
}

static void StartSpeech(ModelInstance &instance, const ModelSound &entry, const Vector3 &position,
                        ModelSoundRecord record)
{
    const bool isAlone = instance.mOwner == kNoEntity;
    StartDialogueEvent({.mEvent = FindDialogueEvent(entry.mDialogue),
                        .mSpeaker = instance.mOwner,
                        .mPosition = isAlone ? &position : nullptr},
                       &record.mDialogue);
    if (record.mDialogue != kNoDialogue)
    {
        AddRecord(instance, record);
    }
}

void PlayModelEventSound(ModelInstance &instance, u32 event, const void *set, const Vector3 &position, u32 flags)
{
    const ModelSound *entry = FindAnimationSoundEntry(instance, event, set);
    if (!entry)
    {
        return;
    }
    if (entry->mDialogue != 0)
    {
        StartSpeech(instance,
                    *entry,
                    position,
                    {.mEvent = event, .mSet = set, .mEndsWithClip = (flags & kSoundEndsWithClip) != 0});
    }
    if (entry->mSample != 0)
    {
        PlaySample(instance, *entry, position);
    }
    const NameHash name = GetSoundEvent(instance, *entry);
    SoundEvent *sound = name ? FindSoundEvent(name) : nullptr;
    if (!sound || sound->mLooping)
    {
        return;
    }
    const bool isKept = flags & (kSoundFollowsModel | kSoundEndsWithClip);
    ModelSoundRecord *record = isKept ? AddRecord(instance,
                                                  {.mEvent = event,
                                                   .mSoundEvent = name,
                                                   .mSet = set,
                                                   .mFollows = (flags & kSoundFollowsModel) != 0,
                                                   .mEndsWithClip = (flags & kSoundEndsWithClip) != 0})
                                      : nullptr;
    PlaySound({.mEvent = sound,
               .mOutHandle = record ? &record->mSound : nullptr,
               .mPosition = &position,
               .mOwner = instance.mOwner});
}

/// Switches to another sound if the model has a different one for the event by now.
static void GoOnWith(ModelInstance &instance, ModelSoundRecord &record)
{
    const ModelSound *entry = FindAnimationSoundEntry(instance, record.mEvent, record.mSet);
    const NameHash name = entry ? GetSoundEvent(instance, *entry) : 0;
    if (name != record.mSoundEvent)
    {
        StopSound(&record.mSound);
        record.mSoundEvent = name;
    }
}

static Vector3 GetSoundPlace(ModelInstance &instance, NameHash locator)
{
    ModelPlace place;
    const bool hasLocator = locator && instance.FindModelLocator(locator, place, true);
    return hasLocator || instance.GetBoneModelSpaceTransform(0, place, true) ? place.mPosition : instance.GetPosition();
}

void TouchRangedAnimationSound(ModelInstance &instance, u32 event, const void *set, NameHash locator)
{
    for (ModelSoundRecord *record = instance.mSounds; record; record = record->mNext)
    {
        if (record->mEvent == event && (record->mIsRanged || record->mDialogue != kNoDialogue))
        {
            // While two clips blend, the first one keeps it.
            if (!record->mIsTouched && record->mSet != set)
            {
                record->mSet = set; // another clip has taken over
                GoOnWith(instance, *record);
            }
            record->mIsTouched = true;
            return;
        }
    }
    const ModelSound *entry = FindAnimationSoundEntry(instance, event, set);
    if (entry && entry->mDialogue != 0)
    {
        // It is spoken to its end, also when the clip goes on before.
        StartSpeech(
            instance, *entry, GetSoundPlace(instance, locator), {.mEvent = event, .mSet = set, .mLocator = locator});
    }
    else if (const NameHash name = entry ? GetSoundEvent(instance, *entry) : 0)
    {
        AddRecord(instance,
                  {.mEvent = event,
                   .mSoundEvent = name,
                   .mSet = set,
                   .mLocator = locator,
                   .mIsRanged = true,
                   .mIsTouched = true,
                   .mFollows = true});
    }
}

/// Returns the sound for the material below the foot if the model has one, else the event's usual sound.
static u32 FindGroundSound(const ModelInstance &instance, u32 event, const void *set, const Vector3 &foot)
{
    constexpr f32 kAbove = 0.4f, kBelow = 0.5f; // metres
    const RayQuery query{.mStart = foot + kWorldUp * kAbove, .mDirection = kWorldDown, .mLength = kAbove + kBelow};
    RayHit ground;
    const MaterialRecord *material = RayTestStaticWorld(query, ground) ? FindMaterial(ground.mSurface) : nullptr;
    const u32 sound = GetGroundSoundId(event, material ? material->mPhysicalClass : 0);
    return FindAnimationSoundEntry(instance, sound, set) ? sound : event;
}

static void PlayClipEvents(ModelInstance &instance)
{
    AnimationTree &tree = instance.GetAnimationTree();
    if (!tree.mRoot->IsActive())
    {
        return;
    }
    for (auto &entry : tree.mPlayers)
    {
        AnimationClipPlayer *player = entry.mValue;
        const auto play = [&](const ClipEvent &event, ClipEventState state)
        {
            if (state == ClipEventState::Inside)
            {
                TouchRangedAnimationSound(instance, event.mId, player, event.mLocator);
            }
            else
            {
                const Vector3 place = GetSoundPlace(instance, event.mLocator);
                const bool isStep = event.mFlags & kSoundGoesByGround;
                const u32 sound = isStep ? FindGroundSound(instance, event.mId, player, place) : event.mId;
                instance.PlayEventSound(sound, player, place, event.mFlags);
            }
        };
        if (player->IsActive())
        {
            VisitClipEvents(*player, play);
        }
    }
}

static bool IsClipPlaying(const ModelInstance &instance, const void *set)
{
    const AnimationClipPlayer *player = FindPlayer(instance, set);
    return player && player->IsActive();
}

/// Returns false if the sound has ended.
static bool UpdateRecord(ModelInstance &instance, ModelSoundRecord &record)
{
    if (record.mVoice != kNoVoice)
    {
        const SoundVoice *voice = GetSoundVoice(record.mVoice);
        return voice && voice->IsPlaying();
    }
    if ((record.mIsRanged && !record.mIsTouched) || (record.mEndsWithClip && !IsClipPlaying(instance, record.mSet)))
    {
        return false;
    }
    const Vector3 position = GetSoundPlace(instance, record.mLocator);
    if (record.mDialogue != kNoDialogue)
    {
        if (instance.mOwner == kNoEntity)
        {
            SetDialoguePosition(record.mDialogue, position);
        }
        return IsDialoguePlaying(record.mDialogue);
    }
    if (IsSoundPlaying(record.mSound))
    {
        if (record.mFollows)
        {
            SetSoundPosition(record.mSound, position);
        }
        return true;
    }
    if (!record.mIsRanged)
    {
        return false;
    }
    StopSound(&record.mSound);
    PlaySound({.mEvent = FindSoundEvent(record.mSoundEvent),
               .mOutHandle = &record.mSound,
               .mPosition = &position,
               .mOwner = instance.mOwner});
    return true;
}

void UpdateModelSoundEmitters(ModelInstance &instance)
{
    for (ModelSoundRecord *record = instance.mSounds; record; record = record->mNext)
    {
        record->mIsTouched = false;
    }
    PlayClipEvents(instance);
    for (ModelSoundRecord **link = &instance.mSounds; *link;)
    {
        ModelSoundRecord *record = *link;
        if (UpdateRecord(instance, *record))
        {
            link = &record->mNext;
            continue;
        }
        *link = record->mNext;
        EndRecord(record);
    }
}

void StopAllAnimationSounds(ModelInstance &instance)
{
    while (ModelSoundRecord *record = instance.mSounds)
    {
        instance.mSounds = record->mNext;
        EndRecord(record);
    }
}
}
