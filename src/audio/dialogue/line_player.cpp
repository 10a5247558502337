#include "audio/dialogue/line_player.h"

#include "animation/facial_animation.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/dialogue/subtitles.h"
#include "audio/sounds/sound_events.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"

#include <algorithm>
#include <string>

namespace Kovra
{
/// Seconds. It plays on, but a line that is urgent can't wait for more.
static constexpr f32 kLongestIntro = 1;

static bool IsHeardEverywhere(const DialogueTypeSettings *type)
{
    return type && type->mFlags & DialogueTypeSettings::HeardEverywhere;
}

bool DialogueLinePlayer::FindPosition(Vector3 &outPosition) const
{
    if (mHasPosition)
    {
        outPosition = mPosition;
        return true;
    }
    if (mSpeaker == kNoEntity)
    {
        return false;
    }
    if (const ClientObject *object = FindClientObject(mSpeaker); object && object->GetPosition(outPosition))
    {
        return true;
    }
    const BaseEntity *entity = FindEntity(mSpeaker);
    return entity && entity->GetPosition(outPosition);
}

void DialogueLinePlayer::StartLinePlayer(NameHash line, EntityId speaker, NameHash type)
{
    BreakOff();
    mLine = line;
    mSpeaker = speaker;
    mType = type;
    const DialogueTypeSettings *settings = FindDialogueTypeSettings(type);
    PlayTypeSound(settings ? settings->mIntroSound : 0);
    mState = State::Intro;
    mIntroTime = 0;
}

void DialogueLinePlayer::SuspendLinePlayer()
{
    mIsSuspended = true;
    if (SoundVoice *voice = GetSoundVoice(mVoice))
    {
        voice->Suspend();
    }
}

void DialogueLinePlayer::SetLinePlayerPosition(const Vector3 &position)
{
    mPosition = position;
    mHasPosition = true;
}

void DialogueLinePlayer::PlayTypeSound(NameHash sound)
{
    Vector3 position;
    const bool hasPosition = FindPosition(position);
    mSound = kNoSound;
    if (sound != 0 && (hasPosition || IsHeardEverywhere(FindDialogueTypeSettings(mType))))
    {
        PlaySound(
            {.mEvent = FindSoundEvent(sound), .mOutHandle = &mSound, .mPosition = hasPosition ? &position : nullptr});
    }
}

// The voice

void DialogueLinePlayer::ApplyVolume(SoundVoice &voice, const DialogueTypeSettings &type) const
{
    CategoryRef reference = type.mCategory;
    const SoundCategory *category = ResolveCategory(reference);
    const bool hasReverb = type.mFlags & DialogueTypeSettings::HasReverb && GetCategoryReverbSend(category) != 0;
    voice.SetVoiceVolume(GetCategoryVolume(category) * type.mVolume);
    voice.SetReverbSend(hasReverb ? 1 : 0);
    voice.SetEnvironmentSend(GetCategoryEnvironmentSend(category));
    voice.SetFollowsTimeScale(!CategoryIgnoresTimeScale(category));
}

void DialogueLinePlayer::StartVoice()
{
    const DialogueLine *line = FindDialogueLine(mLine);
    const DialogueTypeSettings *type = FindDialogueTypeSettings(mType);
    const DialogueTypeFlags *flags = line ? FindDialogueTypeFlags(line->mType) : nullptr;
    Vector3 position;
    const bool hasPosition = FindPosition(position);
    if (!flags || !type || !(hasPosition || IsHeardEverywhere(type)))
    {
        return;
    }
    mIsVoiceNew = true; // also without a wave, or without sound: it can still be read
    mVoice = flags->mIsStreamed ? CreateStreamedVoice(line->mWave, hasPosition, false, 0, type->mEffectChain)
                                : CreateBufferedVoice(line->mWave, hasPosition, false, type->mEffectChain);
    SoundVoice *voice = GetSoundVoice(mVoice);
    if (!voice)
    {
        return;
    }
    ApplyVolume(*voice, *type);
    const bool isPlaced = hasPosition && !IsHeardEverywhere(type);
    CategoryRef reference = type->mCategory;
    const SoundCategory *category = ResolveCategory(reference);
    voice->SetOcclusionEnabled(isPlaced && type->mFlags & DialogueTypeSettings::IsOccluded &&
                               CategoryAllowsOcclusion(category));
    voice->SetDistanceFilterEnabled(isPlaced && type->mFlags & DialogueTypeSettings::HasDistanceFilter &&
                                    CategoryAllowsDistanceFilter(category));
    voice->mKeyRouted = type->mFlags & DialogueTypeSettings::DucksOthers && TopMixerStateUsesDucking();
    if (isPlaced)
    {
        voice->mOutputMode = VoiceOutputMode::Panned;
        voice->mPositioned = true;
        voice->mEmitter = mSpeaker;
        voice->SetVoicePosition(position);
        voice->SetVoiceRange(type->mLeastDistance, type->mMostDistance);
    }
    if (mIsSuspended)
    {
        voice->Suspend();
    }
    voice->Play();
}

/// Called when the voice starts to be heard. Shows the subtitle.
void DialogueLinePlayer::BeginLine()
{
    constexpr f32 kSecondsForLetter = 1 / 12.0f;
    mIsVoiceNew = false;
    const DialogueLine *line = FindDialogueLine(mLine);
    const DialogueTypeSettings *type = FindDialogueTypeSettings(mType);
    if (!line || !type)
    {
        return;
    }
    const char16_t *text = line->GetText();
    const bool isShown = !(type->mFlags & DialogueTypeSettings::HasNoSubtitles) || line->mForcesSubtitle;
    if (isShown && text && *text != 0)
    {
        f32 seconds = line->mSubtitleSeconds;
        const bool lastsAsText = type->mFlags & DialogueTypeSettings::LastsAsLongAsItsText;
        if (lastsAsText)
        {
            const f32 letters = static_cast<f32>(std::char_traits<char16_t>::length(text));
            seconds = mTextTimeLeft = std::max(letters * kSecondsForLetter, 1.0f);
        }
        ShowSubtitle(*line, mSpeaker, seconds, lastsAsText);
    }
    // The face moves for as long as the speaker speaks.
    if (FacialAnimation *face = FindFace(mSpeaker); face && face->AddEntry(line->mAnimation, true))
    {
        mFaceClip = line->mAnimation;
    }
    if (type->mMixerState != 0 && mPushedState == 0 && HoldMixerState(type->mMixerState))
    {
        mPushedState = type->mMixerState;
    }
}

void DialogueLinePlayer::Release()
{
    ReleaseVoice(std::exchange(mVoice, kNoVoice));
    StopSound(&mSound);
    mIsVoiceNew = false;
}

void DialogueLinePlayer::PopState()
{
    if (mPushedState != 0)
    {
        ReleaseMixerState(std::exchange(mPushedState, 0));
    }
}

void DialogueLinePlayer::CalmFace()
{
    const u32 clip = std::exchange(mFaceClip, 0u);
    if (FacialAnimation *face = clip != 0 ? FindFace(mSpeaker) : nullptr)
    {
        face->RemoveEntry(clip);
    }
}

void DialogueLinePlayer::BreakOff()
{
    CalmFace();
    if (IsLinePlayerActive())
    {
        ClearSubtitle(mLine);
    }
    Release();
    PopState();
    mState = State::Idle;
    mTextTimeLeft = 0;
}

void DialogueLinePlayer::UpdateLinePlayer()
{
    mTextTimeLeft = std::max(mTextTimeLeft - gFrameTimer.mScaledFrameTime, 0.0f);
    if (!IsLinePlayerActive())
    {
        CalmFace();
    }
    if (mState == State::Idle || mIsSuspended)
    {
        return;
    }
    const DialogueTypeSettings *type = FindDialogueTypeSettings(mType);
    SoundVoice *voice = GetSoundVoice(mVoice);
    if (!IsHeardEverywhere(type))
    {
        Vector3 position;
        if (!FindPosition(position))
        {
            return BreakOff(); // he is gone, and his words with him
        }
        if (voice)
        {
            voice->SetVoicePosition(position);
        }
        SetSoundPosition(mSound, position);
    }
    switch (mState)
    {
    case State::Restart:
        StartLinePlayer(mLine, mSpeaker, mType);
        break;
    case State::Intro:
        mIntroTime += gFrameTimer.mScaledFrameTime;
        if (!IsSoundPlaying(mSound) || mIntroTime > kLongestIntro)
        {
            ReleaseSound(&mSound);
            PlayTypeSound(type ? type->mStartSound : 0);
            StartVoice();
            mState = State::Voice;
        }
        break;
    case State::Voice:
        if (voice && voice->IsPlaying())
        {
            if (mIsVoiceNew && !voice->IsNotLive())
            {
                BeginLine();
            }
            if (type)
            {
                ApplyVolume(*voice, *type);
            }
        }
        else
        {
            if (mIsVoiceNew)
            {
                BeginLine();
            }
            Release();
            EndSubtitle(mLine);
            PlayTypeSound(type ? type->mOutroSound : 0);
            mState = State::Outro;
        }
        break;
    case State::Outro:
        if (!IsSoundPlaying(mSound))
        {
            Release();
            PopState();
            mState = State::Idle;
        }
        break;
    case State::Idle:
        break;
    }
}

void DialogueLinePlayer::TransferFields(RecordFields &fields) const
{
    fields.Expect(0);
    fields(mHandle, mLine, mSpeaker, mType, mPosition, mHasPosition, mFreesItself, mOwner, mToken, mPriority);
    fields.Set(mState, State::Restart);
}
}
