#include "audio/dialogue/event_player.h"

#include "audio/dialogue/dialogue_data.h"
#include "core/maths/random.h"
#include "core/streams/record_fields.h"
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

void DialogueEventPlayer::TransferFields(RecordFields &fields) const
{
    fields.Expect(0);
    if (fields.Value(mLinePlayer != nullptr))
    {
        if (fields.IsReading())
        {
            fields.Edit(mLinePlayer).reset(new (std::nothrow) DialogueLinePlayer);
        }
        mLinePlayer ? fields(*mLinePlayer) : fields.Fail("no memory for a spoken line");
    }
    fields(mEvent, mLine, mDelayLeft, mSpeaker);
    if (fields.Value(!mSpeakers.IsEmpty()))
    {
        fields.Expect(0);
        fields(mSpeakers);
    }
    fields(mPosition, mHasPosition, mFreesItself, mState, mHandle);
    const DialogueEvent *event = GetEvent();
    const bool isInEvent = event && mLine < static_cast<i32>(event->mEntries.GetCount());
    fields.Set(mState, isInEvent ? std::min(mState, State::Finished) : State::Finished);
}
}
