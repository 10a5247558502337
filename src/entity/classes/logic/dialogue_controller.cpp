#include "entity/classes/logic/dialogue_controller.h"

#include "audio/dialogue/dialogue_data.h"
#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
DialogueController::DialogueController(EntityId id) : LogicBlock(kClass, id)
{
    SetUpdateListExcluded(true);
}

/// The event comes with another file, which may be read later.
void DialogueController::FindLines()
{
    const DialogueEvent *event = FindDialogueEvent(mEvent);
    for (Line &line : mLines)
    {
        line.mIsAvailable = event && std::any_of(event->mEntries.begin(),
                                                 event->mEntries.end(),
                                                 [&](const auto &entry) { return entry.mLine == line.mLine; });
    }
    if (event && event->mSelection == DialogueEvent::Selection::Shuffled && mOrder.IsEmpty())
    {
        Shuffle();
    }
}

// Choosing

void DialogueController::Shuffle()
{
    mOrder.TruncateArray(0);
    for (u32 i = 0; i < mLines.GetCount(); ++i)
    {
        mOrder.GrowAndAppend(i); // also those that can only be said later
    }
    const i32 last = static_cast<i32>(mOrder.GetCount()) - 1;
    for (i32 i = last; i > 0; --i)
    {
        std::swap(mOrder[i], mOrder[RandomIntInRange(GetThreadRandom(), 0, i)]);
    }
    mPlaceInOrder = -1;
}

/// Returns the index of the next line that can be played, or -1.
i32 DialogueController::FindNextPlayable(i32 after) const
{
    const i32 count = static_cast<i32>(mLines.GetCount());
    for (i32 i = after + 1; i < count; ++i)
    {
        if (IsPlayable(i))
        {
            return i;
        }
    }
    return -1;
}

i32 DialogueController::ChooseByWeight() const
{
    i32 sum = 0;
    for (u32 i = 0; i < mLines.GetCount(); ++i)
    {
        sum += IsPlayable(i) ? mLines[i].mWeight : 0;
    }
    i32 rest = sum > 0 ? RandomIntInRange(GetThreadRandom(), 0, sum - 1) : 0;
    for (u32 i = 0; i < mLines.GetCount() && sum > 0; ++i)
    {
        rest -= IsPlayable(i) ? mLines[i].mWeight : 0;
        if (rest < 0)
        {
            return static_cast<i32>(i);
        }
    }
    return -1;
}

i32 DialogueController::ChooseNextLine()
{
    const DialogueEvent *event = FindDialogueEvent(mEvent);
    if (!event)
    {
        return -1;
    }
    switch (event->mSelection)
    {
    case DialogueEvent::Selection::All:
        return FindNextPlayable(mCurrent);
    case DialogueEvent::Selection::InTurn:
    {
        const i32 next = FindNextPlayable(mCurrent);
        return next >= 0 ? next : FindNextPlayable(-1);
    }
    case DialogueEvent::Selection::ByWeight:
        return ChooseByWeight();
    default:
        while (++mPlaceInOrder < static_cast<i32>(mOrder.GetCount()))
        {
            if (IsPlayable(mOrder[mPlaceInOrder]))
            {
                return static_cast<i32>(mOrder[mPlaceInOrder]);
            }
        }
        mPlaceInOrder = -1;
        return -1;
    }
}

// Speaking

void DialogueController::PlayNext()
{
    const i32 next = ChooseNextLine();
    if (next < 0)
    {
        mCurrent = -1; // the next trigger starts from the beginning
        mState = State::Idle;
        return;
    }
    PlayLine(static_cast<u32>(next), false);
}

void DialogueController::PlayLine(u32 index, bool wasAskedFor)
{
    const DialogueLine *data = IsPlayable(index) ? FindDialogueLine(mLines[index].mLine) : nullptr;
    if (!data)
    {
        mState = wasAskedFor ? mState : State::Idle;
        return;
    }
    StartLinePayload request = {.mLine = data->mName, .mToken = wasAskedFor ? index + 1 : 0};
    for (const DialogueSettings::Speaker &speaker : mSpeakers)
    {
        request.mSpeaker = speaker.mKey == data->mSpeakerKey ? speaker.mEntity : request.mSpeaker;
    }
    if (const DialogueEvent *event = FindDialogueEvent(mEvent))
    {
        request.mPriority = event->mPriority;
        request.mType = event->mType;
    }
    mLines[index].mIsEnabled = !mSaysEachOnce;
    mCurrent = static_cast<i32>(index);
    mState = State::Speaks;
    FireLinkSetByIndex(mLines[index].mStartLinkSet, GetId());
    SendReliably(*this, CreateEntityMessage(MessageId::StartLine, request, kClass), ToAllMachines);
}

void DialogueController::StopLine()
{
    if (mState == State::Speaks && mCurrent >= 0)
    {
        SendReliably(*this,
                     CreateEntityMessage(MessageId::StopLine, KeyValuePayload{mLines[mCurrent].mLine}, kClass),
                     ToAllMachines);
    }
    mState = State::Idle;
}

void DialogueController::OnTrigger()
{
    FindLines();
    const DialogueEvent *event = FindDialogueEvent(mEvent);
    if (!event || (mRollsChance && RandomIntInRange(GetThreadRandom(), 1, 100) > event->mChance))
    {
        return;
    }
    mRollsChance = false;
    const bool isTooSoon = mLastEnd >= 0 && gFrameTimer.mScaledTime - mLastEnd < event->mLeastInterval;
    if (!isTooSoon && mState == State::Idle)
    {
        PlayNext();
    }
}

void DialogueController::Wait(f32 seconds)
{
    mDelayLeft = seconds;
    mState = State::Waits;
    SetUpdateListExcluded(false);
}

void DialogueController::Update()
{
    if (mState == State::Waits)
    {
        mDelayLeft -= gFrameTimer.mScaledFrameTime;
        if (mDelayLeft < 0)
        {
            mDelayLeft = 0;
            PlayNext();
        }
    }
    SetUpdateListExcluded(mState != State::Waits);
}

/// Checks the state after the line's links, because they may have stopped the dialogue.
void DialogueController::EndCurrentLine()
{
    const Line line = mCurrent >= 0 ? mLines[mCurrent] : Line();
    mLastEnd = gFrameTimer.mScaledTime;
    FireLinkSetByIndex(line.mEndLinkSet, GetId());
    if (std::none_of(
            mLines.begin(), mLines.end(), [](const Line &left) { return left.mIsEnabled && left.mIsAvailable; }))
    {
        FireEvent(EventNothingLeft);
    }
    if (mState == State::Idle || !line.mIsFollowed)
    {
        const DialogueEvent *event = FindDialogueEvent(mEvent);
        const bool isThrough = event && event->mSelection == DialogueEvent::Selection::All &&
                               mCurrent + 1 == static_cast<i32>(mLines.GetCount());
        mCurrent = isThrough ? -1 : mCurrent; // the next trigger starts from the beginning
        mState = State::Idle;
    }
    else if (line.mDelay > 0 || mWaitsAtRandom)
    {
        Wait(line.mDelay > 0 ? line.mDelay : RandomFloatInRange(mLeastDelay, mMostDelay));
    }
    else
    {
        PlayNext();
    }
}

void DialogueController::OnLineEnded(u32 token)
{
    if (token == 0)
    {
        return EndCurrentLine();
    }
    mState = State::Idle;
    if (token <= mLines.GetCount())
    {
        FireLinkSetByIndex(mLines[token - 1].mEndLinkSet, GetId());
    }
}

bool DialogueController::HandleMessage(const EntityMessage &message)
{
    if (IsMarkedForDestroy() || IsWorldBeingTornDown())
    {
        return true;
    }
    switch (message.mId)
    {
    case MessageId::EnableLine:
        if (const auto *choice = message.GetPayload<KeyValuePayload>())
        {
            for (Line &line : mLines)
            {
                line.mIsEnabled =
                    choice->mKey == 0 || choice->mKey == line.mLine ? choice->mValue != 0 : line.mIsEnabled;
            }
        }
        return true;
    case MessageId::StopDialogue:
        if (const auto *flag = message.GetPayload<FlagPayload>(); flag && flag->mValue != 0)
        {
            StopLine();
        }
        mState = State::Idle;
        return true;
    case MessageId::PlayLineOfController:
        if (const auto *name = message.GetPayload<WordPayload>(); name && IsEntityLive(*this))
        {
            FindLines();
            const Line *line = std::find_if(
                mLines.begin(), mLines.end(), [&](const Line &candidate) { return candidate.mLine == name->mValue; });
            if (line != mLines.end())
            {
                PlayLine(static_cast<u32>(line - mLines.begin()), true);
            }
        }
        return true;
    case MessageId::DialogueResult:
        if (const auto *result = message.GetPayload<DialogueResultPayload>())
        {
            OnLineEnded(result->mToken);
        }
        return true;
    default:
        return LogicBlock::HandleMessage(message);
    }
}

// Stored

void DialogueController::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    const u32 version = fields.Value(2u);
    fields(mSaysEachOnce, mWaitsAtRandom, mLeastDelay, mMostDelay, mEvent, mCurrent, mDelayLeft, mState);
    fields.List(mLines,
                [&](const Line &line)
                {
                    const u32 lineVersion = fields.Value(3u);
                    fields(line.mLine, line.mStartLinkSet, line.mEndLinkSet);
                    fields.Set(line.mStartLinkSet, lineVersion >= 3 ? line.mStartLinkSet : kNoLinkSet);
                    fields.Set(line.mEndLinkSet, lineVersion >= 3 ? line.mEndLinkSet : kNoLinkSet);
                    fields(line.mWeight, line.mIsEnabled, line.mIsFollowed);
                    fields.If(lineVersion >= 2, line.mDelay);
                });
    fields(mSpeakers);
    if (version >= 2)
    {
        fields(mRollsChance);
        const f32 sinceEnd = fields.Value(mLastEnd < 0 ? -1 : gFrameTimer.mScaledTime - mLastEnd);
        fields.Set(mLastEnd, sinceEnd < 0 ? -1 : gFrameTimer.mScaledTime - sinceEnd);
    }
    if (fields.IsReading())
    {
        DialogueController &controller = fields.Edit(*this);
        controller.mCurrent = mCurrent < static_cast<i32>(mLines.GetCount()) ? std::max(mCurrent, -1) : -1;
        controller.FindLines();
        controller.SetUpdateListExcluded(mState != State::Waits);
    }
}

extern const EntityClass KovraEntityClass_DialogueController = {
    DialogueController::kClass, "KovraEntityClass_DialogueController", CreateEntity<DialogueController>};
}
