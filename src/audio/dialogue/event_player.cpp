#include "audio/dialogue/event_player.h"

#include "audio/dialogue/dialogue_data.h"
#include "core/maths/random.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"

#include <algorithm>
#include <new>

namespace Kovra
{
DialogueEventPlayer::~DialogueEventPlayer()
{
    const DialogueEvent *event = mLinePlayer ? GetEvent() : nullptr;
    if (event)
    {
        ReleaseEventLineWave(*event, mLine);
    }
}

DialogueEvent *DialogueEventPlayer::GetEvent() const
{
    return FindDialogueEvent(mEvent);
}

bool DialogueEventPlayer::StartEventPlayer(const DialogueRequest &request)
{
    DialogueEvent &event = *request.mEvent;
    mEvent = event.mName;
    mSpeaker = request.mSpeaker;
    for (const DialogueSettings::Speaker &speaker : request.mSpeakers)
    {
        mSpeakers.GrowAndAppend(speaker);
    }
    if (request.mPosition)
    {
        mPosition = *request.mPosition;
        mHasPosition = true;
    }
    event.mLastStart = gFrameTimer.mScaledTime;
    if (event.mMostDelay > 0)
    {
        mDelayLeft = RandomFloatInRange(event.mLeastDelay, event.mMostDelay);
        mState = State::Waits;
        return true;
    }
    StartNextLine();
    return !IsFinished();
}

EntityId DialogueEventPlayer::FindSpeakerOf(NameHash line) const
{
    const DialogueLine *data = FindDialogueLine(line);
    for (const DialogueSettings::Speaker &speaker : mSpeakers)
    {
        if (data && speaker.mKey == data->mSpeakerKey && speaker.mEntity != kNoEntity)
        {
            return speaker.mEntity;
        }
    }
    return mSpeaker;
}

void DialogueEventPlayer::StartNextLine()
{
    mState = State::Finished;
    DialogueEvent *event = GetEvent();
    if (!event)
    {
        return;
    }
    const i32 next = mLine < 0 ? ChooseEventLine(*event) : mLine + 1;
    if (next < 0 || static_cast<u32>(next) >= event->mEntries.GetCount())
    {
        return;
    }
    mLinePlayer.reset(new (std::nothrow) DialogueLinePlayer);
    if (!mLinePlayer)
    {
        return;
    }
    if (mHasPosition)
    {
        mLinePlayer->SetLinePlayerPosition(mPosition);
    }
    if (event->mStartsPaused)
    {
        mLinePlayer->SuspendLinePlayer();
    }
    const NameHash line = event->mEntries[next].mLine;
    mLinePlayer->StartLinePlayer(line, FindSpeakerOf(line), event->mType);
    mLine = next;
    mState = State::Speaks;
}

void DialogueEventPlayer::UpdateEventPlayer()
{
    if (mState == State::Waits)
    {
        mDelayLeft -= gFrameTimer.mFrameTime;
        if (mDelayLeft <= 0)
        {
            mDelayLeft = 0;
            StartNextLine();
        }
        return;
    }
    if (mState != State::Speaks || !mLinePlayer)
    {
        mState = State::Finished;
        return;
    }
    mLinePlayer->UpdateLinePlayer();
    if (mLinePlayer->IsLinePlayerActive())
    {
        return;
    }
    mLinePlayer.reset();
    mState = State::Finished;
    if (const DialogueEvent *event = GetEvent())
    {
        ReleaseEventLineWave(*event, mLine);
        if (event->mSelection == DialogueEvent::Selection::All)
        {
            mDelayLeft = event->mEntries[mLine].mPauseAfter;
            mState = State::Waits;
        }
    }
}

void DialogueEventPlayer::SetEventPlayerPosition(const Vector3 &position)
{
    mPosition = position;
    mHasPosition = true;
    if (mLinePlayer)
    {
        mLinePlayer->SetLinePlayerPosition(position);
    }
}

static bool IsAmong(Span<const DialogueSettings::Speaker> speakers, EntityId entity)
{
    return std::any_of(speakers.begin(),
                       speakers.end(),
                       [&](const DialogueSettings::Speaker &speaker) { return speaker.mEntity == entity; });
}

bool DialogueEventPlayer::SharesSpeakers(EntityId speaker, Span<const DialogueSettings::Speaker> speakers) const
{
    const Span<const DialogueSettings::Speaker> own = mSpeakers;
    if (speakers.IsEmpty())
    {
        return own.IsEmpty() ? mSpeaker == speaker : IsAmong(own, speaker);
    }
    if (own.IsEmpty())
    {
        return mSpeaker != kNoEntity && IsAmong(speakers, mSpeaker);
    }
    return std::any_of(speakers.begin(),
                       speakers.end(),
                       [&](const DialogueSettings::Speaker &other) { return IsAmong(own, other.mEntity); });
}

bool DialogueEventPlayer::IsSaidBy(EntityId speaker) const
{
    return !IsFinished() && mLinePlayer && mLinePlayer->IsLinePlayerActive() && mLinePlayer->GetSpeaker() == speaker;
}

void DialogueEventPlayer::Save(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteStreamBool(stream, mLinePlayer != nullptr);
    if (mLinePlayer)
    {
        mLinePlayer->Save(stream);
    }
    WriteStreamU32(stream, mEvent);
    WriteStreamI32(stream, mLine);
    WriteStreamF32(stream, mDelayLeft);
    WriteStreamU32(stream, mSpeaker);
    WriteStreamBool(stream, !mSpeakers.IsEmpty());
    if (!mSpeakers.IsEmpty())
    {
        WriteSpeakers(stream, mSpeakers);
    }
    WriteStreamVector3(stream, mPosition);
    WriteStreamBool(stream, mHasPosition);
    WriteStreamBool(stream, mFreesItself);
    WriteStreamU32(stream, static_cast<u32>(mState));
    WriteStreamI32(stream, mHandle);
}

bool DialogueEventPlayer::Restore(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        return false;
    }
    if (ReadStreamBool(stream))
    {
        mLinePlayer.reset(new (std::nothrow) DialogueLinePlayer);
        if (!mLinePlayer || !mLinePlayer->Restore(stream))
        {
            return false;
        }
    }
    mEvent = ReadStreamU32(stream);
    mLine = ReadStreamI32(stream);
    mDelayLeft = ReadStreamFiniteF32(stream);
    mSpeaker = ReadStreamU32(stream);
    if (ReadStreamBool(stream))
    {
        ReadSpeakers(stream, mSpeakers);
    }
    mPosition = ReadVector3(stream);
    mHasPosition = ReadStreamBool(stream);
    mFreesItself = ReadStreamBool(stream);
    mState = static_cast<State>(std::min(ReadStreamU32(stream), static_cast<u32>(State::Finished)));
    mHandle = ReadStreamI32(stream);
    const DialogueEvent *event = GetEvent();
    const bool isInEvent = event && mLine < static_cast<i32>(event->mEntries.GetCount());
    mState = isInEvent ? mState : State::Finished;
    return !stream.HasFailed();
}
}
