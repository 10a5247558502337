#include "frontend/hud/prompts.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/text/format.h"
#include "frontend/hud/hud.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "game/characters/actor_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr i32 kFirstWithoutData = 31, kLastWithoutData = 45;
static constexpr i32 kSpecialInformation = 69;

static HUDPromptManager sPrompts;
static bool sIsHintKnown[static_cast<u32>(PromptId::Finished)]; // since the program started

HUDPromptManager &GetHUDPrompts()
{
    return sPrompts;
}

/// Fills in the prompt's values from its blueprint.
static void ReadPromptData(HUDPrompt &prompt)
{
    const i32 id = static_cast<i32>(prompt.mId);
    if (prompt.mTextKey != 0 || (id >= kFirstWithoutData && id <= kLastWithoutData))
    {
        return;
    }
    char name[16];
    FormatString(name, sizeof(name), "Prompt%02d", id);
    const Blueprint *blueprint = FindBlueprint(kHUDCategory, HashName(name));
    prompt.mTextCategory = GetBlueprintInt(blueprint, HashName("TextCategory"), 0);
    prompt.mTextKey = GetBlueprintInt(blueprint, HashName("TextKey"), 0);
}

static f32 GetPromptTime(const HUDPrompt &prompt)
{
    switch (prompt.mList)
    {
    case HUDPrompt::List::Information:
        return static_cast<i32>(prompt.mId) == kSpecialInformation ? gHUDTuning.mSpecialPromptTime
                                                                   : gHUDTuning.mInfoPromptTime;
    case HUDPrompt::List::Tutorial:
        return prompt.mTimeLeft < 0 ? -1 : gHUDTuning.mTutorialTime;
    case HUDPrompt::List::Action:
        break;
    }
    return -1;
}

static void DropFinished(DynamicArray<HUDPrompt> &prompts)
{
    u32 kept = 0;
    for (const HUDPrompt &prompt : prompts)
    {
        if (prompt.IsLive())
        {
            prompts[kept++] = prompt;
        }
    }
    prompts.TruncateArray(kept);
}

HUDPrompt *HUDPromptManager::FindAction(const HUDPrompt &wanted)
{
    for (HUDPrompt &prompt : mActions)
    {
        if (prompt.mId == wanted.mId)
        {
            return &prompt;
        }
    }
    return nullptr;
}

void HUDPromptManager::AddPrompt(const HUDPrompt &added)
{
    if (!added.IsLive() || static_cast<i32>(added.mId) < 0)
    {
        return;
    }
    HUDPrompt prompt = added;
    ReadPromptData(prompt);
    prompt.mTimeLeft = GetPromptTime(prompt);
    if (prompt.mList == HUDPrompt::List::Tutorial)
    {
        mTutorials[prompt.mHasPriority] = prompt;
        gHUD.mShowsPriorityTutorial |= prompt.mHasPriority;
        return;
    }
    const bool isAction = prompt.mList == HUDPrompt::List::Action;
    DynamicArray<HUDPrompt> &list = isAction ? mActions : mInformation;
    DropFinished(list);
    if (isAction && FindAction(prompt))
    {
        return;
    }
    if (isAction && list.GetCount() > 0 && static_cast<i32>(list.GetCount()) >= gHUDTuning.mMostActionPrompts)
    {
        list.TruncateArray(list.GetCount() - 1);
    }
    list.GrowAndAppend(prompt);
}

void HUDPromptManager::OfferAction(const HUDPrompt &action, bool isPossible)
{
    if (!isPossible)
    {
        FinishPrompt(action.mId);
    }
    else if (HUDPrompt *present = FindAction(action))
    {
        present->mText = action.mText;
    }
    else
    {
        AddPrompt(action);
    }
}

void HUDPromptManager::ShowHintMessage(PromptId id)
{
    if (id >= PromptId::Reload && id < PromptId::Finished && !sIsHintKnown[static_cast<u32>(id)])
    {
        sIsHintKnown[static_cast<u32>(id)] = true;
        AddPrompt({.mId = id, .mList = HUDPrompt::List::Information});
    }
}

void HUDPromptManager::FinishPrompt(PromptId id)
{
    const auto finish = [id](HUDPrompt &prompt)
    {
        const bool isIt = prompt.IsLive() && prompt.mId == id;
        prompt.mId = isIt ? PromptId::Finished : prompt.mId;
        return isIt;
    };
    if (finish(mTutorials[1]))
    {
        gHUD.mShowsPriorityTutorial = false;
        return;
    }
    if (finish(mTutorials[0]))
    {
        return;
    }
    for (DynamicArray<HUDPrompt> *list : {&mInformation, &mActions})
    {
        for (HUDPrompt &prompt : *list)
        {
            if (finish(prompt))
            {
                return;
            }
        }
    }
}

void HUDPromptManager::ClearHUDPrompts()
{
    mActions.TruncateArray(0);
    mInformation.TruncateArray(0);
    mTutorials[0] = mTutorials[1] = {};
    gHUD.mShowsPriorityTutorial = false;
}

static void Age(HUDPrompt &prompt, f32 seconds)
{
    if (prompt.IsLive() && prompt.mTimeLeft >= 0)
    {
        prompt.mTimeLeft -= seconds;
        if (prompt.mTimeLeft < 0)
        {
            prompt.mId = PromptId::Finished;
        }
    }
}

/// Only what is seen ages: messages wait their turn, and the level's hint waits for all of them.
void HUDPromptManager::UpdatePromptTimers(f32 seconds)
{
    HUDPrompt *message = std::ranges::find(mInformation, true, &HUDPrompt::IsLive);
    gHUD.mShowsMessage = message != mInformation.end();
    Age(gHUD.mShowsMessage ? *message : mTutorials[0], seconds);
    Age(mTutorials[1], seconds);
    gHUD.mShowsPriorityTutorial = gHUD.mShowsPriorityTutorial && mTutorials[1].IsLive();
}

static const HUDPrompt *FindLive(const DynamicArray<HUDPrompt> &prompts, u32 index)
{
    for (const HUDPrompt &prompt : prompts)
    {
        if (prompt.IsLive() && index-- == 0)
        {
            return &prompt;
        }
    }
    return nullptr;
}

const HUDPrompt *HUDPromptManager::GetAction(u32 index) const
{
    return FindLive(mActions, index);
}

const HUDPrompt *HUDPromptManager::GetInformation() const
{
    return FindLive(mInformation, 0);
}

const char16_t *GetPromptText(const HUDPrompt &prompt)
{
    const char16_t *forKeyboard =
        IsPadInUse() ? nullptr : FindText(prompt.mTextCategory, HashNameContinue(prompt.mTextKey, "_PC"));
    return forKeyboard ? forKeyboard : prompt.mText ? prompt.mText : FindText(prompt.mTextCategory, prompt.mTextKey);
}

// Console names. Commands print the text that is visible.

static const char16_t *FindSubjectText(NameHash subject)
{
    const Blueprint *weapon = FindBlueprint(kWeaponCategory, subject);
    const char *name =
        GetBlueprintString(weapon ? weapon : FindBlueprint(kItemCategory, subject), WeaponAttribute::kDisplayName, "");
    return FindText(HashName(Names::kMenuTexts), HashName(name));
}

/// Returns whether the prompt's text gives a number before the thing's name.
static bool HasCount(PromptId id)
{
    const i32 number = static_cast<i32>(id);
    return number == 55 || (number >= 58 && number <= 62);
}

static bool PrintPrompt(const HUDPrompt *prompt)
{
    const char16_t *text = prompt && prompt->IsLive() ? GetPromptText(*prompt) : nullptr;
    if (text && prompt->mSubject != 0)
    {
        const char16_t *subject = FindSubjectText(prompt->mSubject);
        return !subject                ? ConsolePrintLine(u"") && false
               : HasCount(prompt->mId) ? ConsolePrint(text, prompt->mArgument, subject)
                                       : ConsolePrint(text, subject);
    }
    ConsolePrintLine(text ? text : u"");
    return text != nullptr;
}

static bool RenderActionPrompt(i32 index, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const HUDPrompt *prompt = index < 0 ? nullptr : sPrompts.GetAction(static_cast<u32>(index));
    return prompt && PrintPrompt(prompt);
}

static bool RenderInfoPrompt()
{
    const HUDPrompt *prompt = sPrompts.GetInformation();
    if (prompt && !gHUD.mShowsWeapon && GetPromptText(*prompt))
    {
        ShowHUDTemporarily();
    }
    return PrintPrompt(prompt);
}

template <bool hasPriority>
static bool RenderTutorialPrompt(i32, bool noArgument)
{
    return noArgument || PrintPrompt(&sPrompts.GetTutorial(hasPriority));
}

void RegisterHUDPromptFunctions()
{
    std::fill(std::begin(sIsHintKnown), std::end(sIsHintKnown), false);
    RegisterIntCommand(u"Dravik2.HUDPrompt.RenderActionPrompt", RenderActionPrompt);
    RegisterCommand(u"Dravik2.HUDPrompt.RenderInfoPrompt", RenderInfoPrompt);
    RegisterIntCommand(u"Dravik2.HUDPrompt.RenderTutorialPrompt", RenderTutorialPrompt<false>);
    RegisterIntCommand(u"Dravik2.HUDPrompt.RenderPriorityTutorialPrompt", RenderTutorialPrompt<true>);
}
}
