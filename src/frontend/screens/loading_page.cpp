#include "frontend/screens/loading_page.h"

#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/random.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/time/clock.h"
#include "frontend/screens/loadout_page.h"
#include "frontend/screens/missions.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/loadout.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "play/game_settings.h"
#include "play/program_state.h"
#include "play/selected_level.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/level_catalogue.h"
#include "resources/text/text_tables.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
namespace
{
bool sIsRequested;
bool sWaits; // console variable: the level is loaded, but the player is still reading
bool sIsOver;
bool sIsSetUp; // the hint and the loadout of this load have been chosen
NameHash sHint;
RandomState sRandom; // its own, so that loading screens don't affect the game's random numbers
f32 sMatchStartTime;
DialogueHandle sSpeech = kNoDialogue; // the spoken briefing
}

void RequestBriefing()
{
    sIsRequested = true;
}

bool IsBriefingWanted()
{
    return sIsRequested && !IsMultiplayerGame() && !gGameSettings.mIsBenchmark;
}

void ResetLoadingPage()
{
    sWaits = sIsOver = sIsSetUp = false;
    sMatchStartTime = 0;
    ResetLoadoutPage();
}

bool IsBriefingOver()
{
    if (IsBriefingWanted() && !sIsOver)
    {
        sWaits = true;
        return false;
    }
    sIsRequested = sWaits = false;
    StopDialogue(&sSpeech);
    return true;
}

bool IsWaitingForPlayer()
{
    return sWaits;
}

// The hint

static const char16_t *FindHintText(NameHash key)
{
    return FindText(HashName(Names::kMenuTexts), key);
}

/// Returns a hint from the data, which names them "Hint00", "Hint01" and so on.
static NameHash GetHint(const Blueprint *hints, u32 index)
{
    char name[16];
    FormatString(name, sizeof name, "Hint%02d", index);
    return GetBlueprintInt(hints, HashName(name), 0);
}

static void ChooseHint()
{
    const NameHash screen = IsAdversarialGame()
                                ? HashName("MatchHints")
                                : GetBlueprintInt(GetActorBlueprint(), ActorRulesAttribute::kLoadingScreen, 0);
    const Blueprint *hints = FindBlueprint(HashName("LoadingScreen"), screen);
    u32 count = 0;
    while (GetHint(hints, count) != 0)
    {
        ++count;
    }
    sHint = 0;
    sRandom.y ^= static_cast<u32>(ReadPerformanceCounter());
    for (u32 attempt = 0; attempt < count && !FindHintText(sHint); ++attempt)
    {
        sHint = GetHint(hints, (StepRandom(sRandom) >> 1) % count);
    }
}

static bool PrintHint()
{
    if (sHint == 0)
    {
        return false;
    }
    const char16_t *text = FindHintText(sHint);
    return ConsolePrintLine(text ? text : u"");
}

// The briefing

/// Returns a text about the match's mode. ending: "" for its name, ".Note" for a description.
static const char16_t *FindModeText(const char *ending)
{
    char key[64];
    FormatString(key, sizeof key, "Mode.%s%s", GetGameModeName(gGameSettings.mMode), ending);
    return FindText(HashName(Names::kMenuTexts), HashName(key));
}

/// level: null if only its header describes it.
static void ShowLevel(const LevelEntry *level, const char16_t *name, const char16_t *briefing)
{
    const MenuPage *page = FindMenuPage(HashName(Names::kLevelLoadingPage));
    if (!page)
    {
        return;
    }
    const auto find = [page](const char *child) { return page->FindChildByNameHash(HashName(child), true); };
    if (TextElement *text = AsText(find("Loadout.Mission")))
    {
        text->SetTextElementText(name ? name : u""); // else that of the last level stays
    }
    if (TextElement *text = AsText(find("Loadout.Briefing")))
    {
        text->SetTextElementText(briefing ? briefing : u"");
    }
    const char *path = level ? GetLevelImagePath(*level, true) : nullptr;
    if (ImageElement *picture = AsImage(find("Loadout.Picture")))
    {
        picture->mTexture = path ? AcquireTextureIndex(path) : kNoTexture;
        picture->mColour.w = path ? 1 : 0;
    }
}

/// Speaks the briefing if the player has time to listen.
static void SpeakBriefing(NameHash dialogue)
{
    DialogueEvent *speech = FindDialogueEvent(dialogue);
    if (speech && IsBriefingWanted() && !IsDialoguePlaying(sSpeech))
    {
        StartDialogueEvent({.mEvent = speech}, &sSpeech);
    }
}

/// The header of a content pack's level comes before the level's blueprint.
static void ShowMission(NameHash name)
{
    const LevelEntry *level = FindLevelEntry(name);
    const NameHash challenge = level && IsChallengeSelected() ? GetLevelChallengeBriefing(*level) : 0;
    const HeaderLevel *header = challenge ? nullptr : FindKeyedTextRecord(name);
    if (header)
    {
        ShowLevel(level, header->GetTitle(), header->GetDescription());
        SpeakBriefing(header->mDialogueEvent);
    }
    else if (level)
    {
        ShowLevel(level,
                  GetLevelDisplayName(*level),
                  challenge ? FindText(HashName(Names::kMenuTexts), challenge) : GetLevelBriefing(*level));
        SpeakBriefing(challenge ? challenge : GetLevelBriefingDialogue(*level));
    }
}

static void ShowBriefing()
{
    const NameHash name = GetCurrentLevelName();
    if (!IsAdversarialGame())
    {
        ShowMission(name);
    }
    else if (const LevelEntry *place = FindMatchLevel(name))
    {
        ShowLevel(place, FindModeText(""), FindModeText(".Note"));
    }
}

static bool PrintModeNote()
{
    const char16_t *text = FindModeText(".Note");
    return ConsolePrintLine(text ? text : u"");
}

/// Updates the dialogue, which nothing else does while a level loads.
static bool UpdateLoadingPage(i32, bool)
{
    if (sSpeech != kNoDialogue)
    {
        UpdateDialogue();
    }
    return true;
}

/// page: 0 for the briefing, 1 for the loadout in matches.
static bool OpenLoadingPage(i32 page, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    if (!sIsSetUp)
    {
        sIsSetUp = true;
        ChooseHint();
        const HeaderLevel *header = FindKeyedTextRecord(GetCurrentLevelName());
        ApplyLevelLoadouts(header ? Span<const NameHash>(header->mLoadouts) : Span<const NameHash>());
    }
    if (page == 0)
    {
        ShowBriefing();
    }
    return true;
}

/// The same key may have opened the loadout in this frame: its button is the only one, and has the focus, while the
/// level loads.
static bool Begin()
{
    if (sWaits)
    {
        sIsOver = true;
        CloseMenuPage(HashName(Names::kLoadoutPage));
    }
    return true;
}

/// Returns to the menus, for players who have chosen the wrong mission.
static bool Leave()
{
    if (sWaits)
    {
        ReturnToFrontEnd();
    }
    return true;
}

void RegisterLoadingPage()
{
    sIsRequested = false;
    sHint = 0;
    ResetLoadingPage();
    sSpeech = kNoDialogue;
    RegisterIntCommand(u"Frontend.LoadingScreen.OnInit", OpenLoadingPage);
    RegisterIntCommand(u"Frontend.LoadingScreen.OnUpdate", UpdateLoadingPage);
    RegisterIntCommand(u"Frontend.LoadingScreen.OnDeInit", [](i32, bool) { return true; });
    RegisterCommand(u"Frontend.LoadingScreen.Briefing.PopulateAMPBriefingText", PrintModeNote);
    RegisterCommand(u"Frontend.LoadingScreen.PopulateHintText", PrintHint);
    RegisterCommand(u"Frontend.LoadingScreen.Begin", Begin);
    RegisterCommand(u"Frontend.LoadingScreen.Leave", Leave);
    RegisterBoolVariable(u"Frontend.LoadingScreen.IsWaiting", &sWaits);
    RegisterFloatVariable(u"Frontend.LoadingScreen.MatchStartTime", &sMatchStartTime, 0, 10);
}
}
