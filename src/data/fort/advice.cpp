#include "data/fort/advice.h"

#include "core/text/name_hash.h"
#include "data/fort/fort_objectives.h"
#include "data/level/link_sets.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/triggers/action_trigger.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/characters/action_names.h"
#include "resources/data_names.h"

#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPlaceId = 2640, kFirstDeedId = 2650, kYardId = 2660, kFallenId = 2661;
constexpr i32 kFirstPrompt = 46; // slot in the HUD: each prompt has its own, so that it can be hidden again

// Hints for actions that the game reports by name.

struct Advice
{
    const char *mText; // with "_PC" appended: for the keyboard only
    PlanBox mPlace;    // shown when a player first gets there
    NameHash mDeed;    // players who have done this don't need the hint
};
}

static constexpr Advice kAdvice[] = {
    {"Advice.Binoculars", {4, 9, -50, -41, -1, 3}, PlayerDeed::kUsesBinoculars},
    {"Advice.Quiet", {-5, 3.5f, -50, -39.6f, -1, 3}, PlayerDeed::kTakesPistol}, // a shot on the bridge wakes them all
    {"Advice.Aim", {-3, 3, -38, -20, -1, 3}, PlayerDeed::kUsesScope},
    {"Advice.Crouch", {-3, 3, -20, -12, -1, 3}, PlayerDeed::kCrouches},
};
static constexpr u32 kBeforeTheFort = 3; // the first ones are about its guards
static constexpr u32 kQuietAdvice = 1, kCrouchAdvice = 3;

static void AddEnd(EventLinkSet &links, u32 advice)
{
    links.AddLink(MessageId::HidePrompt, ToGameSystem, WordPayload{kFirstPrompt + advice});
}

static void WritePlace(Stream &file, LinkSets &links, u32 number)
{
    EventLinkSet comes;
    for (u32 other = 0; other < std::size(kAdvice); ++other)
    {
        AddEnd(comes, other); // hides earlier hints
    }
    comes.AddLink(MessageId::ShowPrompt,
                  ToGameSystem,
                  PromptPayload{.mSlot = kFirstPrompt + static_cast<i32>(number),
                                .mIsTimed = true,
                                .mTextCategory = HashName(Names::kMenuTexts),
                                .mText = HashName(kAdvice[number].mText)});
    const EventLinkRef link = links.Add(EventTriggered, std::move(comes));
    VolumeTrigger place(kFirstPlaceId + number);
    place.mVolume.AddShape(MakeVolume(kAdvice[number].mPlace));
    if (place.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(place, 0, file);
    }
}

static void WriteDeed(Stream &file, LinkSets &links, u32 number)
{
    EventLinkSet done;
    AddEnd(done, number);
    done.AddLink(MessageId::Deactivate, kFirstPlaceId + number);
    const EventLinkRef link = links.Add(EventTriggered, std::move(done));
    ActionTrigger deed(kFirstDeedId + number);
    deed.mAction = kAdvice[number].mDeed;
    if (deed.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(deed, 0, file);
    }
}

void AddWokenGuards(EventLinkSet &links)
{
    AddEnd(links, kQuietAdvice);
    links.AddLink(MessageId::Deactivate, kFirstPlaceId + kQuietAdvice);
}

void AddFallenSleeper(EventLinkSet &links)
{
    links.AddLink(MessageId::Trigger, kFallenId);
}

static void WriteFallenSleepers(Stream &file, LinkSets &links)
{
    constexpr i32 kHalf = 4;
    EventLinkSet half;
    AddEnd(half, kCrouchAdvice);
    half.AddLink(MessageId::Deactivate, kFirstPlaceId + kCrouchAdvice);
    CountedTrigger fallen(kFallenId);
    fallen.mThresholds.GrowAndAppend({.mCount = kHalf, .mLinkSet = links.Add(0, std::move(half)).mLinkSet});
    WriteEntityChunk(fallen, 0, file);
}

void WriteAdvice(Stream &file, LinkSets &links)
{
    WriteFallenSleepers(file, links);
    for (u32 number = 0; number < std::size(kAdvice); ++number)
    {
        WritePlace(file, links, number);
        WriteDeed(file, links, number);
    }
    EventLinkSet inside;
    for (u32 number = 0; number < kBeforeTheFort; ++number)
    {
        AddEnd(inside, number);
        inside.AddLink(MessageId::Deactivate, kFirstPlaceId + number);
    }
    const EventLinkRef link = links.Add(EventTriggered, std::move(inside));
    VolumeTrigger yard(kYardId);
    yard.mVolume.AddShape(MakeVolume({-16, 16, -14, 18, -1, 20}));
    if (yard.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(yard, 0, file);
    }
}
}
