#include "frontend/screens/game_options.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "game/moves/player/control_options.h"
#include "gui/draw2d/captions.h"
#include "play/subtitle.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/boards/leaderboards.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "saves/users/local_user.h"

#include <iterator>

namespace Kovra
{
namespace
{
struct Option
{
    const char16_t *mVariable;
    bool GamePreferences::*mSwitch;
};

#define GAME(name) u"Frontend.Options.Game." name
constexpr Option kOptions[] = {
    {GAME("Subtitles"), &GamePreferences::mHasSubtitles},
    {GAME("DialogueSubtitles"), &GamePreferences::mHasDialogueSubtitles},
    {GAME("TutorialsEnabled"), &GamePreferences::mHasTutorials},
    {GAME("Vibration"), &GamePreferences::mVibrates},
    {GAME("AdversarialBulletCam"), &GamePreferences::mHasAdversarialBulletCams},
    {GAME("CoopBulletCam"), &GamePreferences::mHasCoopBulletCams},
    {GAME("DisplayObjectiveMarkers"), &GamePreferences::mShowsObjectiveMarkers},
    {GAME("KeepScopeZoomLevel"), &GamePreferences::mKeepsScopeZoom},
};

constexpr i32 kMostBulletCams = 4;
i32 sBulletCams;          // console variable
char16_t sPlayerName[33]; // console variable; players whom he meets later see the new name
}

/// Applies the options. The controls have their own copies of some.
static bool ApplyOptions()
{
    gPlayerProfile.mBulletCamFrequency = static_cast<u32>(sBulletCams);
    const GamePreferences &options = gPlayerProfile.mOptions;
    SetSubtitlesWanted(options.mHasSubtitles, options.mHasDialogueSubtitles);
    SetCaptionsShown(options.mHasSubtitles); // captions of films
    gControlOptions.mVibrates = options.mVibrates;
    gControlOptions.mKeepsZoom = options.mKeepsScopeZoom;
    gControlOptions.mBulletCams = static_cast<f32>(sBulletCams) / kMostBulletCams;
    return true;
}

static bool OpenPage()
{
    sBulletCams = static_cast<i32>(gPlayerProfile.mBulletCamFrequency);
    GetUserName(sPlayerName);
    return true;
}

static bool ClosePage()
{
    ApplyOptions();
    if (ChooseUserName(sPlayerName))
    {
        GetUserName(sPlayerName); // the box shows what others read
        UpdateNameOnBoards();
    }
    ChangeProfile(ProfileFile::Settings);
    SaveProfile();
    return true;
}

/// Resets everything except the player's name.
static bool SetToDefaults()
{
    gPlayerProfile.mOptions = {};
    sBulletCams = static_cast<i32>(PlayerProfile().mBulletCamFrequency);
    ApplyOptions();
    return true;
}

static bool PrintBulletCams()
{
    char key[32];
    FormatString(key, sizeof key, "BulletCams.%d", sBulletCams);
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(key));
    return ConsolePrintLine(text ? text : u"");
}

void RegisterGameOptions()
{
    for (const Option &option : kOptions)
    {
        RegisterBoolVariable(option.mVariable, &(gPlayerProfile.mOptions.*option.mSwitch));
    }
    sBulletCams = static_cast<i32>(gPlayerProfile.mBulletCamFrequency);
    RegisterIntVariable(u"Profile.BulletCamFrequency", &sBulletCams, 0, kMostBulletCams);
    GetUserName(sPlayerName);
    RegisterStringVariable(GAME("PlayerName"), sPlayerName, std::size(sPlayerName));
    RegisterCommand(GAME("OnInit"), OpenPage);
    RegisterCommand(GAME("OnUpdate"), ApplyOptions);
    RegisterCommand(GAME("OnDeInit"), ClosePage);
    RegisterCommand(GAME("PopBulletCamFrequency"), PrintBulletCams);
    RegisterCommand(GAME("SetToDefaults"), SetToDefaults);
}
#undef GAME
}
