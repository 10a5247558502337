#pragma once

// Levels that the trials use.

#include "flow/app_state.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
struct Place
{
    const char *mLevel;
    GameMode mMode; // for multiplayer games
};
inline constexpr Place kPlaces[] = {{Names::kFortLevel, GameMode::CoopCampaign},
                                    {"Sluice/Sluice_LVL01", GameMode::KeepTheFlag},
                                    {"Column/Column_LVL02", GameMode::CoopCampaign}};

/// Starts a game for two from the menus.
inline void EnterLevel(const Place &place, bool isHost)
{
    gGameSettings.mIsCampaign = false;
    gGameSettings.mMode = place.mMode;
    ApplyGameModeFlags();
    gGameSettings.mIsNetworked = true;
    gGameSettings.mIsHosting = isHost;
    gGameSettings.mMaximumPlayerCount = 2;
    SelectLevel(("Envs/" + std::string(place.mLevel) + ".pc").c_str());
    RequestApplicationState(ApplicationState::InLevel);
}
}
