#include "frontend/hud/objective_panel.h"

#include "audio/dialogue/spoken_lines.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/map_view.h"
#include "frontend/match/mode_notices.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "play/level_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/player_profile.h"

#include <algorithm>

namespace Kovra
{
static ObjectivePanel sPanel;

ObjectivePanel &GetObjectivePanel()
{
    return sPanel;
}

bool DescribeObjective(const ObjectiveContent &objective, u32 count, char16_t (&outText)[256])
{
    const char16_t *text = FindText(objective.mTextTable, objective.mText);
    if (!text)
    {
        return false;
    }
    const bool isOver = objective.mState == ObjectiveState::Completed || objective.mState == ObjectiveState::Failed;
    if (objective.mTarget != 0 && !isOver)
    {
        FormatWideString(outText, 256, u"%s (%u/%u)", text, count, objective.mTarget);
    }
    else
    {
        FormatWideString(outText, 256, u"%s", text);
    }
    return true;
}

const char16_t *FindPlaceName(const ObjectiveContent &objective)
{
    return FindText(objective.mTextTable, HashNameContinue(objective.mText, ".Place"));
}

static bool HasText(const ObjectiveContent &objective)
{
    return FindText(objective.mTextTable, objective.mText) != nullptr;
}

void ObjectivePanel::Clear()
{
    *this = {};
}

void ObjectivePanel::Remove(EntityId objective)
{
    const auto isIts = [objective](const Entry &entry) { return entry.mObjective == objective; };
    mCount = static_cast<u32>(std::remove_if(mEntries, mEntries + mCount, isIts) - mEntries);
}

void ObjectivePanel::Add(const ObjectiveClient &objective, Line news)
{
    constexpr f32 kPause = 0.5f;
    const ObjectiveContent &content = objective.GetContent();
    Entry entry{.mObjective = objective.GetId(), .mNumber = content.mNumber, .mValue = content.mCount};
    if (content.mState == ObjectiveState::Completed)
    {
        Remove(entry.mObjective); // the task itself is no longer of interest
        entry.mDone = entry.mObjective;
        entry.mLines[entry.mLineCount++] = Line::Completed;
    }
    else
    {
        if (news != Line::Text)
        {
            entry.mLines[entry.mLineCount++] = news;
        }
        entry.mLines[entry.mLineCount++] = Line::Text;
    }
    Entry *const end = mEntries + mCount;
    Entry *const present =
        std::find_if(mEntries, end, [&](const Entry &other) { return other.mObjective == entry.mObjective; });
    if (present != end)
    {
        present->mValue = entry.mValue; // show the new count without extending the time
        return;
    }
    if (mCount == kMostEntries)
    {
        return;
    }
    Entry *const place = std::find_if(mEntries, end, [&](const Entry &other) { return other.mNumber > entry.mNumber; });
    mPause = place == mEntries && news != Line::Text ? kPause : mPause;
    std::move_backward(place, end, end + 1);
    *place = entry;
    ++mCount;
    JoinStories();
    Flash();
}

/// Joins a completed objective and the new one that follows into one entry, whichever was reported first. Those that
/// the player has only asked to see don't count.
void ObjectivePanel::JoinStories()
{
    for (u32 i = 0; i + 1 < mCount; ++i)
    {
        Entry &done = mEntries[i];
        const Entry &next = mEntries[i + 1];
        if (done.mLineCount == 1 && done.mLines[0] == Line::Completed && next.mLines[0] == Line::New)
        {
            done.mObjective = next.mObjective;
            done.mNumber = next.mNumber;
            done.mValue = next.mValue;
            done.mLines[done.mLineCount++] = Line::Text;
            std::move(mEntries + i + 2, mEntries + mCount, mEntries + i + 1);
            --mCount;
        }
    }
}

void ObjectivePanel::Flash()
{
    mFlashTime = std::max(mFlashTime, gHUDTuning.mObjectiveTime);
}

void ObjectivePanel::ShowAll()
{
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const ObjectiveContent &content = objective->GetContent();
        if (content.mState == ObjectiveState::Ready && (content.mIsShown || content.mIsSecondary) && HasText(content))
        {
            Add(*objective);
        }
    }
    Flash();
}

/// Keeps the markers visible until the player has set out for a new place.
void ObjectivePanel::FollowMarkers()
{
    constexpr f32 kFirstSteps = 3; // metres
    Vector3 player;
    if (!gObjectiveHooks.mGetPlayerPosition || !gObjectiveHooks.mGetPlayerPosition(player))
    {
        return;
    }
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const EntityId marker = objective->GetChosenMarker();
        if (objective->GetContent().mState == ObjectiveState::Ready && marker != kNoEntity)
        {
            if (marker != mLastMarker)
            {
                mLastMarker = marker;
                mWaitingPlace = player;
            }
            if (Length3(player - mWaitingPlace) < kFirstSteps)
            {
                Flash();
            }
            return;
        }
    }
}

void ObjectivePanel::Update(f32 seconds)
{
    if (gPlayerProfile.mOptions.mShowsObjectiveMarkers)
    {
        FollowMarkers();
    }
    mFlashTime = std::max(mFlashTime - seconds, 0.0f);
    mPause = std::max(mPause - seconds, 0.0f);
    if (mCount == 0 || mPause > 0)
    {
        constexpr f32 kFaded = 0.2f; // before the end of the pause: until then, the last text keeps its place
        mSecondLineDelay = 0;
        gHUD.mObjectiveOffset = mPause > kFaded ? gHUD.mObjectiveOffset : 0;
        return;
    }
    constexpr f32 kPause = 0.5f;
    Entry &entry = mEntries[0];
    if (!entry.mIsHeard)
    {
        entry.mIsHeard = true;
        const Line news = entry.mLines[0];
        PlaySound({.mEvent = FindSoundEvent(news == Line::Completed ? gHUDTuning.mDoneObjectiveSound
                                            : news != Line::Text    ? gHUDTuning.mNewObjectiveSound
                                                                    : 0)});
    }
    mSecondLineDelay += seconds;
    entry.mLineTime += seconds;
    if (entry.mLineTime >= gHUDTuning.mObjectiveTime)
    {
        entry.mLineTime = 0;
        ++entry.mDoneCount;
    }
    if (entry.mDoneCount >= entry.mLineCount)
    {
        std::move(mEntries + 1, mEntries + mCount, mEntries);
        --mCount;
        mPause = kPause;
        return;
    }
    gHUD.mObjectiveOffset = static_cast<f32>(entry.mDoneCount);
}

bool ObjectivePanel::IsLineShown(u32 line) const
{
    const Entry *entry = GetCurrent();
    return entry && line >= entry->mDoneCount && line < entry->mLineCount &&
           (line == 0 || entry->mDoneCount > 0 || mSecondLineDelay >= gHUDTuning.mObjectiveLineDelay);
}

// Reactions to changes of objectives

static void OnObjectiveChanged(const ObjectiveClient &objective, bool isNew, ObjectiveState before, u32 countBefore)
{
    const ObjectiveContent &content = objective.GetContent();
    const bool isToBeDone = content.mState == ObjectiveState::Ready;
    // Players who join a running game are told the current objective, but not of an attack that may be long over.
    const bool isTold = !content.mIsSecondary && (!IsLevelFromCheckpoint() || IsLevelContinued());
    if (isToBeDone && (isNew ? isTold : before == ObjectiveState::NotReady))
    {
        SpeakLine(content.mText);
    }
    else if (!isToBeDone)
    {
        ForgetLine(content.mText);
    }
    if (!isToBeDone && content.mState != ObjectiveState::Completed)
    {
        sPanel.Remove(objective.GetId());
        return;
    }
    if (!(content.mIsShown || content.mIsSecondary) || objective.IsTimerRunning() || !HasText(content) ||
        (isNew && !isToBeDone))
    {
        return;
    }
    if (isNew || before != content.mState || countBefore != content.mCount)
    {
        using Line = ObjectivePanel::Line;
        const bool isFirst = isNew || before == ObjectiveState::NotReady;
        sPanel.Add(objective,
                   !isToBeDone || (before == ObjectiveState::Ready && !isNew) ? Line::Text
                   : isFirst                                                  ? Line::New
                                                                              : Line::Updated);
    }
}

/// Adds the objective when its timer starts and removes it when the timer stops.
static void OnTimerSwitched(const ObjectiveClient &objective, bool isRunning)
{
    if (!isRunning)
    {
        sPanel.Remove(objective.GetId());
    }
    else if (HasText(objective.GetContent()))
    {
        sPanel.Add(objective, ObjectivePanel::Line::New);
    }
}

static bool GetPlayerPosition(Vector3 &outPosition)
{
    const ActorClient *character = FindLocalPlayerActor();
    outPosition = character ? character->GetPosition() : Vector3();
    return character != nullptr;
}

// Console commands for the pages

static bool PrintIsLineShown(i32 line, bool noArgument)
{
    return ConsolePrint(u"%d", !noArgument && !GetMapView() && sPanel.IsLineShown(static_cast<u32>(line)));
}

static bool PrintLine(i32 line, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const ObjectivePanel::Entry *entry = sPanel.IsLineShown(static_cast<u32>(line)) ? sPanel.GetCurrent() : nullptr;
    if (!entry)
    {
        return ConsolePrintLine(u"");
    }
    if (entry->mLines[u32(line)] != ObjectivePanel::Line::Text)
    {
        constexpr const char *kNews[] = {"Objective.New", "Objective.Updated", "Objective.Done"}; // indexed by Line
        const u32 news = static_cast<u32>(entry->mLines[u32(line)]);
        const bool isDone = entry->mLines[u32(line)] == ObjectivePanel::Line::Completed;
        const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(kNews[news]));
        const ObjectiveClient *done = isDone ? GetObjectiveClients().FindClassInstance(entry->mDone) : nullptr;
        // Several side objectives can be active at once.
        const char16_t *place = done && done->GetContent().mIsSecondary ? FindPlaceName(done->GetContent()) : nullptr;
        return place && text ? ConsolePrint(u"%s (%s)", text, place) : ConsolePrintLine(text ? text : u"");
    }
    const ObjectiveClient *objective = GetObjectiveClients().FindClassInstance(entry->mObjective);
    char16_t text[256];
    return objective && DescribeObjective(objective->GetContent(), entry->mValue, text) && ConsolePrintLine(text);
}

static const ObjectiveClient *FindTimedObjective()
{
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        if (objective->GetContent().mState == ObjectiveState::Ready && objective->IsTimerRunning())
        {
            return objective;
        }
    }
    return nullptr;
}

static bool PrintIsTimed()
{
    f32 left;
    return ConsolePrint(u"%d", FindTimedObjective() != nullptr || GetModeTimeLeft(left));
}

static bool PrintTimer()
{
    if (f32 left; GetModeTimeLeft(left))
    {
        return ConsolePrint(u"%02d:%02d", 0, static_cast<i32>(left));
    }
    const ObjectiveClient *objective = FindTimedObjective();
    const u32 left = objective ? static_cast<u32>(objective->GetTimeLeft()) : 0;
    return objective && ConsolePrint(u"%02d:%02d", left / 60, left % 60);
}

/// Prints what to do until the clock ends, or to start a stopped clock again.
static bool PrintClockReason()
{
    if (const char *order = GetModeOrder())
    {
        const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(order));
        return ConsolePrintLine(text ? text : u"");
    }
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const ObjectiveContent &content = objective->GetContent();
        const char16_t *reason = content.mState == ObjectiveState::Ready
                                     ? FindText(content.mTextTable, HashNameContinue(content.mText, ".Clock"))
                                     : nullptr;
        if (reason)
        {
            return ConsolePrintLine(reason);
        }
    }
    return false;
}

void StartObjectivePanel()
{
    sPanel.Clear();
    gObjectiveHooks = {OnObjectiveChanged, OnTimerSwitched, GetPlayerPosition};
    RegisterUnsignedCommand(u"DV2.HUD.CanRenderObjectiveInfo", PrintIsLineShown);
    RegisterUnsignedCommand(u"DV2.HUD.RenderObjectiveInfo", PrintLine);
    RegisterCommand(u"DV2.HUD.ObjectiveIsTimed", PrintIsTimed);
    RegisterCommand(u"DV2.HUD.RenderObjectiveTimer", PrintTimer);
    RegisterCommand(u"DV2.HUD.RenderObjectiveTimerReason", PrintClockReason);
}
}
