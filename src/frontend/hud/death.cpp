#include "frontend/hud/death.h"

#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/event_links.h"
#include "frontend/hud/hud_state.h"
#include "frontend/screens/result_pages.h"
#include "game/characters/actor_client.h"
#include "game/characters/game_statistics.h"
#include "gui/gui.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr NameHash kPage = HashName(Names::kGameOverPage);

static f32 sTimeSinceDeath;
static bool sCanDie; // multiplayer only, which has no death page: he was alive, and the match wasn't over

void UpdateDeath(const ActorClient *character)
{
    constexpr f32 kDelay = 1.5f; // seconds
    constexpr f32 kFadeTime = 2;
    if (GetLevelState() == LevelState::Play && IsMultiplayerGame())
    {
        const bool isAlive = character && character->IsAlive();
        AddToStatistic(Statistic::Deaths, sCanDie && character && !isAlive);
        sCanDie = isAlive && !(IsAdversarialGame() && IsLevelComplete());
    }
    if (GetLevelState() != LevelState::Play || IsMultiplayerGame())
    {
        return;
    }
    const bool hasNotBegun = !character && sTimeSinceDeath == 0;
    if (hasNotBegun || (character && character->IsAlive()))
    {
        ResetDeath();
        return;
    }
    const f32 before = sTimeSinceDeath;
    sTimeSinceDeath += gFrameTimer.mScaledFrameTime;
    if (before < kDelay && sTimeSinceDeath >= kDelay) // a player who is being restored briefly has no health
    {
        AddToStatistic(Statistic::Deaths, 1);
    }
    gHUD.mDeathFade = ClampToUnit((sTimeSinceDeath - kDelay) / kFadeTime);
    if (gHUD.mDeathFade < 1 || IsInCutscene() || IsMenuPageListedOpen(kPage) || IsLevelComplete())
    {
        return;
    }
    // If the mission is already won or lost, its delayed end comes now in place of the death page.
    if (!HastenDelayedLinks(MessageId::EndGame))
    {
        OpenDeathPage();
    }
}

void ResetDeath()
{
    sTimeSinceDeath = 0;
    gHUD.mDeathFade = 0;
    if (IsMenuPageListedOpen(kPage))
    {
        CloseMenuPage(kPage, true);
    }
}

static bool DoNothing()
{
    return true;
}

void RegisterDeathNames()
{
    RegisterCommand(u"Frontend.InGame.GameOver.OnInit", DoNothing);
    RegisterCommand(u"Frontend.InGame.GameOver.OnUpdate", DoNothing);
    RegisterCommand(u"Frontend.InGame.GameOver.OnDeInit", DoNothing);
}
}
